import { startCSSModel } from '../css/testing.ts';
import { TestPage } from '../dom/testing.ts';
import { Piece } from '../foundation/piece.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { ElementsPanelDescriptor } from '../shell/descriptors/elements-panel-descriptor.ts';
import { DockController } from '../shell/dock-controller.ts';
import { Panel } from '../shell/panel.ts';
import { PanelDescriptor } from '../shell/panel-descriptor.ts';
import { ScrutorView } from '../shell/scrutor-view.ts';
import { installFocusTracking } from '../ui/input/focus.ts';
import { ElementsPanel } from './elements-panel.ts';

export interface TestPanel {
  backend: TestBackend;
  page: TestPage;
  panel: ElementsPanel;
  select(selector: string): void;
  /** The parameters of the commands of that name that wait for an answer. */
  sent(method: string): unknown[];
  /** Refuses whatever waits, and what that causes. */
  refuseAll(): void;
}

installFocusTracking();

/** A new main window with the tabs "other" and "elements", which shows the document. No command is waiting. */
export function openPanel(markup: string): TestPanel {
  Velsor.scrutorView?.detach();
  const backend = startCSSModel();
  Velsor.domBreakpointsSidebarPane = undefined;
  Velsor.dockController = new DockController();
  const mainWindow = new ScrutorView();
  Velsor.scrutorView = mainWindow;
  mainWindow.show(document.body);
  const panel = new ElementsPanel();
  const other = new Panel('other');
  mainWindow.addPanel(
    new PanelDescriptor(
      'other',
      'Other',
      Piece.of(() => other),
    ),
  );
  mainWindow.addPanel(new ElementsPanelDescriptor(Piece.of(() => panel)));
  mainWindow.showInitialPanel();
  mainWindow.showPanel('elements');

  const page = new TestPage(backend, markup);
  page.load();
  const refuseAll = () => {
    while (backend.commands.length) backend.refuse(backend.commands[0].method, 'No');
  };
  refuseAll();
  return {
    backend,
    page,
    panel,
    refuseAll,
    select: selector => panel.selectDOMNode(page.node(selector), true),
    sent: method => backend.sent(method).map(command => command.params),
  };
}

/** The texts of the elements that are seen, without the places at which markup may wrap. */
export function textsOf(selector: string): string[] {
  return [...document.querySelectorAll<HTMLElement>(selector)]
    .filter(element => element.checkVisibility())
    .map(element => element.textContent.replaceAll('\u200b', ''));
}
