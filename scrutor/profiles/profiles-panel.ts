/*
 * Runs recordings and shows their results for one selected type at a time. The record button, its
 * key and the launcher's button ask that type to start or stop, and its answer sets the button and
 * the launcher. Types report back by events and direct calls: a new header gets a row in its
 * type's section, and one that completes, fails or goes may change the view area. Search and
 * context menu go by the view that is visible now, so views are swapped in one place. The layout
 * and the launcher must exist before the types are registered, as registering adds to both.
 */
import './profiles-panel.css';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { SearchableView } from '../grids/find/searchable-view.ts';
import { createFileSelectorElement } from '../host/files/file-selector.ts';
import { HeapProfilerAgent, ProfilerAgent } from '../protocol/agents.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { ProfilesPanelDescriptor } from '../shell/descriptors/profiles-panel-descriptor.ts';
import { TreePanel } from '../shell/tree-panel.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { isUserActing } from '../ui/input/user-input.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { treeElementOf } from '../ui/tree/tree-node.ts';
import { closedText } from '../ui/view/empty-view.ts';
import { MultiProfileLauncherView, ProfileLauncherView } from './launcher-views.ts';
import type { ProfileHeader, ProfileUid } from './profile-header.ts';
import { ProfileSearch } from './profile-search.ts';
import type { ProfileType } from './profile-type.ts';
import type { ProfileView } from './profile-view.ts';
import { ProfileSection } from './sidebar/profile-section.ts';
import { ProfileSidebarTreeElement, ProfilesSidebarTreeElement } from './sidebar/sidebar-items.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    profiles: ProfilesPanel;
  }
}

/** Microseconds between two samples of a CPU profile. */
const samplingIntervals = { normal: 1000, highResolution: 100 };

/**
 * Records, loads, lists and shows profiles. It knows the kinds only as the `ProfileType`s that it is given; the
 * view area shows one profile, or else the launcher.
 */
export class ProfilesPanel extends TreePanel {
  /**
   * The title starts empty because it depends on the type: `_updateRecordButton` sets the tooltip
   * or the reason for being busy.
   */
  readonly recordButton = new StatusBarButton('', 'record-profile-status-bar-item');
  readonly clearResultsButton = new StatusBarButton(UIString('Clear all profiles.'), 'clear-status-bar-item');
  readonly profilesItemTreeElement = new ProfilesSidebarTreeElement(this);
  readonly profileViews = createElementWithClass('div', 'vbox');
  /**
   * Undefined once a view is closed and until the next is shown. Code that drops a view tests this
   * to know whether the launcher has to fill the area.
   */
  visibleView: ProfileView | ProfileLauncherView | undefined;

  /** A panel that is made for one type offers no choice, and keeps its section when that is empty. */
  private readonly _singleProfileMode: boolean;
  protected readonly _launcherView: ProfileLauncherView;
  /**
   * Follows the launcher's choice and not the profile on view. Opening a profile of another type
   * leaves the record button with this one.
   */
  private _selectedProfileType: ProfileType;
  private _isConnectionClosed = false;
  /** Backends refuse while they record. The next recording asks again, ahead of its start. */
  private _isSamplingIntervalRefused = false;
  /**
   * Takes a callback because the view changes over time. It yields undefined while the launcher is
   * shown, and then there is no profile to search.
   */
  private readonly _search = new ProfileSearch(() => this._shownProfileView);
  private readonly _profileTypeStatusBarItemsContainer = createElementWithClass('div', 'hbox');
  private readonly _profileViewStatusBarItemsContainer = createElementWithClass('div', 'hbox');
  private readonly _fileSelectorElement = createFileSelectorElement(file => this._loadFromFile(file));

