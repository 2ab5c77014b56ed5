/*
 * Keeps a list of named flows and a tabbed pane in step with the main document and with the node
 * selected in the elements tree. While shown, the view listens to the DOM agent, the CSS model and
 * that tree: a new document has the whole collection fetched and the list rebuilt, and single
 * events then add, update or remove entries of one map. Opening goes through the list, as
 * selecting an item runs a callback that makes the flow's view if needed and brings its tab
 * forward. Tab events lead back to the item through the same map, so list and tabs mark the same
 * flow.
 */
import './named-flows.css';
import type { NamedFlow, NamedFlowCollection } from '../../css/records/named-flow.ts';
import type { DOMDocument, DOMNode } from '../../dom/dom-node.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import type { ElementsTreeOutline } from '../../nodes/tree/elements-tree-outline.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { createInfoElement } from '../../ui/view/sidebar/sidebar-pane.ts';
import { SidebarPosition, SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import { CSSNamedFlowView } from './css-named-flow-view.ts';

interface FlowEntry {
  /**
   * Replaced on each update, while the item, the view and the hash stay. Code that runs later
   * should read it from the entry, not hold on to the first one.
   */
  flow: NamedFlow;
  /** Also the id of its tab. */
  readonly flowHash: string;
  readonly flowTreeItem: FlowTreeElement;
  /** Made when the flow is first opened; it outlasts its tab. */
  flowView?: CSSNamedFlowView;
}

/** The named flows of the main document: a list, and a tab for each that has been opened. */
export class CSSNamedFlowCollectionsView extends SidebarView {
  private readonly _flowTree = new TreeOutline(createElementWithClass('ol', 'named-flow-list'));
  private readonly _emptyElement = createInfoElement(UIString('No CSS Named Flows'));
  private readonly _tabbedPane = new TabbedPane();
  /**
   * Keyed by flowHash. Insertion order is also the order of the list, and decides which flow wins
   * when a node belongs to several.
   */
  private readonly _namedFlows = new Map<string, FlowEntry>();
  private _document: DOMDocument | undefined;

  /** The view opens the flow of the node that is selected in the tree. */
  constructor(private readonly _elementsTree: ElementsTreeOutline) {
    super(SidebarPosition.Start);
    this.element.classList.add('css-named-flow-collections-view');
    this._updateSidebar();
    this._tabbedPane.closeableTabs = true;
    this._tabbedPane.element.classList.add('fill');
    this._tabbedPane.show(this.mainElement);
    // Looked up at the time of the event, since entries come and go. A tab whose entry has left
    // the map is passed over.
    const itemOf = (tabId: string) => this._namedFlows.get(tabId)?.flowTreeItem;
    this._tabbedPane.addEventListener('TabSelected', ({ data }) => itemOf(data.tabId)?.select(true));
    this._tabbedPane.addEventListener('TabClosed', ({ data }) => itemOf(data.tabId)?.deselect());
  }

  showInDrawer(): void {
    Velsor.scrutorView.showCloseableViewInDrawer('css-flows', UIString('CSS Flows'), this);
  }

  /**
   * Asks for the flows anew. The document is remembered across the request, and an answer that
   * arrives after another has taken its place is dropped, or it would fill the list with flows of
   * the former page. Without a document nothing is asked and the list stays as it is.
   */
  reset(): void {
    const document = this._document;
    if (!document) return;
    Velsor.cssModel.getNamedFlowCollectionAsync(document.id, flows => {
      if (document === this._document) this._resetNamedFlows(flows);
    });
  }

  /**
   * No events are heard while the view is hidden, so an existing document is set again on each
   * showing, which fetches the whole list rather than relying on the old one.
   */
  override wasShown(): void {
    super.wasShown();
    // One that has yet to come is announced.
    if (Velsor.domAgent.existingDocument()) this._setDocument(Velsor.domAgent.existingDocument());
    else Velsor.domAgent.requestDocument();
    this._listen('addEventListener');
  }

  override willHide(): void {
    this._listen('removeEventListener');
  }

  /**
   * One list serves both directions, so that what is removed on hiding matches what was added on
   * showing, handler and receiver alike. A new event belongs here, not in wasShown().
   */
  private _listen(change: 'addEventListener' | 'removeEventListener'): void {
    const { domAgent, cssModel } = Velsor;
    domAgent[change]('DocumentUpdated', this._documentUpdated, this);
    cssModel[change]('NamedFlowCreated', this._namedFlowCreated, this);
    cssModel[change]('NamedFlowRemoved', this._namedFlowRemoved, this);
    cssModel[change]('RegionLayoutUpdated', this._namedFlowUpdated, this);
    cssModel[change]('RegionOversetChanged', this._namedFlowUpdated, this);
    this._elementsTree[change]('SelectedNodeChanged', this._showFlowOfSelectedNode, this);
  }

  private _documentUpdated({ data }: VelsorEvent<DOMDocument | undefined>): void {
    this._setDocument(data);
  }

  private _setDocument(document: DOMDocument | undefined): void {
    this._document = document;
    this.reset();
  }

  // The list

  private _resetNamedFlows(collection: NamedFlowCollection | null): void {
    // All at once: closing one tab would open the next.
    this._tabbedPane.closeTabs(this._tabbedPane.allTabs());
    // A Map lets the current key be deleted during iteration, so no copy of the keys is needed.
    for (const flowHash of this._namedFlows.keys()) this._removeNamedFlow(flowHash);
    // A null collection leaves the list empty, and the note takes its place.
    for (const flow of collection?.namedFlowMap.values() ?? []) this._appendNamedFlow(flow);
    this._showFlowOfSelectedNode();
  }

  /**
   * Flows of other documents, such as those in frames, are ignored. Removal and update need no
   * such test: the document id is part of the hash, so a foreign flow finds no entry.
   */
  private _namedFlowCreated({ data: flow }: VelsorEvent<NamedFlow>): void {
    if (flow.documentNodeId === this._document?.id) this._appendNamedFlow(flow);
  }

  private _namedFlowRemoved({ data }: VelsorEvent<{ documentNodeId: number; flowName: string }>): void {
    this._removeNamedFlow(hashNamedFlow(data.documentNodeId, data.flowName));
  }

  /**
   * The hash is built from document id and name, which are the same in the new record, so the
   * entry keeps its key and its tab. A view that exists is updated even when its tab is closed,
   * because it will be shown again as it is.
   */
  private _namedFlowUpdated({ data: flow }: VelsorEvent<NamedFlow>): void {
    const entry = this._namedFlows.get(hashNamedFlow(flow.documentNodeId, flow.name));
    if (!entry) return;
    entry.flow = flow;
    entry.flowTreeItem.setOverset(flow.overset);
    if (entry.flowView) entry.flowView.flow = flow;
  }

  /**
   * A flow already listed under the same hash is removed first, tab and view included. Otherwise
   * its item would stay in the list with no entry leading to it.
   */
  private _appendNamedFlow(flow: NamedFlow): void {
    const flowHash = hashNamedFlow(flow.documentNodeId, flow.name);
    this._removeNamedFlow(flowHash);
    // The callback refers to the entry itself, which works because it runs on selection, after the
    // constant has been set.
    const entry: FlowEntry = {
      flow,
      flowHash,
      flowTreeItem: new FlowTreeElement(flow, () => this._selectNamedFlowTab(entry)),
    };
    this._namedFlows.set(flowHash, entry);
    this._flowTree.appendChild(entry.flowTreeItem);
    this._updateSidebar();
  }

  /**
   * The tab is closed while the entry is still in the map, so that the TabClosed listener can find
   * the item and deselect it. The view is disposed of here and not on closing the tab, as a closed
   * tab may be opened again.
   */
  private _removeNamedFlow(flowHash: string): void {
    const entry = this._namedFlows.get(flowHash);
    if (!entry) return;
    this._tabbedPane.closeTab(flowHash);
    this._flowTree.removeChild(entry.flowTreeItem);
    entry.flowView?.dispose();
    this._namedFlows.delete(flowHash);
    this._updateSidebar();
  }

  /**
   * Whichever of the two is on display has a parent, and replaceChildren() takes the parent from
   * the other. Nothing is redrawn unless the list has just become empty or just stopped being so.
   */
  private _updateSidebar(): void {
    const shown = this._namedFlows.size ? this._flowTree.element : this._emptyElement;
    if (!shown.parentElement) this.sidebarElement.replaceChildren(shown);
  }

  // The tabs

  private _showFlowOfSelectedNode(): void {
    // A node outside the listed flows changes nothing: the flow opened last stays open.
    const node = this._elementsTree.selectedDOMNode();
    if (node) this._entryFor(node)?.flowTreeItem.select(true);
  }

  /** Of the flow that runs through the node, else of the one in whose content it lies. */
  private _entryFor(selected: DOMNode): FlowEntry | undefined {
    // Regions are compared with the node alone, content with the node and then its ancestors,
    // nearest first. If u lies in a, u is a region of "aside" and a is content of "story", then u
    // opens "aside"; once "aside" is gone, the walk goes from u to a and finds "story".
    const entries = [...this._namedFlows.values()];
    let entry = entries.find(({ flow }) => flow.regions.some(region => region.nodeId === selected.id));
    for (let node: DOMNode | undefined = selected; node && !entry; node = node.parentNode) {
      const { id } = node;
      entry = entries.find(({ flow }) => flow.content.includes(id));
    }
    return entry;
  }

  /**
   * The view is kept in the entry, so a tab that is closed and reopened shows the same groups with
   * the same items expanded.
   */
  private _selectNamedFlowTab(entry: FlowEntry): void {
    const { flow, flowHash } = entry;
    entry.flowView ??= new CSSNamedFlowView(flow);
    if (!this._tabbedPane.hasTab(flowHash)) this._tabbedPane.appendTab(flowHash, flow.name, entry.flowView);
    this._tabbedPane.selectTab(flowHash);
  }
}

/** A flow in the list. */
class FlowTreeElement extends TreeElement {
  private readonly _titleElement = document.createElement('div');

  constructor(
    flow: NamedFlow,
    private readonly _open: () => void,
  ) {
    super();
    createChild(this._titleElement, 'span', 'title').textContent = flow.name;
    this.title = this._titleElement;
    this.setOverset(flow.overset);
  }

  setOverset(overset: boolean): void {
    this._titleElement.classList.toggle('named-flow-overflow', overset);
    this.tooltip = overset ? UIString('Overflows.') : undefined;
  }

  /**
   * Reached from the tab listener and from the tree's selection as well, since both select the
   * item.
   */
  override onselect(): boolean {
    this._open();
    return false;
  }
}

/**
 * The id is a number, so the first bar ends it, and a bar within the name cannot make two flows
 * collide: 12 and "a|b" give "12|a|b".
 */
function hashNamedFlow(documentNodeId: number, flowName: string): string {
  return `${documentNodeId}|${flowName}`;
}
