/*
 * Sets up a main window for tests and lets them reach the Sources panel in it. startWindow puts
 * new objects into the fields of the shared Velsor, and showSources finds the window and its
 * panels there, so startWindow has to run first. tabTitles reads the page alone.
 */
import '../ui/icons.css';
import { startDebugger } from '../debugger/testing.ts';
import { DOMAgent } from '../dom/dom-agent.ts';
import { Piece } from '../foundation/piece.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { DockController } from '../shell/dock-controller.ts';
import { Panel } from '../shell/panel.ts';
import { PanelDescriptor } from '../shell/panel-descriptor.ts';
import { ScrutorView } from '../shell/scrutor-view.ts';
import { SourcesPanel } from './sources-panel.ts';

/** The models of `startDebugger` under a new main window that shows another panel. The Sources panel is still to be made. */
export function startWindow(
  createDescriptor = (): PanelDescriptor => new SourcesPanelDescriptor(Piece.of(() => new SourcesPanel())),
): TestBackend {
  // The window of an earlier call goes first; at the first call there may be none.
  Velsor.scrutorView?.detach();
  const backend = startDebugger();
  // What an earlier test left in these settings is overwritten before the new window is made;
  // previouslyViewedFiles takes a list, the other two do not.
  for (const name of ['lastActivePanel', 'previouslyViewedFiles', 'showDrawerOnLoad'])
    settings.createSetting<unknown>(name, '').set(name === 'previouslyViewedFiles' ? [] : '');
  Velsor.panels?.clear();
  Velsor.domBreakpointsSidebarPane = undefined;
  Velsor.domAgent = new DOMAgent();
  Velsor.dockController = new DockController();
  const mainWindow = new ScrutorView();
  Velsor.scrutorView = mainWindow;
  mainWindow.show(document.body);
  mainWindow.addPanel(
    new PanelDescriptor(
      'other',
      'Other',
      Piece.of(() => new Panel('other')),
    ),
  );
  // Added before showInitialPanel, which so has both panels to choose from.
  mainWindow.addPanel(createDescriptor());
  mainWindow.showInitialPanel();
  return backend;
}

export function showSources(): SourcesPanel {
  Velsor.scrutorView.showPanel('sources');
  // The cast holds only if the descriptor given to startWindow makes a SourcesPanel, as the
  // default one does.
  return Velsor.panels.get('sources') as SourcesPanel;
}

/** The titles of the editor's tabs; the selected one stands in brackets. */
export function tabTitles(): string[] {
  return [...document.querySelectorAll('#sources-editor-container-tabbed-pane .tabbed-pane-header-tab')].map(
    tab => (tab.matches('.selected') ? `[${tab.textContent}]` : tab.textContent),
  );
}