  /** Of two types with one extension the first loads the files. */
  constructor(
    private readonly _types: readonly ProfileType[],
    name?: string,
  ) {
    super(name ?? 'profiles');
    // Both conditions count: a panel with one type but no name still gets the launcher with a
    // choice.
    this._singleProfileMode = name !== undefined && _types.length === 1;
    // The list must not be empty, since the first type stands as the selection until the launcher
    // reports another.
    this._selectedProfileType = _types[0];
    this._createLayout();
    this._launcherView = new (this._singleProfileMode ? ProfileLauncherView : MultiProfileLauncherView)(this);
    // Listens ahead of the restore below, so that a choice reported during it is not missed.
    this._launcherView.addEventListener('profile-type-selected', ({ data }) => {
      this._selectedProfileType = data;
      this._updateProfileTypeSpecificUI();
    });
    for (const type of _types) this._registerProfileType(type);
    if (this._launcherView instanceof MultiProfileLauncherView)
      this._launcherView.restoreSelectedProfileType();
    else this._updateProfileTypeSpecificUI();
    // Also selects and shows the launcher, which gives a new panel its first view.
    this._reset();
    this._listenToUser();
    // Nobody has asked for this one: a backend without a profiler may refuse it in silence.
    this._configureSamplingInterval();
    settings.highResolutionCpuProfiling.addChangeListener(() =>
      this._configureSamplingInterval(error => Velsor.showErrorMessage(error)),
    );
    Velsor.cpuProfilerModel.addEventListener('profile-started', () => {
      if (this._isSamplingIntervalRefused) this._configureSamplingInterval();
    });
    // Comes after registration and reset: each type has its section and listeners by now, so a
    // header that it adds here gets a row.
    for (const type of _types) type.panelIsReady();
    ScrutorBackend.whenClosed(() => {
      // The stop is refused, as all that waits for a reply has been: the item goes, and the user reads why.
      for (const type of _types) if (type.isRecording) type.buttonClicked();
      // Has to be set before the update below, which reads it through `whyBusy` to disable the
      // button and to give the reason as its title.
      this._isConnectionClosed = true;
      this._showRecording(false);
    });
  }

  override searchableView(): SearchableView {
    return this._search.view;
  }

  getProfileType(typeId: string): ProfileType | undefined {
    return this._types.find(type => type.id === typeId);
  }

  /**
   * Null stands for an unknown type as well as for an unknown uid.
   */
  getProfile(typeId: string, uid: ProfileUid): ProfileHeader | null {
    return this.getProfileType(typeId)?.getProfile(uid) ?? null;
  }

  private _createLayout(): void {
    this.element.classList.add('profiles');
    this.createSidebarViewWithTree();
    // The split view and the tree exist only after the call above, which is what the non-null
    // marks in this method rely on.
    const { mainElement, sidebarElement } = this.splitView!;
    const createBar = (pane: Element, ...items: Element[]) => {
      pane.classList.add('vbox');
      createChild(pane, 'div', 'panel-status-bar profiles-status-bar').append(...items);
    };
    createBar(sidebarElement, this.recordButton.element, this.clearResultsButton.element);
    createChild(sidebarElement, 'div', 'profiles-sidebar-tree-box').append(this.sidebarTreeElement!);
    this.sidebarTree!.appendChild(this.profilesItemTreeElement);

    // Two containers, because the items change at different times: the first with the selected
    // type, the second with the view.
    createBar(
      mainElement,
      this._profileTypeStatusBarItemsContainer,
      this._profileViewStatusBarItemsContainer,
    );
    this.profileViews.id = 'profile-views';
    this._search.view.element.append(this.profileViews);
    this._search.view.show(mainElement);
    this.element.append(this._fileSelectorElement);
  }

  private _listenToUser(): void {
    this.recordButton.addEventListener('click', this.toggleRecordButton, this);
    this.clearResultsButton.addEventListener('click', this._clearProfiles, this);
    // Listens in the capture phase, so the panel gets the event ahead of listeners on the rows and
    // views inside it.
    this.element.addEventListener('contextmenu', event => this._handleContextMenuEvent(event), true);
    const { StartStopRecording } = ProfilesPanelDescriptor.ShortcutKeys;
    this.registerShortcuts(StartStopRecording, () => this.toggleRecordButton());
  }

