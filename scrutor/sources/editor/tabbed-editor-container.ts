import './editor.css';
import { isSnippet } from '../../debugger/snippets/snippets-project-delegate.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { trimMiddle } from '../../foundation/text/text.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { type VelsorEvent, VelsorObject } from '../../foundation/velsor-object.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { TabbedPane, type TabbedPaneEventData } from '../../ui/view/tabs/tabbed-pane.ts';
import { UISourceCode } from '../../workspace/ui-source-code.ts';
import { EditorHistory, type HistoryItem, maximalPreviouslyViewedFilesCount } from './editor-history.ts';

export interface TabbedEditorContainerDelegate {
  /** Asked each time that the file gets a tab. */
  viewForFile(uiSourceCode: UISourceCode): SourceFrame;
}

export interface TabbedEditorContainerEvents {
  /** By whatever way the file came to be shown. */
  EditorSelected: UISourceCode;
  EditorClosed: UISourceCode;
}

const longestTitle = 30;

/** After these the title or the mark of a file's tab may be another. */
const eventsOfTitle = [
  'TitleChanged',
  'WorkingCopyChanged',
  'WorkingCopyCommitted',
  'SavedStateUpdated',
  'FormattedChanged',
] as const;

let nextTabId = 0;

/**
 * One tab for each open file. Files that were open before come back as they enter the workspace, each at its old
 * place. Once the user has opened or closed a file, only those do that had a tab in this window, and stay behind.
 */
export class TabbedEditorContainer extends VelsorObject<TabbedEditorContainerEvents> {
  static readonly Events = { EditorSelected: 'EditorSelected', EditorClosed: 'EditorClosed' } as const;

  readonly view = new TabbedPane();
  private readonly _history: EditorHistory;
  private readonly _tabIds = new Map<UISourceCode, string>();
  private readonly _files = new Map<string, UISourceCode>();
  /** The order of the tabs, by `uri`. Files that have left the workspace keep their places. */
  private _places: string[] = [];
  private _currentFile: UISourceCode | undefined;
  private _currentView: SourceFrame | undefined;
  private _hasUserSelectedFiles = false;
  /** By `uri`: files whose place in the history was counted in their pretty text. */
  private readonly _prettyPlaces = new Set<string>();
  /** Each leads to such a place once that text has come. Whoever moves the caret before stays there. */
  private readonly _awaitedPlaces = new Map<UISourceCode, () => void>();

  constructor(
    private readonly _delegate: TabbedEditorContainerDelegate,
    settingName: string,
    placeholderText: string,
  ) {
    super();
    this._history = new EditorHistory(settings.createSetting<HistoryItem[]>(settingName, [], ['url']));
    const { view } = this;
    view.element.id = 'sources-editor-container-tabbed-pane';
    view.closeableTabs = true;
    view.setPlaceholderText(placeholderText);
    view.setTabDelegate({ closeTabs: (_pane, ids) => this._closeTabs(ids) });
    view.addEventListener('TabClosed', this._tabClosed, this);
    view.addEventListener('TabSelected', ({ data }) =>
      this._innerShowFile(this._files.get(data.tabId)!, data.isUserGesture),
    );
  }

  get visibleView(): SourceFrame | undefined {
    return this.view.visibleView as SourceFrame | undefined;
  }

  currentFile(): UISourceCode | undefined {
    return this._currentFile;
  }

  show(parentElement: Element): void {
    this.view.show(parentElement);
  }

  /** Files that arrive later stay behind it. They get no tab after the user's choice, which it is unless told otherwise. */
  showFile(uiSourceCode: UISourceCode, isChosen = true): void {
    this._innerShowFile(uiSourceCode, isChosen);
    // Also for one that was in front already, as the first that came.
    this._updateHistory();
  }

  /** The open files, the one viewed last first. */
  historyUISourceCodes(): UISourceCode[] {
    const open = new Map([...this._tabIds.keys()].map(file => [file.uri(), file]));
    return this._history.urls().flatMap(url => open.get(url) ?? []);
  }

