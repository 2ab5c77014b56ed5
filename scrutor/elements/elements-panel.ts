import './elements-panel.css';
import type { DOMDocument, DOMNode } from '../dom/dom-node.ts';
import { createChild } from '../foundation/page/elements.ts';
import { isHandled } from '../foundation/page/events.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { Preferences } from '../foundation/settings/preferences.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UserActionNames, userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { notifications } from '../foundation/velsor-object.ts';
import { Wishes } from '../foundation/wishes.ts';
import type { SearchableView } from '../grids/find/searchable-view.ts';
import { isMac, menuTitle } from '../host/platform.ts';
import { domBreakpointsSidebarPane } from '../nodes/dom-breakpoints/dom-breakpoints-sidebar-pane.ts';
import { appropriateSelectorFor } from '../nodes/node-paths.ts';
import { ElementsTreeOutline } from '../nodes/tree/elements-tree-outline.ts';
import { ConsoleAgent } from '../protocol/agents.ts';
import { Panel } from '../shell/panel.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { setCurrentFocusElement } from '../ui/input/focus.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { ContextMenu, type ContextSubMenuItem } from '../ui/menu/context-menu.ts';
import { awaitedText, createEmptyNote, keepEmptyText, noPageText } from '../ui/view/empty-view.ts';
import type { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import { SidebarPosition, type SidebarView } from '../ui/view/sidebar/sidebar-view.ts';
import { Breadcrumbs } from './crumbs/breadcrumbs.ts';
import { ElementsSearch } from './elements-search.ts';
import { CSSNamedFlowCollectionsView } from './flows/css-named-flow-collections-view.ts';
import { ImagePopover } from './image-popover.ts';
import { NodePanes } from './node-panes.ts';
import { SidebarLayout } from './sidebar-layout.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    elements: ElementsPanel;
  }
}

declare module '../foundation/velsor-object.ts' {
  interface Notifications {
    /** In the Elements panel. */
    SelectedNodeChanged: undefined;
  }
}

/** In px, beside the tree and below it. */
const defaultSidebarSize = 325;
const leastTreeShare = 0.34;

/** The inspected document as a tree of markup, and beside it what is known of the selected node. */
export class ElementsPanel extends Panel {
  declare splitView: SidebarView;
  readonly treeOutline = new ElementsTreeOutline(
    true,
    true,
    (contextMenu, node) => this._populateContextMenu(contextMenu, node),
    (nodeId, name, enable) => this._setPseudoClassForNodeId(nodeId, name, enable),
  );
  readonly contentElement: HTMLElement;
  readonly sidebarPanes: NodePanes;

  private readonly _search = new ElementsSearch(this.treeOutline);
  /** In place of the tree until there is a document. */
  private readonly _noPageElement: HTMLElement;
  private readonly _breadcrumbs: Breadcrumbs;
  private readonly _sidebarLayout: SidebarLayout;
  private readonly _imagePopover = new ImagePopover(this.element, this.treeOutline);
  private _namedFlowCollectionsView: CSSNamedFlowCollectionsView | undefined;
  private readonly _forcedStates = new WeakMap<DOMNode, Wishes<string[]>>();
  private _lastValidSelectedNode: DOMNode | undefined;
  /** Where the selected node stood when its document went, until a node is selected again. */
  private _selectedPathOnReset: string | undefined;
  /** Selected in the former document, if the new one lacked it when asked. `DOMContentLoaded` asks once more. */
  private _missedNode: DOMNode | undefined;

