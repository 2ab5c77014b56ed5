/*
 * Turns selections in the sidebar into views by calling the panel: a row opens its profile, a
 * group its last run, and the first row the launcher. As the panel selects rows in turn, a flag on
 * the profile row breaks the circle.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { SidebarTreeElement } from '../../ui/tree/sidebar-tree-element.ts';
import type { ProfileHeader } from '../profile-header.ts';
import type { ProfilesPanel } from '../profiles-panel.ts';

/** The row of one profile. */
export class ProfileSidebarTreeElement extends SidebarTreeElement<ProfileHeader> {
  private _suppressOnSelect = false;

  constructor(
    readonly profile: ProfileHeader,
    className: string,
  ) {
    super(className, '', '', profile);
  }

  /** The header's, unless the row has one of its own. */
  override get mainTitle(): string {
    return this._mainTitle || this.profile.title;
  }

  /**
   * Overriding the getter alone would leave the property without a setter in this class.
   */
  override set mainTitle(title: string) {
    super.mainTitle = title;
  }

  /** For a profile that is shown already. */
  revealAndSelectQuietly(omitFocus: boolean): void {
    // Works only because `onselect` runs within the call below. A later one would find the flag
    // down.
    this._suppressOnSelect = true;
    this.revealAndSelect(omitFocus);
    this._suppressOnSelect = false;
  }

  override onselect(): boolean {
    if (!this._suppressOnSelect) this._panel._showProfile(this.profile);
    return false;
  }

  override ondelete(): boolean {
    this._panel._removeProfileHeader(this.profile);
    return true;
  }

  handleContextMenuEvent(event: MouseEvent, panel: ProfilesPanel): void {
    const menu = new ContextMenu(event);
    panel.appendLoadItem(menu);
    if (this.profile.canSaveToFile()) {
      const reason = this.profile.whyNotSaved();
      const label = reason ? UIString('Save… (%s)', reason) : UIString('Save…');
      menu.appendItem(label, () => this.profile.saveToFile(), reason !== undefined);
    }
    menu.appendItem(UIString('Delete'), () => this.ondelete());
    menu.show();
  }

  /**
   * Reached through the type, so it is there only once the panel has registered that type.
   */
  private get _panel(): ProfilesPanel {
    return this.profile.profileType().panel;
  }
}

/** Holds the profiles of one type that share a title. */
export class ProfileGroupSidebarTreeElement extends SidebarTreeElement {
  constructor(
    private readonly _panel: ProfilesPanel,
    title: string,
    subtitle?: string,
  ) {
    super('profile-group-sidebar-tree-item', title, subtitle, null, true);
  }

  override onselect(): boolean {
    // Runs are appended as they arrive, so the last is the newest. An empty group opens nothing.
    const last = this.children.at(-1);
    if (last instanceof ProfileSidebarTreeElement) this._panel._showProfile(last.profile);
    return false;
  }
}

/** The first row, which leads to the launcher. */
export class ProfilesSidebarTreeElement extends SidebarTreeElement {
  constructor(private readonly _panel: ProfilesPanel) {
    super('profile-launcher-view-tree-item', UIString('Profiles'));
  }

  override onselect(): boolean {
    // `_selectLauncher` would select this row again.
    this._panel._showLauncherView();
    return false;
  }
}
