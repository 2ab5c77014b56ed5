import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { CreationRequest } from './navigator-menus.ts';
import type { SourceSelection } from './navigator-view.ts';
import { TabbedNavigator } from './tabbed-navigator.ts';

/** Those of the three trees, passed on. */
export interface SourcesNavigatorEvents {
  SourceSelected: SourceSelection;
  ItemSearchStarted: string;
  ItemRenamingRequested: UISourceCode;
  ItemCreationRequested: CreationRequest;
}

/** The navigator of the Sources panel. */
export class SourcesNavigator extends TabbedNavigator<SourcesNavigatorEvents> {
  static readonly Events = {
    SourceSelected: 'SourceSelected',
    ItemSearchStarted: 'ItemSearchStarted',
    ItemRenamingRequested: 'ItemRenamingRequested',
    ItemCreationRequested: 'ItemCreationRequested',
  } as const;

  static readonly SourcesTab = 'sources';
  static readonly ContentScriptsTab = 'contentScripts';
  static readonly SnippetsTab = 'snippets';

  constructor() {
    super(SourcesNavigator);
    for (const tree of this._trees) {
      tree.addEventListener('ItemSelected', ({ data }) =>
        this.dispatchEventToListeners('SourceSelected', data),
      );
      for (const type of ['ItemSearchStarted', 'ItemRenamingRequested', 'ItemCreationRequested'] as const)
        tree.addEventListener(type, ({ data }) => this.dispatchEventToListeners(type, data));
    }
  }

  updateIcon(uiSourceCode: UISourceCode): void {
    this._navigatorViewForUISourceCode(uiSourceCode).updateIcon(uiSourceCode);
  }
}
