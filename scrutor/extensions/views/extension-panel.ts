import { createChild } from '../../foundation/page/elements.ts';
import { SearchableView } from '../../grids/find/searchable-view.ts';
import { Panel } from '../../shell/panel.ts';
import { SearchAction } from '../messages.ts';
import type { Subscriptions } from '../server/subscriptions.ts';
import { type ExtensionPage, ExtensionView } from './extension-view.ts';

/** A tab of the main window that shows a page of an extension. The find bar is ours, the searching theirs. */
export class ExtensionPanel extends Panel {
  private readonly _statusBarElement = createChild(this.element, 'div', 'panel-status-bar hidden');
  private readonly _searchableView = new SearchableView(this);

  constructor(
    id: string,
    page: ExtensionPage,
    private readonly _subscriptions: Subscriptions,
  ) {
    super(id);
    // Not the id as well, as other panels have their name: it is the extension's choice.
    this.element.className = 'panel extension-panel';
    // A frame that leaves the document loads its page anew.
    this.setHideOnDetach();
    this._searchableView.show(this.element);
    new ExtensionView(id, page, 'panel extension', _subscriptions).show(this._searchableView.element);
  }

  addStatusBarItem(element: Element): void {
    this._statusBarElement.classList.remove('hidden');
    this._statusBarElement.append(element);
  }

  override searchableView(): SearchableView {
    return this._searchableView;
  }

  performSearch(query: string): void {
    this._subscriptions.notifySearchAction(this.name, SearchAction.PerformSearch, query);
    this._searchableView.assumeMatches();
  }

  jumpToNextSearchResult(): void {
    this._subscriptions.notifySearchAction(this.name, SearchAction.NextSearchResult);
  }

  jumpToPreviousSearchResult(): void {
    this._subscriptions.notifySearchAction(this.name, SearchAction.PreviousSearchResult);
  }

  searchCanceled(): void {
    this._subscriptions.notifySearchAction(this.name, SearchAction.CancelSearch);
    this._searchableView.updateSearchMatchesCount(0);
  }
}
