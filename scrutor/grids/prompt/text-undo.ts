import { rangeBoundaryForOffset } from '../../foundation/page/nodes.ts';

/** What a field held at one time. */
interface State {
  text: string;
  content: Node[];
  /** Characters before the caret. */
  caret: number;
}

/** Older ones are forgotten. */
const maxStates = 200;

/**
 * The texts that an editable element has had. The browser's own undo repeats changes of nodes backwards: once a
 * script has replaced one of them, as completions do, it puts the pieces together wrongly.
 */
export class TextUndo {
  private readonly _states: State[] = [];
  private _position = -1;
  /** 1 while the user types on, -1 while characters are being deleted one by one, else undefined. */
  private _run: number | undefined;

  /** There is nothing in the element but what undo may bring back. */
  constructor(private readonly _element: HTMLElement) {
    this.changeComes();
  }

  /** To be called before a change of the user: what a script has written meanwhile is a step of its own. */
  changeComes(): void {
    const last = this._states[this._position];
    const caret = this._caret();
    if (this._element.textContent !== last?.text) this._push(this._state());
    else if (last.caret === caret) return;
    else last.caret = caret;
    this._run = undefined;
  }

  /** To be called after it. Characters that follow each other make one step. */
  changed(): void {
    const state = this._state();
    const last = this._states[this._position];
    if (state.text === last.text) return;
    const growth = state.text.length - last.text.length;
    if (growth === this._run) this._position--;
    this._push(state);
    this._run = Math.abs(growth) === 1 ? growth : undefined;
  }

  undo(): void {
    this.changeComes();
    this._goTo(this._position - 1);
  }

  redo(): void {
    this.changeComes();
    this._goTo(this._position + 1);
  }

  private _push(state: State): void {
    this._states.splice(this._position + 1, Number.POSITIVE_INFINITY, state);
    if (this._states.length > maxStates) this._states.shift();
    this._position = this._states.length - 1;
  }

  private _goTo(position: number): void {
    const state = this._states[position];
    if (!state) return;
    this._position = position;
    this._run = undefined;
    const element = this._element;
    element.replaceChildren(...state.content.map(node => node.cloneNode(true)));
    const { container, offset } = rangeBoundaryForOffset(element, state.caret);
    element.ownerDocument.getSelection()!.collapse(container, offset);
    element.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'historyUndo' }));
  }

  private _state(): State {
    const content = [...this._element.childNodes].map(node => node.cloneNode(true));
    return { text: this._element.textContent, content, caret: this._caret() };
  }

  private _caret(): number {
    const element = this._element;
    const selection = element.ownerDocument.getSelection();
    const focus = selection?.focusNode;
    // Beside the text nodes there is only the place at the end. Chromium reports a wrong one after the first paste.
    if (!focus || focus === element || !element.contains(focus)) return element.textContent.length;
    const range = element.ownerDocument.createRange();
    range.setStart(element, 0);
    range.setEnd(focus, selection.focusOffset);
    return String(range).length;
  }
}
