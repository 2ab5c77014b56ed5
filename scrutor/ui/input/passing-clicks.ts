import { rememberFocus } from './focus.ts';
import { isUserTyping } from './typing.ts';

/** Used in passing, by who reads a list or writes a text. */
const items =
  'button, .status-bar-item, .filter-bar, .labelled-checkbox, .panel select, .tabbed-pane-header select';

/**
 * The press takes the focus, so that a field which is being edited is left; the release gives it back. On the button, the
 * next Space, which is to scroll the list, would clear it. Whoever comes there by key stays, also when a screen reader
 * presses it for them: browsers then send the events of a mouse.
 */
export function leaveBarsAfterClicks(doc: Document): void {
  let goBack: (() => void) | undefined;
  const notePress = ({ target }: Event) => {
    // In Firefox, whoever chooses from a list that is open presses its entry.
    if (target instanceof HTMLOptionElement) return;
    const isInPassing =
      target instanceof Element &&
      target.closest(items) &&
      !target.matches('[type="text"]') &&
      target.closest('button, [type="checkbox"]') !== doc.activeElement;
    goBack = isInPassing ? rememberFocus() : undefined;
  };
  // Ctrl may have been held since before the press.
  const noteKey = ({ repeat }: KeyboardEvent) => {
    if (!repeat) goBack = undefined;
  };
  const leave = ({ detail }: MouseEvent) => {
    // A list that has opened keeps the focus until something has been chosen.
    if (detail && !(doc.activeElement instanceof HTMLSelectElement)) goBack?.();
  };
  const leaveList = ({ target }: Event) => {
    if (!(target instanceof HTMLSelectElement)) return;
    goBack?.();
    // Firefox sends a click after it, when what was chosen may have the focus.
    goBack = undefined;
  };
  doc.addEventListener('mousedown', notePress, true);
  doc.addEventListener('keydown', noteKey, true);
  doc.addEventListener('mouseup', leave, true);
  // On the label of a box, it gives that the focus once more.
  doc.addEventListener('click', leave, true);
  doc.addEventListener('change', leaveList, true);
}

/**
 * For a view that has just been chosen from a list. In a sidebar that had the focus before, the next Delete would remove
 * what the view shows. Whoever chooses by key stays in the list, and whoever is typing in their text.
 */
export function focusChosen(view: { focus(): void }): void {
  if (!(document.activeElement instanceof HTMLSelectElement) && !isUserTyping()) view.focus();
}
