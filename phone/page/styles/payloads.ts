/*
 * Turns sheets, rules and declarations into the plain objects that the CSS commands and events
 * carry. Offsets become lines and columns here, and since declarations count from their block and
 * selectors from their list, each range is shifted by where that piece starts in the text. Rules
 * and `style` attributes share one path for their declarations, which also works out what is
 * overridden and which longhands a shorthand sets. A missing id runs through the whole payload:
 * without it a style has no ranges and no `cssText`.
 */
import { home } from '../../recording/home-page/addresses.ts';
import { mainFrame } from '../../recording/home-page/frames.ts';
import { positionAt } from '../text-position.ts';
import { type Match, winnersOf } from './cascade.ts';
import { type Declaration, parseDeclarations } from './declarations.ts';
import type { Rule, Sheet, Span } from './sheet.ts';

/** Of a rule and of its style alike; the style of an element's attribute has the node's id. */
export interface StyleId {
  styleSheetId: string;
  /**
   * Set for a rule of a sheet, where it is the rule's place among the style rules. An edit that
   * adds or removes an earlier rule makes it point at another one.
   */
  ordinal?: number;
  nodeId?: number;
}

export function headerPayload({ id, source: { origin, url, start } }: Sheet): object {
  return {
    styleSheetId: id,
    frameId: mainFrame.id,
    sourceURL: url,
    origin,
    isInline: Boolean(start),
    startLine: start?.line ?? 0,
    startColumn: start?.column ?? 0,
  };
}

export function matchPayload({ rule, matchingSelectors }: Match): object {
  return { rule: rulePayload(rule), matchingSelectors };
}

/** The browser's own rules have no id and no places: they cannot be edited. */
export function rulePayload(rule: Rule): { style: object; [field: string]: unknown } {
  const { sheet, selectors, selectorSpan, blockSpan, declarations } = rule;
  const { origin, url } = sheet.source;
  // This one value serves as the id of the rule and of its style, and it decides whether selectors
  // and declarations get ranges.
  const id = origin === 'user-agent' ? undefined : { styleSheetId: sheet.id, ordinal: rule.ordinal };
  const media = mediaPayloads(rule);
  return {
    ruleId: id,
    selectorList: {
      selectors: selectors.map(selector => ({
        value: selector.text,
        range: id && rangeOf(sheet.text, selector, selectorSpan.start),
      })),
      text: sheet.slice(selectorSpan),
    },
    sourceURL: url,
    origin,
    style: stylePayload(id, declarations, sheet.text, blockSpan),
    media: media.length ? media : undefined,
  };
}

export function inlineStylePayload(nodeId: number, text: string): object {
  // The prefix keeps these ids apart from those of real sheets, which look like `sheet:3`. The
  // attribute's text is its own block, so its offsets need no shift.
  const id = { styleSheetId: `attribute:${nodeId}`, nodeId };
  return stylePayload(id, parseDeclarations(text), text, { start: 0, end: text.length });
}

/** The declarations as they are written, so that their positions serve edits; after them what shorthands imply. */
function stylePayload(
  styleId: StyleId | undefined,
  declarations: Declaration[],
  text: string,
  block: Span,
): object {
  // Pairs of a property name and the declaration that sets it. `from` has to be the very object in
  // `declarations`, as the status below compares by identity.
  const winners = [...winnersOf(declarations)];
  const priorityOf = ({ isImportant }: Declaration) => (isImportant ? 'important' : '');
  const statusOf = (declaration: Declaration) => {
    // In `color: gray; color: teal` the first is inactive and the second active. An invalid
    // declaration counts as active, since nothing overrides it; `parsedOk` tells it apart.
    if (declaration.isDisabled) return 'disabled';
    return !declaration.isValid || winners.some(([, { from }]) => from === declaration)
      ? 'active'
      : 'inactive';
  };
  // Disabled and invalid declarations stay in the list, because edits name a declaration by its
  // index in it. With a block at 10, a declaration from 1 to 8 is cut from 11 to 18.
  const written = declarations.map(declaration => ({
    name: declaration.name,
    value: declaration.value,
    priority: priorityOf(declaration),
    status: statusOf(declaration),
    parsedOk: declaration.isValid,
    text: text.slice(block.start + declaration.start, block.start + declaration.end),
    range: styleId && rangeOf(text, declaration, block.start),
  }));
  // A winner under another name than its declaration's comes from a shorthand: `padding: 8px 12px`
  // yields `padding-left` with 12px. These entries have no text or range, as they are written
  // nowhere.
  const implied = winners.filter(([name, { from }]) => name !== from.name);
  // A set, because one shorthand may imply several longhands but is to be listed once.
  const shorthands = new Set(implied.map(([, { from }]) => from));
  return {
    styleId,
    cssProperties: [
      ...written,
      ...implied.map(([name, { value, from }]) => ({
        name,
        value,
        priority: priorityOf(from),
        status: 'style',
      })),
    ],
    shorthandEntries: Array.from(shorthands, ({ name, value }) => ({ name, value })),
    cssText: styleId && text.slice(block.start, block.end),
    range: styleId && rangeOf(text, block),
  };
}

function mediaPayloads({ sheet, media }: Rule): object[] {
  const { url, start } = sheet.source;
  const ofRules = media.map(query => ({
    text: query.text,
    source: 'mediaRule',
    sourceURL: url,
    range: rangeOf(sheet.text, query),
    parentStyleSheetId: sheet.id,
  }));
  const text = sheet.source.media?.();
  return text
    ? [...ofRules, { text, source: start || !url ? 'inlineSheet' : 'linkedSheet', sourceURL: home }]
    : ofRules;
}

/**
 * `shift` is where the span's own text begins: a selector at 3 to 4 in a list that starts at 40
 * lies at 43 to 44.
 */
function rangeOf(text: string, { start, end }: Span, shift = 0): object {
  const [from, to] = [positionAt(text, start + shift), positionAt(text, end + shift)];
  return { startLine: from.line, startColumn: from.column, endLine: to.line, endColumn: to.column };
}
