/*
 * Opens a shop window for tests, reads its document and offers lookups by selector. `find` and
 * `markupOf` start from the stored `root`.
 */
import { openShop } from '../testing.ts';

export interface NodePayload {
  nodeId: number;
  nodeName: string;
  nodeValue: string;
  attributes?: string[];
  childNodeCount: number;
  children?: NodePayload[];
}

/** A window that has asked for the shop's document. */
export async function openDocument() {
  const window = await openShop();
  const shop = {
    window,
    root: {} as NodePayload,
    // Needed again after a reload: `find` uses the root id stored here, which belongs to the
    // document read last.
    async readDocument(): Promise<void> {
      shop.root = (await window.ask<{ root: NodePayload }>('DOM.getDocument')).root;
    },
    /** The id of the first element that matches. */
    async find(selector: string): Promise<number> {
      return (await window.ask<NodePayload>('DOM.querySelector', { nodeId: shop.root.nodeId, selector }))
        .nodeId;
    },
    async markupOf(selector: string): Promise<string> {
      const nodeId = await shop.find(selector);
      return (await window.ask<{ outerHTML: string }>('DOM.getOuterHTML', { nodeId })).outerHTML;
    },
  };
  await shop.readDocument();
  return shop;
}
