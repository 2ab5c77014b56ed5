import type { FormatterMappingPayload } from '../../../workspace/formatter-source-mapping.ts';

/** What the worker is asked for. It answers in the order of the requests. */
export type FormatterRequest =
  { method: 'format'; params: FormatParams } | { method: 'outline'; params: OutlineParams };

export interface FormatParams {
  mimeType: string;
  /** Its lines end with "\n" alone. */
  content: string;
  /** Four blanks when it is missing or empty. */
  indentString?: string;
}

/** The one answer to "format". */
export interface FormattedContent {
  content: string;
  mapping: FormatterMappingPayload;
}

export interface OutlineParams {
  /** None for a script whose text could not be had. */
  content: string | null;
}

/** "outline" is answered in parts. The first one whose index is the total is the last one. */
export interface OutlineChunk {
  chunk: FunctionOutline[];
  total: number;
  /** Counts from 1. */
  index: number;
}

export interface FunctionOutline {
  /** Where its name stands, or the word "function" when that comes after the name; both from 0. */
  line: number;
  column: number;
  name: string;
  /** As written between and with the parentheses, with one blank after each comma and no other. */
  arguments: string;
}
