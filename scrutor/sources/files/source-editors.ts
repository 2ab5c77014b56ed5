import './source-editors.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { isAncestor } from '../../foundation/page/nodes.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { UserActionNames, userMetrics } from '../../foundation/user-metrics.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { notifications, VelsorObject } from '../../foundation/velsor-object.ts';
import { isMac } from '../../host/platform.ts';
import { offerFocus } from '../../ui/input/typing.ts';
import { isUserActing, untilNextStep } from '../../ui/input/user-input.ts';
import { endBatchUpdate, startBatchUpdate } from '../../ui/text/batch-update.ts';
import { awaitedText, keepEmptyText, noPageText } from '../../ui/view/empty-view.ts';
import type { SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import type { Project } from '../../workspace/project.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import { reloadQuestion } from '../../workspace/stored-text.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { isGivenUp } from '../../workspace/unsaved-edits.ts';
import {
  TabbedEditorContainer,
  type TabbedEditorContainerDelegate,
} from '../editor/tabbed-editor-container.ts';
import type { UISourceCodeFrame } from '../editor/ui-source-code-frame.ts';
import { NavigatorOverlayController } from '../navigator/navigator-overlay-controller.ts';
import type { SourceSelection } from '../navigator/navigator-view.ts';
import type { SourcesNavigator } from '../navigator/sources-navigator.ts';
import { AwaitedFiles } from './awaited-files.ts';
import { PrettyPrint } from './pretty-print.ts';

export type FileNavigator = Pick<
  SourcesNavigator,
  'view' | 'addUISourceCode' | 'removeUISourceCode' | 'revealUISourceCode'
>;

const openFileText = isMac() ? UIString('Hit Cmd+O to open a file') : UIString('Hit Ctrl+O to open a file');
const noFileText = UIString('There is no file yet.');

export interface SourceEditorsEvents {
  /** Another frame is the visible one, or a tab was closed. */
  TabsChanged: undefined;
}

/** Brings the files of the workspace into the navigator and the editor's tabs, and owns the frame of each. */
export class SourceEditors
  extends VelsorObject<SourceEditorsEvents>
  implements TabbedEditorContainerDelegate
{
  readonly container = new TabbedEditorContainer(this, 'previouslyViewedFiles', noFileText);
  readonly navigatorController: NavigatorOverlayController;
  readonly awaitedFiles = new AwaitedFiles(this);
  readonly prettyPrint = new PrettyPrint(() => this.container.currentFile());
  /** These two hold what the visible frame has for a status bar. Their owner places them. */
  readonly statusItemsElement = createElementWithClass('div', 'source-frame-status-items');
  readonly statusTextElement = createElementWithClass('div', 'source-frame-status-text');

  private readonly _frames = new Map<UISourceCode, UISourceCodeFrame>();
  /** What the user can open. */
  private readonly _listedFiles = new Set<UISourceCode>();
  /**
   * Files whose folder the host has taken back, or whose page has gone, with a text of the user's that is stored nowhere,
   * and the one that it was made from. They stay open until the user closes them, or until the file is there again.
   */
  private readonly _orphans = new Map<UISourceCode, string | null>();
  private _currentFile: UISourceCode | undefined;
  /** The file whose text had the keys when its page went, by `uri`, until it is shown again. */
  private _leftFile: { uri: string; nextStep: AbortSignal } | undefined;

  /** The navigator lies in the sidebar of the split view. */
  constructor(
    splitView: SidebarView,
    private readonly _navigator: FileNavigator,
    private readonly _createFrame: (uiSourceCode: UISourceCode) => UISourceCodeFrame,
  ) {
    super();
    this.navigatorController = new NavigatorOverlayController(
      splitView,
      _navigator.view,
      this.container.view,
    );
    this.container.addEventListener('EditorSelected', ({ data }) => this._editorSelected(data));
    this.container.addEventListener('EditorClosed', ({ data }) => this._editorClosed(data));
  }

  /** Takes in the files that are there, and from then on follows their coming and going. */
  followWorkspace(): void {
    const { workspace } = Velsor;
    startBatchUpdate();
    for (const file of workspace.uiSourceCodes()) this._addFile(file);
    endBatchUpdate();
    keepEmptyText(() => this._updatePlaceholder());
    workspace.addEventListener('UISourceCodeAdded', ({ data }) => this._addFile(data));
    workspace.addEventListener('UISourceCodeRemoved', ({ data }) => this._removeFiles([data]));
    workspace.addEventListener('ProjectWillReset', ({ data }) => this._projectWillReset(data));
  }

  get currentFile(): UISourceCode | undefined {
    return this._currentFile;
  }

  /** All whose text would go with the window. */
  unsavedFiles(): UISourceCode[] {
    const orphans = [...this._orphans.keys()].filter(file => file.isUnsaved());
    return [...Velsor.workspace.unsavedSourceCodes(), ...orphans];
  }

  /** Whether it is shown with its unsaved text although it has gone. */
  isKeptOpen(file: UISourceCode): boolean {
    return this._orphans.has(file);
  }

  /** Of the visible frame, else of the navigator unless that is hidden. */
  defaultFocusedElement(): HTMLElement | undefined {
    const element =
      this.container.view.defaultFocusedElement() ?? this._navigator.view.defaultFocusedElement();
    return element?.isConnected ? element : undefined;
  }

  /** The visible text, if keys go into that itself, and not into a field that lies in it, as that for a condition does. */
  focusedText(): Element | undefined {
    const { activeElement } = document;
    const isText =
      activeElement?.matches('.cm-content') && isAncestor(this.container.view.element, activeElement);
    return isText ? activeElement! : undefined;
  }

  /** Made when it is first asked for. */
  viewForFile(uiSourceCode: UISourceCode): UISourceCodeFrame {
    let frame = this._frames.get(uiSourceCode);
    if (!frame) {
      frame = this._createFrame(uiSourceCode);
      this._frames.set(uiSourceCode, frame);
    }
    return frame;
  }

  existingFrame(uiSourceCode: UISourceCode): UISourceCodeFrame | undefined {
    return this._frames.get(uiSourceCode);
  }

  /** Closes the file's tab without a question. The next frame that is asked for is a new one. */
  dropFrame(uiSourceCode: UISourceCode): void {
    this.container.removeUISourceCode(uiSourceCode);
    this._disposeFrame(uiSourceCode);
  }

  /**
   * Selects the file's tab and its row. Whether the editors are on screen is the caller's affair. After the user's
   * choice, files that arrive later get no tab by themselves.
   */
  showFile(uiSourceCode: UISourceCode, isChosen = true): UISourceCodeFrame {
    const frame = this.viewForFile(uiSourceCode);
    this._noteCurrentFile(uiSourceCode);
    this.container.showFile(uiSourceCode, isChosen);
    return frame;
  }

  private _noteCurrentFile(file: UISourceCode): void {
    if (this._currentFile === file) return;
    this._currentFile = file;
    // The row may lie in another tab than a name that is being typed.
    const isNaming = this._navigator.view.element.querySelector('.being-edited');
    if (!file.project().isServiceProject() && !isNaming) this._navigator.revealUISourceCode(file, true);
  }

  /** As `showFile`, and the editor is offered the focus. */
  showLocation(uiSourceCode: UISourceCode, lineNumber?: number, columnNumber?: number): void {
    const frame = this.showFile(uiSourceCode);
    if (lineNumber !== undefined) frame.highlightPosition(lineNumber, columnNumber);
    offerFocus(frame);
    notifications.dispatchEventToListeners(userMetrics.UserAction, {
      action: UserActionNames.OpenSourceLink,
      url: uiSourceCode.originURL(),
      lineNumber,
    });
  }

  /** A pinned navigator keeps the focus unless it is told otherwise, so that its keys go on working. */
  showSelection({ uiSourceCode, focusSource }: SourceSelection): void {
    const frame = this.showFile(uiSourceCode);
    this.navigatorController.hideNavigatorOverlay();
    if (focusSource || !this.navigatorController.isNavigatorPinned()) frame.focus();
  }

  private _editorSelected(uiSourceCode: UISourceCode): void {
    // A pause brings files to the front too, and so does a page that has loaded.
    if (isUserActing()) this.showSelection({ uiSourceCode, focusSource: false });
    else {
      this._noteCurrentFile(uiSourceCode);
      this._returnKeys(uiSourceCode);
    }
    // Who opens the file by another way than the orphan's tab means the same text.
    this._bringHome(this._orphanOf(uiSourceCode) ?? uiSourceCode);
    this._tabsChanged();
  }

  /** Unless somebody else has them; the panel may have taken the focus in place of the text. */
  private _returnKeys(file: UISourceCode): void {
    const left = this._leftFile;
    if (left?.uri !== file.uri()) return;
    this._leftFile = undefined;
    const frame = this.viewForFile(file);
    if (!left.nextStep.aborted && document.activeElement?.contains(frame.element)) frame.focus();
  }

  private _editorClosed(file: UISourceCode): void {
    this.navigatorController.hideNavigatorOverlay();
    if (file === this._currentFile) this._currentFile = undefined;
    if (this._orphans.delete(file)) this._disposeFrame(file);
    this._tabsChanged();
  }

  private _tabsChanged(): void {
    const frame = this.container.visibleView;
    this.statusItemsElement.replaceChildren(...(frame?.statusBarItems() ?? []));
    this.statusTextElement.replaceChildren(frame?.statusBarText() ?? '');
    this.dispatchEventToListeners('TabsChanged');
  }

  private _addFile(file: UISourceCode): void {
    this.prettyPrint.fileAdded(file);
    if (file.project().isServiceProject()) return;
    this._navigator.addUISourceCode(file);
    if (!this._orphanOf(file)) this.container.addUISourceCode(file);
    this._listedFiles.add(file);
    this._updatePlaceholder();

    // A script that was shown before its file was there gives way to it, unless the user has typed in it.
    const shown = this._currentFile;
    if (shown) this._bringHome(shown);
    if (!shown?.project().isServiceProject() || !file.url || shown.url !== file.url || shown.isDirty())
      return;
    this.showFile(file, false);
    this.container.removeUISourceCode(shown);
  }

  private _orphanOf(file: UISourceCode): UISourceCode | undefined {
    return [...this._orphans.keys()].find(orphan => orphan.uri() === file.uri());
  }

  /**
   * The text of an orphan that is shown, or whose file is, goes back to that, unless the user has edited it since. One
   * that was saved is saved there, too.
   */
  private _bringHome(orphan: UISourceCode): void {
    // In a folder, a text that is being written counts as saved, and comes back when that fails.
    const isOfPage = orphan.project().type() === projectTypes.Network;
    const isHomeless = () => this._orphans.has(orphan) && (isOfPage || orphan.isDirty());
    if (!isHomeless()) return;
    const findFile = () => Velsor.workspace.uiSourceCode(orphan.project().id(), orphan.path());
    const file = findFile();
    file?.requestContent(content => {
      // The page may have gone again.
      if (content === null || file !== findFile() || file.isDirty()) return;
      const isShown = orphan === this._currentFile || file === this._currentFile;
      if (!isShown || !isHomeless()) return;
      const text = orphan.presentText()!;
      const isUnchanged = file.plainContent() === this._orphans.get(orphan);
      if (file.plainContent() !== text && (isUnchanged || !window.confirm(UIString(reloadQuestion)))) {
        file.setFormatted(false);
        file.setWorkingCopy(text);
      }
      const hasFocus = isAncestor(this.viewForFile(orphan).element, document.activeElement);
      this._orphans.delete(orphan);
      const frame = this.showFile(file, false);
      if (hasFocus) frame.focus();
      // Only now, so that the editor can undo it.
      if (!orphan.isDirty()) file.commitWorkingCopy(() => {});
      this.dropFrame(orphan);
    });
  }

  private _projectWillReset(project: Project): void {
    const type = project.type();
    const files = project.uiSourceCodes();
    if (type === projectTypes.FileSystem || type === projectTypes.Network) {
      for (const file of files)
        if ((file.isUnsaved() || file.isSaveUntaken()) && !isGivenUp(file)) this._keepOpen(file);
    }
    if (type === projectTypes.Network) this._noteLeftFile(files);
    this._removeFiles(files);
    if (type !== projectTypes.Network) return;
    this.container.reset();
    this.awaitedFiles.add(files);
  }

  /** When the page begins anew once more, before the file has come, nobody is in a text: the earlier note stays. */
  private _noteLeftFile(files: readonly UISourceCode[]): void {
    const file = this.container.currentFile();
    if (file && files.includes(file) && this.focusedText())
      this._leftFile = { uri: file.uri(), nextStep: untilNextStep() };
  }

  private _keepOpen(file: UISourceCode): void {
    this._orphans.set(file, null);
    // A text that was on its way to its folder may arrive yet.
    file.whenWritten(() => {
      if (!this._orphans.has(file)) return;
      this._orphans.set(file, file.plainContent());
      if (file.isUnsaved() || file.isSaveUntaken()) return;
      this._orphans.delete(file);
      this.dropFrame(file);
    });
    // The next page begins with what this one had loaded, not with what was saved into it.
    if (file.project().type() === projectTypes.Network)
      file.requestOriginalContent(text => this._orphans.has(file) && this._orphans.set(file, text));
  }

  private _removeFiles(files: readonly UISourceCode[]): void {
    for (const file of files) {
      this._navigator.removeUISourceCode(file);
      this._listedFiles.delete(file);
    }
    const closing = files.filter(file => !this._orphans.has(file));
    for (const file of closing) this._disposeFrame(file);
    this.container.removeUISourceCodes(closing);
    this._updatePlaceholder();
  }

  private _updatePlaceholder(): void {
    const missing = Velsor.resourceTreeModel.mainFrame ? noFileText : noPageText;
    this.container.view.setPlaceholderText(this._listedFiles.size ? openFileText : awaitedText(missing));
  }

  private _disposeFrame(file: UISourceCode): void {
    this._frames.get(file)?.dispose();
    this._frames.delete(file);
  }
}
