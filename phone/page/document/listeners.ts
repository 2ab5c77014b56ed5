/*
 * Works out which entries of a fixed table a node is subject to. Targets are looked up in the
 * current tree at each call, so edits count, and the source and location of a handler come from
 * the script that the debugger holds.
 */
import { appScript, cartScript } from '../../recording/home-page/addresses.ts';
import type { ShopPage } from '../shop-page.ts';
import { ancestryOf, type PageNode } from './markup.ts';

/** Without a selector it is the document's. */
const listeners = [
  { selector: '#products', type: 'click', url: cartScript, functionName: 'onClick' },
  { selector: '#products', type: 'pointerover', url: appScript, functionName: 'step88' },
  { selector: 'body', type: 'keydown', url: appScript, functionName: 'step5' },
  { type: 'click', url: appScript, functionName: 'step412', useCapture: true },
];

/** Those of the node and of its ancestors. There are none before the scripts have been read. */
export function listenersFor(page: ShopPage, node: PageNode, objectGroup: string | undefined): object[] {
  const { tree, mirror } = page.document;
  const ancestry = ancestryOf(node);
  return listeners.flatMap(({ selector, type, url, functionName, useCapture = false }) => {
    const target = selector ? tree.find(selector) : tree.root;
    const handler = page.debugger.scriptAt(url)?.declaredFunction(functionName);
    // Stands before the push and the wrap, so an entry that does not apply sends nothing and makes
    // no remote object. For the body, two can remain: its own keydown and the document's click.
    if (!target || !handler || !ancestry.includes(target)) return [];
    return {
      type,
      useCapture,
      isAttribute: false,
      nodeId: mirror.push(target),
      handlerBody: handler.source,
      location: handler.location,
      sourceName: url,
      handler: objectGroup ? page.objects.wrap(handler, objectGroup) : undefined,
    };
  });
}
