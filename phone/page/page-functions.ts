import { collectNames } from '../../scrutor/runtime/page-functions.ts';
import { chainOf, membersOf } from './runtime/values.ts';
import type { ShopPage } from './shop-page.ts';

/** Does what a function would do in the page. Handles among its arguments have become their objects. */
type Rehearsal = (self: object, values: unknown[], page: ShopPage) => unknown;

/**
 * The front-end's functions for the inspected page, known by their text: `Runtime.callFunctionOn` refuses any
 * other. The `self` of a node is a `NodeObject`.
 */
export const pageFunctions = new Map<string, Rehearsal>([[collectNames, namesOf]]);

function namesOf(self: object): Record<string, true> {
  const names = chainOf(self).flatMap(owner => [...membersOf(owner).keys()]);
  return Object.fromEntries(names.map(name => [name, true]));
}
