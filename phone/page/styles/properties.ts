import { lexer, parse } from 'css-tree';

export const sides = ['top', 'right', 'bottom', 'left'];
const aspects = ['width', 'style', 'color'];

const forSides = (name: (side: string) => string) => sides.map(name);

/** The shorthands that the page takes apart: those of the box. All others count as one property. */
const shorthands = new Map<string, string[]>([
  ['margin', forSides(side => `margin-${side}`)],
  ['padding', forSides(side => `padding-${side}`)],
  ...aspects.map(
    aspect => [`border-${aspect}`, forSides(side => `border-${side}-${aspect}`)] as [string, string[]],
  ),
  ...sides.map(
    side => [`border-${side}`, aspects.map(aspect => `border-${side}-${aspect}`)] as [string, string[]],
  ),
  ['border', sides.flatMap(side => aspects.map(aspect => `border-${side}-${aspect}`))],
]);

/** Without those of single browsers. */
const names = new Set(
  Object.keys((lexer.dump() as { properties: object }).properties).filter(name => !name.startsWith('-')),
);

/** What a `border` leaves at its initial value when it does not name it. */
const borderDefaults: Record<string, string> = { width: 'medium', style: 'none', color: 'currentcolor' };

export const supportedProperties = Array.from(names, name => ({ name, longhands: shorthands.get(name) }));

export function isCustom(name: string): boolean {
  return name.startsWith('--');
}

/** What a variable holds is not known beforehand, so a value that has one is valid. */
export function isValid(name: string, value: string): boolean {
  if (isCustom(name)) return true;
  return (
    names.has(name) && (/\bvar\(/i.test(value) || (value !== '' && !lexer.matchProperty(name, value).error))
  );
}

/** The properties that a valid declaration sets: itself, or the longhands of a shorthand. */
export function longhandsOf(name: string, value: string): [name: string, value: string][] {
  const longhands = shorthands.get(name);
  if (!longhands) return [[name, value]];
  if (/^(inherit|initial|unset)$/i.test(value)) return longhands.map(longhand => [longhand, value]);
  const words = wordsOf(value);
  if (longhands.length === sides.length) {
    const [top, right = top, bottom = top, left = right] = words;
    return [top, right, bottom, left].map((word, index) => [longhands[index], word]);
  }
  const given = new Map(words.map(word => [aspectOf(word), word]));
  return longhands.map(longhand => {
    const aspect = longhand.split('-')[2];
    return [longhand, given.get(aspect) ?? borderDefaults[aspect]];
  });
}

function wordsOf(value: string): string[] {
  try {
    const parsed = parse(value, { context: 'value', positions: true });
    const words = parsed.type === 'Value' ? parsed.children.toArray() : [];
    return words.map(({ loc }) => value.slice(loc!.start.offset, loc!.end.offset));
  } catch {
    // Beside a variable anything may stand.
    return [value];
  }
}

function aspectOf(word: string): string {
  return aspects.find(aspect => !lexer.matchProperty(`border-top-${aspect}`, word).error) ?? 'color';
}
