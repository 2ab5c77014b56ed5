import { TextRange, type TextRangeRecord } from '../../foundation/text/text-range.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { isRecord, numberOf, oneOf } from '../../protocol/foreign.ts';

export type StyleSheetOrigin = (typeof CSSAgent.StyleSheetOrigin)[keyof typeof CSSAgent.StyleSheetOrigin];
export type PropertyStatus = (typeof CSSAgent.CSSPropertyStatus)[keyof typeof CSSAgent.CSSPropertyStatus];

/** Names a rule or a style. It holds more, which only the backend reads: hand it back as it came. */
export interface CSSItemId {
  styleSheetId: string;
}

export interface PropertyPayload {
  name: string;
  value: string;
  priority?: string;
  status?: PropertyStatus;
  parsedOk?: boolean;
  implicit?: boolean;
  text?: string;
  range?: TextRangeRecord;
}

export interface StylePayload {
  styleId?: CSSItemId;
  cssProperties: PropertyPayload[];
  shorthandEntries?: { name: string; value: string }[];
  cssText?: string;
  range?: TextRangeRecord;
  width?: string;
  height?: string;
}

export interface MediaPayload {
  text: string;
  source: string;
  sourceURL?: string;
  range?: TextRangeRecord;
  parentStyleSheetId?: string;
}

export interface RulePayload {
  ruleId?: CSSItemId;
  selectorList: { selectors: { value: string; range?: TextRangeRecord }[] };
  sourceURL?: string;
  origin: StyleSheetOrigin;
  style: StylePayload;
  media?: MediaPayload[];
}

export interface RuleMatchPayload {
  rule: RulePayload;
  matchingSelectors: number[];
}

export interface HeaderPayload {
  styleSheetId: string;
  frameId: string;
  sourceURL: string;
  sourceMapURL?: string;
  origin: StyleSheetOrigin;
  title?: string;
  disabled?: boolean;
  hasSourceURL?: boolean;
  isInline?: boolean;
  startLine?: number;
  startColumn?: number;
}

export function itemIdOf(value: unknown): CSSItemId | undefined {
  return isRecord(value) && typeof value.styleSheetId === 'string'
    ? (value as unknown as CSSItemId)
    : undefined;
}

export function originOf(value: unknown): StyleSheetOrigin {
  return oneOf(value, Object.values(CSSAgent.StyleSheetOrigin)) ?? 'regular';
}

export function rangeOf(value: unknown): TextRange | undefined {
  if (!isRecord(value)) return undefined;
  const { startLine, startColumn, endLine, endColumn } = value;
  return new TextRange(
    numberOf(startLine, 0),
    numberOf(startColumn, 0),
    numberOf(endLine, 0),
    numberOf(endColumn, 0),
  );
}

/** For lists whose places mean something: an entry that is no record becomes an empty one. */
export function entriesOf<Payload extends object>(value: Payload[] | undefined): Partial<Payload>[] {
  return Array.isArray(value) ? value.map(entry => (isRecord(entry) ? entry : {})) : [];
}
