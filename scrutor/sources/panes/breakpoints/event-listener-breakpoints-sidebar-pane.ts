/*
 * Shows a checkbox tree of events grouped by category and keeps it in step with the backend and
 * the settings. The constructor builds all rows first and then checks the stored ones; later
 * clicks go through _toggledByUser, which also saves. Both ways end in setBreakpoint, which
 * changes one event and then brings its category's checkbox up to date. The checkboxes themselves
 * hold the state: what is saved is read back from them.
 */
import { createChild } from '../../../foundation/page/elements.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { createBreakpointCheckbox, HitMark, refusalReporter } from '../../../nodes/breakpoint-rows.ts';
import { DOMDebuggerAgent } from '../../../protocol/agents.ts';
import { recordsOf, textOf } from '../../../protocol/foreign.ts';
import { TreeElement } from '../../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../../ui/tree/tree-outline.ts';
import { SidebarPane } from '../../../ui/view/sidebar/sidebar-pane.ts';
import {
  bareName,
  type EventCategory,
  eventCategories,
  eventNameForUI,
  listenerPrefix,
} from './event-categories.ts';
import './event-listener-breakpoints-sidebar-pane.css';

interface CategoryItem {
  element: TreeElement;
  checkbox: HTMLInputElement;
  children: EventItem[];
}

/**
 * The link to the parent lets a change to one event recompute the checkbox of its category.
 */
interface EventItem {
  /** With its prefix. */
  eventName: string;
  element: TreeElement;
  checkbox: HTMLInputElement;
  parent: CategoryItem;
}

/** Owns the breakpoints on events: stores them, and sends them to the backend when it is made. */
export class EventListenerBreakpointsSidebarPane extends SidebarPane {
  static readonly eventNameForUI = eventNameForUI;

  /**
   * Field initializers run after super() and before the rest of the constructor, so bodyElement
   * exists here and the outline below is ready when the categories are added.
   */
  readonly categoriesElement = createChild(
    this.bodyElement,
    'ol',
    'properties-tree event-listener-breakpoints',
  );
  readonly categoriesTreeOutline = new TreeOutline(this.categoriesElement);
  /** By name, in the order of the list. */
  private readonly _breakpointItems = new Map<string, EventItem>();
  private readonly _hitMark = new HitMark();

  constructor() {
    super(UIString('Event Listener Breakpoints'));
    for (const category of eventCategories) this._createCategory(category);
    const stored = recordsOf<{ eventName: string }>(settings.eventListenerBreakpoints.get()) ?? [];
    // Stored events are set without a reply callback and without saving, so a refusal stays silent
    // and the settings remain untouched. The rows must exist by now, as names are looked up among
    // them; a name that matches none is skipped.
    for (const { eventName } of stored) {
      const item = this._breakpointItems.get(textOf(eventName));
      if (item) setBreakpoint(item, true);
    }
  }

  /** Opens the pane and the event's category. */
  highlightBreakpoint(eventName: string): void {
    const item = this._breakpointItems.get(eventName);
    // Comes before the check, so an unknown event passes undefined to the mark, while the pane and
    // its categories stay as they are.
    this._hitMark.moveTo(item?.element.listItemElement);
    if (!item) return;
    this.expand();
    item.parent.element.expand();
  }

  clearBreakpointHighlight(): void {
    this._hitMark.clear();
  }

  private _createCategory({ title, eventNames }: EventCategory): void {
    const element = new TreeElement(title);
    const children: EventItem[] = [];
    const checkbox = createBreakpointCheckbox(false, checked => {
      // Evaluated at the click, when children has long been filled by the loop below. Events that
      // already have the wanted state are left out, so the backend gets no repeated command.
      const differing = children.filter(item => item.checkbox.checked !== checked);
      this._toggledByUser(differing, checked);
    });
    this.categoriesTreeOutline.appendChild(element);
    element.listItemElement!.classList.add('event-category');
    element.listItemElement!.prepend(checkbox);
    // Holds the same children array that the checkbox callback reads; replacing the array instead
    // of pushing to it would cut the two apart.
    const category = { element, checkbox, children };
    for (const eventName of eventNames) children.push(this._createEvent(eventName, category));
  }

  private _createEvent(eventName: string, parent: CategoryItem): EventItem {
    const element = new TreeElement(eventNameForUI(eventName));
    element.selectable = false;
    // The callback names item before its declaration, which works because it runs on a click,
    // after this method has finished.
    const checkbox = createBreakpointCheckbox(false, checked => this._toggledByUser([item], checked));
    parent.element.appendChild(element);
    const listItem = element.listItemElement!;
    listItem.classList.add('source-code');
    listItem.prepend(checkbox);
    createChild(listItem, 'div', 'breakpoint-hit-marker');
    const item: EventItem = { eventName, element, checkbox, parent };
    this._breakpointItems.set(eventName, item);
    return item;
  }

  private _toggledByUser(items: EventItem[], enabled: boolean): void {
    // One reporter serves the whole batch, so a category click that is refused for several events
    // gives one message.
    const onReply = refusalReporter();
    for (const item of items) setBreakpoint(item, enabled, onReply);
    // Saves all checked events of the pane, not just those toggled, in the order of the list and
    // without waiting for replies.
    const checked = [...this._breakpointItems.values()].filter(item => item.checkbox.checked);
    settings.eventListenerBreakpoints.set(checked.map(({ eventName }) => ({ eventName })));
  }
}

/**
 * The prefix and the flag together choose the agent's method: 'listener:click' with true calls
 * setEventListenerBreakpoint with 'click', and 'instrumentation:setTimer' with false calls
 * removeInstrumentationBreakpoint with 'setTimer'.
 */
function setBreakpoint(
  { eventName, checkbox, parent }: EventItem,
  enabled: boolean,
  onReply?: (error: string | null) => void,
): void {
  checkbox.checked = enabled;
  const kind = eventName.startsWith(listenerPrefix) ? 'EventListener' : 'Instrumentation';
  DOMDebuggerAgent[`${enabled ? 'set' : 'remove'}${kind}Breakpoint`](bareName(eventName), onReply);
  // Must follow the change to the event's checkbox, which it counts. When both events of Device
  // are set in turn, the category is mixed after the first and fully checked after the second.
  updateCategoryCheckbox(parent);
}

/** A mixed category counts as checked, so that a click on it clears it. */
function updateCategoryCheckbox({ checkbox, children }: CategoryItem): void {
  const checked = children.filter(item => item.checkbox.checked).length;
  checkbox.checked = checked > 0;
  // For the three timer events, one checked gives checked and indeterminate, three give checked
  // alone, and none gives neither.
  checkbox.indeterminate = checked > 0 && checked < children.length;
}
