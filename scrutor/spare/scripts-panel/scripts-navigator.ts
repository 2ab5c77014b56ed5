/*
 * Wraps a SourcesNavigator instead of extending it, so that the Scripts panel sees its own tab ids
 * and event names. Calls go inward unchanged to the wrapped navigator, and its events come outward
 * through this object's dispatcher: one renamed, two as they are, and creation requests after a
 * filter.
 */
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { FileNavigator } from '../../sources/files/source-editors.ts';
import type { RenameCallback } from '../../sources/navigator/navigator-file.ts';
import type { SourceSelection } from '../../sources/navigator/navigator-view.ts';
import { SourcesNavigator } from '../../sources/navigator/sources-navigator.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/**
 * Maps each event to what its listeners find in data.
 */
export interface ScriptsNavigatorEvents {
  ScriptSelected: SourceSelection;
  SnippetCreationRequested: undefined;
  ItemRenamingRequested: UISourceCode;
  /** The character that was typed. */
  ItemSearchStarted: string;
}

/** The navigator of the Scripts panel: that of Sources under names of its own. It asks for new snippets only. */
export class ScriptsNavigator extends VelsorObject<ScriptsNavigatorEvents> implements FileNavigator {
  static readonly Events = {
    ScriptSelected: 'ScriptSelected',
    SnippetCreationRequested: 'SnippetCreationRequested',
    ItemRenamingRequested: 'ItemRenamingRequested',
    ItemSearchStarted: 'ItemSearchStarted',
  } as const;

  static readonly ScriptsTab = 'scripts';
  static readonly ContentScriptsTab = 'contentScripts';
  static readonly SnippetsTab = 'snippets';

  private readonly _navigator = new SourcesNavigator({
    SourcesTab: ScriptsNavigator.ScriptsTab,
    ContentScriptsTab: ScriptsNavigator.ContentScriptsTab,
    SnippetsTab: ScriptsNavigator.SnippetsTab,
  });

  constructor() {
    super();
    const navigator = this._navigator;
    navigator.addEventListener('SourceSelected', ({ data }) =>
      this.dispatchEventToListeners('ScriptSelected', data),
    );
    // These two keep both name and data, so one loop serves them.
    for (const type of ['ItemSearchStarted', 'ItemRenamingRequested'] as const)
      navigator.addEventListener(type, ({ data }) => this.dispatchEventToListeners(type, data));
    navigator.addEventListener('ItemCreationRequested', ({ data }) => {
      // Requests for any project but the snippets' are dropped. The project is not passed on, as
      // listeners can infer it from the event's name.
      if (data.project === Velsor.scriptSnippetModel.project())
        this.dispatchEventToListeners('SnippetCreationRequested');
    });
  }

  get view(): SourcesNavigator['view'] {
    return this._navigator.view;
  }

  addUISourceCode(uiSourceCode: UISourceCode): void {
    this._navigator.addUISourceCode(uiSourceCode);
  }

  removeUISourceCode(uiSourceCode: UISourceCode): void {
    this._navigator.removeUISourceCode(uiSourceCode);
  }

  revealUISourceCode(uiSourceCode: UISourceCode, select?: boolean): void {
    this._navigator.revealUISourceCode(uiSourceCode, select);
  }

  /**
   * The callback hears whether a name was committed; createSnippet depends on that to delete a
   * snippet left without one.
   */
  rename(uiSourceCode: UISourceCode, callback?: RenameCallback): void {
    this._navigator.rename(uiSourceCode, callback);
  }
}
