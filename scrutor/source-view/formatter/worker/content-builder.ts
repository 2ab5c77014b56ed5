import type { FormatterMappingPayload } from '../../../workspace/formatter-source-mapping.ts';

/**
 * Writes the parts of a text anew, in their order, and notes where they have gone. Between them stands what the
 * builder adds; what stood there before is dropped, but for the line feeds, which the kinds of builders count.
 */
export class FormattedContentBuilder {
  private readonly _pieces: string[] = [];
  private _length = 0;
  private _nestingLevel = 0;
  private readonly _indentations = [''];
  /** Where the last part ends in the text. */
  private _end = 0;
  /** The latest pair of the mapping, without the offsets. */
  private _lastOriginal = 0;
  private _lastFormatted = 0;

  constructor(
    private readonly _text: string,
    private readonly _mapping: FormatterMappingPayload,
    private readonly _originalOffset: number,
    private readonly _formattedOffset: number,
    private readonly _indentString: string,
  ) {}

  increaseNestingLevel(): void {
    this._nestingLevel++;
  }

  decreaseNestingLevel(): void {
    if (this._nestingLevel > 0) this._nestingLevel--;
  }

  content(): string {
    return this._pieces.join('');
  }

  protected _write(text: string): void {
    this._pieces.push(text);
    this._length += text.length;
  }

  protected _writeIndentation(): void {
    const level = this._nestingLevel;
    this._indentations[level] ??= this._indentString.repeat(level);
    this._write(this._indentations[level]);
  }

  /** A part of the text as it is. */
  protected _copy(start: number, end: number): void {
    if (start - this._lastOriginal !== this._length - this._lastFormatted) {
      this._mapping.original.push(this._originalOffset + start);
      this._mapping.formatted.push(this._formattedOffset + this._length);
      this._lastOriginal = start;
      this._lastFormatted = this._length;
    }
    this._write(this._text.slice(start, end));
    this._end = end;
  }

  /** All that comes between the last part and the given end, and that part's rest. */
  protected _copyUpTo(end: number): void {
    this._write(this._text.slice(this._end, end));
    this._end = end;
  }

  /** Between the last part and the one that begins here. In a script U+2028 and U+2029 end lines too. */
  protected _lineFeedsBefore(start: number): number {
    let count = 0;
    for (let i = this._end; i < start; i++) if ('\n\u2028\u2029'.includes(this._text[i])) count++;
    return count;
  }
}
