import type { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { oneOf, optionalTextOf, recordsOf, textOf, type Unread } from '../../protocol/foreign.ts';
import type { CSSStyleSheetHeader } from './css-style-sheet-header.ts';
import { type MediaPayload, rangeOf } from './payloads.ts';

export type MediaSource = (typeof CSSMedia.Source)[keyof typeof CSSMedia.Source];

/** A media query that applies to a rule. */
export class CSSMedia {
  /** Where a query stands: in the `media` attribute of a sheet's element, or in an at-rule. */
  static readonly Source = {
    LINKED_SHEET: 'linkedSheet',
    INLINE_SHEET: 'inlineSheet',
    MEDIA_RULE: 'mediaRule',
    IMPORT_RULE: 'importRule',
  } as const;

  readonly text: string;
  /** None where the backend names a source that is not known here. */
  readonly source: MediaSource | undefined;
  readonly sourceURL: string;
  /** In the text of the parent sheet. */
  range: TextRange | undefined;
  readonly parentStyleSheetId: string | undefined;

  private constructor(payload: Unread<MediaPayload>) {
    this.text = textOf(payload.text);
    this.source = oneOf(payload.source, Object.values(CSSMedia.Source));
    this.sourceURL = textOf(payload.sourceURL);
    this.range = rangeOf(payload.range);
    this.parentStyleSheetId = optionalTextOf(payload.parentStyleSheetId);
  }

  static parsePayload(payload: Unread<MediaPayload>): CSSMedia {
    return new CSSMedia(payload);
  }

  static parseMediaArrayPayload(payloads: unknown): CSSMedia[] {
    return recordsOf<MediaPayload>(payloads)?.map(CSSMedia.parsePayload) ?? [];
  }

  header(): CSSStyleSheetHeader | null {
    return Velsor.cssModel.styleSheetHeaderForId(this.parentStyleSheetId) ?? null;
  }

  lineNumberInSource(): number | undefined {
    return this.range && this.header()?.lineNumberInSource(this.range.startLine);
  }

  columnNumberInSource(): number | undefined {
    return this.range && this.header()?.columnNumberInSource(this.range.startLine, this.range.startColumn);
  }
}
