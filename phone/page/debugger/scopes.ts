/*
 * Builds the scopes that code in the page can see and resolves dotted names in them. A chain runs
 * from the innermost scope outwards: the closure comes before the global object, and lookUp takes
 * the first scope that owns the name. The scope objects are made anew on each call.
 */
import { home } from '../../recording/home-page/addresses.ts';
import { noScripts } from '../runtime/runtime-domain.ts';
import { memberOf, PageError, PageObject } from '../runtime/values.ts';
import { phoneScreen } from '../styles/media.ts';
import { closureFunctions, type Variables } from './run.ts';
import type { Script } from './script.ts';

export interface Scope {
  type: 'local' | 'closure' | 'global';
  object: PageObject;
}

/**
 * Passes `cart.lines`, but not `lines[0]`, `f()` or `a..b`.
 */
const dottedNames = /^[\p{ID_Start}$_][\p{ID_Continue}$]*(\.[\p{ID_Start}$_][\p{ID_Continue}$]*)*$/u;

/** Without `cart.js` the page is still loading. */
export function globalScope(cartScript: Script | undefined): Scope {
  const { href, origin, pathname } = new URL(home);
  const window = new PageObject('Window', {
    innerWidth: phoneScreen.width,
    innerHeight: phoneScreen.height,
    location: new PageObject('Location', { href, origin, pathname }),
    metrics: [{ event: 'pageview' }],
    ...(cartScript && { openCart: cartScript.declaredFunction('openCart') }),
  });
  // The object must exist before it can hold itself. `this` depends on this member too, since
  // lookUp turns it into `window`.
  window.members.window = window;
  return { type: 'global', object: window };
}

/** What a function inside `openCart` sees beyond its own variables. */
export function outerScopes(cartScript: Script, closure: Variables): Scope[] {
  const functions = Object.fromEntries(
    closureFunctions.map(name => [name, cartScript.declaredFunction(name)]),
  );
  return [
    { type: 'closure', object: new PageObject('Object', { ...closure, ...functions }) },
    globalScope(cartScript),
  ];
}

/** All the evaluating that the page does: a name, or names joined by dots. `this` is the global object. */
export function lookUp(expression: string, scopes: Scope[]): { value: unknown } | { thrown: PageError } {
  const path = expression.trim();
  if (!dottedNames.test(path)) return { thrown: new PageError('Error', noScripts) };
  const [first, ...names] = path.split('.');
  const variable = first === 'this' ? 'window' : first;
  // Own members only, so an inherited `toString` is not defined, while a variable that holds
  // undefined is found.
  const scope = scopes.find(({ object }) => Object.hasOwn(object.members, variable));
  if (!scope) return { thrown: new PageError('ReferenceError', `${first} is not defined`) };

  let value = scope.object.members[variable];
  for (const name of names) {
    // Checked before each further name: a missing last member gives undefined, and only a step
    // beyond it throws.
    if (value === undefined || value === null)
      return { thrown: new PageError('TypeError', `Cannot read property '${name}' of ${value}`) };
    value = memberOf(value, name);
  }
  return { value };
}