  /**
   * Must run before the type adds a header, since `_addProfileHeader` puts the row into the
   * section that is made here.
   */
  private _registerProfileType(type: ProfileType): void {
    type.panel = this;
    type.treeElement = new ProfileSection(this, type.treeItemTitle);
    // A section without profiles would be a bare title, so it stays hidden until the first header
    // arrives.
    type.treeElement.hidden = !this._singleProfileMode;
    this.sidebarTree!.appendChild(type.treeElement);
    this._launcherView.addProfileType(type);
    type.addEventListener('view-updated', this._updateProfileTypeSpecificUI, this);
    type.addEventListener('add-profile-header', ({ data }) => this._addProfileHeader(data));
    type.addEventListener('remove-profile-header', ({ data }) => this._removeProfileHeader(data));
    type.addEventListener('profiles-changed', this._updateRecordButton, this);
  }

  /**
   * The event may come from a type that is not selected. What is refreshed is the selected type's
   * part all the same.
   */
  private _updateProfileTypeSpecificUI(): void {
    this._updateRecordButton();
    setItems(this._profileTypeStatusBarItemsContainer, this._selectedProfileType.statusBarItems);
  }

  /** Why the record button and the launcher's can do nothing for the type now. */
  whyBusy(type: ProfileType): string | undefined {
    // The closed connection outranks the type's own reason, as it holds for all types.
    return this._isConnectionClosed ? closedText : type.whyBusy();
  }

  /** With the launcher's. */
  private _updateRecordButton(): void {
    const type = this._selectedProfileType;
    const whyBusy = this.whyBusy(type);
    this.recordButton.setEnabled(type.isEnabled() && !whyBusy);
    this.recordButton.title = whyBusy ?? type.buttonTooltip;
    this._launcherView.updateProfileType(type);
  }

  // Recording

  /** The one path for the record button, its key and the launcher's button. */
  toggleRecordButton(): true {
    if (this._isConnectionClosed) return true;
    const type = this._selectedProfileType;
    const whyBusy = type.whyBusy();
    if (whyBusy) Velsor.log(whyBusy);
    const isRecording = type.buttonClicked();
    // The type's answer sets the button, so a click that starts nothing leaves it untoggled.
    this._showRecording(isRecording);
    // Other types have nothing to show before they finish, and `_showProfile` would return null
    // for them.
    if (isRecording && type.hasTemporaryView()) this._showProfile(type.profileBeingRecorded());
    return true;
  }

  /**
   * With the setting on it sends 100, otherwise 1000, so one second holds about 10,000 samples
   * instead of 1,000. Each reply overwrites the flag, so a later success clears an earlier
   * refusal. Without a callback the error is only remembered.
   */
  private _configureSamplingInterval(onRefused?: (error: string) => void): void {
    const { normal, highResolution } = samplingIntervals;
    const interval = settings.highResolutionCpuProfiling.get() ? highResolution : normal;
    ProfilerAgent.setSamplingInterval(interval, error => {
      this._isSamplingIntervalRefused = Boolean(error);
      if (error) onRefused?.(error);
    });
  }

  /** The type has stopped without a click. Only the selected type can be what the button stands for. */
  profileBeingRecordedRemoved(type: ProfileType): void {
    if (type === this._selectedProfileType) this._showRecording(false);
  }

  /**
   * Also called with false when nothing was recording, as by `_reset`, so the launcher's
   * `profileFinished` may come without a `profileStarted` before it.
   */
  private _showRecording(isRecording: boolean): void {
    this.recordButton.toggled = isRecording;
    this._updateRecordButton();
    if (isRecording) this._launcherView.profileStarted();
    else this._launcherView.profileFinished();
  }

  _reportProfileProgress({ sidebarElement }: ProfileHeader, done: number, total: number): void {
    // 30 of 120 gives 25. A total of 0 gives 0, where the division would give no number. The
    // header must have its row already.
    sidebarElement.subtitle = UIString('%.0f%', total > 0 ? (done / total) * 100 : 0);
    sidebarElement.wait = true;
  }

