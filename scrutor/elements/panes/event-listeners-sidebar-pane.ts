/*
 * Asks the backend for the listeners of the selected node and lists them in one section per event
 * type. Each update first discards everything that belongs to the previous list, then sends a
 * request whose reply _show filters and groups. A change of the filter runs the same path again
 * for the remembered node. The sections share the pane's linkifier, which is reset along with the
 * list.
 */
import './event-listeners.css';
import type { DOMNode } from '../../dom/dom-node.ts';
import type { NodeEventListener } from '../../dom/node-payloads.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { RuntimeAgent } from '../../protocol/agents.ts';
import { StatusBarComboBox } from '../../ui/bar/status-bar-item.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import { Section } from '../../ui/tree/section/section.ts';
import { createInfoElement, SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import { EventListenerBar, listenersObjectGroup } from './event-listener-bar.ts';

/** How the listeners begin that the console installs to monitor events. */
const monitoringHandler = 'function _scrutorCommandLineAPI_logEvent(';

/** The listeners that an event of the selected node would reach, by the event's type. */
export class EventListenersSidebarPane extends SidebarPane {
  /** An `update` is due when the pane is on screen again, also when the last one has not been answered. */
  needsUpdate = false;
  /** In the order in which the backend first names their types. */
  sections: EventListenersSection[] = [];
  readonly settingsSelectElement: HTMLSelectElement;

  private readonly _linkifier = new Linkifier();
  private readonly _requests = new NewestOnly();
  /**
   * Remembered so that a change of the filter can ask again without a new selection.
   */
  private _selectedNode: DOMNode | undefined;

  constructor() {
    super(UIString('Event Listeners'));
    const filter = new StatusBarComboBox(() => this._changeSetting());
    filter.createOption(UIString('All Nodes'), undefined, 'all');
    filter.createOption(UIString('Selected Node Only'), undefined, 'selected');
    // Any stored value other than 'selected' falls back to "All Nodes", which agrees with the test
    // in _show.
    filter.setSelectedIndex(settings.eventListenersFilter.get() === 'selected' ? 1 : 0);
    this.settingsSelectElement = filter.selectElement;
    this.titleElement.append(filter.element);
  }

  update(node: DOMNode | undefined): void {
    // Has to come before the request below, which puts its objects into the same group; released
    // later, the new list would lose them.
    RuntimeAgent.releaseObjectGroup(listenersObjectGroup);
    this._linkifier.reset();
    // Needed above all when there is no node: no new request then takes the place of the old one,
    // whose late reply would fill the emptied pane.
    this._requests.forget();
    this.bodyElement.replaceChildren();
    this.sections = [];
    this._selectedNode = node;
    // Stays set until listeners arrive. Without a node there is nothing to wait for.
    this.needsUpdate = Boolean(node);
    node?.eventListeners(
      listenersObjectGroup,
      this._requests.callback((_error, listeners) => {
        // A failed request leaves the mark set, so the next time the pane is shown it tries again.
        if (!listeners) return;
        this.needsUpdate = false;
        this._show(node, listeners);
      }),
    );
  }

  private _changeSetting(): void {
    settings.eventListenersFilter.set(this.settingsSelectElement.value);
    this.update(this._selectedNode);
  }

  private _show(node: DOMNode, listeners: NodeEventListener[]): void {
    const showsAll = settings.eventListenersFilter.get() !== 'selected';
    const sections = new Map<string, EventListenersSection>();
    for (const listener of listeners) {
      const { type, nodeId, handlerBody } = listener;
      // With 'selected', a listener of an ancestor is skipped because its nodeId differs from that
      // of the node.
      if ((!showsAll && nodeId !== node.id) || handlerBody?.startsWith(monitoringHandler)) continue;
      if (!sections.has(type)) sections.set(type, new EventListenersSection(type, node.id, this._linkifier));
      sections.get(type)!.addListener(listener);
    }
    this.sections = [...sections.values()];
    if (!sections.size) this.bodyElement.append(createInfoElement(UIString('No Event Listeners')));
    // Sorted for display only: types that arrive as "keyup", "click", "keyup" leave sections as
    // keyup, click, while the page shows click first.
    for (const type of [...sections.keys()].sort()) this.bodyElement.append(sections.get(type)!.element);
  }
}

/** The listeners for one type of event. */
export class EventListenersSection extends Section {
  /**
   * Initialised after super has returned, so the element of the base class exists by then.
   */
  private readonly _eventBars = createChild(this.element, 'div', 'event-bars');

  constructor(
    type: string,
    private readonly _selectedNodeId: number,
    private readonly _linkifier: Linkifier,
  ) {
    super(type);
  }

  addListener(listener: NodeEventListener): void {
    this._eventBars.append(new EventListenerBar(listener, this._selectedNodeId, this._linkifier).element);
  }
}
