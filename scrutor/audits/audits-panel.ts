/*
 * Joins the launcher and the finished runs in one panel, with a sidebar whose items decide what
 * the main area shows. Selecting an item calls back into the panel, which swaps the visible view;
 * other code therefore changes the view by selecting an item. A finished run arrives with its
 * address and results, becomes a numbered item and is selected at once. Categories are kept here
 * by id and passed on to the launcher, so both lists have to change together.
 */
import './audits-panel.css';
import { UIString } from '../foundation/text/ui-string.ts';
import { TreePanel } from '../shell/tree-panel.ts';
import { SidebarSectionTreeElement, SidebarTreeElement } from '../ui/tree/sidebar-tree-element.ts';
import type { View } from '../ui/view/view.ts';
import type { RunnableCategory } from './audit-category.ts';
import { AuditController } from './audit-controller.ts';
import { AuditLauncherView } from './audit-launcher-view.ts';
import { AuditResultView } from './results/audit-result-view.ts';
import type { AuditCategoryResult } from './results/audit-results.ts';
import { AuditCategories } from './rules/audit-categories.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    audits: AuditsPanel;
  }
}

/** The launcher, and beside it a list of the finished runs. */
export class AuditsPanel extends TreePanel {
  readonly auditsItemTreeElement = new AuditsSidebarTreeElement(this);
  readonly auditResultsTreeElement = new SidebarSectionTreeElement(UIString('Results'), null, true);
  readonly viewsContainerElement: HTMLElement;
  private readonly _categoriesById = new Map<string, RunnableCategory>();
  private readonly _launcherView = new AuditLauncherView(new AuditController(this));
  /**
   * Keyed by the array of results itself: selecting a run again brings back the same view, and the
   * view can be freed along with the results once the run is cleared.
   */
  private readonly _resultViews = new WeakMap<AuditCategoryResult[], AuditResultView>();
  private _visibleView: View | undefined;

  constructor() {
    super('audits');
    this.createSidebarViewWithTree();
    this.sidebarTree!.appendChild(this.auditsItemTreeElement);
    this.sidebarTree!.appendChild(this.auditResultsTreeElement);
    this.viewsContainerElement = this.splitView!.mainElement;
    // The key in the table becomes the id of the category, which keeps the built-in ids apart from
    // one another.
    for (const [id, Category] of Object.entries(AuditCategories))
      this.addCategory(Object.assign(new Category(), { id }));
  }

  get categoriesById(): ReadonlyMap<string, RunnableCategory> {
    return this._categoriesById;
  }

  /** The caller sees to it that the id is free. */
  addCategory(category: RunnableCategory): void {
    this._categoriesById.set(category.id, category);
    this._launcherView.addCategory(category);
  }

  removeCategory(id: string): void {
    this._categoriesById.delete(id);
    this._launcherView.removeCategory(id);
  }

  getCategory(id: string): RunnableCategory | undefined {
    return this._categoriesById.get(id);
  }

  /**
   * The number is one more than the listed runs of the same address: after two runs of a page the
   * next is "(3)". This stays unique because runs leave the list only all together.
   */
  auditFinishedCallback(mainResourceURL: string, results: AuditCategoryResult[]): void {
    const earlier = this.auditResultsTreeElement.children.filter(
      item => item instanceof AuditResultSidebarTreeElement && item.mainResourceURL === mainResourceURL,
    );
    const item = new AuditResultSidebarTreeElement(this, results, mainResourceURL, earlier.length + 1);
    this.auditResultsTreeElement.appendChild(item);
    // The user may have gone on to type in the drawer.
    item.revealAndSelect(!this.element.contains(document.activeElement));
  }

  showResults(categoryResults: AuditCategoryResult[]): void {
    // Made on first showing, so `results` should be complete by then.
    const view = this._resultViews.get(categoryResults) ?? new AuditResultView(categoryResults);
    this._resultViews.set(categoryResults, view);
    this.visibleView = view;
  }

  showLauncherView(): void {
    this.visibleView = this._launcherView;
  }

  get visibleView(): View | undefined {
    return this._visibleView;
  }

  set visibleView(view: View | undefined) {
    // Selecting the current item again would otherwise detach the view and show it anew.
    if (view === this._visibleView) return;
    this._visibleView?.detach();
    this._visibleView = view;
    view?.show(this.viewsContainerElement);
  }

  override wasShown(): void {
    super.wasShown();
    // Only the first showing finds no view and falls back to the launcher; later ones keep what
    // was open.
    if (!this._visibleView) this.auditsItemTreeElement.select();
  }

  clearResults(): void {
    // Moves to the launcher first, so that no result is on show when its item disappears.
    this.auditsItemTreeElement.revealAndSelect();
    this.auditResultsTreeElement.removeChildren();
  }
}

class AuditsSidebarTreeElement extends SidebarTreeElement {
  constructor(private readonly _panel: AuditsPanel) {
    super('audits-sidebar-tree-item', UIString('Audits'));
  }

  override onselect(): boolean {
    // Goes through the panel's setter, which takes the previous view out before this one is put
    // in.
    this._panel.showLauncherView();
    return false;
  }
}

class AuditResultSidebarTreeElement extends SidebarTreeElement {
  constructor(
    private readonly _panel: AuditsPanel,
    readonly results: AuditCategoryResult[],
    readonly mainResourceURL: string,
    ordinal: number,
  ) {
    // The base class forms the title, so the tooltip can be copied from it only after this call.
    super('audit-result-sidebar-tree-item', UIString('%s (%d)', mainResourceURL, ordinal));
    this.tooltip = this.mainTitle;
  }

  override onselect(): boolean {
    this._panel.showResults(this.results);
    return false;
  }
}
