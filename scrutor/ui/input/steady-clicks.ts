import { consume } from '../../foundation/page/events.ts';
import { isBeingEdited } from './editing.ts';

/** A hand that moves no further than this between press and release, in px, has clicked. */
const steadyDistance = 4;

export function isSteady(press: MouseEvent, release: MouseEvent): boolean {
  return Math.hypot(release.clientX - press.clientX, release.clientY - press.clientY) <= steadyDistance;
}

/**
 * The press that takes the focus from a field closes it, and what lies below may move up from under the pointer. The
 * browser gives the click to an element around both places then; here it still goes to what was pressed.
 */
export function keepClicksOnPressed(doc: Document): void {
  let press: MouseEvent | undefined;
  const notePress = (event: MouseEvent) => {
    const field = doc.activeElement;
    const leavesField = isBeingEdited(field) && !field?.contains(event.target as Node);
    press = leavesField && event.button === 0 ? event : undefined;
  };
  const correctClick = (event: MouseEvent) => {
    if (!press || !event.isTrusted) return;
    const { target, defaultPrevented } = press;
    const isClick = isSteady(press, event);
    press = undefined;
    const hasMissed = event.target !== target && (event.target as Node).contains(target as Node);
    if (defaultPrevented || !isClick || !hasMissed) return;
    consume(event, true);
    // The text has moved while its caret was being set.
    const selection = window.getSelection();
    if (selection?.isCollapsed === false) selection.collapseToStart();
    target?.dispatchEvent(new MouseEvent('click', event));
  };
  doc.addEventListener('mousedown', notePress, true);
  doc.addEventListener('click', correctClick, true);
}
