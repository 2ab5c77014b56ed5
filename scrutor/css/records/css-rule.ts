import type { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { optionalTextOf, recordOf, textOf, type Unread } from '../../protocol/foreign.ts';
import { CSSLocation } from './css-location.ts';
import { CSSMedia } from './css-media.ts';
import { CSSStyleDeclaration } from './css-style-declaration.ts';
import type { CSSStyleSheetHeader } from './css-style-sheet-header.ts';
import {
  type CSSItemId,
  entriesOf,
  itemIdOf,
  originOf,
  type RulePayload,
  rangeOf,
  type SelectorPayload,
  type StylePayload,
  type StyleSheetOrigin,
} from './payloads.ts';

export interface CSSSelector {
  value: string;
  /** In the sheet's own text. */
  range?: TextRange;
}

export class CSSRule {
  /** A rule without one cannot be edited. */
  readonly id: CSSItemId | undefined;
  readonly selectors: readonly CSSSelector[];
  readonly selectorText: string;
  readonly sourceURL: string | undefined;
  readonly origin: StyleSheetOrigin;
  /** Whoever edits the style puts the new one here. */
  style: CSSStyleDeclaration;
  /** The queries that enclose the rule. */
  readonly media: readonly CSSMedia[] | undefined;
  /** Of the first selector; none where the rule's sheet is unknown or has no address. */
  readonly rawLocation: CSSLocation | undefined;

  private constructor(
    payload: Unread<RulePayload>,
    /** The indices of the selectors that match the node that the rule was fetched for. */
    public matchingSelectors: number[] | undefined,
  ) {
    this.id = itemIdOf(payload.ruleId);
    this.selectors = entriesOf<SelectorPayload>(
      recordOf<RulePayload['selectorList']>(payload.selectorList).selectors,
    ).map(({ value, range }) => ({
      value: textOf(value),
      range: rangeOf(range),
    }));
    this.selectorText = this.selectors.map(selector => selector.value).join(', ');
    this.sourceURL = optionalTextOf(payload.sourceURL);
    this.origin = originOf(payload.origin);
    this.style = CSSStyleDeclaration.parsePayload(recordOf<StylePayload>(payload.style));
    this.style.parentRule = this;
    this.media = payload.media ? CSSMedia.parseMediaArrayPayload(payload.media) : undefined;
    const url = this.resourceURL();
    this.rawLocation = url
      ? new CSSLocation(url, this.lineNumberInSource(0), this.columnNumberInSource(0))
      : undefined;
  }

  static parsePayload(payload: Unread<RulePayload>, matchingSelectors?: number[]): CSSRule {
    return new CSSRule(payload, matchingSelectors);
  }

  get isUserAgent(): boolean {
    return this.origin === 'user-agent';
  }

  get isUser(): boolean {
    return this.origin === 'user';
  }

  /** It was added here, not by the page. */
  get isViaScrutor(): boolean {
    return this.origin === 'scrutor';
  }

  get isRegular(): boolean {
    return this.origin === 'regular';
  }

  /** Which of the rules was this one when its sheet was another: the page may have added or removed some before it. */
  successorAmong(rules: readonly CSSRule[]): CSSRule | undefined {
    const headOf = ({ id, selectorText, media }: CSSRule) =>
      [id?.styleSheetId, selectorText, ...(media ?? []).map(({ text }) => text)].join('\n');
    const likeness = ({ id, style }: CSSRule) =>
      (style.cssText === this.style.cssText ? 2 : 0) +
      (JSON.stringify(id) === JSON.stringify(this.id) ? 1 : 0);
    return rules.filter(rule => headOf(rule) === headOf(this)).sort((a, b) => likeness(b) - likeness(a))[0];
  }

  header(): CSSStyleSheetHeader | undefined {
    return this.id && Velsor.cssModel.styleSheetHeaderForId(this.id.styleSheetId);
  }

  resourceURL(): string {
    return this.header()?.resourceURL() ?? '';
  }

  /** 0 where the selector's place is not known. */
  lineNumberInSource(selectorIndex: number): number {
    return this._selectorLocation(selectorIndex)?.lineNumber ?? 0;
  }

  columnNumberInSource(selectorIndex: number): number | undefined {
    return this._selectorLocation(selectorIndex)?.columnNumber;
  }

  /** All of its records that hold a place in the text of the rule's own sheet. */
  placesInSheet(): { range?: TextRange }[] {
    const queries = this.media?.filter(
      ({ parentStyleSheetId }) => parentStyleSheetId === this.id?.styleSheetId,
    );
    return [...this.selectors, ...(queries ?? []), this.style, ...this.style.allProperties];
  }

  private _selectorLocation(selectorIndex: number): CSSLocation | undefined {
    const range = this.selectors[selectorIndex]?.range;
    return range && this.header()?.locationInSource(range.startLine, range.startColumn);
  }
}
