import { CSSMetadata } from '../../css/css-metadata.ts';
import { consume, isEnterKey } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import type { MoveDirection } from '../../ui/input/editing.ts';
import { restoreURLs } from '../rows/property-value.ts';
import type { StylePropertyTreeElement } from '../rows/style-property-tree-element.ts';
import { keywordsForProperty } from '../vocabulary/css-keywords.ts';
import { CSSPropertyPrompt } from './css-property-prompt.ts';
import { type Commit, leavesRow, planMove } from './editor-move.ts';

export type Field = 'name' | 'value';

/** The pause in typing after which a value is tried out in the page, in ms. */
const previewDelay = 100;

/** One edit of the name or the value of a row, from the opening of the field to its commit or cancel. */
export class DeclarationEditor {
  private readonly _element: HTMLElement;
  private readonly _prompt: CSSPropertyPrompt;
  private readonly _listeners = new AbortController();
  private readonly _endEdit: () => void;
  private readonly _previousContent: string;
  private readonly _hadChildren: boolean;
  private readonly _wasExpanded: boolean;
  private _previewTimer: number | undefined;
  private _previewedText: string | undefined;

  constructor(
    private readonly _row: StylePropertyTreeElement,
    private readonly _field: Field,
  ) {
    const isEditingName = _field === 'name';
    const element = isEditingName ? _row.nameElement : _row.valueElement;
    const listItem = _row.listItemElement!;
    this._element = element;
    this._previousContent = isEditingName ? element.textContent : shownValue(_row);
    element.textContent = this._previousContent;
    this._hadChildren = _row.hasChildren;
    this._wasExpanded = _row.expanded;
    _row.hasChildren = false;
    listItem.classList.add('child-editing');
    listItem.scrollIntoView({ block: 'nearest' });
    this._endEdit = _row.section.pane.marks.beginEdit({ element, cancel: () => this._cancel() });

    this._prompt = isEditingName
      ? new CSSPropertyPrompt(CSSMetadata.cssPropertiesMetainfo)
      : new CSSPropertyPrompt(keywordsForProperty(_row.nameElement.textContent), () => this._preview());
    const proxy = this._prompt.attachAndStartEditing(element, {
      left: () => this._commit(''),
      takenAway: () => this._cancel(),
    });
    const { signal } = this._listeners;
    proxy.addEventListener('keydown', event => this._onKeyDown(event), { signal });
    if (isEditingName) proxy.addEventListener('paste', event => this._onPasteIntoName(event), { signal });
    else proxy.addEventListener('input', () => this._previewSoon(), { signal });
    listItem.addEventListener('mousedown', event => this._onPress(event), { signal });
    window.getSelection()?.selectAllChildren(element);
  }

  // What the user does

