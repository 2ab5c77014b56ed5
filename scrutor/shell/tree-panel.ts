import { createChild } from '../foundation/page/elements.ts';
import type { EventTable } from '../foundation/velsor-object.ts';
import { TreeOutline } from '../ui/tree/tree-outline.ts';
import type { SidebarPosition } from '../ui/view/sidebar/sidebar-view.ts';
import { Panel } from './panel.ts';

/** A panel with a tree in its sidebar. Those of the first load have none, so they do without the code of trees. */
export class TreePanel<Events extends EventTable = object> extends Panel<Events> {
  /** Its rows find the panel through their `treeOutline`. */
  sidebarTree?: TreeOutline & { panel: Panel };

  createSidebarViewWithTree(parentElement?: HTMLElement, position?: SidebarPosition): void {
    if (this.splitView) return;
    this.createSidebarView(parentElement, position);
    this.sidebarTreeElement = createChild(this.sidebarElement!, 'ol', 'sidebar-tree');
    this.sidebarElement!.classList.add('sidebar');
    this.sidebarTree = Object.assign(new TreeOutline(this.sidebarTreeElement), { panel: this });
  }
}