  constructor() {
    super('elements');
    this.setHideOnDetach();
    const { treeOutline } = this;

    this.createSidebarView(this.element, SidebarPosition.End, defaultSidebarSize, defaultSidebarSize);
    const { minElementsSidebarWidth, minElementsSidebarHeight } = Preferences;
    this.splitView.setSidebarElementConstraints(minElementsSidebarWidth, minElementsSidebarHeight);
    this.splitView.setMainElementConstraints(leastTreeShare, leastTreeShare);
    this._search.view.show(this.splitView.mainElement);

    this.contentElement = createChild(this._search.view.element, 'div', 'outline-disclosure source-code');
    this.contentElement.id = 'elements-content';
    this.contentElement.addEventListener('contextmenu', event => this._contextMenuEventFired(event), true);
    const applyWordWrap = () => this.contentElement.classList.toggle('nowrap', !settings.domWordWrap.get());
    settings.domWordWrap.addChangeListener(applyWordWrap);
    applyWordWrap();

    // The tree hears of a new document first, and lets go of its selection.
    treeOutline.wireToDomAgent();
    treeOutline.addEventListener('SelectedNodeChanged', this._selectedNodeChanged, this);
    treeOutline.addEventListener('ElementsTreeUpdated', ({ data }) => {
      if (this._breadcrumbs.showsAnyOf(data)) this.updateBreadcrumb(true);
    });
    settings.showShadowDOM.addChangeListener(() => treeOutline.update());

    this._breadcrumbs = new Breadcrumbs(this.contentElement, node => this.selectDOMNode(node, true));
    this.contentElement.after(this._breadcrumbs.element);
    this._noPageElement = createEmptyNote(this.contentElement);
    keepEmptyText(() => (this._noPageElement.textContent = awaitedText(noPageText)));
    this.sidebarPanes = new NodePanes(this, (...change) => this._setPseudoClassForNodeId(...change));
    this._sidebarLayout = new SidebarLayout(this.splitView, this.sidebarPanes);
    this._registerUndoAndRedo();

    const { domAgent } = Velsor;
    domAgent.addEventListener('DocumentUpdated', ({ data }) => this._documentUpdated(data));
    Velsor.resourceTreeModel.addEventListener('DOMContentLoaded', () => this._documentParsed());
    if (domAgent.existingDocument()) this._documentUpdated(domAgent.existingDocument());
  }

  selectedDOMNode(): DOMNode | undefined {
    return this.treeOutline.selectedDOMNode();
  }

  selectDOMNode(node: DOMNode | undefined, focus?: boolean): void {
    this.treeOutline.selectDOMNode(node, focus);
  }

  /**
   * Shows the panel, also for a node that the model does not hold. For one that is awaited, the tree also takes the keys
   * from a text that has gone with the panel before.
   */
  revealAndSelectNode(nodeId: number | undefined, isAwaited = false): void {
    Velsor.scrutorView.setCurrentPanel(this);
    const requested = Velsor.domAgent.nodeForId(nodeId);
    if (!requested) return;
    let node: DOMNode | undefined = requested;
    while (!settings.showShadowDOM.get() && node?.isInShadowTree()) node = node.parentNode;
    Velsor.domAgent.highlightDOMNodeForTwoSeconds(requested.id);
    const isSheltered = document.activeElement === this.element;
    // Markup that is being edited would be sent.
    const isFree = isSheltered && !this.treeOutline._multilineEditing;
    if (isAwaited && isFree) setCurrentFocusElement(this.treeOutline.element);
    this.selectDOMNode(node, true);
  }

  /** Returns what takes the pane away again. */
  addExtensionSidebarPane(_id: string, pane: SidebarPane): () => void {
    return this._sidebarLayout.addExtensionPane(pane);
  }

  /** Unless forced, the crumbs stay as long as the selected node has one: they then lead back down. */
  updateBreadcrumb(forceUpdate = false): void {
    if (this.isShowing()) this._breadcrumbs.update(this.selectedDOMNode(), forceUpdate);
  }

  // The panel in the window

  override defaultFocusedElement(): HTMLElement {
    return this.treeOutline.focusElement;
  }

  override searchableView(): SearchableView {
    return this._search.view;
  }

  override elementsToRestoreScrollPositionsFor(): HTMLElement[] {
    return [this.contentElement];
  }

  override wasShown(): void {
    const { treeOutline } = this;
    this.contentElement.append(treeOutline.element);
    this.restoreScrollPositions();
    this.updateBreadcrumb();
    treeOutline.setVisible(true);
    if (!treeOutline.rootDOMNode) Velsor.domAgent.requestDocument();
  }