  /** Only the keys that the prompt has no use for come here. */
  private _onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event)) return;
    const direction = this._directionOf(event);
    if (direction) this._commit(direction);
    else if (event.key === 'Escape') this._cancel();
    else {
      // Keys that type nothing can still take the grey rest of a word away.
      if (this._field === 'value') this._previewSoon();
      return;
    }
    consume(event, true);
  }

  private _directionOf(event: KeyboardEvent): MoveDirection {
    if (isEnterKey(event)) return 'forward';
    if (event.key === 'Tab') return event.shiftKey ? 'backward' : 'forward';
    if (this._field === 'name') return event.key === ':' ? 'forward' : '';
    if (event.key === ';') return endsInsideText(this._textBeforeCaret()) ? '' : 'forward';
    const erasesAtStart =
      event.key === 'Backspace' && window.getSelection()?.isCollapsed && !this._textBeforeCaret();
    return erasesAtStart && this._row.isNew ? 'backward' : '';
  }

  private _textBeforeCaret(): string {
    const selection = window.getSelection();
    if (!selection?.rangeCount) return '';
    const range = selection.getRangeAt(0).cloneRange();
    range.collapse(true);
    range.setStart(this._element, 0);
    return String(range);
  }

  /** On the other field of the row, which opens at once: the browser would take the focus from it again. */
  private _onPress(event: MouseEvent): void {
    const pressedField = this._row.fieldAt(event.target);
    // A right click is for the menu of what it meets, such as a link.
    if (event.button || event.defaultPrevented || !pressedField || pressedField === this._field) return;
    event.preventDefault();
    this._commit(this._field === 'name' ? 'forward' : 'backward');
  }

  /** A whole declaration fills both fields. */
  private _onPasteIntoName(event: ClipboardEvent): void {
    const [, name, value] = /^([^:]*):(.*)$/s.exec(event.clipboardData?.getData('text/plain') ?? '') ?? [];
    if (name === undefined) return;
    event.preventDefault();
    this._prompt.clearAutoComplete();
    const { nameElement, valueElement } = this._row;
    const isSplitPaste = value.trim() !== valueElement.textContent;
    nameElement.textContent = name.trim();
    if (isSplitPaste) valueElement.textContent = value.trim();
    this._commit('forward', isSplitPaste);
  }

  // What becomes of it

  private _previewSoon(): void {
    clearTimeout(this._previewTimer);
    this._previewTimer = window.setTimeout(() => this._preview(), previewDelay);
  }

  /** With a semicolon the text could be several declarations, of which a cancel would take only one back. */
  private _preview(): void {
    clearTimeout(this._previewTimer);
    const { text } = this._prompt;
    if (text.includes(';') || text === (this._previewedText ?? this._previousContent)) return;
    this._previewedText = text;
    this._row.writer.preview(`${this._row.nameElement.textContent}: ${text.trim()}`);
  }

  private _cancel(): void {
    this._close();
    this._row.writer.revert();
  }

  private _commit(direction: MoveDirection, isSplitPaste = false): void {
    const row = this._row;
    const input = this._prompt.text;
    this._close();
    // The grey rest of a word counts, and has gone with the prompt.
    this._element.textContent = input;

    const commit: Commit = { row, field: this._field, direction, input, isSplitPaste };
    const move = planMove(commit);
    const isChanged = row.isNew ? endsNewRow(commit) : input !== this._previousContent || isSplitPaste;
    const isTypedBack = !row.isNew && this._previewedText !== undefined;
    if (!isChanged && !isTypedBack) {
      if (!row.isNew) row.updateTitle();
      move();
      return;
    }
    const { section } = row;
    section._afterUpdate = move;
    if (isChanged) row.writer.commit(textOf(commit));
    else row.writer.revert();
    section.keepKeysForMove(direction, () => {
      if (section._afterUpdate === move) section._afterUpdate = undefined;
    });
  }

  private _close(): void {
    const row = this._row;
    clearTimeout(this._previewTimer);
    this._listeners.abort();
    this._prompt.detach();
    row.hasChildren = this._hadChildren;
    if (this._wasExpanded) row.expand();
    row.listItemElement?.classList.remove('child-editing');
    this._endEdit();
  }
}

/** The value as the row shows it, colours in their format, but with its addresses in full. */
function shownValue(row: StylePropertyTreeElement): string {
  const text = row.valueElement.textContent;
  return row.isNew ? text : restoreURLs(text, row.value);
}

/** A new row is not sent while the user goes back and forth between its two fields. */
function endsNewRow(commit: Commit): boolean {
  const { field, direction, input, isSplitPaste } = commit;
  return isSplitPaste || leavesRow(commit) || (field === 'value' ? !direction : !input.trim());
}

/** Empty for a declaration that is to go. */
function textOf({ row, field, input, isSplitPaste }: Commit): string {
  const name = row.nameElement.textContent;
  const isTyped = field === 'value' || row.isNew || isSplitPaste;
  const value = isTyped ? row.valueElement.textContent : row.value;
  return !input.trim() || (row.isNew && !value.trim()) ? '' : `${name.trim()}: ${value.trim()}`;
}

/** In a string, or in an address without quotes, such as "url(data:image/png;base64,". */
function endsInsideText(text: string): boolean {
  const closed =
    /^(?:url\((?!\s*["'])[^)]*\)|"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|(?!url\((?!\s*["']))[^"'])*/is;
  return text.replace(closed, '') !== '';
}