  /** A file has entered the workspace: it gets its tab back if it had one. */
  addUISourceCode(uiSourceCode: UISourceCode): void {
    const uri = uiSourceCode.uri();
    if (!this._history.has(uri) || (this._hasUserSelectedFiles && !this._places.includes(uri))) return;
    if (!this._tabIds.has(uiSourceCode)) this._appendFileTab(uiSourceCode, false);
    const isInFront = this._history.isLatest(uri) || this._displacesSnippet(uiSourceCode);
    if (isInFront && !this._hasUserSelectedFiles) this._innerShowFile(uiSourceCode, false);
    this.view.setLastOpenedTabIds(this.historyUISourceCodes().map(file => this._tabIds.get(file)!));
  }

  /** Snippets are there before any file of the page, which is no reason to stay in front. */
  private _displacesSnippet(file: UISourceCode): boolean {
    const current = this._currentFile;
    return Boolean(
      current && !this._history.isLatest(current.uri()) && isSnippet(current) && !isSnippet(file),
    );
  }

  removeUISourceCode(uiSourceCode: UISourceCode): void {
    this.removeUISourceCodes([uiSourceCode]);
  }

  /** Closes their tabs without a question. They stay in the history. */
  removeUISourceCodes(uiSourceCodes: readonly UISourceCode[]): void {
    const ids = uiSourceCodes.flatMap(file => this._tabIds.get(file) ?? []);
    if (!ids.length) return;
    this._notePlaces();
    this.view.closeTabs(ids);
  }

  /** From now on files get their tabs back again. */
  reset(): void {
    this._hasUserSelectedFiles = false;
  }

  private _innerShowFile(file: UISourceCode, userGesture: boolean): void {
    if (this._currentFile === file) return;
    this._followView(undefined);
    // Before the tab is there: the first one is selected at once, which leads back here.
    this._currentFile = file;
    this.view.selectTab(this._tabIds.get(file) ?? this._appendFileTab(file, userGesture), userGesture);
    if (userGesture) this._noteUserChoice();
    this._followView(this.visibleView);
    this.dispatchEventToListeners('EditorSelected', file);
  }

  private _appendFileTab(file: UISourceCode, userGesture: boolean): string {
    const frame = this._delegate.viewForFile(file);
    const id = `tab_${nextTabId++}`;
    this._tabIds.set(file, id);
    this._files.set(id, file);

    const selection = this._history.selectionRange(file.uri());
    const firstLine = this._history.scrollLineNumber(file.uri());
    const goToPlace = () => {
      if (selection) frame.setSelection(selection);
      if (firstLine) frame.scrollToLine(firstLine);
    };
    const isTextAwaited = file.isToBeFormatted() && !file.showsFormattedText();
    if (isTextAwaited && this._prettyPlaces.has(file.uri())) this._awaitedPlaces.set(file, goToPlace);
    else goToPlace();

    const next = this._tabAfterPlaceOf(file);
    this.view.appendTab(id, titleOf(file), frame, file.originURL(), userGesture);
    if (next !== undefined) this.view.moveTabBefore(id, next);
    this._updateFileTitle(file);
    for (const type of eventsOfTitle) file.addEventListener(type, this._fileChanged, this);
    return id;
  }

  private _notePlaces(): void {
    const places = this.view.allTabs().map(id => this._files.get(id)!.uri());
    for (const [index, uri] of this._places.entries())
      if (!places.includes(uri)) places.splice(places.indexOf(this._places[index - 1]) + 1, 0, uri);
    this._places = places;
  }

  /** None for a file that had no tab before, or the last one. */
  private _tabAfterPlaceOf(file: UISourceCode): string | undefined {
    this._notePlaces();
    const place = this._places.indexOf(file.uri());
    if (place < 0) return undefined;
    return this.view.allTabs().find(id => this._places.indexOf(this._files.get(id)!.uri()) > place);
  }

