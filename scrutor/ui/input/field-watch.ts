import { dropFocusOf, goOnTo, keepCaret, restoreFocusFromElement } from './focus.ts';
import { hasJustPressedTab, isUserActing } from './user-input.ts';

/** What becomes of the text in a field that has lost the keyboard. */
export interface FieldEnd {
  /** The user has gone elsewhere in this window; to `goal`, where that can take the focus and is no frame. */
  left(goal?: HTMLElement): void;
  /** The field has gone without the user's doing. Nobody has meant the text that is in it. */
  takenAway(): void;
}

let cover: HTMLElement | undefined;
let isUserLeaving = false;

/**
 * For what comes up over the whole window: a field waits below it as it does for another window. It is left when the
 * focus then goes on elsewhere.
 */
export function coverFieldsWith(element: HTMLElement, show: () => void): void {
  const coverBefore = cover;
  cover = element;
  keepCaret();
  try {
    show();
  } finally {
    cover = coverBefore;
  }
}

/**
 * Reports each time that the field, or whatever has the focus inside it, loses the keyboard. Another window does not
 * count: the browser gives the focus back to the field when the user returns.
 */
export function watchField(field: HTMLElement, end: FieldEnd, signal?: AbortSignal): void {
  let ownCover: HTMLElement | undefined;
  // With the whole page, the page around it has hidden the field: to the user that is as good as a click there.
  const isTakenAway = () => !isUserActing() && !field.checkVisibility() && document.body.checkVisibility();
  const leaveFor = (goal: HTMLElement) => {
    // Whatever has come in the field's place has the focus already.
    if (isTakenAway()) {
      end.takenAway();
      return;
    }
    isUserLeaving = true;
    try {
      goOnTo(goal, () => end.left(goal));
    } finally {
      isUserLeaving = false;
    }
  };
  // A field that was hidden with the whole page never hears in Firefox that the user has gone on elsewhere.
  const onFocusIn = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || field.contains(target) || ownCover?.contains(target)) return;
    document.removeEventListener('focusin', onFocusIn);
    leaveFor(target);
  };
  const onFocus = () => document.addEventListener('focusin', onFocusIn, { signal });
  const onBlur = ({ relatedTarget }: FocusEvent) => {
    if (cover) {
      ownCover = cover;
      return;
    }
    document.removeEventListener('focusin', onFocusIn);
    const goal = relatedTarget instanceof HTMLElement ? relatedTarget : undefined;
    if (field.contains(document.activeElement) || (goal && field.contains(goal))) return;
    if (goal) {
      leaveFor(goal);
      return;
    }
    if (isUserActing()) {
      end.left();
      return;
    }
    // The browser reports the loss before it takes a field out of the page.
    queueMicrotask(() => {
      if (signal?.aborted) return;
      if (isTakenAway()) end.takenAway();
      else end.left();
    });
  };
  field.addEventListener('focus', onFocus, { capture: true, signal });
  field.addEventListener('blur', onBlur, { capture: true, signal });
  if (field.contains(document.activeElement)) onFocus();
}

/**
 * For a field that closes while it has the focus: that goes back to where it was before. Unless a frame has taken it, or
 * the field has closed by itself: then the user may still be typing, and elsewhere plain letters are commands.
 */
export function releaseFocus(field: HTMLElement): void {
  // The browser takes the focus where the user wants it, and who comes back from there finds that the field has closed.
  // Only those that the Tab key leads through belong together.
  if (isUserLeaving && !hasJustPressedTab()) return;
  if (isUserLeaving || isUserActing()) restoreFocusFromElement(field);
  else dropFocusOf(field);
}
