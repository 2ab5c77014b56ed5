/*
 * Keeps the sidebar's panes in step with the selected node without updating those that are off
 * screen. A change marks the panes it concerns through _update, and _updateShownPanes then updates
 * the marked ones that are showing and takes their marks away. A hidden pane keeps its mark until
 * its 'wasShown' event starts the same pass again. The node is read from the panel during that
 * pass, so a pane that is shown late gets the selection of that moment.
 */
import type { DOMNode } from '../dom/dom-node.ts';
import { Velsor } from '../foundation/velsor.ts';
import { domBreakpointsSidebarPane } from '../nodes/dom-breakpoints/dom-breakpoints-sidebar-pane.ts';
import type { SetPseudoClassCallback } from '../nodes/tree/node-menu.ts';
import { ComputedStyleSidebarPane } from '../styles/computed-style-sidebar-pane.ts';
import { StylesSidebarPane } from '../styles/styles-sidebar-pane.ts';
import type { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import { EventListenersSidebarPane } from './panes/event-listeners-sidebar-pane.ts';
import { MetricsSidebarPane } from './panes/metrics-sidebar-pane.ts';
import { PlatformFontsSidebarPane } from './panes/platform-fonts-sidebar-pane.ts';
import { PropertiesSidebarPane } from './panes/properties-sidebar-pane.ts';

interface NodePanesOwner {
  selectedDOMNode(): DOMNode | undefined;
  isShowing(): boolean;
}

/** A pane that is told of the selected node only while it is on screen. */
interface LazyPane {
  needsUpdate: boolean;
  isShowing(): boolean;
  update(node: DOMNode | undefined): void;
}

/** The panes of the sidebar, and when each is brought up to date: a hidden one waits until it is shown. */
export class NodePanes {
  readonly platformFonts = new PlatformFontsSidebarPane();
  readonly computedStyle = new ComputedStyleSidebarPane();
  readonly styles: StylesSidebarPane;
  readonly metrics = new MetricsSidebarPane();
  readonly properties = new PropertiesSidebarPane();
  readonly domBreakpoints: SidebarPane;
  readonly eventListeners = new EventListenersSidebarPane();

  constructor(
    private readonly _panel: NodePanesOwner,
    setPseudoClassCallback: SetPseudoClassCallback,
  ) {
    this.styles = new StylesSidebarPane(this.computedStyle, setPseudoClassCallback);
    // It is left out of the list below, so showing it starts no pass here.
    this.domBreakpoints = domBreakpointsSidebarPane().createProxy(_panel);

    const { styles, computedStyle, metrics, platformFonts, properties, eventListeners } = this;
    const panes: SidebarPane[] = [styles, computedStyle, metrics, platformFonts, properties, eventListeners];
    for (const pane of panes) pane.addEventListener('wasShown', this._updateShownPanes, this);
    // The edited pane is not marked by its own edit: one in Styles marks the two that depend on
    // it, and one in the metrics marks Styles alone.
    styles.addEventListener('style edited', () => this._update(metrics, platformFonts));
    styles.addEventListener('style property toggled', () => this._update(metrics, platformFonts));
    metrics.addEventListener('metrics edited', () => this._update(styles));
    Velsor.cssModel.addEventListener('ModelWasEnabled', this.updateAll, this);
  }

  updateAll(): void {
    this._update(this.styles, this.metrics, this.platformFonts, this.properties, this.eventListeners);
  }

  /** Other rules may apply to the selected node now. */
  stylesChanged(): void {
    this._update(this.styles, this.metrics, this.platformFonts);
  }

  private _update(...panes: LazyPane[]): void {
    for (const pane of panes) pane.needsUpdate = true;
    this._updateShownPanes();
  }

  private _updateShownPanes(): void {
    const hasStyles = Velsor.cssModel.isEnabled();
    if (hasStyles) this._updateStyles();
    // While the CSS model is disabled these two keep their marks, and 'ModelWasEnabled' brings
    // them back here through updateAll.
    const panesOfStyles = hasStyles ? [this.metrics, this.platformFonts] : [];
    for (const pane of [...panesOfStyles, this.properties, this.eventListeners]) {
      if (!pane.needsUpdate || !pane.isShowing()) continue;
      // Cleared before the call, because update may set it again: the listeners pane does so until
      // its reply has come.
      pane.needsUpdate = false;
      pane.update(this._panel.selectedDOMNode());
    }
  }

  /** The Styles pane fills the computed one too. */
  private _updateStyles(): void {
    const { styles, computedStyle } = this;
    // The mark of Styles stands for both panes. With Styles hidden and Computed on screen, the
    // update still runs.
    if (!styles.needsUpdate || !(styles.isShowing() || computedStyle.isShowing())) return;
    styles.needsUpdate = false;
    styles.update(this._panel.selectedDOMNode(), true);
  }
}