  // The list

  private _addProfileHeader(header: ProfileHeader): void {
    const section = header.profileType().treeElement;
    header.sidebarElement = header.createSidebarTreeElement();
    section.hidden = false;
    section.addItem(header.sidebarElement);
    this._updateRecordButton();
    // A profile that is being viewed is not pushed aside by a new one. From the launcher the new
    // one opens, unless it is unfinished and its type has no temporary view.
    if (!this._shownProfileView) this._showProfile(header);
  }

  /** For the types: a recording or a load has ended, well or badly. */
  profileCompleted(header: ProfileHeader): void {
    if (header.hasFailed()) {
      // Closes the view only if it is this header's. Another profile on view stays, and the
      // launcher fills the area only when it was left empty.
      this._dropViewOf(header);
      if (!this.visibleView) this._showLauncherView();
    } else if (header.sidebarElement.selected) {
      // A user who has moved to another row in the meantime is not pulled back.
      this._showProfile(header);
    }
  }

  _removeProfileHeader(header: ProfileHeader): void {
    const type = header.profileType();
    // The row, its menu and the type's event all lead here. A header that its type has already let
    // go is ignored, so a repeated removal does nothing.
    if (!type.holds(header)) return;
    this._dropViewOf(header);
    header.dispose();
    type.removeProfile(header);
    const section = type.treeElement;
    section.removeItem(header.sidebarElement);
    if (!section.children.length) {
      section.hidden = !this._singleProfileMode;
      this._selectLauncher();
    } else if (!this.visibleView) {
      // Removing a selected row makes the tree select a neighbour, which normally opens a profile.
      // The launcher steps in when that opened nothing, as with an unfinished one.
      this._showLauncherView();
    }
  }

  /** For a type that is about to remove these profiles: the tree would select, and so open, one after the other. */
  leaveProfiles(headers: ProfileHeader[]): void {
    const selected = this.sidebarTree!.selectedTreeElement;
    // The ancestor test covers a selected group: its runs are not selected themselves, but
    // removing them would move the selection too.
    if (headers.some(({ sidebarElement: row }) => row === selected || row.hasAncestor(selected)))
      this._selectLauncher();
  }

  private _clearProfiles(): void {
    HeapProfilerAgent.clearProfiles();
    this._reset();
  }

  private _reset(): void {
    // Comes before the types are emptied. With a profile's row still selected, each removal could
    // select and open the next one.
    this._selectLauncher();
    for (const type of this._types) type._reset();
    this._search.view.resetSearch();
    this._showRecording(false);
    // `ProfileSection` sets this class when it forms a group.
    this.sidebarTreeElement!.classList.remove('some-expandable');
  }

  // The view area

  /** For links, which have the uid as a text. */
  showProfile(typeId: string, uid: string): ProfileView | null {
    return this._showProfile(this.getProfile(typeId, Number(uid)));
  }

  showView(view: ProfileView): void {
    // Goes through the header, so the row is selected along with the view. What appears is the
    // view that the header returns.
    this._showProfile(view.profile);
  }

  /** Null, and what is shown stays, for a header that has nothing to show. */
  _showProfile(header: ProfileHeader | null | undefined): ProfileView | null {
    if (!header || header.hasFailed()) return null;
    const type = header.profileType();
    if (!type.isFinished(header) && !type.hasTemporaryView()) return null;
    const view = header.view(this);
    // Showing it again would detach it, and reset the search, for no change.
    if (view === this.visibleView) return view;
    this._show(view, view.statusBarItems);
    const { sidebarElement: row } = header;
    // Must be read before the next line selects the row, after which `selected` would no longer
    // tell who chose it.
    const isChosen = row.selected || isUserActing();
    // Quietly, since the view is up already and `onselect` would come back to this method.
    row.revealAndSelectQuietly(this._isFocusElsewhere());
    if (!isChosen) this.sidebarTree!.selectedStandsIn();
    return view;
  }

