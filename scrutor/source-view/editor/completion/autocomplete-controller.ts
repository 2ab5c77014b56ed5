import { AnchorBox } from '../../../foundation/page/elements.ts';
import { isComposing } from '../../../foundation/page/keys.ts';
import type { CompletionDictionary } from '../../../foundation/text/completion-dictionary.ts';
import { SuggestBox, type SuggestBoxDelegate } from '../../../grids/prompt/suggest-box.ts';
import type { EditorComponent, Update } from '../component.ts';
import { isWordChar, textToWords } from '../text-utils.ts';
import { changedWords } from './changed-words.ts';

/** Rows of the box that are in view at once. */
const rowsInView = 6;

/** Longer texts get no dictionary: counting their words takes a second for every 5 MB. */
const longestCompletedText = 500_000;

/** Completes words from a dictionary that holds the words of the text, each as often as it stands there. */
export class AutocompleteController implements SuggestBoxDelegate {
  private _dictionary: CompletionDictionary | undefined;
  /** Completion is open as long as there is one. */
  private _suggestBox: SuggestBox | undefined;
  /** From the start of the word to the caret. */
  private _prefixRange = { from: 0, to: 0 };
  private _anchorBox: AnchorBox | undefined;
  private _currentSuggestion = '';

  constructor(
    private readonly _component: EditorComponent,
    private readonly _element: HTMLElement,
  ) {}

  /** Without one, nothing is completed. The dictionary that was there keeps its words. */
  setDictionary(dictionary: CompletionDictionary | undefined): void {
    this.finishAutocomplete();
    const { doc } = this._component;
    this._dictionary = doc.length > longestCompletedText ? undefined : dictionary;
    if (this._dictionary) this._addWords(doc.iterLines());
  }

  /** To be told of every change, also when the whole text is set. */
  followWords({ startState, state, changes }: Update): void {
    if (state.doc.length > longestCompletedText) this.setDictionary(undefined);
    if (!this._dictionary) return;
    const changed = changedWords(startState.doc, state.doc, changes);
    for (const word of completableWords(changed.old)) this._dictionary.removeWord(word);
    this._addWords(changed.new);
  }

  private _addWords(lines: Iterable<string>): void {
    for (const word of completableWords(lines)) this._dictionary!.addWord(word);
  }

  /** Opens the box for the word at the caret, or keeps it open with what fits now. */
  autocomplete(): void {
    const { state, doc } = this._component;
    const { head, empty } = state.selection.main;
    const word = this._wordAt(head);
    const dictionary = this._dictionary;
    if (!dictionary || !empty || state.readOnly || !word) {
      this.finishAutocomplete();
      return;
    }
    this._prefixRange = { from: word.from, to: head };
    const prefix = doc.sliceString(word.from, head);
    const words = wordsFor(dictionary, prefix, doc.sliceString(word.from, word.to));
    if (!this._suggestBox) {
      this._suggestBox = new SuggestBox(this, this._element, 'generic-suggest', rowsInView);
      this._anchorBox = this._caretBox();
    }
    this._suggestBox.updateSuggestions(this._anchorBox, words, 0, true, prefix);
    if (!this._suggestBox.visible()) this.finishAutocomplete();
  }

  finishAutocomplete(): void {
    this._suggestBox?.removeFromElement();
    this._suggestBox = undefined;
    this._anchorBox = undefined;
  }

  /** Whether the key was meant for the box. */
  keyDown(event: KeyboardEvent): boolean {
    const box = this._suggestBox;
    if (!box || isComposing(event)) return false;
    if (event.key === 'Tab') box.acceptSuggestion();
    else if (event.key !== 'Escape') return box.keyPressed(event);
    this.finishAutocomplete();
    return true;
  }

  /** Moving through the list leaves the text alone. */
  applySuggestion(suggestion: string): void {
    this._currentSuggestion = suggestion;
  }

  acceptSuggestion(): void {
    const { from, to } = this._prefixRange;
    this.finishAutocomplete();
    const insert = this._currentSuggestion;
    if (to - from === insert.length) return;
    this._component.dispatch({
      changes: { from, to, insert },
      selection: { anchor: from + insert.length },
      userEvent: 'input.complete',
    });
  }

  /** The box goes with its word, and out of view with it. */
  scrolled(): void {
    if (!this._suggestBox) return;
    const line = this._component.doc.lineAt(this._component.state.selection.main.head).number - 1;
    if (line < this._component.firstVisibleLine() || line > this._component.lastVisibleLine()) {
      this.finishAutocomplete();
      return;
    }
    this._anchorBox = this._caretBox();
    this._suggestBox.setPosition(this._anchorBox);
  }

  /** After every edit and every move of the caret. */
  updated(update: Update): void {
    if (isSingleCharacter(update)) {
      this.autocomplete();
      return;
    }
    const { head } = this._component.state.selection.main;
    const { from, to } = this._prefixRange;
    if (head < from || head > to) this.finishAutocomplete();
  }

  private _caretBox(): AnchorBox | undefined {
    const box = this._component.view?.coordsAtPos(this._component.state.selection.main.head);
    return box ? new AnchorBox(box.left, box.top, 0, box.bottom - box.top) : undefined;
  }

  /** The word that ends at the position or goes on behind it. */
  private _wordAt(position: number): { from: number; to: number } | undefined {
    const line = this._component.doc.lineAt(position);
    let [start, end] = [position - line.from, position - line.from];
    while (isWordChar(line.text.charAt(start - 1))) start--;
    while (isWordChar(line.text.charAt(end))) end++;
    return line.from + start < position ? { from: line.from + start, to: line.from + end } : undefined;
  }
}

function* completableWords(lines: Iterable<string>): Generator<string> {
  for (const line of lines) for (const word of textToWords(line)) if (!/^\d/.test(word)) yield word;
}

/** The most frequent first, the shorter ones of equals first. The place at the caret does not count as a use. */
function wordsFor(dictionary: CompletionDictionary, prefix: string, wordAtCaret: string): string[] {
  const isKnown = dictionary.hasWord(wordAtCaret);
  if (isKnown) dictionary.removeWord(wordAtCaret);
  const words = dictionary.wordsWithPrefix(prefix);
  if (isKnown) dictionary.addWord(wordAtCaret);
  return words.sort((a, b) => dictionary.wordCount(b) - dictionary.wordCount(a) || a.length - b.length);
}

/** Whether the user has typed or deleted one character. */
function isSingleCharacter({ changes, transactions }: Update): boolean {
  const isTyped = transactions.some(
    transaction => transaction.isUserEvent('input.type') || transaction.isUserEvent('delete'),
  );
  let length = 0;
  changes.iterChanges((from, to, _from, _to, inserted) => {
    length += Math.max(to - from, inserted.length);
  });
  return isTyped && length === 1;
}
