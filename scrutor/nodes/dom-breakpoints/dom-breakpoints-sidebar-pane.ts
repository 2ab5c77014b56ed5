import type { DOMDocument, DOMNode } from '../../dom/dom-node.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { removeURLFragment } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { menuTitle } from '../../host/platform.ts';
import { DOMDebuggerAgent } from '../../protocol/agents.ts';
import { oneOf } from '../../protocol/foreign.ts';
import { ContextMenu, type ContextSubMenuItem } from '../../ui/menu/context-menu.ts';
import { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import { View } from '../../ui/view/view.ts';
import { createBreakpointCheckbox, HitMark, refusalReporter } from '../breakpoint-rows.ts';
import { NativeBreakpointsSidebarPane } from '../native-breakpoints-sidebar-pane.ts';
import { linkifyNodeReference } from '../node-labels.ts';
import { type DOMBreakpointType, domBreakpointLabels, domBreakpointTypes } from './dom-breakpoint-types.ts';
import { describeDOMPause, domPauseOf } from './dom-pause.ts';
import { StoredDOMBreakpoints } from './stored-dom-breakpoints.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Absent until a panel has asked `domBreakpointsSidebarPane` for it. */
    domBreakpointsSidebarPane?: DOMBreakpointsSidebarPane;
  }
}

type OnReply = ReturnType<typeof refusalReporter>;

interface Entry {
  nodeId: number;
  type: DOMBreakpointType;
  enabled: boolean;
  row: HTMLElement;
}

/** The one pane, made for whoever asks first. */
export function domBreakpointsSidebarPane(): DOMBreakpointsSidebarPane {
  Velsor.domBreakpointsSidebarPane ??= new DOMBreakpointsSidebarPane();
  return Velsor.domBreakpointsSidebarPane;
}

/** The breakpoints on nodes of the inspected document. It is never shown itself: each panel shows a proxy. */
export class DOMBreakpointsSidebarPane extends NativeBreakpointsSidebarPane {
  /** By `breakpointId`, in the order in which they were set. */
  private readonly _entries = new Map<string, Entry>();
  private readonly _proxies: DOMBreakpointsProxy[] = [];
  private readonly _hitMark = new HitMark();
  private readonly _statusMessages = new NewestOnly();
  private _inspectedURL = removeURLFragment(Velsor.inspectedPageURL ?? '');
  private _stored = new StoredDOMBreakpoints(this._inspectedURL);

