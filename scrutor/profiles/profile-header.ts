import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { ProfileType } from './profile-type.ts';
import type { ProfileView } from './profile-view.ts';
import type { ProfilesPanel } from './profiles-panel.ts';
import type { ProfileSidebarTreeElement } from './sidebar/sidebar-items.ts';

/** Unique within a type: a number, -1 while the backend has not given one, or a text for what came from a file. */
export type ProfileUid = number | string;

/** One profile: a placeholder while it is recorded, then the source of its view and its file. */
export class ProfileHeader<Shown extends ProfileView = ProfileView> {
  private static _nextProfileFromFileUid = 1;

  /** There from the type's `addProfile` on. The header writes its `mainTitle`, `subtitle` and `wait`. */
  sidebarElement!: ProfileSidebarTreeElement;
  private _view: Shown | undefined;
  private _fromFile = false;
  private _hasFailed = false;

  constructor(
    private readonly _profileType: ProfileType,
    public title: string,
    public uid: ProfileUid = -1,
  ) {}

  profileType(): ProfileType {
    return this._profileType;
  }

  createSidebarTreeElement(): ProfileSidebarTreeElement {
    throw new Error('Needs implemented.');
  }

  existingView(): Shown | undefined {
    return this._view;
  }

  view(panel: ProfilesPanel): Shown {
    this._view ??= this.createView(panel);
    return this._view;
  }

  createView(_panel: ProfilesPanel): Shown {
    throw new Error('Not implemented.');
  }

  /** For the panel, which does this before it disposes of the header. */
  disposeView(): void {
    const view = this._view;
    this._view = undefined;
    view?.detach();
    view?.dispose?.();
  }

  /** The header is being removed. */
  dispose(): void {
    this._abortLoad();
  }

  /** For kinds that fetch their content when it is first needed. */
  load(_callback: (content: unknown) => void): void {}

  canSaveToFile(): boolean {
    return false;
  }

  /** Why a file that could be saved cannot be saved any more, for kinds that need the backend for it. */
  whyNotSaved(): string | undefined {
    return undefined;
  }

  saveToFile(): void {
    throw new Error('Needs implemented');
  }

  /** Ends in the type's `completeProfile`, or in `failLoad`. */
  loadFromFile(_file: File): void {
    throw new Error('Needs implemented');
  }

  fromFile(): boolean {
    return this._fromFile;
  }

  setFromFile(): void {
    this._fromFile = true;
    this.uid = `From file #${ProfileHeader._nextProfileFromFileUid++}`;
  }

  /** An answer is overdue. The header still takes it when it comes. */
  showSilence(): void {
    this.sidebarElement.subtitle = UIString('The phone has not answered.');
    this.sidebarElement.wait = false;
  }

  /** Such a header stays listed until it is deleted, opens nothing, and is not among its type's `getProfiles`. */
  hasFailed(): boolean {
    return this._hasFailed;
  }

  /** The one way out of a load that has gone wrong. Only the first reason is told, and none after a deletion. */
  failLoad(reason: string, subtitle = UIString('Failed to load.')): void {
    if (this._hasFailed || !this._profileType.holds(this)) return;
    this._hasFailed = true;
    this._abortLoad();
    this.sidebarElement.subtitle = subtitle;
    this.sidebarElement.wait = false;
    this.sidebarElement.tooltip = reason;
    this._profileType.completeProfile(this);
    Velsor.showErrorMessage(UIString("Failed to load '%s': %s", this.title, reason));
  }

  /** `failLoad` for what a file's reader reports. */
  failRead(fileName: string, error: Error): void {
    this.failLoad(error.message || error.name, readErrorText(fileName, error));
  }

  /** Ends whatever reads or parses for this header. Also called when nothing does, and more than once. */
  protected _abortLoad(): void {}
}

function readErrorText(fileName: string, { name }: Error): string | undefined {
  switch (name) {
    case 'NotFoundError':
      return UIString("'%s' not found.", fileName);
    case 'NotReadableError':
      return UIString("'%s' is not readable", fileName);
    case 'AbortError':
      return undefined;
    default:
      return UIString("'%s' error %s", fileName, name);
  }
}
