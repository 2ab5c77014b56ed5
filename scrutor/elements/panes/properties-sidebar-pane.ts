import type { DOMNode } from '../../dom/dom-node.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import { RuntimeAgent } from '../../protocol/agents.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import { inheritanceChain } from '../page-functions.ts';

const objectGroup = 'dom-selection';

/** The selected node as a script sees it: the object itself, and each one that it inherits from. */
export class PropertiesSidebarPane extends SidebarPane {
  /** An `update` is due when the pane is on screen again, also when the last one has not been answered. */
  needsUpdate = false;
  sections: ObjectPropertiesSection[] = [];
  private _shownNode: DOMNode | undefined;
  private readonly _requests = new NewestOnly();

  constructor() {
    super(UIString('Properties'));
  }

  update(node: DOMNode | undefined): void {
    this._requests.forget();
    RuntimeAgent.releaseObjectGroup(objectGroup);
    if (!node) {
      this._show(undefined, []);
      return;
    }
    this.needsUpdate = true;
    this._loadChain(node, chain => {
      this.needsUpdate = !chain;
      if (chain || node !== this._shownNode) this._show(node, chain ?? []);
    });
  }

  /** Takes three commands. Answers without a chain when one fails, and not at all after another `update`. */
  private _loadChain(node: DOMNode, callback: (chain?: RemoteObject[]) => void): void {
    const requests = this._requests;
    const readLevels = (levels: RemoteObject | null, wasThrown: boolean) => {
      if (!levels || wasThrown) {
        callback();
        return;
      }
      levels.getOwnProperties(
        requests.callback(properties =>
          callback(properties?.flatMap(({ name, value }) => (Number.parseInt(name, 10) && value) || [])),
        ),
      );
    };
    const askForLevels = (object: RemoteObject | null) => {
      if (!object) {
        callback();
        return;
      }
      object.callFunction({ text: inheritanceChain }, undefined, requests.callback(readLevels));
      object.release();
    };
    RemoteObject.resolveNode(node, objectGroup, requests.callback(askForLevels));
  }

  private _show(node: DOMNode | undefined, chain: RemoteObject[]): void {
    this._shownNode = node;
    this.sections = chain.map(
      object => new ObjectPropertiesSection(object, object.description.replace(/Prototype$/, '')),
    );
    this.bodyElement.replaceChildren(...this.sections.map(section => section.element));
  }
}