  override willHide(): void {
    Velsor.domAgent.hideDOMNodeHighlight();
    this.treeOutline.setVisible(false);
    this._imagePopover.hide();
    this.treeOutline.element.remove();
  }

  override statusBarResized(): void {
    this._breadcrumbs.updateSizes();
  }

  /** Also when the whole panel has changed its size. */
  override sidebarResized(): void {
    const { splitView } = this;
    const sidebarWidth = splitView.isVertical() ? splitView.sidebarWidth() : 0;
    this.treeOutline.setVisibleWidth(splitView.element.offsetWidth - sidebarWidth);
    this._breadcrumbs.updateSizes();
  }

  // Document and selection

  private _documentUpdated(document: DOMDocument | undefined): void {
    this.treeOutline.rootDOMNode = document;
    this._noPageElement.hidden = Boolean(document);
    this._search.documentUpdated(document);
    this._missedNode = undefined;
    if (!document) {
      if (this.isShowing()) Velsor.domAgent.requestDocument();
      return;
    }
    if (!this._selectedPathOnReset) {
      this._selectFirstNode(document);
      return;
    }
    const previous = this._lastValidSelectedNode;
    Velsor.domAgent.pushNodeByPathToFrontend(this._selectedPathOnReset, nodeId => {
      if (this.selectedDOMNode() || document !== Velsor.domAgent.existingDocument()) return;
      const successor = Velsor.domAgent.nodeForId(nodeId);
      if (successor) this._selectSuccessor(successor, previous);
      else {
        this._selectFirstNode(document);
        this._missedNode = previous;
      }
      this.treeOutline.selectedStandsIn();
    });
  }

  /** By now the page has the nodes that the parser had yet to reach. */
  private _documentParsed(): void {
    // While a page loads, the phone may refuse its document.
    if (this.isShowing() && !this.treeOutline.rootDOMNode) Velsor.domAgent.requestDocument();
    const missed = this._missedNode;
    const standIn = this.selectedDOMNode();
    const isStandIn = () =>
      standIn && standIn === this.selectedDOMNode() && this.treeOutline.choice.isStandIn(standIn);
    this._missedNode = undefined;
    if (!missed || !isStandIn()) return;
    Velsor.domAgent.pushNodeByPathToFrontend(missed.path(), nodeId => {
      const successor = Velsor.domAgent.nodeForId(nodeId);
      if (!successor || !isStandIn() || this._isSidebarBeingEdited()) return;
      this._selectSuccessor(successor, missed);
      this.treeOutline.selectedStandsIn();
    });
  }

  /** Another selection would close the field, and what has been typed would be lost. */
  private _isSidebarBeingEdited(): boolean {
    const { activeElement } = document;
    return this.splitView.sidebarElement.contains(activeElement) && isBeingEdited(activeElement);
  }

  private _selectFirstNode(document: DOMDocument): void {
    const node = document.body ?? document.documentElement;
    if (!node) return;
    this.selectDOMNode(node);
    this.treeOutline.selectedTreeElement?.expand();
  }

  /** The node that stands where the selected one stood is as open as that was: a list can have thousands of rows. */
  private _selectSuccessor(node: DOMNode, previous: DOMNode | undefined): void {
    this.selectDOMNode(node);
    if (previous && this.treeOutline.wasExpanded(previous)) this.treeOutline.selectedTreeElement?.expand();
  }

  private _selectedNodeChanged(): void {
    const node = this.selectedDOMNode();
    this._selectedPathOnReset = node ? undefined : this._lastValidSelectedNode?.path();
    this.updateBreadcrumb();
    this.sidebarPanes.updateAll();
    if (node) {
      ConsoleAgent.addInspectedNode(node.id);
      this._lastValidSelectedNode = node;
    }
    notifications.dispatchEventToListeners('SelectedNodeChanged');
  }

