/*
 * Keeps the rows of a type in order by title. A second finished profile with the same title moves
 * the first into a group, and removing all but one dissolves it. Both take the selection off
 * before rows move and give it back afterwards.
 */
import { remove } from '../../foundation/lists.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { SidebarSectionTreeElement } from '../../ui/tree/sidebar-tree-element.ts';
import type { ProfilesPanel } from '../profiles-panel.ts';
import { ProfileGroupSidebarTreeElement, type ProfileSidebarTreeElement } from './sidebar-items.ts';

/** The rows of one type. Profiles that come finished and with one title stand in a group, as its runs. */
export class ProfileSection extends SidebarSectionTreeElement {
  /** By title. A list of one has no group row yet. */
  private readonly _runs = new Map<string, ProfileSidebarTreeElement[]>();

  constructor(
    private readonly _panel: ProfilesPanel,
    title: string,
  ) {
    super(title, null, true);
  }

  addItem(item: ProfileSidebarTreeElement): void {
    const { profile } = item;
    // These stay out of `_runs`, so `removeItem` takes them straight from their parent.
    if (profile.fromFile() || profile === profile.profileType().profileBeingRecorded()) {
      this.appendChild(item);
      return;
    }
    const runs = this._runs.get(profile.title) ?? [];
    this._runs.set(profile.title, runs);
    if (runs.length === 1) this._formGroup(runs[0]);
    runs.push(item);
    if (runs.length > 1) markAsRun(item, runs.length);
    // The first row of a title has no parent yet and goes into the section. Later ones follow the
    // first into the group.
    (runs[0].parent ?? this).appendChild(item);
  }

  /** In place of a selected row the tree selects a neighbour. */
  removeItem(item: ProfileSidebarTreeElement): void {
    const { title } = item.profile;
    const runs = this._runs.get(title);
    if (runs?.includes(item)) {
      remove(runs, item);
      if (!runs.length) this._runs.delete(title);
      if (runs.length === 1) {
        // The removed row is still in the group and goes with it.
        this._dissolveGroup(runs[0]);
        return;
      }
    }
    item.parent?.removeChild(item);
  }

  private _formGroup(first: ProfileSidebarTreeElement): void {
    const group = new ProfileGroupSidebarTreeElement(this._panel, first.profile.title);
    // Removing a selected row would make the tree select, and open, a neighbour.
    const wasSelected = first.deselect();
    this.insertBeforeChild(group, first);
    this.removeChild(first);
    markAsRun(first, 1);
    group.appendChild(first);
    if (wasSelected) first.revealAndSelectQuietly(true);
    this.treeOutline!.element.classList.add('some-expandable');
  }

  private _dissolveGroup(remaining: ProfileSidebarTreeElement): void {
    const group = remaining.parent as ProfileGroupSidebarTreeElement;
    const wasSelected = [group, ...group.children].some(row => row.deselect());
    group.removeChild(remaining);
    remaining.small = false;
    remaining.mainTitle = remaining.profile.title;
    this.insertBeforeChild(remaining, group);
    this.removeChild(group);
    // Not quiet as in `_formGroup`: the shown profile may be the removed one, so this one has to
    // open.
    if (wasSelected) remaining.revealAndSelect(true);
  }
}

function markAsRun(item: ProfileSidebarTreeElement, number: number): void {
  item.small = true;
  item.mainTitle = UIString('Run %d', number);
}
