/** Text that stands in a format as it is. */
export interface StringToken {
  type: 'string';
  value: string;
}

/** A place in a format that takes a substitution. */
export interface SpecifierToken {
  type: 'specifier';
  /** The formatter's name, one character. */
  specifier: string;
  /** -1 when the format gives none. */
  precision: number;
  substitutionIndex: number;
}

export type FormatToken = StringToken | SpecifierToken;

export type Formatter<Substitution = unknown, Piece = unknown> = (
  substitution: Substitution,
  token: SpecifierToken,
) => Piece;

/** From one-character name to formatter. */
export type Formatters<Substitution = unknown, Piece = unknown> = Record<
  string,
  Formatter<Substitution, Piece>
>;

export interface FormatResult<Result, Substitution = unknown> {
  formattedResult: Result;
  /** What no specifier took, in the given order. */
  unusedSubstitutions: Substitution[];
}

export function sprintf(template: string, ...substitutions: unknown[]): string {
  return vsprintf(template, substitutions);
}

export function vsprintf(template: string, substitutions?: readonly unknown[]): string {
  const append = (text: string, piece: unknown) => text + String(piece);
  return format(template, substitutions, standardFormatters, '', append).formattedResult;
}

/**
 * Walks the template and appends piece by piece, so that one format language yields texts or trees of nodes.
 *
 * Without any substitution the template comes back untouched. A specifier that asks for more than there
 * are is written back and reported on the diagnostic console.
 */
export function format<Substitution, Piece, Result>(
  template: string,
  substitutions: readonly Substitution[] | null | undefined,
  formatters: Formatters<Substitution, Piece>,
  initialValue: Result,
  append: (result: Result, piece: Piece | string) => Result,
): FormatResult<Result, Substitution> {
  if (!template || !substitutions?.length) {
    return {
      formattedResult: append(initialValue, template),
      unusedSubstitutions: [...(substitutions ?? [])],
    };
  }

  const used = new Set<number>();
  let result = initialValue;
  for (const token of tokenizeFormatString(template, formatters)) {
    if (token.type === 'string') {
      result = append(result, token.value);
    } else if (token.substitutionIndex < substitutions.length) {
      used.add(token.substitutionIndex);
      const substitution = substitutions[token.substitutionIndex];
      result = append(result, formatters[token.specifier](substitution, token));
    } else {
      reportMissingSubstitution(template, substitutions, token.substitutionIndex);
      const precision = token.precision < 0 ? '' : `.${token.precision}`;
      result = append(result, `%${precision}${token.specifier}`);
    }
  }
  return {
    formattedResult: result,
    unusedSubstitutions: substitutions.filter((_, index) => !used.has(index)),
  };
}

/**
 * There is no escape: a "%" that no formatter's name follows stands for itself, so "%%" gives "%%".
 * "%2$s" takes the second substitution, and the next specifier goes on from there; a width is ignored.
 */
export function tokenizeFormatString<Substitution, Piece>(
  template: string,
  formatters: Formatters<Substitution, Piece>,
): FormatToken[] {
  // The last group is a whole character: half of one would show as a replacement sign.
  const directive = /%(?:0*([1-9]\d*)\$|\d*)(?:\.(\d*))?(.?)/suy;
  const tokens: FormatToken[] = [];
  let substitutionIndex = 0;
  let position = 0;
  for (let start = template.indexOf('%'); start >= 0; start = template.indexOf('%', position)) {
    tokens.push({ type: 'string', value: template.slice(position, start) });
    directive.lastIndex = start;
    const [text, place, precision, specifier] = directive.exec(template)!;
    position = directive.lastIndex;
    if (place) substitutionIndex = Number(place) - 1;

    if (specifier && Object.hasOwn(formatters, specifier)) {
      tokens.push({
        type: 'specifier',
        specifier,
        precision: precision === undefined ? -1 : Number(precision),
        substitutionIndex: substitutionIndex++,
      });
    } else {
      tokens.push({ type: 'string', value: text });
    }
  }
  tokens.push({ type: 'string', value: template.slice(position) });
  return tokens;
}

/** The most decimals that a number can be written with. */
const MAX_PRECISION = 100;

export const standardFormatters = {
  /** A fraction stays: "d" only sees to it that there is a number. */
  d: (substitution: unknown) => (readsAsNumber(substitution) ? substitution : 0),
  f: (substitution: unknown, token: SpecifierToken) => {
    const value = readsAsNumber(substitution) ? substitution : 0;
    return token.precision < 0 ? value : Number(value).toFixed(Math.min(token.precision, MAX_PRECISION));
  },
  s: (substitution: unknown) => substitution,
} satisfies Formatters;

function readsAsNumber(value: unknown): value is number | string {
  if (typeof value === 'string') return value.trim() !== '' && !Number.isNaN(Number(value));
  return typeof value === 'number' && !Number.isNaN(value);
}

function reportMissingSubstitution(template: string, substitutions: readonly unknown[], index: number): void {
  const call = [template, ...substitutions].map(value => `"${String(value)}"`).join(', ');
  const had = substitutions.length;
  console.error(
    `String.format(${call}): not enough substitution arguments. ` +
      `Had ${had} but needed ${index + 1}, so substitution was skipped.`,
  );
}
