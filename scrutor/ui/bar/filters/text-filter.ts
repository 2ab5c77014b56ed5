/*
 * Wraps a text field, and on request a check box for regular expressions, and turns the text into
 * a case-insensitive expression for its owner to match with. Typing, ticking the box and
 * `setValue` all lead to one method, which compiles the text, marks the field and then notifies
 * listeners. The compiled expression is kept, so reading it costs nothing between changes.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { createPlainTextSearchRegex } from '../../../foundation/text/search-expression.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import { setCurrentFocusElement } from '../../input/focus.ts';
import type { FilterUI, FilterUIEvents } from './filter-bar.ts';

export class TextFilterUI extends VelsorObject<FilterUIEvents> implements FilterUI {
  readonly element = createElementWithClass('div', 'filter-text-filter');
  private readonly _input: HTMLInputElement;
  private readonly _regexCheckBox: HTMLInputElement | undefined;
  private _regex: RegExp | undefined;

  constructor(supportRegex?: boolean) {
    super();
    this._input = createChild(this.element, 'input', 'search-replace toolbar-replace-control');
    this._input.type = 'text';
    this._input.id = 'filter-input-field';
    this._input.placeholder = UIString('Filter');
    this._input.addEventListener('mousedown', () => setCurrentFocusElement(this._input));
    const evaluate = () => this._valueChanged();
    this._input.addEventListener('input', evaluate);
    // Leaving the field after typing evaluates the same text again, so listeners may be told
    // without a new value.
    this._input.addEventListener('change', evaluate);
    // Leaves `_regexCheckBox` undefined, which makes `isRegex` false and the text literal.
    if (!supportRegex) return;

    this.element.classList.add('supports-regex');
    this._regexCheckBox = createChild(this.element, 'input');
    this._regexCheckBox.type = 'checkbox';
    this._regexCheckBox.id = 'text-filter-regex';
    this._regexCheckBox.addEventListener('change', evaluate);
    const label = createChild(this.element, 'label');
    label.htmlFor = this._regexCheckBox.id;
    label.textContent = UIString('Regex');
  }

  /** Also while the text is no valid regular expression. */
  isActive(): boolean {
    return this._input.value !== '';
  }

  value(): string {
    return this._input.value;
  }

  setValue(text: string): void {
    this._input.value = text;
    // Setting `value` by script fires neither `input` nor `change`.
    this._valueChanged();
  }

  /** None while there is no text, and while the text is no valid regular expression. Ignores case. */
  regex(): RegExp | undefined {
    return this._regex;
  }

  /** Whether the text is an expression of the user's own, which may take for ever: see `ExpressionSearch`. */
  isRegex(): boolean {
    return this._regexCheckBox?.checked ?? false;
  }

  private _valueChanged(): void {
    // Compiled before the event goes out, so that listeners calling `regex()` get the new
    // expression.
    this._regex = this._compile(this._input.value);
    // An empty field has no expression either but is not marked; '(' with the box ticked is.
    this._input.classList.toggle('filter-text-invalid', this.isActive() && !this._regex);
    this.dispatchEventToListeners('FilterChanged');
  }

  private _compile(text: string): RegExp | undefined {
    if (!text) return undefined;
    if (!this.isRegex()) return createPlainTextSearchRegex(text, 'i');
    try {
      // Throws on bad syntax, which is normal halfway through typing. Without the `g` flag, `test`
      // keeps no position between calls.
      return new RegExp(text, 'i');
    } catch {
      return undefined;
    }
  }
}
