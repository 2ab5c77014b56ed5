/*
 * Turns a failed parse into classes and an exclamation mark on the row. One test,
 * `ignoreErrorsForProperty`, settles both the row's class and the mark's icon, so the two cannot
 * disagree.
 */
import { CSSMetadata, vendorPrefix } from '../../css/css-metadata.ts';
import type { CSSProperty } from '../../css/records/css-property.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

/** Shows on a row that has just been filled whether the page has understood its declaration. */
export function markParseError(listItem: HTMLElement, property: CSSProperty): void {
  const { parsedOk } = property;
  listItem.classList.toggle('not-parsed-ok', !parsedOk);
  listItem.classList.toggle('has-ignorable-error', !parsedOk && ignoreErrorsForProperty(property));
  // Nothing here takes an old mark away, so the row must have been emptied first, as `updateTitle`
  // does.
  if (!parsedOk) listItem.prepend(createExclamationMark(property));
}

function createExclamationMark(property: CSSProperty): HTMLElement {
  const mark = createElementWithClass('div', 'exclamation-mark');
  mark.classList.toggle('warning-icon-small', !ignoreErrorsForProperty(property));
  const isKnown = CSSMetadata.cssPropertiesMetainfoKeySet().has(property.name.toLowerCase());
  mark.title = isKnown ? UIString('Invalid property value.') : UIString('Unknown property name.');
  return mark;
}

/** What is written for other browsers, this one is meant not to understand. */
function ignoreErrorsForProperty(property: CSSProperty): boolean {
  const name = property.name.toLowerCase();
  const value = property.value.toLowerCase();
  return (
    name.startsWith('_') ||
    name === 'filter' ||
    name.startsWith('scrollbar-') ||
    hasForeignPrefix(name) ||
    value.endsWith('\\9') ||
    hasForeignPrefix(value)
  );
}

/**
 * Needs a second dash after the first word: `-zz-top` matches, but `-10px` does not, nor does
 * `--zz-top`, since `\w` covers no dash. The prefix of this browser is exempt.
 */
function hasForeignPrefix(text: string): boolean {
  return !text.startsWith(vendorPrefix) && /^[-_]\w+-\w/.test(text);
}
