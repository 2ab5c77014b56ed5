import type { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { oneOf, optionalTextOf, textOf, type Unread } from '../../protocol/foreign.ts';
import type { UILocation } from '../../workspace/locations.ts';
import type { CSSStyleDeclaration, StyleCallback } from './css-style-declaration.ts';
import { type PropertyPayload, type PropertyStatus, rangeOf } from './payloads.ts';

const statuses = Object.values(CSSAgent.CSSPropertyStatus);

/** One declaration of a style. An edit answers with a new style and leaves this record, but for its text. */
export class CSSProperty {
  constructor(
    readonly ownerStyle: CSSStyleDeclaration | null | undefined,
    /** Its place in the owner style, by which edits name it. */
    readonly index: number,
    readonly name: string,
    readonly value: string,
    /** Without its exclamation mark. */
    readonly priority: string,
    readonly status: PropertyStatus,
    readonly parsedOk: boolean,
    readonly implicit: boolean,
    /** As it stands in the sheet. */
    public text?: string,
    public range?: TextRange,
  ) {}

  static parsePayload(
    ownerStyle: CSSStyleDeclaration | undefined,
    index: number,
    payload: Unread<PropertyPayload>,
  ): CSSProperty {
    return new CSSProperty(
      ownerStyle,
      index,
      textOf(payload.name),
      textOf(payload.value),
      textOf(payload.priority),
      oneOf(payload.status, statuses) ?? 'style',
      payload.parsedOk === undefined || Boolean(payload.parsedOk),
      Boolean(payload.implicit),
      optionalTextOf(payload.text),
      rangeOf(payload.range),
    );
  }

  get propertyText(): string {
    return this.text ?? (this.name && this._textWith(this.value));
  }

  /** It counts for the style. */
  get isLive(): boolean {
    return this.active || this.styleBased;
  }

  get active(): boolean {
    return this.status === 'active';
  }

  /** The page has worked it out, as it does the longhands of a shorthand; it is not in the sheet's text. */
  get styleBased(): boolean {
    return this.status === 'style';
  }

  /** A later declaration of the same style overrides it. */
  get inactive(): boolean {
    return this.status === 'inactive';
  }

  get disabled(): boolean {
    return this.status === 'disabled';
  }

  /**
   * Replaces the declaration at this index, or inserts the text there. An empty text removes it; any other
   * switches a disabled one on. Throws where the style cannot be edited.
   */
  setText(propertyText: string, majorChange: boolean, overwrite: boolean, callback?: StyleCallback): void {
    if (!this.ownerStyle) throw new Error('No ownerStyle for property');
    const styleId = this._ownerStyleId(this.ownerStyle);
    const reply = this.ownerStyle._beginEdit(majorChange, style => {
      if (style && majorChange) Velsor.cssModel._endStep();
      if (style) this.text = propertyText;
      const edited = style?.propertyAt(this.index);
      if (edited && this.disabled && propertyText.trim()) edited.setDisabled(false, callback);
      else callback?.(style);
    });
    CSSAgent.setPropertyText(styleId, this.index, propertyText, overwrite, reply);
  }

  /** Keeps name and priority. */
  setValue(newValue: string, majorChange: boolean, overwrite: boolean, callback?: StyleCallback): void {
    this.setText(this._textWith(newValue), majorChange, overwrite, callback);
  }

  /** A minor change for whoever follows the sheet, and yet a step of the undo. */
  setDisabled(disabled: boolean, callback?: StyleCallback): void {
    if (!this.ownerStyle || disabled === this.disabled) {
      callback?.(this.ownerStyle ?? null);
      return;
    }
    const styleId = this._ownerStyleId(this.ownerStyle);
    const reply = this.ownerStyle._beginEdit(false, style => {
      if (style) Velsor.cssModel._endStep();
      style?._endSmallChanges();
      callback?.(style);
    });
    CSSAgent.toggleProperty(styleId, this.index, disabled, reply);
  }

  /** Where the name begins, or where the value has its last character. */
  uiLocation(forName: boolean): UILocation | null {
    const { range } = this;
    const header = this.ownerStyle?.parentRule?.header();
    if (!range || !header?.resourceURL()) return null;
    const rawLocation = forName
      ? header.locationInSource(range.startLine, range.startColumn)
      : header.locationInSource(range.endLine, range.endColumn - (this.text?.endsWith(';') ? 2 : 1));
    return Velsor.cssModel.rawLocationToUILocation(rawLocation);
  }

  private _ownerStyleId({ id }: CSSStyleDeclaration): object {
    if (!id) throw new Error('No owner style id');
    return id;
  }

  private _textWith(value: string): string {
    return `${this.name}: ${value}${this.priority && ` !${this.priority}`};`;
  }
}
