import type { DOMNode } from '../../dom/dom-node.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { appropriateSelectorFor } from '../../nodes/node-paths.ts';
import type { Layer } from './model/layer.ts';

/** The attributes that a node's selector is made of. */
const namingAttributes = ['id', 'class', 'type'];

/**
 * Names layers by their nodes. Finding a selector takes a look at all siblings of each ancestor, and an animation
 * has every layer reported in every frame: selectors are kept until the document changes.
 */
export class LayerLabels {
  private _selectors = new WeakMap<DOMNode, string>();

  constructor() {
    const { domAgent } = Velsor;
    const forget = () => {
      this._selectors = new WeakMap();
    };
    for (const type of ['NodeInserted', 'NodeRemoved'] as const) domAgent.addEventListener(type, forget);
    for (const type of ['AttrModified', 'AttrRemoved'] as const) {
      domAgent.addEventListener(type, ({ data }) => {
        if (namingAttributes.includes(data.name)) forget();
      });
    }
  }

  labelOf(layer: Layer): string {
    const node = Velsor.domAgent.nodeForId(layer.nodeIdForSelfOrAncestor());
    if (!node) return `#${layer.id()}`;
    const selector = this._selectors.get(node) ?? appropriateSelectorFor(node, false);
    this._selectors.set(node, selector);
    return selector;
  }
}
