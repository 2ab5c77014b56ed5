import './sidebar-layout.css';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { SidebarPane, SidebarTabbedPane } from '../ui/view/sidebar/sidebar-pane.ts';
import type { SidebarView } from '../ui/view/sidebar/sidebar-view.ts';
import { SplitView } from '../ui/view/split-view.ts';
import type { NodePanes } from './node-panes.ts';

/** Puts the panes into tabs: beside the tree, or below it in a window that is docked to the right. */
export class SidebarLayout {
  private readonly _extensionPanes = new Set<SidebarPane>();
  private _tabs: SidebarTabbedPane | undefined;

  constructor(
    private readonly _splitView: SidebarView,
    private readonly _panes: NodePanes,
  ) {
    _splitView.sidebarElement.classList.add('elements-sidebar', 'vbox');
    Velsor.dockController.followStacking(isStacked => this._build(isStacked));
  }

  /** Returns what takes the pane away again. */
  addExtensionPane(pane: SidebarPane): () => void {
    this._extensionPanes.add(pane);
    this._tabs!.addPane(pane);
    return () => {
      this._extensionPanes.delete(pane);
      pane.remove();
    };
  }

  private _build(isStacked: boolean): void {
    const splitView = this._splitView;
    if (this._tabs) {
      this._tabs.detach();
      splitView.uninstallResizer(this._tabs.headerElement());
    }
    splitView.setVertical(!isStacked);

    const tabs = new SidebarTabbedPane();
    this._tabs = tabs;
    if (isStacked) this._addStylesBesideComputed(tabs);
    else this._addStylesAndComputed(tabs);
    const { styles, eventListeners, domBreakpoints, properties } = this._panes;
    for (const pane of [eventListeners, domBreakpoints, properties, ...this._extensionPanes])
      tabs.addPane(pane);
    tabs.show(splitView.sidebarElement);
    styles.expand();
  }

  /** One tab for both, where the sidebar is wide. */
  private _addStylesBesideComputed(tabs: SidebarTabbedPane): void {
    const { styles, metrics, computedStyle } = this._panes;
    this._splitView.installResizer(tabs.headerElement());
    const computed = this._createComputedPane();
    metrics.show(computed.bodyElement, computedStyle.element);
    metrics.setExpandCallback(() => computed.expand());

    const both = createCompositePane(styles.title());
    const halves = new SplitView(true, 'StylesPaneSplitRatio', 0.5);
    halves.show(both.bodyElement);
    halves.firstElement().classList.add('scroll-target');
    this._showStyles(halves.firstElement());
    computed.show(halves.secondElement());
    for (const pane of [styles, computed]) pane.setExpandCallback(() => both.expand());
    tabs.addPane(both);
  }

  /** A tab for each; the box model goes to the one that is selected. */
  private _addStylesAndComputed(tabs: SidebarTabbedPane): void {
    const { styles, metrics, computedStyle } = this._panes;
    const computed = this._createComputedPane();
    const rules = createCompositePane(styles.title());
    rules.element.classList.add('scroll-target');
    rules.bodyElement.classList.add('metrics-and-styles');
    this._showStyles(rules.bodyElement);
    metrics.show(rules.bodyElement);
    for (const pane of [styles, metrics]) pane.setExpandCallback(() => rules.expand());

    tabs.addEventListener('TabSelected', ({ data }) => {
      if (data.view === computed) metrics.show(computed.bodyElement, computedStyle.element);
      else if (data.view === rules) metrics.show(rules.bodyElement);
    });
    tabs.addPane(rules);
    tabs.addPane(computed);
  }

  private _showStyles(parentElement: HTMLElement): void {
    const { styles } = this._panes;
    styles.show(parentElement);
    parentElement.append(styles.titleElement);
  }

  private _createComputedPane(): SidebarPane {
    const { computedStyle, platformFonts } = this._panes;
    const computed = createCompositePane(UIString('Computed'));
    computed.bodyElement.classList.add('metrics-and-computed');
    computed.bodyElement.append(computedStyle.titleElement);
    computedStyle.show(computed.bodyElement);
    platformFonts.show(computed.bodyElement);
    computedStyle.setExpandCallback(() => computed.expand());
    return computed;
  }
}

/** A pane that only holds others. */
function createCompositePane(title: string): SidebarPane {
  const pane = new SidebarPane(title);
  pane.element.classList.add('composite', 'fill');
  return pane;
}
