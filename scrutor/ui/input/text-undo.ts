import { consume } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import { rangeBoundaryForOffset } from '../../foundation/page/nodes.ts';
import { KeyboardShortcut } from './keyboard-shortcut.ts';

/** What a field held at one time. */
interface State {
  text: string;
  content: Node[];
  /** Characters before the caret. */
  caret: number;
}

/** Older ones are forgotten. */
const maxStates = 200;

/** Such inputs, when they follow each other, make one step. */
const characterInputs = ['insertText', 'deleteContentBackward', 'deleteContentForward'];

/**
 * The texts that an editable element has had. The browser's own undo repeats changes of nodes backwards: once a
 * script has replaced one of them, as completions do, it puts the pieces together wrongly. It also goes back beyond
 * the beginning of an edit, into the one before.
 */
export class TextUndo {
  private readonly _states: State[] = [];
  private _position = -1;
  /** The latest input, unless the user has gone to another place since. */
  private _latestInput: string | undefined;

  /** There is nothing in the element but what undo may bring back. */
  constructor(private readonly _element: HTMLElement) {
    this.changeComes();
  }

  /** To be called before a change of the user: what a script has written meanwhile is a step of its own. */
  changeComes(inputType?: string): void {
    if (this._isMoving(inputType)) return;
    const last = this._states[this._position];
    const caret = this._caret();
    if (this._element.textContent !== last?.text) this._push(this._state());
    else if (last.caret === caret) return;
    else last.caret = caret;
    this._latestInput = undefined;
  }

  /** To be called after it. */
  changed(inputType: string): void {
    const state = this._state();
    if (state.text === this._states[this._position].text) return;
    const isTypedOn = inputType === this._latestInput && characterInputs.includes(inputType);
    if (isTypedOn || this._isMoving(inputType)) this._position--;
    this._push(state);
    this._latestInput = inputType;
  }

  undo(): void {
    this.changeComes();
    this._goTo(this._position - 1);
  }

  redo(): void {
    this.changeComes();
    this._goTo(this._position + 1);
  }

  /** A text that the mouse moves is taken out first and then inserted. */
  private _isMoving(inputType: string | undefined): boolean {
    return inputType === 'insertFromDrop' && this._latestInput === 'deleteByDrag';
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
    this._latestInput = undefined;
    const element = this._element;
    element.replaceChildren(...state.content.map(node => node.cloneNode(true)));
    const { container, offset } = rangeBoundaryForOffset(element, state.caret);
    element.ownerDocument.getSelection()!.collapse(container, offset);
    // Until it has laid out the new content, Firefox hands keys to the page instead of the element.
    element.getBoundingClientRect();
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

export type UndoStep = 'undo' | 'redo';

/** What a key asks for, if it is one of those for undo and redo. */
export function undoStepOfKey(event: KeyboardEvent): UndoStep | undefined {
  const { makeKey, makeKeyFromEvent, Modifiers } = KeyboardShortcut;
  const { CtrlOrMeta, Shift } = Modifiers;
  const key = makeKeyFromEvent(event);
  if (key === makeKey('z', CtrlOrMeta)) return 'undo';
  return key === makeKey('z', CtrlOrMeta | Shift) || key === makeKey('y', CtrlOrMeta) ? 'redo' : undefined;
}

/** The same for an input, which the browser's own menu may have caused. */
export function undoStepOfInput({ inputType }: InputEvent): UndoStep | undefined {
  return inputType === 'historyUndo' ? 'undo' : inputType === 'historyRedo' ? 'redo' : undefined;
}

/** From now on undo and redo lead through the element's texts, back to the one that it has now. */
export function keepUndo(element: HTMLElement, signal: AbortSignal): void {
  const undo = new TextUndo(element);
  const onKeyDown = (event: KeyboardEvent) => {
    const step = isComposing(event) ? undefined : undoStepOfKey(event);
    if (!step) return;
    consume(event, true);
    undo[step]();
  };
  const onBeforeInput = (event: InputEvent) => {
    const step = undoStepOfInput(event);
    if (step) {
      event.preventDefault();
      undo[step]();
    } else if (!event.isComposing) undo.changeComes(event.inputType);
  };
  const onInput = (event: Event) => {
    const { inputType, isComposing } = event as InputEvent;
    if (!isComposing) undo.changed(inputType);
  };
  element.addEventListener('keydown', onKeyDown, { signal });
  element.addEventListener('beforeinput', onBeforeInput, { signal });
  element.addEventListener('input', onInput, { signal });
}
