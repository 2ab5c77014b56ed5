import './text-prompt.css';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { type AnchorBox, boxInWindow, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { isComposing, modifierKeys } from '../../foundation/page/keys.ts';
import { isInsertionCaretInside, rangeOfWord } from '../../foundation/page/nodes.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { type FieldEnd, releaseFocus, watchField } from '../../ui/input/field-watch.ts';
import { keepCaret, setCurrentFocusElement } from '../../ui/input/focus.ts';
import { TextUndo, type UndoStep, undoStepOfInput, undoStepOfKey } from '../../ui/input/text-undo.ts';
import { offerFocus } from '../../ui/input/typing.ts';
import { isCaretAtEndOf, isFocusOnFirstLine, isFocusOnLastLine } from './caret.ts';
import { SuggestBox, type SuggestBoxDelegate } from './suggest-box.ts';

/** The item at `selectedIndex`, by default the first, is proposed in the text; -1 proposes none. */
export type CompletionsReadyCallback = (completions: string[], selectedIndex?: number) => void;

/**
 * Finds whole words that begin with the text of the range, which ends at the caret. Forced, the user has
 * asked for them. Answers once, later, or not at all.
 */
export type CompletionSource = (
  proxyElement: HTMLElement,
  wordRange: Range,
  force: boolean,
  completionsReady: CompletionsReadyCallback,
) => void;

export interface TextPromptEvents {
  /** A suggestion shows in the text while the user moves through the list. */
  'text-prompt-item-applied': { itemText: string };
  /** The proposed rest of a word has become text. */
  'text-prompt-item-accepted': undefined;
}

/** All that separates the parts of an expression, so that members are completed after a full stop. */
const defaultStopCharacters = ' =:[({;,!+-*/&|^<>.';

/** No word reaches over them, whatever the text is. */
const lineCharacters = '\n\t';

/** Time to type on before completions are asked for, in ms. */
const completionDelay = 250;

/** Time for a click to set the caret, in ms. */
const selectionCheckDelay = 100;

/** The part of the text that the current completions would replace. */
interface EnteredWord {
  /** Follows the suggestions that take the word's place. */
  range: Range;
  /** As the user has typed it. */
  text: string;
}

/**
 * Makes an editable element a field that completes words while the user types: the rest of the likeliest one
 * stands grey behind the caret, all of them in a list. Listeners for keys and other events that bubble go to
 * the wrapper that `attach` returns, where the keys arrive that the prompt has no use for.
 */
export class TextPrompt extends VelsorObject<TextPromptEvents> implements SuggestBoxDelegate {
  static readonly Events = {
    ItemApplied: 'text-prompt-item-applied',
    ItemAccepted: 'text-prompt-item-accepted',
  } as const;

  /** Holds the proposed rest of the word. It counts as text. */
  autoCompleteElement: HTMLElement | undefined;
  protected _element!: HTMLElement;
  private _undo!: TextUndo;
  private readonly _completionStopCharacters: string;
  private _proxyElement: HTMLElement | undefined;
  private _proxyElementDisplay = 'inline-block';
  private _suggestBoxClassName: string | undefined;
  private _suggestBox: SuggestBox | undefined;
  private _disableDefaultSuggestionForEmptyInput = false;
  private _elementListeners = new AbortController();
  /** The element's own, as long as `attachAndStartEditing` has put another in its place. */
  private _oldTabIndex: string | null | undefined;
  private _completeTimeout: number | undefined;
  private _selectionTimeout: number | undefined;
  /** To the questions for completions. */
  private readonly _answers = new NewestOnly();
  private _enteredWord: EnteredWord | undefined;
  /** What all items of the latest list begin with. */
  private _commonPrefix: string | undefined;

  constructor(
    private readonly _loadCompletions: CompletionSource,
    stopCharacters = defaultStopCharacters,
  ) {
    super();
    this._completionStopCharacters = stopCharacters + lineCharacters;
  }

  /** From the next `attach` on there is a list beside the text. */
  setSuggestBoxEnabled(className: string): void {
    this._suggestBoxClassName = className;
  }

  /** From the next `attach` on the wrapper is a block. */
  renderAsBlock(): void {
    this._proxyElementDisplay = 'block';
  }

  /** Nothing is proposed to somebody who has not typed yet. */
  disableDefaultSuggestionForEmptyInput(): void {
    this._disableDefaultSuggestionForEmptyInput = true;
  }

  /** None while detached. */
  get proxyElement(): HTMLElement | undefined {
    return this._proxyElement;
  }

  /** For an element that can be edited already. Returns its new wrapper. */
  attach(element: HTMLElement): HTMLElement {
    if (this._proxyElement) throw new Error('Cannot attach an attached TextPrompt');
    this._element = element;
    this._undo = new TextUndo(element);
    const proxy = element.ownerDocument.createElement('span');
    proxy.style.display = this._proxyElementDisplay;
    element.before(proxy);
    proxy.append(element);
    this._proxyElement = proxy;

    element.classList.add('text-prompt');
    this._elementListeners = new AbortController();
    const { signal } = this._elementListeners;
    element.addEventListener('keydown', event => void this.onKeyDown(event), { signal });
    element.addEventListener('beforeinput', event => this._inputComes(event), { signal });
    element.addEventListener('input', event => this._inputCame(event as InputEvent), { signal });
    element.addEventListener('compositionstart', () => this.clearAutoComplete(), { signal });
    element.addEventListener('wheel', event => this.onMouseWheel(event), { signal, passive: false });
    element.addEventListener('selectstart', () => this._selectStart(), { signal });
    if (this._suggestBoxClassName !== undefined) {
      this._suggestBox = new SuggestBox(this, element, this._suggestBoxClassName);
    }
    return proxy;
  }

  /** Also makes the element editable, and gives it the focus, until `detach`; `end` hears when that is due. */
  attachAndStartEditing(element: HTMLElement, end?: FieldEnd): HTMLElement {
    const proxy = this.attach(element);
    this._oldTabIndex = element.getAttribute('tabindex');
    element.classList.add('editing');
    element.contentEditable = 'plaintext-only';
    if (end) watchField(element, end, this._elementListeners.signal);
    if (element.tabIndex < 0) element.tabIndex = 0;
    setCurrentFocusElement(element);
    if (!this.text) this.autoCompleteSoon();
    return proxy;
  }

  /** Leaves only what the user has typed in the element, and gives the focus back. */
  detach(): void {
    const proxy = this._proxyElement;
    if (!proxy) return;
    const element = this._element;
    this.clearAutoComplete(true);
    clearTimeout(this._selectionTimeout);
    this._elementListeners.abort();
    this._stopEditing();
    this._suggestBox?.removeFromElement();
    proxy.replaceWith(element);
    this._proxyElement = undefined;
    element.classList.remove('text-prompt');
    releaseFocus(element);
  }

  private _stopEditing(): void {
    if (this._oldTabIndex === undefined) return;
    if (this._oldTabIndex === null) this._element.removeAttribute('tabindex');
    else this._element.setAttribute('tabindex', this._oldTabIndex);
    this._element.classList.remove('editing');
    this._element.removeAttribute('contenteditable');
    this._oldTabIndex = undefined;
  }

  /** With the proposed rest of a word; `clearAutoComplete` takes that away. */
  get text(): string {
    return this._element.textContent;
  }

  set text(text: string) {
    this._removeSuggestionAids();
    // Without a line break an empty element could not hold the caret.
    this._element.replaceChildren(text || this._element.ownerDocument.createElement('br'));
    // The focus follows the caret, and somebody may be typing elsewhere.
    if (this._hasFocus) this.moveCaretToEndOfPrompt();
    else offerFocus({ focus: () => this.moveCaretToEndOfPrompt() });
    this._element.scrollIntoView({ block: 'nearest' });
  }

  private get _hasFocus(): boolean {
    return this._element.contains(this._element.ownerDocument.activeElement);
  }

  isCaretInsidePrompt(): boolean {
    return isInsertionCaretInside(this._element);
  }

  isCaretAtEndOfPrompt(): boolean {
    return isCaretAtEndOf(this._element, this.autoCompleteElement);
  }

  isCaretOnFirstLine(): boolean {
    return isFocusOnFirstLine(this._element);
  }

  isCaretOnLastLine(): boolean {
    return isFocusOnLastLine(this._element);
  }

  moveCaretToEndOfPrompt(): void {
    this._selection()?.collapse(this._element, this._element.childNodes.length);
  }

  private _selection(): Selection | null {
    return this._element.ownerDocument.getSelection();
  }

  /** Returns whether the key was handled; it is consumed then. */
  onKeyDown(event: KeyboardEvent): boolean {
    // The input method's text is not to be touched until it is done.
    if (isComposing(event)) return false;
    const isHandled = this._handleKey(event);
    if (isHandled) consume(event, true);
    return isHandled;
  }

  /** Text may come without a key: pasted from a menu, dropped, spoken. It takes the proposal's place as any other. */
  private _inputComes(event: InputEvent): void {
    if (event.isComposing) return;
    const step = undoStepOfInput(event);
    if (step) {
      event.preventDefault();
      this._goBackOrForth(step);
      return;
    }
    if (this.autoCompleteElement) {
      this.clearAutoComplete();
      this.autoCompleteSoon();
    }
    this._undo.changeComes(event.inputType);
  }

  /** Programs that type for the user announce nothing. What they have written into the word stays. */
  private _inputCame({ inputType, isComposing }: InputEvent): void {
    if (this.autoCompleteElement) {
      this.autoCompleteElement.remove();
      this.autoCompleteElement = undefined;
      this.hideSuggestBox();
      this.autoCompleteSoon();
    }
    if (!isComposing) this._undo.changed(inputType);
  }

  private _goBackOrForth(step: UndoStep): void {
    this.clearAutoComplete(true);
    this.hideSuggestBox();
    this._undo[step]();
  }

  onMouseWheel(_event: WheelEvent): void {}

  /** Returns whether Tab has done its work here; else it moves the focus. */
  tabKeyPressed(_event: KeyboardEvent): boolean {
    this._completeCommonPrefix();
    return true;
  }

  /** For the keys that neither completion nor list want. Returns whether the key was handled. */
  defaultKeyHandler(_event: KeyboardEvent, force = false): boolean {
    this.clearAutoComplete();
    this.autoCompleteSoon(force);
    return false;
  }

  private _handleKey(event: KeyboardEvent): boolean {
    const { key } = event;
    if (modifierKeys.has(key)) return false;
    const undoStep = undoStepOfKey(event);
    if (undoStep) {
      this._goBackOrForth(undoStep);
      return true;
    }
    // Shift+Tab is the way out for those who have no mouse.
    if (key === 'ArrowLeft' || key === 'Home' || (key === 'Tab' && event.shiftKey)) {
      this._removeSuggestionAids();
      return false;
    }
    if (key === 'ArrowRight' || key === 'End') {
      if (this.isCaretAtEndOfPrompt()) return this.acceptAutoComplete();
      this._removeSuggestionAids();
      return false;
    }
    if (key === 'Tab' && this.tabKeyPressed(event)) return true;
    if (key === 'Escape' && this.isSuggestBoxVisible()) {
      this._removeSuggestionAids();
      return true;
    }
    if (key === ' ' && event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey) {
      this.defaultKeyHandler(event, true);
      return true;
    }
    if (this.isSuggestBoxVisible() && this._suggestBox!.keyPressed(event)) return true;
    return this.defaultKeyHandler(event);
  }

  /** The user sets the caret or selects with the mouse. */
  private _selectStart(): void {
    clearTimeout(this._selectionTimeout);
    this._removeSuggestionAids();
    this._selectionTimeout = window.setTimeout(() => {
      if (!this._hasFocus || this.isCaretInsidePrompt() || !this._selection()?.isCollapsed) return;
      this.moveCaretToEndOfPrompt();
      this.autoCompleteSoon();
    }, selectionCheckDelay);
  }

  isSuggestBoxVisible(): boolean {
    return this._suggestBox?.visible() ?? false;
  }

  hideSuggestBox(): void {
    this._suggestBox?.hide();
  }

  private _removeSuggestionAids(): void {
    this.clearAutoComplete();
    this.hideSuggestBox();
  }

  /** Takes the proposal back: what the user has typed stands as it was. */
  clearAutoComplete(includeTimeout = false): void {
    if (includeTimeout) {
      clearTimeout(this._completeTimeout);
      this._completeTimeout = undefined;
    }
    this._answers.forget();
    const proposal = this.autoCompleteElement;
    if (!proposal) return;
    const beginning = proposal.previousSibling;
    proposal.remove();
    this.autoCompleteElement = undefined;
    if (!this._enteredWord?.text || !(beginning instanceof Text)) return;
    const { text } = this._enteredWord;
    this._enteredWord = undefined;
    // The node stays: by it, the caret is found again when somebody comes back.
    beginning.data = text;
    // The focus follows the caret, also when it is on its way to another element.
    if (!this._hasFocus) return;
    this._selection()?.collapse(beginning, text.length);
    keepCaret();
  }

  /** A completion that is scheduled already comes at its own time, unless the user asks for one. */
  autoCompleteSoon(force = false): void {
    if (force) {
      clearTimeout(this._completeTimeout);
      this._completeTimeout = undefined;
    }
    const delay = this.isSuggestBoxVisible() || force ? 0 : completionDelay;
    this._completeTimeout ??= window.setTimeout(() => this.complete(force), delay);
  }

  complete(force = false): void {
    this.clearAutoComplete(true);
    const selection = this._selection();
    if (!selection?.rangeCount) return;
    const { startContainer, startOffset } = selection.getRangeAt(0);
    const wordRange = (direction: 'backward' | 'forward') =>
      rangeOfWord(startContainer, startOffset, this._completionStopCharacters, this._element, direction);

    const isOutOfPlace = !force && !this.isCaretAtEndOfPrompt() && !this.isSuggestBoxVisible();
    if (isOutOfPlace || !this.isCaretInsidePrompt() || (!force && String(wordRange('forward')))) {
      this.hideSuggestBox();
      return;
    }
    const word = wordRange('backward');
    const ready: CompletionsReadyCallback = (completions, selectedIndex) =>
      this._completionsReady(word, completions, selectedIndex);
    this._loadCompletions(this._proxyElement!, word, force, this._answers.callback(ready));
  }

  private _completionsReady(word: Range, completions: string[], proposedIndex = 0): void {
    if (!completions.length) {
      this.hideSuggestBox();
      return;
    }

    const selection = this._selection()!;
    // Somebody else has the focus by now.
    if (!this._element.contains(selection.focusNode)) return;
    const selected = selection.getRangeAt(0);
    const range = word.cloneRange();
    range.setEnd(selected.endContainer, selected.endOffset);
    const text = String(range);
    const typed = String(word);
    // The caret has moved on.
    if (typed + String(selected) !== text) return;

    const isEmpty = this._disableDefaultSuggestionForEmptyInput && !this.text;
    const selectedIndex = isEmpty ? -1 : proposedIndex;
    const isAtEnd = this.isCaretAtEndOfPrompt();
    this._enteredWord = { range, text };
    if (this._suggestBox) {
      const anchorBox = this._measureStart(range);
      this._suggestBox.updateSuggestions(anchorBox, completions, selectedIndex, !isAtEnd, text);
    }
    if (selectedIndex < 0) return;
    this._commonPrefix = commonPrefixOf(completions, typed.length);
    if (isAtEnd) this._propose(completions[selectedIndex], typed.length);
  }

  private _measureStart(range: Range): AnchorBox {
    const mark = createElementWithClass('span');
    mark.textContent = '\u200b';
    const start = range.cloneRange();
    start.collapse(true);
    start.insertNode(mark);
    const box = boxInWindow(mark);
    mark.remove();
    return box;
  }

  /** The item takes the word's place; what the user has not typed of it is grey, behind the caret. */
  private _propose(item: string, typedLength: number): void {
    const { range } = this._enteredWord!;
    const typed = replaceRange(range, item.slice(0, typedLength));
    this.autoCompleteElement = createElementWithClass('span', 'auto-complete-text');
    this.autoCompleteElement.contentEditable = 'false';
    this.autoCompleteElement.textContent = item.slice(typedLength);
    typed.after(this.autoCompleteElement);
    this._selection()!.collapse(typed, typedLength);
  }

  private _completeCommonPrefix(): void {
    const prefix = this._commonPrefix;
    const entered = this._enteredWord?.text;
    if (!this.autoCompleteElement || !prefix || !entered || !prefix.startsWith(entered)) return;
    if (!this.isSuggestBoxVisible()) {
      this.acceptAutoComplete();
      return;
    }
    this.autoCompleteElement.textContent = prefix.slice(entered.length);
    this._acceptProposal(true);
  }

  /** Keeps what the list or the grey text proposes. Returns whether there was anything. */
  acceptAutoComplete(): boolean {
    const isAccepted = this.isSuggestBoxVisible() && this._suggestBox!.acceptSuggestion();
    return isAccepted || this._acceptProposal();
  }

  acceptSuggestion(): void {
    this._acceptProposal();
  }

  /** A common prefix is only a step on the way: the list goes on with it. */
  private _acceptProposal(isPrefix = false): boolean {
    const proposal = this.autoCompleteElement;
    if (!proposal?.isConnected) return false;
    const text = new Text(proposal.textContent);
    proposal.replaceWith(text);
    this.autoCompleteElement = undefined;
    this._selection()!.collapse(text, text.length);
    if (isPrefix) {
      this.autoCompleteSoon(true);
    } else {
      this.hideSuggestBox();
      this.dispatchEventToListeners('text-prompt-item-accepted');
    }
    return true;
  }

  applySuggestion(completionText: string, isIntermediateSuggestion?: boolean): void {
    const word = this._enteredWord;
    if (!word) return;
    const text = replaceRange(word.range, completionText);
    this.autoCompleteElement?.remove();
    this.autoCompleteElement = undefined;
    const selection = this._selection()!;
    if (isIntermediateSuggestion) {
      selection.setBaseAndExtent(text, Math.min(word.text.length, text.length), text, text.length);
      this.dispatchEventToListeners('text-prompt-item-applied', { itemText: completionText });
    } else {
      selection.collapse(text, text.length);
    }
  }
}

/** The range covers the new text afterwards. */
function replaceRange(range: Range, text: string): Text {
  const node = new Text(text);
  range.deleteContents();
  range.insertNode(node);
  range.selectNodeContents(node);
  return node;
}

/** The items differ at most behind the result. An item that only ends earlier does not shorten it. */
function commonPrefixOf(items: string[], typedLength: number): string {
  let prefix = items[0];
  for (const item of items) {
    const end = Math.min(prefix.length, item.length);
    for (let i = typedLength; i < end; i++) {
      if (prefix[i] === item[i]) continue;
      prefix = prefix.slice(0, i);
      break;
    }
  }
  return prefix;
}
