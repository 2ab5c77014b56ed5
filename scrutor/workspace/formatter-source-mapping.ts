import { upperBound } from '../foundation/lists.ts';

/** Line and column, both from 0. */
export type FormatterLocation = [line: number, column: number];

/** Leads from a text to its pretty-printed form and back. A missing column is the line's start. */
export interface FormatterSourceMapping {
  originalToFormatted(line: number, column?: number): FormatterLocation;
  formattedToOriginal(line: number, column?: number): FormatterLocation;
}

/**
 * Offsets that belong together, in ascending order, beginning with 0 and 0. Up to the next pair both texts
 * advance in step.
 */
export interface FormatterMappingPayload {
  original: number[];
  formatted: number[];
}

export class IdentityFormatterSourceMapping implements FormatterSourceMapping {
  originalToFormatted(line: number, column = 0): FormatterLocation {
    return [line, column];
  }

  formattedToOriginal(line: number, column = 0): FormatterLocation {
    return [line, column];
  }
}

/** Takes the line endings of both texts, as `lineEndings` lists them. */
export class FormatterSourceMappingImpl implements FormatterSourceMapping {
  constructor(
    private readonly _originalLineEndings: readonly number[],
    private readonly _formattedLineEndings: readonly number[],
    private readonly _mapping: FormatterMappingPayload,
  ) {}

  originalToFormatted(line: number, column = 0): FormatterLocation {
    const position = locationToPosition(this._originalLineEndings, line, column);
    const { original, formatted } = this._mapping;
    return positionToLocation(this._formattedLineEndings, convert(original, formatted, position));
  }

  formattedToOriginal(line: number, column = 0): FormatterLocation {
    const position = locationToPosition(this._formattedLineEndings, line, column);
    const { original, formatted } = this._mapping;
    return positionToLocation(this._originalLineEndings, convert(formatted, original, position));
  }
}

/** The start of the text for a line that lies beyond its end. */
export function locationToPosition(lineEndings: readonly number[], line: number, column: number): number {
  if (line > lineEndings.length) return 0;
  return line > 0 ? lineEndings[line - 1] + 1 + column : column;
}

export function positionToLocation(lineEndings: readonly number[], position: number): FormatterLocation {
  const line = upperBound(lineEndings, position - 1);
  return [line, line > 0 ? position - lineEndings[line - 1] - 1 : position];
}

/** White space that is gone leads to what comes after it. */
function convert(from: readonly number[], to: readonly number[], position: number): number {
  const index = upperBound(from, position) - 1;
  const converted = to[index] + position - from[index];
  return index + 1 < to.length ? Math.min(converted, to[index + 1]) : converted;
}
