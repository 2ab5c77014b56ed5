/*
 * Arranges the panes of the selected node in tabs and builds the tabs anew whenever the docking
 * changes between stacked and side by side. The panes themselves live on and are moved into the
 * new tabs, so their expand callbacks have to be set again on each build. Styles and computed
 * style share one tab when stacked and have one each otherwise, where the box model follows the
 * selected tab. Panes of extensions are remembered so that every build can add them again.
 */
import './sidebar-layout.css';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { rearrangePanes } from '../ui/view/sidebar/rearrange-panes.ts';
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
    const { platformFonts, computedStyle, styles, metrics, properties, domBreakpoints, eventListeners } =
      _panes;
    const panes = [platformFonts, computedStyle, styles, metrics, properties, domBreakpoints, eventListeners];
    // The list is put together at each change, so it includes the extension panes present at that
    // moment.
    Velsor.dockController.followStacking(isStacked =>
      rearrangePanes(_splitView.sidebarElement, [...panes, ...this._extensionPanes], () =>
        this._build(isStacked),
      ),
    );
  }

  /** Returns what takes the pane away again. */
  addExtensionPane(pane: SidebarPane): () => void {
    // Remembering the pane carries it over to later builds, and adding it to the tabs shows it
    // now. The tabs must have been built once before this is called.
    this._extensionPanes.add(pane);
    this._tabs!.addPane(pane);
    return () => {
      this._extensionPanes.delete(pane);
      pane.remove();
    };
  }

  private _build(isStacked: boolean): void {
    const splitView = this._splitView;
    // The old tabs have to go before their field is overwritten, since their header is needed to
    // take the resizer off. The first build has none to remove.
    if (this._tabs) {
      this._tabs.detach();
      splitView.uninstallResizer(this._tabs.headerElement());
    }
    splitView.setVertical(!isStacked);

    const tabs = new SidebarTabbedPane();
    this._tabs = tabs;
    tabs.show(splitView.sidebarElement);
    if (isStacked) this._addStylesBesideComputed(tabs);
    else this._addStylesAndComputed(tabs);
    const { styles, eventListeners, domBreakpoints, properties } = this._panes;
    for (const pane of [eventListeners, domBreakpoints, properties, ...this._extensionPanes])
      tabs.addPane(pane);
    // Comes last, because the callback set above is what brings the tab that holds the styles to
    // the front.
    styles.expand();
  }

  /** One tab for both, where the sidebar is wide. */
  private _addStylesBesideComputed(tabs: SidebarTabbedPane): void {
    const { styles, metrics, computedStyle } = this._panes;
    this._splitView.installResizer(tabs.headerElement());
    const both = createCompositePane(styles.title());
    tabs.addPane(both);
    const halves = new SplitView(true, 'StylesPaneSplitRatio', 0.5);
    halves.show(both.bodyElement);
    // Only the half with the styles is marked here; in the other layout the whole pane gets this
    // class.
    halves.firstElement().classList.add('scroll-target');
    this._showStyles(halves.firstElement());
    const computed = createCompositePane(UIString('Computed'));
    computed.show(halves.secondElement());
    this._fillComputedPane(computed);
    // The box model is placed relative to the computed style, so `_fillComputedPane` must have put
    // that into this body first.
    metrics.show(computed.bodyElement, computedStyle.element);
    // Expanding goes outwards step by step: the box model expands `computed`, whose own callback
    // then expands `both`, the tab.
    metrics.setExpandCallback(() => computed.expand());
    for (const pane of [styles, computed]) pane.setExpandCallback(() => both.expand());
  }

  /** A tab for each; the box model goes to the one that is selected. */
  private _addStylesAndComputed(tabs: SidebarTabbedPane): void {
    const { styles, metrics, computedStyle } = this._panes;
    const rules = createCompositePane(styles.title());
    tabs.addPane(rules);
    rules.element.classList.add('scroll-target');
    rules.bodyElement.classList.add('metrics-and-styles');
    this._showStyles(rules.bodyElement);
    metrics.show(rules.bodyElement);
    // The box model starts out beside the styles, and expanding it leads to that tab even after it
    // has moved to the computed one.
    for (const pane of [styles, metrics]) pane.setExpandCallback(() => rules.expand());

    const computed = createCompositePane(UIString('Computed'));
    tabs.addPane(computed);
    this._fillComputedPane(computed);
    // There is one box model pane for two tabs, so it is shown again in whichever of them is
    // selected. Selecting another tab leaves it where it is. The listener belongs to these tabs,
    // and each build registers its own.
    tabs.addEventListener('TabSelected', ({ data }) => {
      if (data.view === computed) metrics.show(computed.bodyElement, computedStyle.element);
      else if (data.view === rules) metrics.show(rules.bodyElement);
    });
  }

  private _showStyles(parentElement: HTMLElement): void {
    const { styles } = this._panes;
    styles.show(parentElement);
    // The title is appended after the pane is shown, so it follows the pane in the document. The
    // computed style has its title put in first.
    parentElement.append(styles.titleElement);
  }

  private _fillComputedPane(computed: SidebarPane): void {
    const { computedStyle, platformFonts } = this._panes;
    computed.bodyElement.classList.add('metrics-and-computed');
    // The order of these calls is the order in the body: title, computed style, fonts. The
    // callback is set on each build because `computed` is a new pane every time.
    computed.bodyElement.append(computedStyle.titleElement);
    computedStyle.show(computed.bodyElement);
    platformFonts.show(computed.bodyElement);
    computedStyle.setExpandCallback(() => computed.expand());
  }
}

/** A pane that only holds others. */
function createCompositePane(title: string): SidebarPane {
  const pane = new SidebarPane(title);
  pane.element.classList.add('composite', 'fill');
  return pane;
}