  private _fileChanged({ target, type }: VelsorEvent): void {
    if (!(target instanceof UISourceCode)) return;
    this._updateFileTitle(target);
    if (type === 'TitleChanged') this._updateHistory();
    if (!target.showsFormattedText()) return;
    this._awaitedPlaces.get(target)?.();
    this._awaitedPlaces.delete(target);
  }

  private _updateFileTitle(file: UISourceCode): void {
    const id = this._tabIds.get(file);
    if (id === undefined) return;
    this.view.changeTabTitle(id, titleOf(file));
    if (!file.hasUnsavedCommittedChanges()) {
      this.view.setTabIcon(id, '');
      return;
    }
    const tooltip = UIString('Changes to this file were not saved to file system.');
    this.view.setTabIcon(id, 'editor-container-unsaved-committed-changes-icon', tooltip);
  }

  /** The clean ones go at once, then the others one by one, up to the first that the user wants to keep. */
  private _closeTabs(ids: string[]): void {
    const dirty = ids.filter(id => this._files.get(id)!.isDirty());
    if (dirty.length) this.view.selectTab(dirty[0], true);
    this.view.closeTabs(
      ids.filter(id => !dirty.includes(id)),
      true,
    );
    for (const [index, id] of dirty.entries()) if (!this._maybeCloseTab(id, dirty[index + 1])) break;
  }

  private _maybeCloseTab(id: string, nextId: string | undefined): boolean {
    const file = this._files.get(id)!;
    const question = UIString('Are you sure you want to close unsaved file: %s?', file.name());
    if (!window.confirm(question)) return false;
    file.resetWorkingCopy();
    if (nextId !== undefined) this.view.selectTab(nextId, true);
    this.view.closeTab(id, true);
    return true;
  }

  private _tabClosed({ data: { tabId, isUserGesture } }: VelsorEvent<TabbedPaneEventData>): void {
    const file = this._files.get(tabId)!;
    if (file === this._currentFile) {
      this._followView(undefined);
      this._currentFile = undefined;
    }
    this._tabIds.delete(file);
    this._files.delete(tabId);
    this._awaitedPlaces.delete(file);
    for (const type of eventsOfTitle) file.removeEventListener(type, this._fileChanged, this);
    this.dispatchEventToListeners('EditorClosed', file);
    if (!isUserGesture) return;
    this._places = this._places.filter(uri => uri !== file.uri());
    this._history.remove(file.uri());
    this._noteUserChoice();
  }

  private _noteUserChoice(): void {
    this._hasUserSelectedFiles = true;
    this._updateHistory();
  }

  private _updateHistory(): void {
    const ids = this.view.lastOpenedTabIds(maximalPreviouslyViewedFilesCount);
    this._history.update(ids.map(id => this._files.get(id)!.uri()));
  }

  private _followView(view: SourceFrame | undefined): void {
    this._currentView?.removeEventListener('ScrollChanged', this._scrollChanged, this);
    this._currentView?.removeEventListener('SelectionChanged', this._selectionChanged, this);
    this._currentView = view;
    view?.addEventListener('ScrollChanged', this._scrollChanged, this);
    view?.addEventListener('SelectionChanged', this._selectionChanged, this);
  }

  private _scrollChanged({ data: line }: VelsorEvent<number>): void {
    this._history.updateScrollLineNumber(this._currentFile!.uri(), line);
  }

  private _selectionChanged({ data: range }: VelsorEvent<TextRange>): void {
    const file = this._currentFile!;
    if (file.showsFormattedText()) this._prettyPlaces.add(file.uri());
    else {
      this._prettyPlaces.delete(file.uri());
      this._awaitedPlaces.delete(file);
    }
    this._history.updateSelectionRange(file.uri(), range);
  }
}

function titleOf(file: UISourceCode): string {
  const isUnsaved = file.isDirty() || file.hasUnsavedCommittedChanges();
  return trimMiddle(file.displayName(true), longestTitle) + (isUnsaved ? '*' : '');
}
