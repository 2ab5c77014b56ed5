/*
 * Builds a sidebar tree with one item for each mode and reports the selected one through a single
 * callback. `select` takes the same way as the user, through the item itself, so the callback is
 * the one place that has to react.
 */
import { createElementWithClass } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { SidebarTreeElement } from '../ui/tree/sidebar-tree-element.ts';
import { TreeOutline } from '../ui/tree/tree-outline.ts';

/**
 * Both the type and the order of the items come from this list.
 */
export const modes = ['Events', 'Frames', 'Memory'] as const;
export type TimelineMode = (typeof modes)[number];

/** The list of modes beside the overview. */
export class ModeSelector {
  readonly element = createElementWithClass('ol', 'timeline-overview-sidebar');
  private readonly _items = new Map<TimelineMode, SidebarTreeElement>();

  /** Calls back for every mode that becomes the selected one, whoever selects it. */
  constructor(modeChanged: (mode: TimelineMode) => void) {
    const tree = new TreeOutline(this.element);
    for (const mode of modes) {
      const item = new SidebarTreeElement(`timeline-overview-sidebar-${mode.toLowerCase()}`, UIString(mode));
      item.small = true;
      item.onselect = () => {
        modeChanged(mode);
        return false;
      };
      tree.appendChild(item);
      this._items.set(mode, item);
    }
  }

  select(mode: TimelineMode): void {
    // The constructor has made an item for each mode, so the lookup finds one.
    this._items.get(mode)!.select(true);
  }
}
