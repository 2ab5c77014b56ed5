import { type FormatResult, type Formatters, format, vsprintf } from './format.ts';

/**
 * Every text that the user reads passes through here, in English. The template is a constant, since it is
 * also the key under which a translation would be found; what comes from outside is a substitution.
 */
export function UIString(template: string, ...substitutions: unknown[]): string {
  return vsprintf(template, substitutions);
}

/** `format` for texts that the user reads: for sentences with links or other elements in them, say. */
export function formatLocalized<Substitution, Piece, Result>(
  template: string,
  substitutions: readonly Substitution[],
  formatters: Formatters<Substitution, Piece>,
  initialValue: Result,
  append: (result: Result, piece: Piece | string) => Result,
): FormatResult<Result, Substitution> {
  return format(UIString(template), substitutions, formatters, initialValue, append);
}
