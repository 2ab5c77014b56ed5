import { remove } from '../foundation/lists.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import type { ProfileHeader, ProfileUid } from './profile-header.ts';
import type { ProfilesPanel } from './profiles-panel.ts';
import type { ProfileSection } from './sidebar/profile-section.ts';

export interface ProfileTypeEvents {
  'add-profile-header': ProfileHeader;
  /** Asks the panel to remove the header, as the user's "Delete" does. */
  'remove-profile-header': ProfileHeader;
  /** A header has been completed, has failed or is gone: `getProfiles` may answer otherwise. */
  'profiles-changed': undefined;
  /** The button's tooltip, the items for the bar, or whether the type is enabled or instant has changed. */
  'view-updated': undefined;
}

/** One kind of profile: owns the headers of its profiles, and decides what the record button does. */
export class ProfileType<
  Header extends ProfileHeader = ProfileHeader,
  Events extends ProfileTypeEvents = ProfileTypeEvents,
> extends VelsorObject<Events> {
  static readonly Events = {
    AddProfileHeader: 'add-profile-header',
    RemoveProfileHeader: 'remove-profile-header',
    ProfilesChanged: 'profiles-changed',
    ViewUpdated: 'view-updated',
  } as const;

  /** The panel that has registered the type, and its section in that panel's sidebar. */
  panel!: ProfilesPanel;
  treeElement!: ProfileSection;
  /** In the order of addition, with the one that is being recorded and those that have failed. */
  protected readonly _profiles: Header[] = [];
  /** One recording or one load of a file at a time. */
  protected _profileBeingRecorded: Header | null = null;
  /** That one, and those whose answer is overdue. */
  private readonly _unfinished = new Set<Header>();
  /** From a start to its stop: the next click is the stop. The header stays the one being recorded until its reply. */
  isRecording = false;

  constructor(
    readonly id: string,
    readonly name: string,
  ) {
    super();
  }

  /** The panel is constructed and has had its first reset: headers may be added. */
  panelIsReady(): void {}

  /** Whether a header is shown while it is being recorded. */
  hasTemporaryView(): boolean {
    return false;
  }

  /** Null for a type that loads no files. */
  fileExtension(): string | null {
    return null;
  }

  get statusBarItems(): HTMLElement[] {
    return [];
  }

  /** Read again after each click. */
  get buttonTooltip(): string {
    return '';
  }

  get treeItemTitle(): string {
    return this.name;
  }

  get description(): string {
    return '';
  }

  /** Answers whether the type is recording after the click. */
  buttonClicked(): boolean {
    return false;
  }

  /** Whether one click takes a whole profile. */
  isInstantProfile(): boolean {
    return false;
  }

  isEnabled(): boolean {
    return true;
  }

  /** Why the record button can do nothing now: it is grey then, and says this. */
  whyBusy(): string | undefined {
    return this._profileBeingRecorded?.fromFile() ? UIString('A file is being loaded.') : undefined;
  }

  /** Stands below the description in the launcher. */
  decorationElement(): HTMLElement | null {
    return null;
  }

  /** The finished ones. */
  getProfiles(): Header[] {
    return this._profiles.filter(header => this.isFinished(header) && !header.hasFailed());
  }

  /** Also when it has failed. */
  isFinished(header: Header): boolean {
    return !this._unfinished.has(header);
  }

  getProfile(uid: ProfileUid): Header | null {
    return this._profiles.find(header => header.uid === uid) ?? null;
  }

  /** False once the header has been removed. */
  holds(header: Header): boolean {
    return this._profiles.includes(header);
  }

  profileBeingRecorded(): Header | null {
    return this._profileBeingRecorded;
  }

  /** While a header is being recorded or loaded, a file would take its place. */
  canLoadFile(): boolean {
    return !this._profileBeingRecorded;
  }

  /** Only while `canLoadFile`. */
  loadFromFile(file: File): void {
    const extension = this.fileExtension();
    const title =
      extension && file.name.endsWith(extension) ? file.name.slice(0, -extension.length) : file.name;
    const header = this.createProfileLoadedFromFile(title);
    header.setFromFile();
    this._profileBeingRecorded = header;
    this.addProfile(header);
    header.loadFromFile(file);
  }

  createProfileLoadedFromFile(_title: string): Header {
    throw new Error('Needs implemented.');
  }

  addProfile(header: Header): void {
    if (header === this._profileBeingRecorded) this._unfinished.add(header);
    this._profiles.push(header);
    this._base.dispatchEventToListeners('add-profile-header', header);
  }

  /** The recording or the load has ended. The type is free again, and the header opens if its item is selected. */
  completeProfile(header: Header): void {
    this._unfinished.delete(header);
    if (this._profileBeingRecorded === header) this._profileBeingRecorded = null;
    this.panel.profileCompleted(header);
    this._base.dispatchEventToListeners('profiles-changed');
  }

  /** For the panel, where every removal starts. */
  removeProfile(header: Header): void {
    this._unfinished.delete(header);
    if (this._profileBeingRecorded === header) this._profileBeingRecorded = null;
    remove(this._profiles, header);
    this._base.dispatchEventToListeners('profiles-changed');
  }

  /** The answer is overdue. The type is free for the next header, and this one still takes its answer when it comes. */
  protected _answerOverdue(header: Header): void {
    header.showSilence();
    if (this._profileBeingRecorded === header) this._profileBeingRecorded = null;
    this._base.dispatchEventToListeners('profiles-changed');
  }

  /** Removes all headers. */
  _reset(): void {
    this._removeProfiles([...this._profiles]);
  }

  /** Without showing any on the way. */
  protected _removeProfiles(headers: Header[]): void {
    this.panel.leaveProfiles(headers);
    for (const header of headers) this._base.dispatchEventToListeners('remove-profile-header', header);
  }

  /**
   * The backend will not deliver this header: it goes, the button is off, and the user reads why. Nothing happens
   * when it is gone already. `removeProfile` runs with the header still being recorded: a type that would send
   * a stop from there ends its own recording state first.
   */
  protected _recordingRefused(header: Header, message: string): void {
    if (!this.holds(header)) return;
    // The answer may be so late that the next recording runs.
    const isCurrent = header === this._profileBeingRecorded;
    this._base.dispatchEventToListeners('remove-profile-header', header);
    if (isCurrent) this.panel.profileBeingRecordedRemoved(this);
    Velsor.showErrorMessage(message);
  }

  /** The compiler cannot pick the common events out of a subclass's table. */
  private get _base(): VelsorObject<ProfileTypeEvents> {
    return this;
  }
}
