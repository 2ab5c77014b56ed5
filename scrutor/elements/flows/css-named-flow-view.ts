/*
 * Shows a flow as two expandable groups, one of content nodes and one of regions, each node drawn
 * as its own small elements tree. Assigning the flow property drives everything: each group merges
 * the new ids into its present items, and the regions then get their overset state by position.
 * Items for known nodes hold an updater wired to the DOM agent, so an item must be disposed of
 * when it leaves its group; merge() sees to that, also when the view itself is disposed of.
 */
import type { NamedFlow, RegionOverset } from '../../css/records/named-flow.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ElementsTreeOutline } from '../../nodes/tree/elements-tree-outline.ts';
import type { ElementsTreeUpdater } from '../../nodes/tree/elements-tree-updater.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { View } from '../../ui/view/view.ts';

/** One flow: the nodes that make up its content, and the regions that it runs through. */
export class CSSNamedFlowView extends View {
  private readonly _contentTreeItem = new NodeGroup(UIString('content'));
  private readonly _regionsTreeItem = new NodeGroup(UIString('region chain'));
  /**
   * Set through the setter at the end of the constructor, hence the assertion.
   */
  private _flow!: NamedFlow;

  constructor(flow: NamedFlow) {
    super();
    this.element.classList.add('css-named-flow');
    const outline = new TreeOutline(createChild(this.element, 'ol'));
    outline.setFocusable(false);
    for (const group of [this._contentTreeItem, this._regionsTreeItem]) {
      outline.appendChild(group);
      group.expand();
    }
    this.flow = flow;
  }

  get flow(): NamedFlow {
    return this._flow;
  }

  /** The nodes that stay keep their items, and so whatever has been opened in them. */
  set flow(flow: NamedFlow) {
    const { content, regions } = flow;
    this._contentTreeItem.merge(content);
    this._regionsTreeItem.merge(regions.map(region => region.nodeId));
    // After the merge, item and region of the same index belong together. The state is set on kept
    // items too, as it may have changed while the id did not.
    for (const [index, item] of this._regionsTreeItem.children.entries()) {
      item.setRegionOverset(regions[index].regionOverset);
    }
    this._flow = flow;
  }

  /** Its trees stop following the document. */
  dispose(): void {
    // Merging an empty list removes the items, and each is disposed of on its way out.
    for (const group of [this._contentTreeItem, this._regionsTreeItem]) group.merge([]);
  }
}

class NodeGroup extends TreeElement {
  /**
   * Narrows the type of the inherited field without creating one; a real field could overwrite the
   * array that the base class has set up.
   */
  declare readonly children: NodeItem[];

  constructor(title: string) {
    super(title, null, true);
    this.selectable = false;
    this.toggleOnClick = true;
  }

  /** Afterwards there is one item for each of the ids, in their order. */
  merge(nodeIds: readonly number[]): void {
    // From [a, b, i] to [i, x, a]: a is still wanted, so a new i and x go in before it, giving [i,
    // x, a, b, i]; a then matches at index 2, and the last two are cut off. So a keeps its item,
    // while i, which moved ahead of it, gets a new one.
    const wanted = new Set(nodeIds);
    for (const [index, nodeId] of nodeIds.entries()) {
      // Clears unwanted items first, so that a wanted one behind them moves up and is kept: from
      // [a, b, i] to [i], only i remains.
      while (this.children[index] && !wanted.has(this.children[index].nodeId)) this._removeItem(index);
      if (this.children[index]?.nodeId !== nodeId) this.insertChild(new NodeItem(nodeId), index);
    }
    while (this.children.length > nodeIds.length) this._removeItem(nodeIds.length);
  }

  private _removeItem(index: number): void {
    // Comes before the removal, after which the index would point at the next item.
    this.children[index].dispose();
    this.removeChildAtIndex(index);
  }
}

/** A node as a small tree of markup, which follows the changes within it. */
class NodeItem extends TreeElement {
  private readonly _updater: ElementsTreeUpdater | undefined;
  private readonly _element: HTMLElement;
  private _regionOverset: RegionOverset | undefined;

  constructor(readonly nodeId: number) {
    super();
    this.selectable = false;
    // Looked up once, when the item is made. An unknown id still gets an item, a placeholder
    // without updater, so that positions keep matching the ids.
    const node = Velsor.domAgent.nodeForId(nodeId);
    if (node) {
      const outline = new ElementsTreeOutline(false, false);
      outline.setVisible(true);
      outline.rootDOMNode = node;
      this._updater = outline.wireToDomAgent(false);
      this._element = outline.element;
    } else {
      this._element = createElementWithClass('div', 'unknown-node');
      this._element.textContent = UIString('<node>');
    }
    this._element.classList.add('named-flow-element', 'source-code');
    this.title = this._element;
  }

  setRegionOverset(regionOverset: RegionOverset): void {
    // Going from fit to overset swaps region-fit for region-overset; without the removal both
    // styles would apply. The first call has nothing to remove.
    if (this._regionOverset) this._element.classList.remove(`region-${this._regionOverset}`);
    this._element.classList.add(`region-${regionOverset}`);
    this._regionOverset = regionOverset;
    this.tooltip = UIString('Region is %s.', UIString(regionOverset));
  }

  dispose(): void {
    this._updater?.dispose();
  }
}
