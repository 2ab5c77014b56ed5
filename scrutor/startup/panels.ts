import { NetworkPanel } from '../network-view/network-panel.ts';
import type { PanelDescriptor } from '../shell/panel-descriptor.ts';
import { NetworkPanelDescriptor } from '../shell/panel-descriptors.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';

/** The tabs of the main window, in their order. A new user sees the first. */
export function panelDescriptors(): PanelDescriptor[] {
  const network = new NetworkPanelDescriptor(() => new NetworkPanel());
  ContextMenu.registerProvider(network);
  return [network];
}
