import type { CSSMetadata } from '../../css/css-metadata.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import { type CompletionsReadyCallback, TextPrompt } from '../../grids/prompt/text-prompt.ts';
import { handleElementValueModifications, StyleValueDelimiters } from '../../ui/input/value-stepping.ts';
import { mostUsedOf } from '../vocabulary/css-keywords.ts';

/** Completes the name or the value of a declaration, and steps the numbers in a value. */
export class CSSPropertyPrompt extends TextPrompt {
  /** `_onValueChosen` makes it the prompt of a value. It is called after each step and each keyword from the list. */
  constructor(
    private readonly _cssCompletions: CSSMetadata,
    private readonly _onValueChosen?: () => void,
  ) {
    super(
      (_proxy, word, force, ready) => this._buildPropertyCompletions(word, force, ready),
      StyleValueDelimiters,
    );
    this.setSuggestBoxEnabled('generic-suggest');
    if (!_onValueChosen) return;
    this.disableDefaultSuggestionForEmptyInput();
    this.addEventListener('text-prompt-item-applied', _onValueChosen);
    this.addEventListener('text-prompt-item-accepted', _onValueChosen);
  }

  /** Tab, either way, takes what is proposed and goes on to the row. So does Enter, unless it chooses from the list. */
  override onKeyDown(event: KeyboardEvent): boolean {
    if (isComposing(event)) return false;
    if (this._stepValue(event)) return true;
    const hasChoice = this.isSuggestBoxVisible() && this.autoCompleteElement?.textContent !== '';
    if (event.key !== 'Tab' && (!isEnterKey(event) || hasChoice)) return super.onKeyDown(event);
    this.acceptAutoComplete();
    return false;
  }

  override onMouseWheel(event: WheelEvent): void {
    this._stepValue(event);
  }

  /** A row of the list has been chosen, and stands in the text already. */
  override acceptSuggestion(): void {
    this.dispatchEventToListeners('text-prompt-item-accepted');
  }

  /** Keywords are not stepped, even those that are numbers: the arrows walk through their list. */
  private _stepValue(event: KeyboardEvent | WheelEvent): boolean {
    if (!this._onValueChosen) return false;
    const isKeyword = (word: string) => this._cssCompletions.keySet().has(word.toLowerCase());
    return handleElementValueModifications(event, this._element, this._onValueChosen, isKeyword);
  }

  private _buildPropertyCompletions(word: Range, force: boolean, ready: CompletionsReadyCallback): void {
    const prefix = String(word).toLowerCase();
    const isEmptyValue = this._onValueChosen && !this.text;
    const completions = prefix || force || isEmptyValue ? this._cssCompletions.startsWith(prefix) : [];
    ready(completions, mostUsedOf(completions));
  }
}
