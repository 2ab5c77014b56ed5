import { isBeingEdited } from './editing.ts';
import { isUserElsewhere, setCurrentFocusElement } from './focus.ts';
import { isUserActing } from './user-input.ts';

/*
 * Who gets the keyboard?
 *
 * | Situation                                             | Verb    | Function                                    |
 * | ----------------------------------------------------- | ------- | ------------------------------------------- |
 * | The user has asked for a place to work in             | give    | `setCurrentFocusElement`, `view.focus()`    |
 * | A message, a timer or a late answer has shown it      | offer   | `offerFocus`                                |
 * | It is only to be looked at                            | offer   | `offerFreeFocus`, `keepFocusWhile`          |
 * | It has taken the place of a text that is being typed  | shelter | `shelterFocus`                              |
 * | It covers a field that is being typed in              | keep    | `coverFieldsWith`: the field stays open     |
 * | A field closes without its user                       | drop    | `releaseFocus`, `dropFocusOf`               |
 * | The user closes a field, a dialog, a drawer, a button | return  | `releaseFocus`, `restoreFocusFromElement`   |
 * | The mouse has pressed a button of a bar               | return  | `leaveBarsAfterClicks`                      |
 * | The mouse has chosen a view from a list               | give    | `focusChosen`                               |
 *
 * What is returned goes to where the user was before, and to nobody when that has closed meanwhile.
 */

/** Where the user has typed or pressed last, if that was a text. */
let latestText: Node | undefined;
/** Has the focus in place of a text that has gone. What is typed there was still meant for the text. */
let shelter: Element | undefined;

for (const type of ['keydown', 'mousedown']) {
  const noteTarget = ({ target }: Event) => {
    if (type === 'keydown' && target === shelter) return;
    shelter = undefined;
    latestText = target instanceof Node && isBeingEdited(target) ? target : undefined;
  };
  window.addEventListener(type, noteTarget, true);
}

/** Also when the text has just gone and nobody has the focus: whoever types notices that too late. */
export function isUserTyping(): boolean {
  const focused = chosenFocus();
  if (focused) return isBeingEdited(focused);
  return latestText instanceof Element && !latestText.checkVisibility();
}

/** Where the user's keys go, if they do anything there. */
function chosenFocus(): Element | undefined {
  const focused = document.activeElement;
  return focused && focused !== document.body && focused !== shelter ? focused : undefined;
}

// Nothing else is heard of a frame's page, which may hold a text. It has the focus only after this event in some browsers.
window.addEventListener('blur', () =>
  setTimeout(() => {
    if (document.activeElement instanceof HTMLIFrameElement) latestText = document.activeElement;
  }),
);

let isFocusKept = false;

/** What comes up in the function is only to be looked at: see `offerFreeFocus`. Also when the user has asked for it. */
export function keepFocusWhile(show: () => void): void {
  isFocusKept = true;
  try {
    show();
  } finally {
    isFocusKept = false;
  }
}

/** For what a message, a timer or a late answer may have set off: the focus stays with a user who is typing. */
export function offerFocus(view: { focus(): void }): void {
  if (isUserElsewhere()) return;
  if (isFocusKept) offerFreeFocus(view);
  else if (isUserActing() || !isUserTyping()) view.focus();
}

/**
 * For what is only to be looked at: the focus stays where it is, and the view gets it when nobody has it. Whoever moves
 * through a list by keys would give the next one to the view, as a command perhaps.
 */
export function offerFreeFocus(view: { focus(): void }): void {
  if (!chosenFocus() && !isUserTyping() && !isUserElsewhere()) view.focus();
}

/**
 * For something that has come up without the user's doing. The element takes the focus if what had it has gone; keys
 * must do nothing there, since they may have been meant for a text.
 */
export function shelterFocus(element: HTMLElement): void {
  const focused = document.activeElement;
  if (focused && focused !== document.body && focused.checkVisibility()) return;
  shelter = element;
  setCurrentFocusElement(element);
}
