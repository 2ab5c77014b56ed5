import { createElementWithClass } from '../foundation/page/elements.ts';
import { consume, consumeEvent } from '../foundation/page/events.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import './breakpoints-list.css';

/** The box at the start of a breakpoint's row. A click on it does not count as a click on the row. */
export function createBreakpointCheckbox(
  checked: boolean,
  onToggle: (checked: boolean) => void,
): HTMLInputElement {
  const checkbox = createElementWithClass('input', 'checkbox-elem');
  checkbox.type = 'checkbox';
  checkbox.checked = checked;
  checkbox.addEventListener('click', event => {
    consume(event);
    onToggle(checkbox.checked);
  });
  checkbox.addEventListener('dblclick', consumeEvent);
  return checkbox;
}

/**
 * Takes the backend's answers to one click of the user: the boxes show the wish, so a refusal has to be said. Once is
 * enough, however many breakpoints the click has changed.
 */
export function refusalReporter(): (error: string | null) => void {
  let isReported = false;
  return error => {
    if (!error || isReported) return;
    isReported = true;
    Velsor.showErrorMessage(UIString('The breakpoint could not be changed: %s', error));
  };
}

/** Marks the row of the breakpoint at which the page is paused: one row at a time. */
export class HitMark {
  private _row: Element | undefined;

  /** Without a row nothing is marked. */
  moveTo(row: Element | undefined): void {
    this.clear();
    this._row = row;
    row?.classList.add('breakpoint-hit');
  }

  clear(): void {
    this._row?.classList.remove('breakpoint-hit');
    this._row = undefined;
  }
}
