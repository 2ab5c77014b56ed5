import { imageDimensions, inheritanceChain } from '../../scrutor/elements/page-functions.ts';
import {
  hidingRules,
  hidingStyleId,
  scrollIntoView,
  toggleHidden,
} from '../../scrutor/nodes/tree/page-functions.ts';
import { collectNames } from '../../scrutor/runtime/page-functions.ts';
import { isElement } from './document/markup.ts';
import { NodeObject } from './document/node-object.ts';
import { refuse } from './domain.ts';
import { pictureSize } from './frames/resources.ts';
import { chainOf, membersOf } from './runtime/values.ts';
import type { ShopPage } from './shop-page.ts';

/** Does what a function would do in the page. Handles among its arguments have become their objects. */
type Rehearsal = (self: object, values: unknown[], page: ShopPage) => unknown;

/**
 * The front-end's functions for the inspected page, known by their text: `Runtime.callFunctionOn` refuses any
 * other. The `self` of a node is a `NodeObject`.
 */
export const pageFunctions = new Map<string, Rehearsal>([
  [collectNames, namesOf],
  [inheritanceChain, self => Object.fromEntries(chainOf(self).map((object, index) => [index + 1, object]))],
  [imageDimensions, self => dimensionsOf(self as NodeObject)],
  [toggleHidden, toggleHidingClass],
  // There is no layout.
  [scrollIntoView, () => undefined],
]);

function namesOf(self: object): Record<string, true> {
  const names = chainOf(self).flatMap(owner => [...membersOf(owner).keys()]);
  return Object.fromEntries(names.map(name => [name, true]));
}

/** Nothing is laid out, so a picture is as large as it comes. */
function dimensionsOf({ node }: NodeObject): object | undefined {
  const size = isElement(node) ? pictureSize(node.attribs.src) : undefined;
  if (!size) return undefined;
  const [width, height] = size;
  return { offsetWidth: width, offsetHeight: height, naturalWidth: width, naturalHeight: height };
}

function toggleHidingClass(
  self: object,
  [pseudoType]: unknown[],
  { document: { tree }, history }: ShopPage,
): void {
  const element =
    self instanceof NodeObject && isElement(self.node) ? self.node : refuse('This is no element');
  const name = `__velsor-hide${typeof pseudoType === 'string' ? pseudoType : ''}-shortcut__`;
  const names = new Set(element.attribs.class?.match(/\S+/g));
  if (!names.delete(name)) names.add(name);
  if (names.size) tree.setAttribute(element, 'class', [...names].join(' '));
  else tree.removeAttribute(element, 'class');
  const head = tree.find('head');
  if (head && !tree.find(`head style#${hidingStyleId}`)) {
    tree.append(head, `<style id="${hidingStyleId}" type="text/css">${hidingRules}</style>`);
  }
  // A step of its own, lest the undo of the next edit takes it back too.
  history.mark();
}
