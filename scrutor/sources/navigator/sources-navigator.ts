/*
 * Spreads files over three trees in a tabbed pane and acts as their single front. Every call that
 * takes a file first asks _navigatorViewForUISourceCode for the tree in charge and then hands the
 * call to it. What the trees report travels the other way: _appendTree listens to each of them and
 * dispatches their events again from here. Owners therefore need not know which tree a file is in.
 */
import { isSnippet } from '../../debugger/snippets/snippets-project-delegate.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { RenameCallback } from './navigator-file.ts';
import type { CreationRequest } from './navigator-menus.ts';
import { NavigatorView, type SourceSelection } from './navigator-view.ts';
import { SnippetsNavigatorView } from './snippets-navigator-view.ts';
import './sources-navigator.css';

/** Those of the three trees, passed on. */
export interface SourcesNavigatorEvents {
  SourceSelected: SourceSelection;
  ItemSearchStarted: string;
  ItemRenamingRequested: UISourceCode;
  ItemCreationRequested: CreationRequest;
}

/**
 * The class has static strings under these same three names, so the class itself can serve as the
 * default argument of the constructor. Renaming one of the statics breaks that default.
 */
type TabIds = Record<'SourcesTab' | 'ContentScriptsTab' | 'SnippetsTab', string>;

/** Three trees in tabs; each file is listed in one of them. */
export class SourcesNavigator extends VelsorObject<SourcesNavigatorEvents> {
  /**
   * Each value equals its key in SourcesNavigatorEvents, so listeners may use either the constant
   * or the plain string.
   */
  static readonly Events = {
    SourceSelected: 'SourceSelected',
    ItemSearchStarted: 'ItemSearchStarted',
    ItemRenamingRequested: 'ItemRenamingRequested',
    ItemCreationRequested: 'ItemCreationRequested',
  } as const;

  static readonly SourcesTab = 'sources';
  static readonly ContentScriptsTab = 'contentScripts';
  static readonly SnippetsTab = 'snippets';

  readonly view = new TabbedPane();
  private readonly _sourcesView = new NavigatorView();
  private readonly _contentScriptsView = new NavigatorView();
  private readonly _snippetsView = new SnippetsNavigatorView();

  constructor(private readonly _tabIds: TabIds = SourcesNavigator) {
    super();
    this.view.element.classList.add('navigator-tabbed-pane', 'fill');
    this.view.shrinkableTabs = true;
    this.view.setRetainTabsOrder(true);
    this._appendTree(_tabIds.SourcesTab, UIString('Sources'), this._sourcesView);
    this._appendTree(_tabIds.ContentScriptsTab, UIString('Content scripts'), this._contentScriptsView);
    this._appendTree(_tabIds.SnippetsTab, UIString('Snippets'), this._snippetsView);
  }

  addUISourceCode(uiSourceCode: UISourceCode): void {
    this._navigatorViewForUISourceCode(uiSourceCode).addUISourceCode(uiSourceCode);
  }

  /**
   * Works for a file whose isContentScript has changed since it was added, because the tree that
   * holds it is asked first.
   */
  removeUISourceCode(uiSourceCode: UISourceCode): void {
    this._navigatorViewForUISourceCode(uiSourceCode).removeUISourceCode(uiSourceCode);
  }

  /** Selects the file's tab too, unless it is a snippet. */
  revealUISourceCode(uiSourceCode: UISourceCode, select?: boolean): void {
    const tree = this._navigatorViewForUISourceCode(uiSourceCode);
    // The tab first: a tree that is not in the page cannot scroll.
    if (tree === this._contentScriptsView) this.view.selectTab(this._tabIds.ContentScriptsTab);
    else if (tree === this._sourcesView) this.view.selectTab(this._tabIds.SourcesTab);
    // Runs for snippets too: their tree is told to reveal the file although its tab was not
    // brought to the front.
    tree.revealUISourceCode(uiSourceCode, select);
  }

  updateIcon(uiSourceCode: UISourceCode): void {
    this._navigatorViewForUISourceCode(uiSourceCode).updateIcon(uiSourceCode);
  }

  rename(uiSourceCode: UISourceCode, callback?: RenameCallback): void {
    this._navigatorViewForUISourceCode(uiSourceCode).rename(uiSourceCode, callback);
  }

  /**
   * Adds the tab and connects the tree's events. ItemSelected is the one that changes its name, to
   * SourceSelected; the other three go out under their own names, and the data is passed on as it
   * came.
   */
  private _appendTree(tabId: string, title: string, tree: NavigatorView): void {
    this.view.appendTab(tabId, title, tree);
    tree.addEventListener('ItemSelected', ({ data }) =>
      this.dispatchEventToListeners('SourceSelected', data),
    );
    for (const type of ['ItemSearchStarted', 'ItemRenamingRequested', 'ItemCreationRequested'] as const)
      tree.addEventListener(type, ({ data }) => this.dispatchEventToListeners(type, data));
  }

  /**
   * Picks the tree in a fixed order: the one that already holds the file, then the isContentScript
   * flag, then isSnippet, and Sources for the rest. A script listed under Sources whose flag turns
   * true later still yields _sourcesView, so it can be renamed or removed where its row is. The
   * snippets tree is not asked whether it holds the file, since isSnippet leads there anyway.
   */
  private _navigatorViewForUISourceCode(uiSourceCode: UISourceCode): NavigatorView {
    // A source map can make a content script of a file that is listed already, or the other way round.
    const holder = [this._sourcesView, this._contentScriptsView].find(tree => tree.holds(uiSourceCode));
    if (holder) return holder;
    if (uiSourceCode.isContentScript) return this._contentScriptsView;
    return isSnippet(uiSourceCode) ? this._snippetsView : this._sourcesView;
  }
}
