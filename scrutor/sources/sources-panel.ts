/*
 * Builds the parts of the Sources panel, connects their events and passes on what the rest of the
 * program asks of them. Requests to show a place in a file meet in showUISourceCode, which waits
 * for the file if need be, brings the editors on screen and then reveals the line. There is one
 * sourcesView for both the panel and the drawer: it is moved between them with its open tabs, and
 * the panel takes it back whenever it is shown. The constructor creates the parts in the order in
 * which they need each other and attaches listeners only after that.
 */
import './sources-panel.css';
import type { DebuggerLocation } from '../debugger/debugger-location.ts';
import { createChild } from '../foundation/page/elements.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { SearchableView } from '../grids/find/searchable-view.ts';
import { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { Panel } from '../shell/panel.ts';
import type { SourceFrame } from '../source-view/frame/source-frame.ts';
import type { ContextMenu, ContextMenuProvider } from '../ui/menu/context-menu.ts';
import type { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import type { SidebarView } from '../ui/view/sidebar/sidebar-view.ts';
import type { UILocation } from '../workspace/locations.ts';
import { UISourceCode } from '../workspace/ui-source-code.ts';
import { unsavedEditsWarning } from '../workspace/unsaved-edits.ts';
import { createColumns } from './columns.ts';
import { DebugToolbar } from './debugging/debug-toolbar.ts';
import { createBreakpointsSwitch } from './debugging/debugger-buttons.ts';
import { createDebuggerPanes, type DebuggerPanes } from './debugging/debugger-panes.ts';
import { DebuggerSidebar } from './debugging/debugger-sidebar.ts';
import { ExecutionLine } from './debugging/execution-line.ts';
import { followDebugger } from './debugging/follow-debugger.ts';
import { PauseHandler } from './debugging/pause-handler.ts';
import type { ScriptFrameDelegate } from './editor/script/javascript-source-frame.ts';
import type { TabbedEditorContainer } from './editor/tabbed-editor-container.ts';
import {
  currentSnippet,
  historyScores,
  registerEditorKeys,
  runCurrentSnippet,
} from './files/editor-commands.ts';
import { EditorSearch } from './files/editor-search.ts';
import { appendFileItems } from './files/file-menu.ts';
import { FileNaming } from './files/file-naming.ts';
import { createSourceFrame } from './files/frame-kinds.ts';
import { SourceEditors } from './files/source-editors.ts';
import { SourcesNavigator } from './navigator/sources-navigator.ts';
import { OpenResourceDialog } from './quick-open/open-resource-dialog.ts';
import { AdvancedSearchController } from './search/advanced-search-controller.ts';
import { SourcesSearchScope } from './search/sources-search-scope.ts';
import { DrawerEditorView, SourcesView } from './sources-view.ts';

/**
 * Adds the name to the interface of known panels, for the type checker only; nothing of this
 * remains at run time.
 */
declare module '../shell/scrutor-view.ts' {
  interface Panels {
    sources: SourcesPanel;
  }
}

/** Three columns: the files of the workspace, their editors, and the debugger. Puts them together and no more. */
export class SourcesPanel extends Panel implements ScriptFrameDelegate, ContextMenuProvider {
  /**
   * With declare this is a type and no field. A real field would be set to undefined after super()
   * and wipe out what the base class had stored there.
   */
  declare splitView: SidebarView;
  /** The navigator and the editors. */
  readonly editorView: SidebarView;
  readonly sourcesView = new SourcesView();
  readonly sidebarPanes: DebuggerPanes;

  /**
   * Counts only while the experiment for the editor in the drawer is enabled.
   */
  private readonly _showEditorInDrawer = settings.createSetting('showEditorInDrawer', true);
  private readonly _navigator = new SourcesNavigator();
  private readonly _editors: SourceEditors;
  private readonly _searchableView: SearchableView;
  private readonly _statusBarElement: HTMLElement;
  private readonly _pauseHandler: PauseHandler;
  private readonly _executionLine: ExecutionLine;
  private readonly _debugToolbar: DebugToolbar;
  private readonly _debuggerSidebar: DebuggerSidebar;

  constructor() {
    super('sources');
    this.editorView = createColumns(this);
    this.editorView.element.id = 'scripts-editor-split-view';
    this._editors = new SourceEditors(this.editorView, this._navigator, file =>
      createSourceFrame(this, file),
    );
    // Both are passed as functions: the visible frame changes with the tabs, and
    // this._searchableView is not assigned yet while its own argument is being built.
    this._searchableView = new SearchableView(
      new EditorSearch(
        () => this.visibleView,
        () => this._searchableView,
      ),
    );
    // The views are nested, editors in the searchable view and that in sourcesView, so moving
    // sourcesView takes the find bar and all tabs along. The status bar is appended last and so
    // follows them.
    this._searchableView.show(this.sourcesView.element);
    this._editors.container.show(this._searchableView.element);
    this._statusBarElement = createChild(this.sourcesView.element, 'div', 'sources-status-bar');
    const { prettyPrint, statusItemsElement, statusTextElement, container } = this._editors;
    this._statusBarElement.append(prettyPrint.button.element, statusItemsElement, statusTextElement);

    this.sidebarPanes = createDebuggerPanes(this, (file, lineNumber) =>
      this.showUISourceCode(file, lineNumber),
    );
    this._pauseHandler = new PauseHandler(this.sidebarPanes);
    this._executionLine = new ExecutionLine(this._editors);
    // Needs the pause handler and the execution line from above, and the sidebar below needs its
    // element, so these steps cannot change places.
    this._debugToolbar = new DebugToolbar({
      pauseHandler: this._pauseHandler,
      executionLine: this._executionLine,
      breakpointsSwitch: createBreakpointsSwitch(
        container.view.element,
        this.sidebarPanes.jsBreakpoints.listElement,
      ),
      panel: this,
      // The snippet is looked up when the command runs, so it is the one in front at that moment.
      runSnippet: () => runCurrentSnippet(this._editors),
    });
    this._debuggerSidebar = new DebuggerSidebar({
      splitView: this.splitView,
      toolbar: this._debugToolbar.element,
      panes: this.sidebarPanes,
      settingsStem: this.name,
      // Uses the split view, the editor view and the status bar. All three exist by now, so the
      // sidebar may call this as early as in its own constructor.
      placeControls: (button, grip, isStacked) => this._placeSidebarControls(button, grip, isStacked),
    });

    registerEditorKeys(this, this._editors, SourcesPanelDescriptor.ShortcutKeys);
    this.sidebarPanes.callstack.registerShortcuts((keys, handler) => this.registerShortcuts(keys, handler));
    this._connectFiles();
    this._connectDebugger();
    Velsor.advancedSearchController = new AdvancedSearchController();
    Velsor.advancedSearchController.registerSearchScope(new SourcesSearchScope(Velsor.workspace));
    window.addEventListener('beforeunload', event => this._handleBeforeUnload(event), true);
  }

  /** Beside the editor's tabs; or, with the debugger below the editor, in the bar between the two. */
  private _placeSidebarControls(button: HTMLElement, grip: HTMLElement, isStacked: boolean): void {
    // With the debugger below the editor, the status bar lies on the border between them and
    // serves as a handle for dragging it. Side by side it must stop doing so, hence the removal in
    // the other branch. Appending an element that is already in the page moves it, so nothing has
    // to be taken out of its old place.
    if (isStacked) {
      this.splitView.installResizer(this._statusBarElement);
      this._statusBarElement.append(grip, button);
    } else {
      this.splitView.uninstallResizer(this._statusBarElement);
      this.splitView.mainElement.append(grip);
      this.editorView.element.append(button);
    }
  }

  private _connectFiles(): void {
    const [navigator, editors] = [this._navigator, this._editors];
    const naming = new FileNaming(navigator, editors);
    navigator.addEventListener('SourceSelected', ({ data }) => editors.showSelection(data));
    navigator.addEventListener('ItemCreationRequested', ({ data }) => naming.create(data));
    navigator.addEventListener('ItemRenamingRequested', ({ data }) => naming.rename(data));
    navigator.addEventListener('ItemSearchStarted', ({ data }) =>
      OpenResourceDialog.show(this, this.editorView.mainElement, data),
    );
    // Replacing is offered only if the frame now in front can be edited; with no tab open it is
    // not. The search is reset because its matches belong to the text that was in front before.
    editors.addEventListener('TabsChanged', () => {
      this._debugToolbar.setSnippetShown(Boolean(currentSnippet(editors)));
      this._searchableView.setCanReplace(this.visibleView?.canEditSource() ?? false);
      this._searchableView.resetSearch();
    });
    // Comes last, so that the listener above already hears of any tabs that this opens.
    editors.followWorkspace();
  }

  private _connectDebugger(): void {
    // The handlers below are plain methods of the execution line, so it is passed as third
    // argument to be their "this"; without it they would lose their object.
    const [line, { callstack }] = [this._executionLine, this.sidebarPanes];
    this._pauseHandler.addEventListener('Reset', line.revealNext, line);
    this._editors.prettyPrint.addEventListener('WillToggle', line.revealNext, line);
    callstack.addEventListener('CallFrameRestarted', line.goToNext, line);
    // Before the choice reaches the debugger, which moves the line.
    callstack.addEventListener('CallFrameSelected', line.goToNext, line);
    followDebugger(this, this._pauseHandler, line, this._debuggerSidebar);
  }

  /**
   * The tab in the drawer is closed before the view moves into the panel, or it would stay there
   * without its content. The editors are in place again by the time the base class and the
   * navigator learn that the panel is on screen.
   */
  override wasShown(): void {
    Velsor.scrutorView.closeViewInDrawer('editor');
    this.sourcesView.show(this.editorView.mainElement);
    super.wasShown();
    this._editors.navigatorController.wasShown();
  }

  /**
   * With nothing in the editors to focus, the panel's own element takes the keys, so its shortcuts
   * still work.
   */
  override defaultFocusedElement(): HTMLElement {
    return this._editors.defaultFocusedElement() ?? this.element;
  }

  override searchableView(): SearchableView {
    return this._searchableView;
  }

  get paused(): boolean {
    return this._pauseHandler.isPaused;
  }

  get tabbedEditorContainer(): TabbedEditorContainer {
    return this._editors.container;
  }

  /** The frame of the selected tab. */
  get visibleView(): SourceFrame | undefined {
    return this._editors.container.visibleView;
  }

  currentUISourceCode(): UISourceCode | undefined {
    return this._editors.currentFile;
  }

  awaitedFiles(): UISourceCode[] {
    return this._editors.awaitedFiles.list();
  }

  /**
   * Brings the editors on screen first: in the drawer where that is switched on and the panel is not forced. While the
   * page loads anew, waits for the file as it comes with that.
   */
  showUISourceCode(
    uiSourceCode: UISourceCode,
    lineNumber?: number,
    columnNumber?: number,
    forceShowInPanel?: boolean,
  ): void {
    // The callback may run at once or only when the page has loaded, and the file it gets may be
    // another object than the one asked for: the new page's file in place of the old. So it must
    // use "file" and not uiSourceCode. The editors come on screen only then, before the location
    // is shown in them.
    this._editors.awaitedFiles.whenPresent(uiSourceCode, file => {
      this._showEditor(forceShowInPanel);
      this._editors.showLocation(file, lineNumber, columnNumber);
    });
  }

  showUILocation({ uiSourceCode, lineNumber, columnNumber }: UILocation, forceShowInPanel?: boolean): void {
    this.showUISourceCode(uiSourceCode, lineNumber, columnNumber, forceShowInPanel);
  }

  private _showEditor(forceShowInPanel = false): void {
    // Editors that are already on screen stay where they are, in the panel or in the drawer.
    if (this.sourcesView.isShowing()) return;
    const { scrutorView } = Velsor;
    // The drawer is used only if all three hold: the caller does not insist on the panel, the
    // experiment is enabled and the setting is on. Otherwise making the panel current is enough,
    // since wasShown then puts the editors into it.
    if (
      forceShowInPanel ||
      !experimentsSettings.showEditorInDrawer.isEnabled() ||
      !this._showEditorInDrawer.get()
    ) {
      scrutorView.setCurrentPanel(this);
      return;
    }
    const drawerView = new DrawerEditorView();
    // Moves the editors into the new view before the drawer shows it.
    this.sourcesView.show(drawerView.element);
    scrutorView.showCloseableViewInDrawer('editor', UIString('Editor'), drawerView);
  }

  override canHighlightPosition(): boolean {
    return this._editors.container.view.canHighlightPosition();
  }

  override highlightPosition(line: number, column?: number): void {
    this._editors.container.view.highlightPosition(line, column);
  }

  /**
   * Opens without a query, unlike a search begun in the navigator, and passes scores from the
   * editors' history along.
   */
  showGoToSourceDialog(): void {
    OpenResourceDialog.show(this, this.editorView.mainElement, undefined, historyScores(this._editors));
  }

  /**
   * Adds items for files of the workspace; any other target leaves the menu as it is.
   */
  appendApplicableItems(_event: MouseEvent, contextMenu: ContextMenu, target: object): void {
    if (target instanceof UISourceCode) appendFileItems(contextMenu, target, this.editorView.mainElement);
  }

  addToWatch(expression: string): void {
    this.sidebarPanes.watchExpressions.addExpression(expression);
  }

  continueToLocation(location: DebuggerLocation): void {
    this._debugToolbar.continueToLocation(location);
  }

  doStepIntoSelection(location: DebuggerLocation): void {
    this._debugToolbar.stepIntoSelection(location);
  }

  /** From now on the panel stays in the page while another is shown: an extension's frame would load anew. */
  addExtensionSidebarPane(_id: string, pane: SidebarPane): () => void {
    this.setHideOnDetach();
    return this._debuggerSidebar.addExtensionPane(pane);
  }

  /** The browser asks in words of its own; whoever stays finds the unsaved files open. */
  private _handleBeforeUnload(event: BeforeUnloadEvent): void {
    const unsaved = this._editors.unsavedFiles();
    // A return value that is already set means that another listener has asked the user to stay,
    // so this one adds nothing. Without unsaved files the page closes unasked.
    if (event.returnValue || !unsaved.length) return;
    // Cancelling the event and setting a return value are two ways to request the same question,
    // as not every browser has heeded both.
    event.preventDefault();
    event.returnValue = UIString(unsavedEditsWarning);
    // The panel is made current first: its editors are then on screen, and the files below open
    // there and not in the drawer. They are shown one after another, so the last of them ends up
    // in front.
    Velsor.scrutorView.setCurrentPanel(this);
    for (const file of unsaved) this.showUISourceCode(file);
  }
}
