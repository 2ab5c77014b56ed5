/*
 * Makes the Network tab's descriptor a context-menu provider as well, one that reacts to a
 * NetworkRequest or a Resource and to no other target.
 */
import { UIString } from '../foundation/text/ui-string.ts';
import { Resource } from '../network/page/resource.ts';
import { NetworkRequest } from '../network/request/network-request.ts';
import type { ContextMenu, ContextMenuProvider } from '../ui/menu/context-menu.ts';
import type { Panel } from './panel.ts';
import { PanelDescriptor } from './panel-descriptor.ts';

/** Offers to reveal a request in the traffic list, from any context menu, before that list exists. */
export class NetworkPanelDescriptor extends PanelDescriptor implements ContextMenuProvider {
  constructor(create: () => Panel & ContextMenuProvider) {
    super('network', UIString('Network'), create);
  }

  appendApplicableItems(event: MouseEvent, contextMenu: ContextMenu, target: unknown): void {
    // Returns before the panel is touched, so other targets add nothing to the menu. The
    // instanceof checks need both classes at run time, hence their imports are not type-only.
    if (!(target instanceof NetworkRequest || target instanceof Resource)) return;
    const panel = this.panel() as Panel & ContextMenuProvider;
    panel.appendApplicableItems(event, contextMenu, target);
  }
}
