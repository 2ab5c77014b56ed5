import type { SourceSelection } from '../../sources/navigator/navigator-view.ts';
import { TabbedNavigator } from '../../sources/navigator/tabbed-navigator.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

export interface ScriptsNavigatorEvents {
  ScriptSelected: SourceSelection;
  SnippetCreationRequested: undefined;
  ItemRenamingRequested: UISourceCode;
  /** The character that was typed. */
  ItemSearchStarted: string;
}

/** The navigator of the Scripts panel. The only files that it asks to have made are snippets. */
export class ScriptsNavigator extends TabbedNavigator<ScriptsNavigatorEvents> {
  static readonly Events = {
    ScriptSelected: 'ScriptSelected',
    SnippetCreationRequested: 'SnippetCreationRequested',
    ItemRenamingRequested: 'ItemRenamingRequested',
    ItemSearchStarted: 'ItemSearchStarted',
  } as const;

  static readonly ScriptsTab = 'scripts';
  static readonly ContentScriptsTab = 'contentScripts';
  static readonly SnippetsTab = 'snippets';

  constructor() {
    const { ScriptsTab, ContentScriptsTab, SnippetsTab } = ScriptsNavigator;
    super({ SourcesTab: ScriptsTab, ContentScriptsTab, SnippetsTab });
    for (const tree of this._trees) {
      tree.addEventListener('ItemSelected', ({ data }) =>
        this.dispatchEventToListeners('ScriptSelected', data),
      );
      for (const type of ['ItemSearchStarted', 'ItemRenamingRequested'] as const)
        tree.addEventListener(type, ({ data }) => this.dispatchEventToListeners(type, data));
    }
    this._snippetsView.addEventListener('ItemCreationRequested', () =>
      this.dispatchEventToListeners('SnippetCreationRequested'),
    );
  }
}
