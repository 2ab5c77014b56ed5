import { consume, consumeEvent, isEnterKey } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { releaseFocus, watchField } from './field-watch.ts';
import { setCurrentFocusElement } from './focus.ts';
import { KeyboardShortcut } from './keyboard-shortcut.ts';
import { createTextArea, type MultilineEditor, type MultilineOptions } from './multiline-editor.ts';
import { keepUndo } from './text-undo.ts';
import './editing.css';

/** Where the user wants to go on editing: '' for nowhere. */
export type MoveDirection = '' | 'forward' | 'backward';

/** What a key or a paste does to the run; anything else lets it go on. */
export type EditingOutcome = 'commit' | 'cancel' | 'move-forward' | 'move-backward';

export type CommitHandler<Context> = (
  element: HTMLElement,
  newText: string,
  oldText: string,
  context: Context,
  moveDirection: MoveDirection,
) => void;
export type CancelHandler<Context> = (element: HTMLElement, context: Context) => void;

/** The options of one run. Exactly one of the two handlers is called, once. */
export class EditingConfig<Context = unknown> {
  readonly context: Context;
  pasteHandler?: (event: ClipboardEvent) => EditingOutcome | undefined;
  /** Takes the place of the usual keys. */
  customFinishHandler?: (event: KeyboardEvent) => EditingOutcome | undefined;
  multilineOptions?: MultilineOptions;
  /** With Shift, Enter breaks the line. */
  canBreakLines = false;
  /** What an earlier run has left unsent: the field opens with it. Only a key takes it as it is. */
  begunText?: string;
  /**
   * Gets what is unsent when the user has neither taken nor given it up: the field has gone by itself, or the begun text
   * was only passed through. To the handlers nothing was typed then.
   */
  unsentHandler?: (text: string) => void;
  /** For several lines: whether whoever goes there is done. They may look at anything else meanwhile. */
  endsAt?: (focused: Element) => boolean;

  constructor(
    readonly commitHandler: CommitHandler<Context>,
    readonly cancelHandler: CancelHandler<Context>,
    context?: Context,
  ) {
    this.context = context as Context;
  }

  setPasteHandler(handler: (event: ClipboardEvent) => EditingOutcome | undefined): void {
    this.pasteHandler = handler;
  }

  setCustomFinishHandler(handler: (event: KeyboardEvent) => EditingOutcome | undefined): void {
    this.customFinishHandler = handler;
  }

  /** Has the text edited in a code editor inside the element; the caller removes it afterwards. */
  setMultilineOptions(
    initialValue: string,
    mode: string,
    theme: string,
    lineWrapping: boolean,
    smartIndent: boolean,
  ): void {
    this.multilineOptions = { initialValue, mode, theme, lineWrapping, smartIndent };
  }
}

/** A run that has begun. Both ways to end it are to be used only while it lasts. */
export interface EditingSession {
  commit(): void;
  cancel(): void;
  /** For a field that goes without the user's doing. */
  interrupt(): void;
  /** Fits the editor of several lines into an outer width, in px. */
  setWidth(width: number): void;
}

const editedElements = new Set<Element>();

/** Check boxes and radio buttons take no text: the keys beside them stay commands. */
const textFields =
  'input:not([type="checkbox"], [type="radio"]), textarea, iframe, .text-prompt, [role="textbox"]';

/** Whether keys that are pressed at the node belong to a text there. In the frame of an extension's page they may. */
export function isBeingEdited(node: Node | null | undefined): boolean {
  if (!node) return false;
  if (node instanceof Element && node.matches(textFields)) return true;
  for (const element of editedElements) if (element.contains(node)) return true;
  return false;
}

/** False when the element was marked, or not marked, already. */
export function markBeingEdited(element: Element, value: boolean): boolean {
  if (editedElements.has(element) === value) return false;
  element.classList.toggle('being-edited', value);
  if (value) editedElements.add(element);
  else editedElements.delete(element);
  return true;
}

/** Makes the element's text editable in its place. None when it is being edited already. */
export function startEditing<Context>(
  element: HTMLElement,
  config: EditingConfig<Context> = new EditingConfig<Context>(
    () => {},
    () => {},
  ),
): EditingSession | undefined {
  return markBeingEdited(element, true) ? new EditingRun(element, config) : undefined;
}

/** Room that the editor of several lines leaves at its right, for the scroll bar of what holds it. */
const multilineMargin = 30;

class EditingRun<Context> implements EditingSession {
  private readonly _editor: MultilineEditor | undefined;
  private readonly _oldText: string;
  private readonly _oldTabIndex: string | null;
  private _moveDirection: MoveDirection = '';
  private readonly _listeners = new AbortController();