  private _setPseudoClassForNodeId(nodeId: number, pseudoClass: string, enable: boolean): void {
    const node = Velsor.domAgent.nodeForId(nodeId);
    if (!node || forcedOn(node).includes(pseudoClass) === enable) return;
    const others = forcedOn(node).filter(name => name !== pseudoClass);
    const forced = enable ? [...others, pseudoClass] : others;
    this._showForced(node, forced);
    // Each command names all states: the latest decides about those before it, too.
    const wishes = this._forcedStates.get(node) ?? new Wishes<string[]>([]);
    this._forcedStates.set(node, wishes);
    const takeBack = (granted: string[], refusal: string | null) => {
      if (refusal) Velsor.showErrorMessage(refusal);
      this._showForced(node, granted);
      this.sidebarPanes.stylesChanged();
    };
    Velsor.cssModel.forcePseudoState(nodeId, forced, wishes.callback(forced, takeBack));
    this.sidebarPanes.stylesChanged();
    notifications.dispatchEventToListeners(userMetrics.UserAction, {
      action: UserActionNames.ForcedElementState,
      selector: appropriateSelectorFor(node, false),
      enabled: enable,
      state: pseudoClass,
    });
  }

  private _showForced(node: DOMNode, forced: string[]): void {
    node.setUserProperty('pseudoState', forced.length ? forced : undefined);
    this.treeOutline.updateOpenCloseTags(node);
  }

  // Keys and menus

  private _registerUndoAndRedo(): void {
    const { makeDescriptor, Modifiers } = KeyboardShortcut;
    const { CtrlOrMeta, Shift } = Modifiers;
    const run = (step: 'undo' | 'redo') => (event: KeyboardEvent) => {
      // The panel sees the keys of every field in the window, and there they are about its text.
      if (this.treeOutline.editing() || isBeingEdited(event.target as Node)) return false;
      const selectSuccessor = this.treeOutline.followUndo();
      Velsor.domAgent[step](() => {
        selectSuccessor();
        this.sidebarPanes.updateAll();
      });
      return true;
    };
    const redoKey = isMac() ? makeDescriptor('z', CtrlOrMeta | Shift) : makeDescriptor('y', CtrlOrMeta);
    this.registerShortcuts([makeDescriptor('z', CtrlOrMeta)], run('undo'));
    this.registerShortcuts([redoKey], run('redo'));
  }

  override handleShortcut(event: KeyboardEvent): void {
    super.handleShortcut(event);
    if (!isHandled(event)) this.treeOutline.handleShortcut(event);
  }

  /** Copies the selected node's markup, unless there is text to copy. */
  override handleCopyEvent(event: ClipboardEvent): void {
    const node = this.selectedDOMNode();
    if (!node || isBeingEdited(document.activeElement) || getSelection()?.toString()) return;
    event.clipboardData?.clearData();
    event.preventDefault();
    node.copyNode();
  }

  private _contextMenuEventFired(event: MouseEvent): void {
    const contextMenu = new ContextMenu(event);
    this.treeOutline.populateContextMenu(contextMenu, event);
    if (experimentsSettings.cssRegions.isEnabled()) {
      contextMenu.appendSeparator();
      contextMenu.appendItem(menuTitle('CSS Named Flows…', 'CSS named flows…'), () =>
        this._showNamedFlowCollections(),
      );
    }
    const { domWordWrap } = settings;
    contextMenu.appendSeparator();
    contextMenu.appendCheckboxItem(
      menuTitle('Word Wrap', 'Word wrap'),
      () => domWordWrap.set(!domWordWrap.get()),
      domWordWrap.get(),
    );
    contextMenu.show();
  }

  private _populateContextMenu(contextMenu: ContextSubMenuItem, node: DOMNode): void {
    contextMenu.appendSeparator();
    domBreakpointsSidebarPane().populateNodeContextMenu(node, contextMenu);
  }

  private _showNamedFlowCollections(): void {
    this._namedFlowCollectionsView ??= new CSSNamedFlowCollectionsView(this.treeOutline);
    this._namedFlowCollectionsView.showInDrawer();
  }
}

function forcedOn(node: DOMNode): string[] {
  return node.getUserProperty('pseudoState') ?? [];
}
