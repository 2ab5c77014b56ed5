/*
 * Builds the page that starts and stops profiling, in a plain form and in one with radio buttons
 * for the type. The button only asks the panel to toggle; the page changes its look when it is
 * told through profileStarted, profileFinished or updateProfileType. These set three flags, from
 * which _updateControls derives the button's state, and the form with a choice extends that step
 * to lock its options. Choosing or restoring a type is announced as an event.
 */
import '../ui/bar/launcher-button.css';
import './launcher-views.css';
import { createChild } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { View } from '../ui/view/view.ts';
import type { ProfileType } from './profile-type.ts';
import type { ProfilesPanel } from './profiles-panel.ts';

export interface LauncherEvents {
  'profile-type-selected': ProfileType;
}

/** The page from which a profile is started: what the type does, and one button, which acts through the panel. */
export class ProfileLauncherView extends View<LauncherEvents> {
  private readonly _contentElement = createChild(this.element, 'div', 'profile-launcher-view-content');
  protected readonly _innerContentElement = createChild(this._contentElement, 'div');
  private readonly _controlButton = createChild(
    this._contentElement,
    'button',
    'control-profiling launcher-button primary',
  );
  protected _isProfiling = false;
  private _isInstantProfile = false;
  private _isEnabled = false;

  /**
   * Must not call _updateControls: the subclass's version reads a map that is set up only after
   * this constructor returns.
   */
  constructor(protected readonly _panel: ProfilesPanel) {
    super();
    this.element.classList.add('profile-launcher-view');
    this._controlButton.addEventListener('click', () => _panel.toggleRecordButton());
  }

  addProfileType(type: ProfileType): void {
    createChild(this._innerContentElement, 'h1').textContent = type.description;
    // The empty string matters, since append would write a null out as the word "null".
    this._innerContentElement.append(type.decorationElement() ?? '');
  }

  profileStarted(): void {
    this._isProfiling = true;
    this._updateControls();
  }

  profileFinished(): void {
    this._isProfiling = false;
    this._updateControls();
  }

  updateProfileType(type: ProfileType): void {
    this._isInstantProfile = type.isInstantProfile();
    const whyBusy = this._panel.whyBusy(type);
    // A reason from the panel disables the button even for an enabled type, and becomes its
    // tooltip; without one, the old tooltip is cleared.
    this._isEnabled = type.isEnabled() && !whyBusy;
    this._controlButton.title = whyBusy ?? '';
    this._updateControls();
  }

  protected _updateControls(): void {
    const button = this._controlButton;
    button.disabled = !this._isEnabled;
    button.classList.toggle('running', this._isProfiling && !this._isInstantProfile);
    // A snapshot type keeps this text during a recording too, and never looks as if it were
    // running.
    if (this._isInstantProfile) button.textContent = UIString('Take Snapshot');
    else button.textContent = this._isProfiling ? UIString('Stop') : UIString('Start');
  }
}

/** A launcher with a choice of types. The choice outlasts the page, and cannot change under a recording. */
export class MultiProfileLauncherView extends ProfileLauncherView {
  static readonly EventTypes = { ProfileTypeSelected: 'profile-type-selected' } as const;

  private readonly _profileTypeSelectorForm: HTMLFormElement;
  private readonly _typeIdToOptionElement = new Map<string, HTMLInputElement>();
  private readonly _selectedType = settings.createSetting('selectedProfileType', 'CPU');

  constructor(panel: ProfilesPanel) {
    super(panel);
    createChild(this._innerContentElement, 'h1').textContent = UIString('Select profiling type');
    this._profileTypeSelectorForm = createChild(this._innerContentElement, 'form');
    // A button in a type's decoration would send the form, and the page with it.
    this._profileTypeSelectorForm.addEventListener('submit', event => event.preventDefault());
    createChild(this._innerContentElement, 'div', 'flexible-space');
  }

  /**
   * Does not call the base method, which would add a heading for each type instead of an option.
   */
  override addProfileType(type: ProfileType): void {
    const label = createChild(this._profileTypeSelectorForm, 'label');
    const option = createChild(label, 'input');
    option.type = 'radio';
    option.name = 'profile-type';
    // Browsers fire this for the user's choice, not when code sets "checked", so restoring a type
    // does not store it.
    option.addEventListener('change', () => this._profileTypeChanged(type));
    this._typeIdToOptionElement.set(type.id, option);
    label.append(type.name);
    createChild(label, 'p').textContent = type.description;
    label.append(type.decorationElement() ?? '');
  }

  /** A stored type that this panel lacks gives way to the first one, but stays stored. */
  restoreSelectedProfileType(): void {
    // A map keeps the order of insertion, so this is the type added first. At least one must have
    // been added before.
    const [firstId] = this._typeIdToOptionElement.keys();
    this._select(
      this._panel.getProfileType(this._selectedType.get()) ?? this._panel.getProfileType(firstId)!,
    );
  }

  _profileTypeChanged(type: ProfileType): void {
    this._select(type);
    this._selectedType.set(type.id);
  }

  protected override _updateControls(): void {
    super._updateControls();
    // Runs on every update, so the options are freed again as soon as the recording ends.
    for (const option of this._typeIdToOptionElement.values()) option.disabled = this._isProfiling;
  }

  /**
   * The type must have been added before, as its option is looked up without a check.
   */
  private _select(type: ProfileType): void {
    this._typeIdToOptionElement.get(type.id)!.checked = true;
    this.dispatchEventToListeners('profile-type-selected', type);
  }
}