  constructor(
    private readonly _element: HTMLElement,
    private readonly _config: EditingConfig<Context>,
  ) {
    this._oldTabIndex = _element.getAttribute('tabindex');
    const { multilineOptions: options, begunText } = _config;
    this._oldText = options?.initialValue ?? this._text();
    if (options) this._editor = this._openEditor({ ...options, initialValue: begunText ?? this._oldText });
    else {
      if (begunText !== undefined) this._setText(begunText);
      this._openField();
    }

    const { signal } = this._listeners;
    if (this._editor) {
      const onFocus = ({ target }: Event) => {
        if (_config.endsAt?.(target as Element)) this._leave();
      };
      document.addEventListener('focusin', onFocus, { signal });
    } else {
      watchField(_element, { left: () => this._leave(), takenAway: () => this.interrupt() }, signal);
    }
    _element.addEventListener('keydown', event => this._onKeyDown(event), { capture: true, signal });
    const { pasteHandler } = _config;
    if (pasteHandler) {
      const onPaste = (event: ClipboardEvent) => this._finish(pasteHandler(event), event);
      _element.addEventListener('paste', onPaste, { capture: true, signal });
    }
  }

  commit(): void {
    this._close();
    const { commitHandler, context } = this._config;
    commitHandler(this._element, this._text(), this._oldText, context, this._moveDirection);
  }

  cancel(): void {
    this._setText(this._oldText);
    this._close();
    this._config.cancelHandler(this._element, this._config.context);
  }

  interrupt(): void {
    const text = this._text();
    if (text !== this._oldText) this._config.unsentHandler?.(text);
    this.cancel();
  }

  setWidth(width: number): void {
    if (!this._editor) return;
    const { element } = this._editor;
    element.style.width = `${width - element.offsetLeft - multilineMargin}px`;
    this._editor.refresh();
  }

  private _openEditor(options: MultilineOptions): MultilineEditor {
    // Copying in the editor is the editor's affair, not that of the panel around it.
    this._element.addEventListener('copy', consumeEvent, { signal: this._listeners.signal });
    const editor = (Velsor.createMultilineEditor ?? createTextArea)(this._element, options);
    editor.element.classList.add('source-code');
    return editor;
  }

  private _openField(): void {
    const element = this._element;
    element.classList.add('editing');
    // Without it a browser leaves the last line feed when all is selected.
    if (element.textContent.endsWith('\n')) addLastLine(element);
    if (!isTextInput(element)) {
      element.contentEditable = 'plaintext-only';
      keepUndo(element, this._listeners.signal);
    }
    if (this._oldTabIndex === null || element.tabIndex < 0) element.tabIndex = 0;
    setCurrentFocusElement(element);
  }

  /** The user has gone on. */
  private _leave(): void {
    const { begunText, unsentHandler } = this._config;
    if (begunText === this._text()) {
      unsentHandler?.(begunText);
      this._setText(this._oldText);
    }
    this.commit();
  }

  /** Comes first in both endings: the handlers find the element as it was before the run. */
  private _close(): void {
    const element = this._element;
    markBeingEdited(element, false);
    this._listeners.abort();
    releaseFocus(element);
    if (this._editor) return;
    element.classList.remove('editing');
    element.querySelector(':scope > br:last-child')?.remove();
    if (!isTextInput(element)) element.removeAttribute('contenteditable');
    if (this._oldTabIndex === null) element.removeAttribute('tabindex');
    else element.setAttribute('tabindex', this._oldTabIndex);
    element.scrollTo(0, 0);
  }

  private _onKeyDown(event: KeyboardEvent): void {
    const { customFinishHandler } = this._config;
    this._finish(customFinishHandler ? customFinishHandler(event) : this._outcomeOf(event), event);
  }

  private _outcomeOf(event: KeyboardEvent): EditingOutcome | undefined {
    if (isComposing(event)) return undefined;
    if (isEnterKey(event) && event.shiftKey && this._config.canBreakLines) {
      // Without it Chromium puts a second line feed at the end.
      addLastLine(this._element);
      return undefined;
    }
    if (isEnterKey(event)) return !this._editor || hasCommandKeyOnly(event) ? 'commit' : undefined;
    if (event.key === 'Escape') return 'cancel';
    if (event.key !== 'Tab' || this._editor) return undefined;
    return event.shiftKey ? 'move-backward' : 'move-forward';
  }

  private _finish(outcome: EditingOutcome | undefined, event: KeyboardEvent | ClipboardEvent): void {
    switch (outcome) {
      case 'commit':
        this.commit();
        consume(event, true);
        break;
      case 'cancel':
        this.cancel();
        consume(event, true);
        break;
      case 'move-forward':
      case 'move-backward':
        this._moveDirection = outcome === 'move-forward' ? 'forward' : 'backward';
        // The Tab key takes the focus away, which commits.
        if (!(event instanceof KeyboardEvent && event.key === 'Tab')) this.commit();
    }
  }

  private _text(): string {
    if (this._editor) return this._editor.text();
    return isTextInput(this._element) ? this._element.value : this._element.textContent;
  }

  private _setText(text: string): void {
    if (this._editor) this._editor.setText(text);
    else if (isTextInput(this._element)) this._element.value = text;
    else this._element.textContent = text;
  }
}

/** The line after a last line feed. */
function addLastLine(element: HTMLElement): void {
  if (!(element.lastChild instanceof HTMLBRElement)) element.append(document.createElement('br'));
}

function isTextInput(element: HTMLElement): element is HTMLInputElement {
  return element instanceof HTMLInputElement && element.type === 'text';
}

function hasCommandKeyOnly(event: KeyboardEvent): boolean {
  return KeyboardShortcut.eventHasCtrlOrMeta(event) && !event.shiftKey && !event.altKey;
}
