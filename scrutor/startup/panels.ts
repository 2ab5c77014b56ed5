import { ConsolePanel } from '../console/console-panel.ts';
import { CorvaneConnectionsPanel } from '../corvane/connections/connections-panel.ts';
import { CorvaneLogsPanel } from '../corvane/logs/logs-panel.ts';
import { CorvaneThreeDimPanel } from '../corvane/three/three-dim-panel.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { NetworkPanel } from '../network-view/network-panel.ts';
import { PanelDescriptor } from '../shell/panel-descriptor.ts';
import { NetworkPanelDescriptor } from '../shell/panel-descriptors.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';

/** The tabs of the main window, in their order. A new user sees the first. */
export function panelDescriptors(): PanelDescriptor[] {
  const network = new NetworkPanelDescriptor(() => new NetworkPanel());
  ContextMenu.registerProvider(network);
  return [
    network,
    new PanelDescriptor('connections', UIString('Connections'), () => new CorvaneConnectionsPanel()),
    new PanelDescriptor('logs', UIString('Logs'), () => new CorvaneLogsPanel()),
    new PanelDescriptor('threeDimPanel', UIString('3-D'), () => new CorvaneThreeDimPanel()),
    new PanelDescriptor('console', UIString('Console'), () => new ConsolePanel()),
  ];
}
