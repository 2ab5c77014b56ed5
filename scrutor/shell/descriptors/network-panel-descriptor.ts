/*
 * Passes links and context menus on to the Network panel, and reports back whether a link could be
 * shown there.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Resource } from '../../network/page/resource.ts';
import { NetworkRequest } from '../../network/request/network-request.ts';
import type { NetworkPanel } from '../../network-view/network-panel.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import type { ContextMenu, ContextMenuProvider } from '../../ui/menu/context-menu.ts';
import { UISourceCode } from '../../workspace/ui-source-code.ts';
import { PanelDescriptor, type PanelPiece } from '../panel-descriptor.ts';

/** The traffic list is in the first load, so it can answer for itself. */
export class NetworkPanelDescriptor extends PanelDescriptor<NetworkPanel> implements ContextMenuProvider {
  constructor(piece: PanelPiece<NetworkPanel>) {
    super('network', UIString('Network'), piece);
  }

  override showAnchorLocation(anchor: ResourceLink): boolean {
    let isShown = false;
    this.withPanel(panel => {
      // The result is read right after `withPanel`, so this has to run within that call; if it ran
      // later, the caller would be told false.
      isShown = panel.showAnchorLocation(anchor);
    });
    return isShown;
  }

  appendApplicableItems(event: MouseEvent, contextMenu: ContextMenu, target: unknown): void {
    // Targets of other kinds are turned away before the panel is asked for. Instances of
    // subclasses pass too.
    if (![NetworkRequest, Resource, UISourceCode].some(kind => target instanceof kind)) return;
    this.withPanel(panel => panel.appendApplicableItems(event, contextMenu, target));
  }
}
