import type { TextEditorModel } from './text-editor-model.ts';

export interface TokenRecord<Type extends string = string> {
  startColumn: number;
  /** Belongs to the token. It may lie at or past the line's length, when the token took in the line's end. */
  endColumn: number;
  token: Type;
}

export type BraceType = 'brace-start' | 'brace-end' | 'block-start' | 'block-end';

/** What the highlighter knows of a line. Conditions are kept as JSON text, and are equal when their texts are. */
export interface LineHighlight {
  readonly preConditionStringified: string;
  /** Only when the line is complete. */
  postConditionStringified?: string;
  /** Only while the line is partly done: the condition at `lastHighlightedColumn`. */
  midConditionStringified?: string;
  lastHighlightedColumn?: number;
  /** In column order, without overlaps and without the brackets. */
  readonly ranges: TokenRecord[];
  /** In column order. */
  readonly braces: TokenRecord<BraceType>[];
}

export const highlightAttribute = 'highlight';

/** Nothing for a line that is not highlighted or lies outside the text. */
export function highlightOf(model: TextEditorModel, lineNumber: number): LineHighlight | undefined {
  return model.getAttribute(lineNumber, highlightAttribute) as LineHighlight | undefined;
}

export function isBraceType(type: string): type is BraceType {
  return type === 'brace-start' || type === 'brace-end' || type === 'block-start' || type === 'block-end';
}
