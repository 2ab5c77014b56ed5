/*
 * Works out an element's style as a map from longhand names to values. It starts from the initial
 * values and what the parent passes on, applies the winning declarations, variables first, and
 * settles the borders last. A parent has to be computed before its children, as its result is
 * their input.
 */
import { winnersOf } from './cascade.ts';
import type { Declaration } from './declarations.ts';
import { isCustom, isValid, longhandsOf, sides } from './properties.ts';

export type ComputedStyle = Map<string, string>;

/** With their initial values. */
const inherited: Record<string, string> = {
  color: 'black',
  cursor: 'auto',
  'font-family': 'serif',
  'font-size': '16px',
  'font-style': 'normal',
  'font-weight': 'normal',
  'letter-spacing': 'normal',
  'line-height': 'normal',
  'list-style-type': 'disc',
  'text-align': 'start',
  'text-transform': 'none',
  visibility: 'visible',
  'white-space': 'normal',
};

/**
 * Shorthands are expanded, since the map holds longhands.
 */
const initialValues = new Map<string, string>([
  ...Object.entries({
    ...inherited,
    'background-color': 'transparent',
    'box-sizing': 'content-box',
    display: 'inline',
    float: 'none',
    height: 'auto',
    opacity: '1',
    overflow: 'visible',
    position: 'static',
    width: 'auto',
    'z-index': 'auto',
    ...Object.fromEntries(sides.map(side => [side, 'auto'])),
  }),
  ...longhandsOf('margin', '0px'),
  ...longhandsOf('padding', '0px'),
  ...longhandsOf('border', 'none'),
]);

const borderWidths = new Map(Object.entries({ thin: '1px', medium: '3px', thick: '5px' }));

/**
 * Properties for which a bare "0" is written as "0px"; opacity and z-index keep theirs.
 */
const boxLength = /^(margin-|padding-|border-\w+-width$|(top|right|bottom|left|width|height)$)/;

/**
 * Cascade and inheritance, from an element's declarations, the weakest first, and its parent's result. Nothing is
 * laid out: a size stays as a rule has given it.
 */
export function computeStyle(declarations: Declaration[], parent: ComputedStyle = new Map()): ComputedStyle {
  // Later entries win, so what is inherited replaces the initial value. A root has an empty parent
  // and keeps the initial values.
  const style = new Map([...initialValues, ...[...parent].filter(([name]) => isInherited(name))]);
  const declare = (declared: Declaration[]) => {
    for (const [name, { value }] of winnersOf(declared)) {
      // "unset" becomes one of the other two keywords: "inherit" for color, "initial" for width.
      const keyword =
        value.toLowerCase() === 'unset' ? (isInherited(name) ? 'inherit' : 'initial') : value.toLowerCase();
      const fromParent = keyword === 'inherit' ? parent.get(name) : undefined;
      // An explicit "inherit" works for any property, also one that is not passed on by itself.
      // Where the parent has no value, the initial one is taken.
      const given =
        keyword === 'inherit' || keyword === 'initial' ? (fromParent ?? initialValues.get(name)) : value;
      // Reached by a variable set to "initial", for instance: it has no initial value, so it goes,
      // and var() uses its fallback.
      if (given === undefined) style.delete(name);
      else style.set(name, given === '0' && boxLength.test(name) ? '0px' : given);
    }
  };
  // The variables first, since the others are made of them.
  declare(declarations.filter(({ name }) => isCustom(name)));
  // By now the style holds the element's own variables as well as the inherited ones.
  declare(
    declarations.filter(({ name }) => !isCustom(name)).map(declaration => withVariables(declaration, style)),
  );
  settleBorders(style);
  return style;
}

function isInherited(name: string): boolean {
  return isCustom(name) || Object.hasOwn(inherited, name);
}

/** A value that turns out invalid counts as "unset". Variables are not looked for inside variables. */
function withVariables(declaration: Declaration, style: ComputedStyle): Declaration {
  // In "var(--gap, 8px)" the name is "--gap" and the fallback "8px", used if the style has no such
  // variable.
  const value = declaration.value.replace(
    /var\(\s*(--[\w-]+)\s*(?:,([^()]*))?\)/g,
    (_, name: string, fallback = '') => style.get(name) ?? fallback.trim(),
  );
  if (value === declaration.value) return declaration;
  return { ...declaration, value: isValid(declaration.name, value) ? value : 'unset' };
}

function settleBorders(style: ComputedStyle): void {
  for (const side of sides) {
    const [width, line, color] = ['width', 'style', 'color'].map(aspect => `border-${side}-${aspect}`);
    const given = style.get(width)!;
    // "medium" becomes "3px" beside "solid", but "0px" beside "none". This needs the final line
    // style, hence its place after both rounds.
    style.set(width, /^(none|hidden)$/i.test(style.get(line)!) ? '0px' : (borderWidths.get(given) ?? given));
    // The element's own color is settled by now, whether declared or inherited.
    if (style.get(color) === 'currentcolor') style.set(color, style.get('color')!);
  }
}
