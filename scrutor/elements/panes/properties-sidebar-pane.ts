import type { DOMNode } from '../../dom/dom-node.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import { RuntimeAgent } from '../../protocol/agents.ts';
import { RemoteObject } from '../../runtime/remote-object.ts';
import { SidebarPane } from '../../ui/view/sidebar-pane.ts';
import { inheritanceChain } from '../page-functions.ts';

const objectGroup = 'dom-selection';

/** The selected node as a script sees it: the object itself, and each one that it inherits from. */
export class PropertiesSidebarPane extends SidebarPane {
  /** An `update` is due when the pane is on screen again. */
  needsUpdate = false;
  sections: ObjectPropertiesSection[] = [];
  private _shownNode: DOMNode | undefined;
  private _updateCount = 0;

  constructor() {
    super(UIString('Properties'));
  }

  update(node: DOMNode | undefined): void {
    const update = ++this._updateCount;
    const isWanted = () => update === this._updateCount;
    RuntimeAgent.releaseObjectGroup(objectGroup);
    if (!node) {
      this._show(undefined, []);
      return;
    }
    loadChain(node, isWanted, chain => {
      if (isWanted() && (chain || node !== this._shownNode)) this._show(node, chain ?? []);
    });
  }

  private _show(node: DOMNode | undefined, chain: RemoteObject[]): void {
    this._shownNode = node;
    this.sections = chain.map(
      object => new ObjectPropertiesSection(object, object.description.replace(/Prototype$/, '')),
    );
    this.bodyElement.replaceChildren(...this.sections.map(section => section.element));
  }
}

/** Takes three commands, and stops early without a chain when one fails or the chain is no longer wanted. */
function loadChain(node: DOMNode, isWanted: () => boolean, callback: (chain?: RemoteObject[]) => void): void {
  const readLevels = (levels: RemoteObject | null, wasThrown: boolean) => {
    if (!levels || wasThrown || !isWanted()) callback();
    else {
      levels.getOwnProperties(properties =>
        callback(properties?.flatMap(({ name, value }) => (Number.parseInt(name, 10) && value) || [])),
      );
    }
  };
  RemoteObject.resolveNode(node, objectGroup, object => {
    if (!object || !isWanted()) {
      callback();
      return;
    }
    object.callFunction({ text: inheritanceChain }, undefined, readLevels);
    object.release();
  });
}
