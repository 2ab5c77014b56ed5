import { UIString } from '../../foundation/text/ui-string.ts';
import { type EventTable, VelsorObject } from '../../foundation/velsor-object.ts';
import { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { RenameCallback } from './navigator-file.ts';
import { NavigatorView } from './navigator-view.ts';
import { isSnippet, SnippetsNavigatorView } from './snippets-navigator-view.ts';
import './tabbed-navigator.css';

type TabIds = Record<'SourcesTab' | 'ContentScriptsTab' | 'SnippetsTab', string>;

/** Three trees in tabs; each file is listed in one of them. A subclass passes on what the trees report. */
export abstract class TabbedNavigator<Events extends EventTable> extends VelsorObject<Events> {
  readonly view = new TabbedPane();
  private readonly _sourcesView = new NavigatorView();
  private readonly _contentScriptsView = new NavigatorView();
  protected readonly _snippetsView = new SnippetsNavigatorView();
  protected readonly _trees = [this._sourcesView, this._contentScriptsView, this._snippetsView];

  constructor(private readonly _tabIds: TabIds) {
    super();
    this.view.element.classList.add('navigator-tabbed-pane', 'fill');
    this.view.shrinkableTabs = true;
    this.view.setRetainTabsOrder(true);
    this.view.appendTab(_tabIds.SourcesTab, UIString('Sources'), this._sourcesView);
    this.view.appendTab(_tabIds.ContentScriptsTab, UIString('Content scripts'), this._contentScriptsView);
    this.view.appendTab(_tabIds.SnippetsTab, UIString('Snippets'), this._snippetsView);
  }

  addUISourceCode(uiSourceCode: UISourceCode): void {
    this._navigatorViewForUISourceCode(uiSourceCode).addUISourceCode(uiSourceCode);
  }

  removeUISourceCode(uiSourceCode: UISourceCode): void {
    this._navigatorViewForUISourceCode(uiSourceCode).removeUISourceCode(uiSourceCode);
  }

  /** Selects the file's tab too, unless it is a snippet. */
  revealUISourceCode(uiSourceCode: UISourceCode, select?: boolean): void {
    const tree = this._navigatorViewForUISourceCode(uiSourceCode);
    // The tab first: a tree that is not in the page cannot scroll.
    if (tree === this._contentScriptsView) this.view.selectTab(this._tabIds.ContentScriptsTab);
    else if (tree === this._sourcesView) this.view.selectTab(this._tabIds.SourcesTab);
    tree.revealUISourceCode(uiSourceCode, select);
  }

  rename(uiSourceCode: UISourceCode, callback?: RenameCallback): void {
    this._navigatorViewForUISourceCode(uiSourceCode).rename(uiSourceCode, callback);
  }

  protected _navigatorViewForUISourceCode(uiSourceCode: UISourceCode): NavigatorView {
    // A source map can make a content script of a file that is listed already, or the other way round.
    const holder = [this._sourcesView, this._contentScriptsView].find(tree => tree.holds(uiSourceCode));
    if (holder) return holder;
    if (uiSourceCode.isContentScript) return this._contentScriptsView;
    return isSnippet(uiSourceCode) ? this._snippetsView : this._sourcesView;
  }
}
