/*
 * Turns clicks on the panel's record button into start and stop requests, and the reply to a stop
 * into a listed header that keeps the record and builds its view. A new `Run` object is made at
 * each start, and the callbacks of both requests hold on to it. That is how a late refusal is told
 * from the recording now in progress, and how a run that fails twice shows one message.
 */
import { secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ProfileHeader, type ProfileUid } from '../../profiles/profile-header.ts';
import { ProfileType } from '../../profiles/profile-type.ts';
import { ProfileSidebarTreeElement } from '../../profiles/sidebar/sidebar-items.ts';
import { incompleteReply } from '../../protocol/foreign.ts';
import { CSSSelectorProfileView } from './css-selector-profile-view.ts';
import { readSelectorProfile, type SelectorProfile, selectorProfilerAgent } from './selector-profile.ts';

/** One start with its stop. */
interface Run {
  /** The user has read why, and hears nothing more of this run. */
  wasRefused: boolean;
}

/** How long each selector took to match. Nothing is listed while it records: a header comes with the stop's reply. */
export class CSSSelectorProfileType extends ProfileType<CSSProfileHeader> {
  static readonly TypeId = 'SELECTOR';
  /** The one that was constructed last. */
  static instance: CSSSelectorProfileType | undefined;

  private readonly _agent = selectorProfilerAgent();
  private _recording = false;
  /**
   * A placeholder, so that there is a run to compare with before the first start.
   */
  private _latestRun: Run = { wasRefused: false };
  private _profileUid = 1;

  constructor() {
    super(CSSSelectorProfileType.TypeId, UIString('Collect CSS Selector Profile'));
    CSSSelectorProfileType.instance = this;
  }

  override get buttonTooltip(): string {
    return this._recording
      ? UIString('Stop CSS selector profiling.')
      : UIString('Start CSS selector profiling.');
  }

  override get treeItemTitle(): string {
    return UIString('CSS SELECTOR PROFILES');
  }

  override get description(): string {
    return UIString(
      'CSS selector profiles show how long the selector matching has taken in total and how many times a certain selector has matched DOM elements. The results are approximate due to matching algorithm optimizations.',
    );
  }

  override buttonClicked(): boolean {
    // Both methods change the flag at once, before the backend replies, so the value returned is
    // the state the button should now show: true after a start, false after a stop.
    if (this._recording) this._stop();
    else this._start();
    return this._recording;
  }

  /** Numbers the next profile 1 again, which clearing the panel does not. */
  reset(): void {
    this._profileUid = 1;
  }

  /** Tells the backend nothing. */
  setRecordingProfile(isRecording: boolean): void {
    this._recording = isRecording;
    // A fresh object cuts the tie to earlier runs: their refusals no longer match the latest run
    // and cannot turn the button off.
    this._latestRun = { wasRefused: false };
  }

  createTemporaryProfile(title?: string): CSSProfileHeader {
    return new CSSProfileHeader(this, title || UIString('Recording…'));
  }

  /** The panel turns its button off, so a recording ends too, without a profile. */
  override _reset(): void {
    // Sent without a callback, so the profile in the reply is dropped. The request depends on the
    // flag, which therefore has to be cleared after it.
    if (this._recording) this._agent.stopSelectorProfiler();
    this._recording = false;
    super._reset();
  }

  private _start(): void {
    this.setRecordingProfile(true);
    // Captured now, because `_latestRun` may be another run by the time the reply comes.
    const run = this._latestRun;
    this._agent.startSelectorProfiler(error => {
      if (error) this._refused(run, UIString('CSS selector profiling could not be started: %s', error));
    });
  }

  private _stop(): void {
    this._recording = false;
    // Still the object made at the start, so a refusal of the start and one of the stop mark the
    // same run.
    const run = this._latestRun;
    this._agent.stopSelectorProfiler((error, payload) => {
      // A reply that cannot be read gives no record and is treated like an error, with
      // `incompleteReply` as the reason.
      const record = error ? undefined : readSelectorProfile(payload);
      if (record) this._addRecord(record);
      else this._refused(run, UIString('No CSS selector profile was recorded: %s', error ?? incompleteReply));
    });
  }

  private _addRecord(record: SelectorProfile): void {
    // The number is taken here and not at the start, so failed or cleared recordings leave no gap.
    const uid = this._profileUid++;
    // The total is in milliseconds and the formatter wants seconds: 40 becomes 0.04 and the title
    // reads "Profile 1 (40 ms)".
    const title = UIString('Profile %d', uid) + UIString(' (%s)', secondsToString(record.totalTime / 1000));
    this.addProfile(new CSSProfileHeader(this, title, uid, record));
  }

  private _refused(run: Run, message: string): void {
    if (run.wasRefused) return;
    run.wasRefused = true;
    // The button is turned off only if this run is the one still recording. After start, stop and
    // start, a refusal of the first run shows its message but leaves the second alone.
    if (run === this._latestRun && this._recording) {
      this._recording = false;
      this.panel.profileBeingRecordedRemoved(this);
    }
    Velsor.showErrorMessage(message);
  }
}

/**
 * A header made without a record, as for a temporary profile, holds an empty one, so its view
 * opens with no rows.
 */
export class CSSProfileHeader extends ProfileHeader<CSSSelectorProfileView> {
  constructor(
    type: CSSSelectorProfileType,
    title: string,
    uid?: ProfileUid,
    private readonly _protocolData: SelectorProfile = { totalTime: 0, data: [] },
  ) {
    super(type, title, uid);
  }

  override createSidebarTreeElement(): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(this, 'profile-sidebar-tree-item');
  }

  override createView(): CSSSelectorProfileView {
    return new CSSSelectorProfileView(this, this._protocolData);
  }
}
