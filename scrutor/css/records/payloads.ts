/*
 * Describes what the backend sends about styles, and reads the parts that several records share.
 * The interfaces vanish at run time and so prove nothing about a reply; the functions below take
 * unknown values and check them. What they cannot read becomes undefined or a default, and none of
 * them reports it.
 */
import { TextRange, type TextRangeRecord } from '../../foundation/text/text-range.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { idOf, isRecord, listOf, numberOf, oneOf, recordOf, type Unread } from '../../protocol/foreign.ts';

/**
 * Derived from the agent's constant, the same one that `originOf` checks against at run time.
 */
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

export interface ShorthandPayload {
  name: string;
  value: string;
}

export interface StylePayload {
  styleId?: CSSItemId;
  cssProperties: PropertyPayload[];
  shorthandEntries?: ShorthandPayload[];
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

export interface SelectorPayload {
  value: string;
  range?: TextRangeRecord;
}

export interface RulePayload {
  ruleId?: CSSItemId;
  selectorList: { selectors: SelectorPayload[] };
  sourceURL?: string;
  origin: StyleSheetOrigin;
  style: StylePayload;
  media?: MediaPayload[];
}

export interface RuleMatchPayload {
  rule: RulePayload;
  /**
   * Places in the rule's `selectorList`, from 0: where only b of "a, b" matches, this is [1].
   */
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
  if (!isRecord(value)) return undefined;
  const styleSheetId = idOf(value.styleSheetId);
  // The spread keeps the fields that only the backend knows. The id has to follow it, or the raw
  // one would win: { styleSheetId: 7, ordinal: 2 } becomes { styleSheetId: '7', ordinal: 2 }.
  return styleSheetId === undefined ? undefined : { ...value, styleSheetId };
}

export function originOf(value: unknown): StyleSheetOrigin {
  return oneOf(value, Object.values(CSSAgent.StyleSheetOrigin)) ?? 'regular';
}

/**
 * Only a value that is no record gives undefined. An empty record gives a range from 0:0 to 0:0.
 */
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
export function entriesOf<Payload extends object>(value: unknown): Unread<Payload>[] {
  // [null, x] becomes [{}, x], so x keeps index 1.
  return listOf(value).map(recordOf<Payload>);
}
