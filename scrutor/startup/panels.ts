/*
 * Ties each tab of the main window to the code behind it and decides which tabs there are. A
 * descriptor carries the name and title of a tab and gets a piece, which builds its panel from
 * code that is already here or imports it first. The pieces are made once, with the module, while
 * descriptors are made in each call of panelDescriptors(). Profiles differs from the other
 * imported panels: its module gives a function that builds the panel, not a class, hence a plain
 * Piece.
 */
import { ConsolePanel } from '../console/console-panel.ts';
import { offerDrawerViews } from '../emulation/drawer-views-descriptor.ts';
import { Piece } from '../foundation/piece.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { NetworkPanel } from '../network-view/network-panel.ts';
import { ElementsPanelDescriptor } from '../shell/descriptors/elements-panel-descriptor.ts';
import { NetworkPanelDescriptor } from '../shell/descriptors/network-panel-descriptor.ts';
import { ProfilesPanelDescriptor } from '../shell/descriptors/profiles-panel-descriptor.ts';
import { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { TimelinePanelDescriptor } from '../shell/descriptors/timeline-panel-descriptor.ts';
import { PanelDescriptor, panelPiece } from '../shell/panel-descriptor.ts';
import { ResourcesPanelDescriptor } from '../storage/resources-panel-descriptor.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';

/** Where each panel's code comes from. Only the traffic list and the console are in the first load. */
const pieces = {
  network: Piece.of(() => new NetworkPanel()),
  console: Piece.of(() => new ConsolePanel()),
  connections: panelPiece(
    async () => (await import('../corvane/connections/connections-panel.ts')).CorvaneConnectionsPanel,
  ),
  logs: panelPiece(async () => (await import('../corvane/logs/logs-panel.ts')).CorvaneLogsPanel),
  elements: panelPiece(async () => (await import('../elements/elements-panel.ts')).ElementsPanel),
  resources: panelPiece(async () => (await import('../storage/resources-panel.ts')).ResourcesPanel),
  sources: panelPiece(async () => (await import('../sources/sources-panel.ts')).SourcesPanel),
  timeline: panelPiece(async () => (await import('../timeline/timeline-panel.ts')).TimelinePanel),
  profiles: new Piece(async () => (await import('./create-profiles-panel.ts')).createProfilesPanel),
  layers: panelPiece(async () => (await import('../emulation/layers/layers-panel.ts')).LayersPanel),
  audits: panelPiece(async () => (await import('../audits/audits-panel.ts')).AuditsPanel),
  threeDim: panelPiece(
    async () => (await import('../corvane/three/three-dim-panel.ts')).CorvaneThreeDimPanel,
  ),
};

/**
 * These views belong to the drawer and are not among the tabs returned below. Each import() stands
 * inside a function, so loading this module fetches neither of them.
 */
export const drawerPieces = {
  emulation: new Piece(async () => (await import('../emulation/overrides/overrides-view.ts')).OverridesView),
  rendering: new Piece(
    async () => (await import('../emulation/overrides/rendering-options-view.ts')).RenderingOptionsView,
  ),
};

/** The tabs of the main window, in their order. A new user sees the first. */
export function panelDescriptors(): PanelDescriptor[] {
  // Network, elements and sources are needed twice, as tabs and as providers for context menus.
  // Each is built once, so that the menus and the window work with the same object.
  const network = new NetworkPanelDescriptor(pieces.network);
  const elements = new ElementsPanelDescriptor(pieces.elements);
  offerDrawerViews(drawerPieces);
  const sources = new SourcesPanelDescriptor(pieces.sources);
  // Registers anew in each call, so a second call would hand ContextMenu three more descriptors.
  ContextMenu.registerProvider(network);
  ContextMenu.registerProvider(elements);
  ContextMenu.registerProvider(sources);
  // Other code asks for a tab by name, as a link to show-panel/logs does, so a renamed tab breaks
  // such links. The name need not match the key in pieces: 'threeDimPanel' uses pieces.threeDim.
  // With the layers experiment off, the spread of an empty array adds nothing and there are 11
  // tabs, else 12.
  return [
    network,
    new PanelDescriptor('connections', UIString('Connections'), pieces.connections),
    new PanelDescriptor('logs', UIString('Logs'), pieces.logs),
    new PanelDescriptor('threeDimPanel', UIString('3-D'), pieces.threeDim),
    new PanelDescriptor('console', UIString('Console'), pieces.console),
    elements,
    new ResourcesPanelDescriptor(pieces.resources),
    sources,
    new TimelinePanelDescriptor(pieces.timeline),
    new ProfilesPanelDescriptor(pieces.profiles),
    new PanelDescriptor('audits', UIString('Audits'), pieces.audits),
    ...(experimentsSettings.layersPanel.isEnabled()
      ? [new PanelDescriptor('layers', UIString('Layers'), pieces.layers)]
      : []),
  ];
}