  constructor() {
    super(UIString('DOM Breakpoints'));
    Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', ({ data: url }) => {
      this._inspectedURL = removeURLFragment(url);
      this._startAfresh();
      // A document that is still there is the old page's, and about to go.
      if (!Velsor.domAgent.existingDocument()) this._restoreBreakpoints();
    });
    // By now the page has the nodes that the parser had yet to reach.
    Velsor.resourceTreeModel.addEventListener('DOMContentLoaded', () => this._restoreBreakpoints());
    Velsor.domAgent.addEventListener('DocumentUpdated', this._documentUpdated, this);
    Velsor.domAgent.addEventListener('NodeRemoved', this._nodeRemoved, this);
    this._restoreBreakpoints();
  }

  createProxy(panel: Pick<View, 'isShowing'>): SidebarPane {
    const proxy = new DOMBreakpointsProxy(this, panel);
    this._proxies.push(proxy);
    return proxy;
  }

  override onContentReady(): void {
    for (const proxy of this._proxies) proxy.onContentReady();
  }

  populateNodeContextMenu(node: DOMNode, contextMenu: ContextSubMenuItem): void {
    if (node.pseudoType()) return;
    const subMenu = contextMenu.appendSubMenuItem(UIString('Break on...'));
    for (const type of domBreakpointTypes) {
      const entry = this._entries.get(breakpointId(node.id, type));
      const toggle = () => {
        const onReply = refusalReporter();
        if (entry) this._removeBreakpoint(entry, onReply);
        else this._setBreakpoint(node, type, true, onReply);
        this._saveBreakpoints();
      };
      subMenu.appendCheckboxItem(domBreakpointLabels[type], toggle, Boolean(entry));
    }
  }

  /** Takes the data of a pause whose reason is "DOM". */
  highlightBreakpoint(auxData: unknown): void {
    const { nodeId, type } = domPauseOf(auxData);
    const entry = type && this._entries.get(breakpointId(nodeId, type));
    this._hitMark.moveTo(entry?.row);
    if (entry) this.expand();
  }

  /** The callback may have to wait for the backend, and is not called if the pause has been cleared by then. */
  createBreakpointHitStatusMessage(auxData: unknown, callback: (element: HTMLElement) => void): void {
    describeDOMPause(domPauseOf(auxData), this._statusMessages.callback(callback));
  }

  clearBreakpointHighlight(): void {
    this._hitMark.clear();
    this._statusMessages.forget();
  }

  private _documentUpdated({ data: document }: VelsorEvent<DOMDocument | undefined>): void {
    this._startAfresh();
    if (document) this._restoreBreakpoints();
    else this._requestDocumentIfNeeded();
  }

  /** Sets the page's stored breakpoints on the nodes that stand at their paths now. */
  private _restoreBreakpoints(): void {
    if (!Velsor.domAgent.existingDocument()) {
      this._requestDocumentIfNeeded();
      return;
    }
    const stored = this._stored;
    for (const path of stored.unresolvedPaths()) {
      Velsor.domAgent.pushNodeByPathToFrontend(path, nodeId => {
        const node = Velsor.domAgent.nodeForId(nodeId);
        if (!node || stored !== this._stored) return;
        for (const breakpoint of stored.take(path)) {
          const type = oneOf(breakpoint.type, domBreakpointTypes);
          if (type) this._setBreakpoint(node, type, Boolean(breakpoint.enabled));
        }
      });
    }
  }

  /** Its coming leads to the restore. A page without stored breakpoints is asked nothing. */
  private _requestDocumentIfNeeded(): void {
    if (this._stored.unresolvedPaths().length) Velsor.domAgent.requestDocument();
  }

  /** The nodes are gone, and the backend has forgotten their breakpoints. What is stored stays. */
  private _startAfresh(): void {
    this._entries.clear();
    this._reset();
    this._stored = new StoredDOMBreakpoints(this._inspectedURL);
  }

  /** The model has let go of the node and of all that was below it. */
  private _nodeRemoved(): void {
    const gone = [...this._entries.values()].filter(entry => !Velsor.domAgent.nodeForId(entry.nodeId));
    if (gone.length) this._removeAndSave(gone);
  }

  private _setBreakpoint(node: DOMNode, type: DOMBreakpointType, enabled: boolean, onReply?: OnReply): void {
    const id = breakpointId(node.id, type);
    if (this._entries.has(id)) return;
    const entry: Entry = { nodeId: node.id, type, enabled, row: document.createElement('li') };
    this._fillRow(entry, node);
    // Grouped by type, descending; a stable sort leaves each group in the order of setting.
    const rows = [...this._entries.values()].sort((a, b) => b.type.localeCompare(a.type));
    this._addListElement(entry.row, rows.find(other => other.type < type)?.row);
    this._entries.set(id, entry);
    if (enabled) DOMDebuggerAgent.setDOMBreakpoint(node.id, type, onReply);
  }

  private _fillRow(entry: Entry, node: DOMNode): void {
    const { row, type } = entry;
    row.append(createBreakpointCheckbox(entry.enabled, enabled => this._setEnabled(entry, enabled)));
    const label = createChild(row, 'span');
    label.appendChild(linkifyNodeReference(node)).classList.add('monospace');
    createChild(label, 'div', 'source-text').textContent = domBreakpointLabels[type];
    row.addEventListener('contextmenu', event => this._showMenu(entry, event), true);
  }

  private _setEnabled(entry: Entry, enabled: boolean): void {
    entry.enabled = enabled;
    const onReply = refusalReporter();
    if (enabled) DOMDebuggerAgent.setDOMBreakpoint(entry.nodeId, entry.type, onReply);
    else DOMDebuggerAgent.removeDOMBreakpoint(entry.nodeId, entry.type, onReply);
    this._saveBreakpoints();
  }

  private _showMenu(entry: Entry, event: MouseEvent): void {
    const menu = new ContextMenu(event);
    menu.appendItem(menuTitle('Remove Breakpoint', 'Remove breakpoint'), () =>
      this._removeAndSave([entry], refusalReporter()),
    );
    menu.appendItem(menuTitle('Remove All DOM Breakpoints', 'Remove all DOM breakpoints'), () =>
      this._removeAndSave([...this._entries.values()], refusalReporter()),
    );
    menu.show();
  }

  private _removeAndSave(entries: Entry[], onReply?: OnReply): void {
    for (const entry of entries) this._removeBreakpoint(entry, onReply);
    this._saveBreakpoints();
  }

  private _removeBreakpoint(entry: Entry, onReply?: OnReply): void {
    const id = breakpointId(entry.nodeId, entry.type);
    // A menu may outlive its entry.
    if (this._entries.get(id) !== entry) return;
    this._entries.delete(id);
    this._removeListElement(entry.row);
    if (entry.enabled) DOMDebuggerAgent.removeDOMBreakpoint(entry.nodeId, entry.type, onReply);
  }

  private _saveBreakpoints(): void {
    const listed = [...this._entries.values()].flatMap(({ nodeId, type, enabled }) => {
      const node = Velsor.domAgent.nodeForId(nodeId);
      return node ? { path: node.path(), type, enabled } : [];
    });
    this._stored.save(listed);
  }
}

/** Stands for the pane in one panel. There is one body, and it moves to the proxy that is shown. */
class DOMBreakpointsProxy extends SidebarPane {
  override readonly bodyElement: SidebarPane['bodyElement'];

  constructor(
    private readonly _wrappedPane: SidebarPane,
    private readonly _panel: Pick<View, 'isShowing'>,
  ) {
    View._assert(
      !_wrappedPane.titleElement.firstChild,
      'Cannot create proxy for a sidebar pane with a toolbar',
    );
    super(_wrappedPane.title());
    this.element.replaceChildren();
    this.bodyElement = _wrappedPane.bodyElement;
  }

  override expand(): void {
    this._wrappedPane.expand();
  }

  override onContentReady(): void {
    if (this._panel.isShowing()) this._reattachBody();
    super.onContentReady();
  }

  override wasShown(): void {
    super.wasShown();
    this._reattachBody();
  }

  private _reattachBody(): void {
    if (this.bodyElement.parentNode !== this.element) this.element.append(this.bodyElement);
  }
}

function breakpointId(nodeId: number, type: DOMBreakpointType): string {
  return `${nodeId}:${type}`;
}