  /**
   * Changes the view alone. `_selectLauncher` moves the tree's selection as well.
   */
  _showLauncherView(): void {
    if (this.visibleView !== this._launcherView) this._show(this._launcherView);
  }

  closeVisibleView(): void {
    this.visibleView?.detach();
    this.visibleView = undefined;
  }

  private get _shownProfileView(): ProfileView | undefined {
    return this.visibleView instanceof ProfileLauncherView ? undefined : this.visibleView;
  }

  private _show(view: ProfileView | ProfileLauncherView, statusBarItems: HTMLElement[] = []): void {
    this.closeVisibleView();
    // Set before `show`, so that code which runs during it finds the new view here. The empty
    // default list clears the last view's items when the launcher comes.
    this.visibleView = view;
    setItems(this._profileViewStatusBarItemsContainer, statusBarItems);
    view.show(this.profileViews);
    // The matches were another view's. Enter looks for the text in this one.
    this._search.view.resetSearch();
  }

  private _selectLauncher(): void {
    this.profilesItemTreeElement.select(this._isFocusElsewhere());
    // Selecting the row leads here through its `onselect`. The direct call covers a selection that
    // reports nothing, and does nothing if the launcher is up.
    this._showLauncherView();
  }

  /**
   * The order matters: the search lets go of the view while the header can still name it, then it
   * leaves the screen, and only then is it disposed.
   */
  private _dropViewOf(header: ProfileHeader): void {
    this._search.forget(header.existingView());
    if (this._shownProfileView?.profile === header) this.closeVisibleView();
    header.disposeView();
  }

  /** A profile may arrive while the user types in the console, which then keeps the focus. */
  private _isFocusElsewhere(): boolean {
    const focused = document.activeElement;
    // The body has the focus when no element does, so the row may take it then. With no active
    // element at all the result is true, and the focus is left alone.
    return focused !== document.body && !this.element.contains(focused);
  }

  // Files and menus

  appendLoadItem(menu: ContextMenu): void {
    menu.appendItem(UIString('Load…'), () => this._fileSelectorElement.click());
  }

  _loadFromFile(file: File): void {
    // Null marks a type that loads no files. Filtering it out here is what allows the non-null
    // mark below.
    const loaders = this._types.filter(type => type.fileExtension() !== null);
    // Compares the end of the name exactly, so upper and lower case count as different.
    const type = loaders.find(loader => file.name.endsWith(loader.fileExtension()!));
    if (!type) {
      // The message brings the outer quotes and the join the inner ones: .a and .b come out as
      // '.a', '.b'.
      const extensions = loaders.map(loader => loader.fileExtension()).join("', '");
      Velsor.showErrorMessage(
        UIString("Can't load file. Only files with extensions '%s' can be loaded.", extensions),
      );
    } else if (!type.canLoadFile()) {
      Velsor.showErrorMessage(UIString("Can't load profile when other profile is recording."));
    } else {
      type.loadFromFile(file);
    }
  }

  private _handleContextMenuEvent(event: MouseEvent): void {
    const target = event.target as Element;
    const item = treeElementOf(target.closest('li'));
    // Group rows and the launcher's row are of other classes, so they fall through to the general
    // menu, which has just the load item.
    if (item instanceof ProfileSidebarTreeElement) {
      item.handleContextMenuEvent(event, this);
      return;
    }
    const menu = new ContextMenu(event);
    if (this.sidebarElement!.contains(target)) this.appendLoadItem(menu);
    else this._shownProfileView?.populateContextMenu?.(menu, event);
    menu.show();
  }
}

/** Items that stand there already are left alone: one of them may have the focus. */
function setItems(container: HTMLElement, items: HTMLElement[]): void {
  const { children } = container;
  // The length test is needed for a shorter list: none of its items differs, yet the surplus has
  // to go. The same items in another order are replaced too.
  if (items.length !== children.length || items.some((item, index) => item !== children[index]))
    container.replaceChildren(...items);
}
