/*
 * Builds a panel from a navigator, tabbed editors and a debugger sidebar, and lends its controls
 * to the window around it. Field initializers create the parts; the constructor then shows the
 * editors, registers keys and wires the events. A selection in the navigator opens a file in the
 * editors, while the debugger is followed through the pause handler, the execution line and the
 * sidebar. Many public methods just pass a call on to one of these parts. The find bar is served
 * both ways: it calls the search methods here, and match counts go back to it through the search
 * reports.
 */
import './scripts-panel.css';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceForURL } from '../../network/page/url-display.ts';
import { appendDefinitionItem } from '../../shell/descriptors/sources-panel-descriptor.ts';
import { Panel } from '../../shell/panel.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { createColumns } from '../../sources/columns.ts';
import {
  createBreakpointsSwitch,
  createPauseOnExceptionsButton,
} from '../../sources/debugging/debugger-buttons.ts';
import { createDebuggerPanes, type DebuggerPanes } from '../../sources/debugging/debugger-panes.ts';
import { DebuggerSidebar } from '../../sources/debugging/debugger-sidebar.ts';
import { followDebugger } from '../../sources/debugging/follow-debugger.ts';
import { PauseHandler } from '../../sources/debugging/pause-handler.ts';
import {
  JavaScriptSourceFrame,
  type ScriptFrameDelegate,
} from '../../sources/editor/script/javascript-source-frame.ts';
import { UISourceCodeFrame } from '../../sources/editor/ui-source-code-frame.ts';
import {
  currentSnippet,
  historyScores,
  registerEditorKeys,
  runCurrentSnippet,
} from '../../sources/files/editor-commands.ts';
import { EditorSearch, type SearchReports } from '../../sources/files/editor-search.ts';
import { appendFileItems } from '../../sources/files/file-menu.ts';
import { holdsScripts } from '../../sources/files/frame-kinds.ts';
import { SourceEditors } from '../../sources/files/source-editors.ts';
import { OpenResourceDialog } from '../../sources/quick-open/open-resource-dialog.ts';
import { AdvancedSearchController } from '../../sources/search/advanced-search-controller.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import type { ContextMenu, ContextMenuProvider } from '../../ui/menu/context-menu.ts';
import type { SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { FooterPanel } from '../window-search/search-host.ts';
import { createSnippet, renameFile } from './naming.ts';
import { ScriptsDebugToolbar } from './scripts-debug-toolbar.ts';
import { ScriptsExecutionLine } from './scripts-execution-line.ts';
import { ScriptsNavigator } from './scripts-navigator.ts';
import { attachFile, ScriptsPanelDescriptor, showFunctionDefinition } from './scripts-panel-descriptor.ts';
import { ScriptsSearchScope } from './scripts-search-scope.ts';

/**
 * Merges into the shell's interface, so that the key `scripts`, the same name the constructor
 * hands to `super`, is typed as this panel.
 */
declare module '../../shell/scrutor-view.ts' {
  interface Panels {
    scripts: ScriptsPanel;
  }
}

/**
 * The older layout of Sources, for a window that has a status bar and a find bar of its own: the panel offers its
 * items to the one, and a footer to the other.
 */
export class ScriptsPanel extends Panel implements ScriptFrameDelegate, ContextMenuProvider, FooterPanel {
  /**
   * `declare` narrows the type and emits no field. A plain redeclaration could set the property to
   * undefined after the base constructor had filled it.
   */
  declare splitView: SidebarView;
  /** The navigator and the editors. */
  readonly editorView: SidebarView = createColumns(this);
  /**
   * The callback hands over a file and a line but no column, so `showLocation` gets undefined for
   * the column when a pane asks for a place.
   */
  readonly sidebarPanes: DebuggerPanes = createDebuggerPanes(this, (file, line) =>
    this.showUISourceCode(file, line),
  );

  /**
   * Initializers run from top to bottom, so a part may use just the ones above it: this element
   * needs `editorView`, the editors need the navigator, and the toolbar needs the pause handler
   * and the panes. Keep that order when moving fields.
   */
  private readonly _editorContentsElement = createChild(
    this.editorView.mainElement,
    'div',
    'scripts-editor-contents vbox fill',
  );
  /**
   * Starts hidden and empty; `setFooterElement` fills and reveals it.
   */
  private readonly _editorFooterElement = createChild(
    this.editorView.mainElement,
    'div',
    'scripts-editor-footer hidden',
  );
  private readonly _navigator = new ScriptsNavigator();
  private readonly _editors = new SourceEditors(this.editorView, this._navigator, file =>
    this._createSourceFrame(file),
  );
  /**
   * Both arguments are functions, so the search can ask for the frame of the tab selected at that
   * moment instead of holding on to an earlier one.
   */
  private readonly _search = new EditorSearch(
    () => this.visibleView,
    () => this._searchReports(),
  );
  /** Shows no asynchronous stack. */
  private readonly _pauseHandler = new PauseHandler(this.sidebarPanes, () => null);
  private readonly _pauseOnExceptionButton = createPauseOnExceptionsButton();
  private readonly _debugToolbar = new ScriptsDebugToolbar(
    {
      pauseHandler: this._pauseHandler,
      keys: ScriptsPanelDescriptor.ShortcutKeys,
      registerShortcuts: (keys, handler) => this.registerShortcuts(keys, handler),
      runSnippet: () => runCurrentSnippet(this._editors),
    },
    createBreakpointsSwitch(Velsor.scrutorView.element, this.sidebarPanes.jsBreakpoints.listElement),
  );

  constructor() {
    super('scripts');
    this._editors.container.show(this._editorContentsElement);
    this._editors.prettyPrint.button.element.classList.add('scripts-toggle-pretty-print-status-bar-item');
    // The editors' keys are registered on the panel itself, from the same key table that the debug
    // toolbar receives.
    registerEditorKeys(this, this._editors, ScriptsPanelDescriptor.ShortcutKeys);
    this.sidebarPanes.callstack.registerShortcuts((keys, handler) => this.registerShortcuts(keys, handler));
    this._connectFiles();
    // The sidebar is built first, as the argument is evaluated before the call, because
    // `followDebugger` has to be given it.
    this._connectDebugger(this._createSidebar());
    // The controller is shared by the window: one that exists already is kept, with the scopes it
    // has, and this panel just adds its own scope to it.
    Velsor.advancedSearchController ??= new AdvancedSearchController();
    Velsor.advancedSearchController.registerSearchScope(new ScriptsSearchScope(Velsor.workspace));
  }

  private _createSourceFrame(file: UISourceCode): UISourceCodeFrame {
    // A frame for scripts gets the panel as its delegate, through which it can reach methods such
    // as `addToWatch`; other files get the plain frame. Both kinds then need the highlighter of
    // their file.
    const frame = holdsScripts(file) ? new JavaScriptSourceFrame(this, file) : new UISourceCodeFrame(file);
    frame.setHighlighterType(file.highlighterType());
    return frame;
  }

  private _createSidebar(): DebuggerSidebar {
    const sidebar = new DebuggerSidebar({
      splitView: this.splitView,
      toolbar: this._debugToolbar.element,
      panes: this.sidebarPanes,
      settingsStem: this.name,
      placeControls: (button, grip) => {
        // The two controls end up in different places: the grip in the main part of the outer
        // split, the button in the columns of navigator and editors.
        this.splitView.mainElement.append(grip);
        this.editorView.element.append(button);
      },
    });
    Velsor.dockController.followStacking(isStacked => {
      // Stacking shows the sidebar, but the way back does nothing here: a sidebar shown by
      // stacking is not hidden again by this handler.
      if (isStacked) sidebar.show();
    });
    return sidebar;
  }

  private _connectFiles(): void {
    const [navigator, editors] = [this._navigator, this._editors];
    navigator.addEventListener('ScriptSelected', ({ data }) => editors.showSelection(data));
    navigator.addEventListener('SnippetCreationRequested', () => createSnippet(navigator, editors));
    navigator.addEventListener('ItemRenamingRequested', ({ data }) => renameFile(navigator, editors, data));
    navigator.addEventListener('ItemSearchStarted', ({ data }) =>
      OpenResourceDialog.show(this, this.editorView.mainElement, data),
    );
    // Runs whenever the tabs change. The snippet controls follow whether the current file is a
    // snippet, and the find bar is reset because its matches may belong to a tab that is no longer
    // the selected one.
    editors.addEventListener('TabsChanged', () => {
      this._debugToolbar.setSnippetShown(Boolean(currentSnippet(editors)));
      Velsor.searchController?.resetSearch();
    });
    // Comes last, so that an event raised while the editors take up the workspace would already
    // find the listeners above.
    editors.followWorkspace();
  }

  private _connectDebugger(sidebar: DebuggerSidebar): void {
    const { debuggerModel, scrutorView } = Velsor;
    const updateExceptionButton = () => {
      this._pauseOnExceptionButton.visible = debuggerModel.debuggerEnabled();
    };
    debuggerModel.addEventListener('DebuggerWasEnabled', updateExceptionButton);
    debuggerModel.addEventListener('DebuggerWasDisabled', updateExceptionButton);
    // Called once by hand, since the debugger may have been enabled before the panel was built, in
    // which case no event would come to show the button.
    updateExceptionButton();
    followDebugger(this, this._pauseHandler, new ScriptsExecutionLine(this._editors), sidebar);
    // Asked after the pause handler has been connected, so that a panel built while the page is
    // paused comes to the front.
    if (this.paused) scrutorView.setCurrentPanel(this);
  }

  override wasShown(): void {
    super.wasShown();
    this._editors.navigatorController.wasShown();
  }

  override willHide(): void {
    super.willHide();
    // Without this the drawer's `history` view would stay open beside whichever panel comes next.
    Velsor.scrutorView.closeViewInDrawer('history');
  }

  override defaultFocusedElement(): HTMLElement {
    // The panel's own element takes the focus when the editors have nothing to offer.
    return this._editors.defaultFocusedElement() ?? this.element;
  }

  /** The panel places none of them, nor the text. */
  override get statusBarItems(): HTMLElement[] {
    const { prettyPrint, statusItemsElement } = this._editors;
    return [this._pauseOnExceptionButton.element, prettyPrint.button.element, statusItemsElement];
  }

  statusBarText(): HTMLElement {
    return this._editors.statusTextElement;
  }

  get debuggerStatusElement(): HTMLElement {
    return this._debugToolbar.statusElement;
  }

  get paused(): boolean {
    return this._pauseHandler.isPaused;
  }

  // Files

  /** The frame of the selected tab. */
  get visibleView(): SourceFrame | undefined {
    return this._editors.container.visibleView;
  }

  viewForFile(uiSourceCode: UISourceCode): SourceFrame {
    return this._editors.viewForFile(uiSourceCode);
  }

  currentUISourceCode(): UISourceCode | undefined {
    return this._editors.currentFile;
  }

  /** After a "yes" the link carries its file. */
  canShowAnchorLocation(anchor: ResourceLink): boolean {
    return attachFile(anchor);
  }

  override showAnchorLocation(anchor: ResourceLink): boolean {
    // The check is also what fills in the link: after a "yes" `uiSourceCode` is set, which is why
    // the next line may assert that it is there. Dropping the call would break that assertion.
    if (!this.canShowAnchorLocation(anchor)) return false;
    this.showUISourceCode(anchor.uiSourceCode!, anchor.lineNumber, anchor.columnNumber);
    return true;
  }

  /** Selects no panel: that is the caller's affair. */
  showUISourceCode(uiSourceCode: UISourceCode, lineNumber?: number, columnNumber?: number): void {
    this._editors.showLocation(uiSourceCode, lineNumber, columnNumber);
  }

  showGoToSourceDialog(): void {
    // The third argument, which the navigator's search fills with its event data, is left
    // undefined here; the scores from the editors' history go along instead.
    OpenResourceDialog.show(this, this.editorView.mainElement, undefined, historyScores(this._editors));
  }

  /** A file that came over the network has the items of its request too. */
  appendApplicableItems(_event: MouseEvent, contextMenu: ContextMenu, target: object): void {
    appendDefinitionItem(contextMenu, target, showFunctionDefinition);
    // The item above has been offered for a target of whatever kind; from here on only files
    // count.
    if (!(target instanceof UISourceCode)) return;
    appendFileItems(contextMenu, target, this.editorView.mainElement);
    // A file whose URL matches no known resource, or one without a request, simply gets no further
    // items.
    const request = resourceForURL(target.url)?.request;
    if (request) contextMenu.appendApplicableItems(request);
  }

  addToWatch(expression: string): void {
    this.sidebarPanes.watchExpressions.addExpression(expression);
  }

  // The window's find bar

  canSetFooterElement(): boolean {
    return true;
  }

  setFooterElement(element?: HTMLElement): void {
    const footer = this._editorFooterElement;
    // The class is switched first because the height is measured below: an element put into a
    // footer that is still out of the layout would measure 0.
    footer.classList.toggle('hidden', !element);
    // Put in again, an element would lose the focus.
    if (!element) footer.replaceChildren();
    else if (element.parentElement !== footer) footer.append(element);
    // Makes room for the footer under the editors: one 24 pixels high gives a bottom of `24px`.
    // The resize afterwards lets the views inside take up their new height.
    this._editorContentsElement.style.bottom = `${footer.offsetHeight}px`;
    this.editorView.doResize();
  }

  minimalSearchQuerySize(): number {
    // Sets no lower limit, so a single character is long enough to search for.
    return 0;
  }

  canSearchAndReplace(): boolean {
    // With no tab open there is nothing to replace in, and the answer is false.
    return this.visibleView?.canEditSource() ?? false;
  }

  performSearch(query: string, shouldJump: boolean): void {
    this._search.performSearch(query, shouldJump);
  }

  searchCanceled(): void {
    this._search.searchCanceled();
  }

  jumpToNextSearchResult(): void {
    this._search.jumpToNextSearchResult();
  }

  jumpToPreviousSearchResult(): void {
    this._search.jumpToPreviousSearchResult();
  }

  override replaceSelectionWith(text: string): void {
    this._search.replaceSelectionWith(text);
  }

  override replaceAllWith(query: string, text: string): void {
    this._search.replaceAllWith(query, text);
  }

  private _searchReports(): SearchReports {
    return {
      // The controller is looked up at each report and may be absent, in which case the report is
      // dropped. Passing `this` along tells it which panel the numbers belong to.
      updateSearchMatchesCount: (matches, isComplete) =>
        Velsor.searchController?.updateSearchMatchesCount(matches, this, isComplete),
      updateCurrentMatchIndex: index => Velsor.searchController?.updateCurrentMatchIndex(index, this),
      // The bar stays open when the text changes.
      searchedTextChanged: () => {},
    };
  }
}
