/*
 * Runs CPU recordings and keeps at most one header in the making, be it a recording, a stop still
 * waiting for its reply or a file. The button starts and stops; the header is made at the start,
 * filled by the reply to the stop, then completed and shown. Replies can come after their header
 * was deleted or a later recording began, so the callbacks check their header before they touch
 * anything. Profiles from the page's console arrive finished and skip these steps.
 */
import { longestWait } from '../../foundation/edit-queue.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { userMetrics } from '../../foundation/user-metrics.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ProfilerAgent } from '../../protocol/agents.ts';
import { incompleteReply } from '../../protocol/foreign.ts';
import { isCPUProfile } from '../model/cpu-profile.ts';
import type { ConsoleProfile, CPUProfilerModelDelegate } from '../model/cpu-profiler-model.ts';
import { ProfileType } from '../profile-type.ts';
import { CPUProfileHeader } from './cpu-profile-header.ts';

/** In ms. A busy page answers late, but whoever waits longer should read why. */
const longestStop = 10_000;

/** Where the page's scripts spend their time: recorded with the button, by the page's console, or read from a file. */
export class CPUProfileType extends ProfileType<CPUProfileHeader> implements CPUProfilerModelDelegate {
  static readonly TypeId = 'CPU';

  /**
   * Taken from performance.now(), so a change of the system clock does not alter the wait.
   */
  private _stoppedAt = 0;

  constructor() {
    super(CPUProfileType.TypeId, UIString('Collect JavaScript CPU Profile'));
  }

  override panelIsReady(): void {
    Velsor.cpuProfilerModel.setDelegate(this);
  }

  override fileExtension(): string {
    return '.cpuprofile';
  }

  override get buttonTooltip(): string {
    return this.isRecording ? UIString('Stop CPU profiling.') : UIString('Start CPU profiling.');
  }

  override get treeItemTitle(): string {
    return UIString('CPU PROFILES');
  }

  override get description(): string {
    return UIString(
      "CPU profiles show where the execution time is spent in your page's JavaScript functions.",
    );
  }

  /**
   * Returns the state after the click, which is still false when startRecordingProfile declines to
   * begin.
   */
  override buttonClicked(): boolean {
    if (this.isRecording) this.stopRecordingProfile();
    else this.startRecordingProfile();
    return this.isRecording;
  }

  /** Waits for the profile of the last stop, but not for ever. That one still finds its header when it comes. */
  override canLoadFile(): boolean {
    const former = this._profileBeingRecorded;
    if (!former) return true;
    // Refuses during a recording and while a file is loading. For a recording stopped at 0 ms it
    // agrees only once more than longestWait has passed.
    return !this.isRecording && !former.fromFile() && performance.now() - this._stoppedAt > longestWait;
  }

  /** Waits as a file does. */
  startRecordingProfile(): void {
    if (!this.canLoadFile()) return;
    const header = new CPUProfileHeader(
      this,
      UIString('Recording…'),
      Velsor.cpuProfilerModel.takeProfileUid(),
    );
    this._profileBeingRecorded = header;
    this.addProfile(header);
    this._setRecording(true);
    userMetrics.ProfilesCPUProfileTaken.record();
    ProfilerAgent.start(error => {
      // A refusal counts only while this header is the one in the making, or it would end the
      // recording that came after it.
      if (!error || header !== this._profileBeingRecorded) return;
      // The user may have stopped already, and then the state has been set back.
      if (this.isRecording) this._setRecording(false);
      this._recordingRefused(header, UIString('CPU profiling could not be started: %s', error));
    });
  }

  /** Only while recording. */
  stopRecordingProfile(): void {
    const header = this._profileBeingRecorded!;
    this._setRecording(false);
    this._stoppedAt = performance.now();
    // The timer only changes the item's texts. The header stays, and a reply after it is still
    // accepted.
    const silence = setTimeout(() => {
      header.sidebarElement.mainTitle = UIString('Profile %d', header.uid);
      this._answerOverdue(header);
    }, longestStop);
    ProfilerAgent.stop((error, profile) => {
      clearTimeout(silence);
      // A deleted header gets neither a profile nor an error message.
      if (!this.holds(header)) return;
      if (error || !isCPUProfile(profile)) {
        this._recordingRefused(header, UIString('No CPU profile was recorded: %s', error ?? incompleteReply));
        return;
      }
      header.setProtocolProfile(profile);
      header.title = UIString('Profile %d', header.uid);
      header.sidebarElement.mainTitle = header.title;
      header.sidebarElement.subtitle = '';
      // Comes before _showProfile, which shows nothing for a header that is still in the making.
      this.completeProfile(header);
      this.panel._showProfile(header);
    });
  }

  /**
   * The uid comes from the model, which also numbers the button's recordings, so the two can't
   * collide.
   */
  consoleProfileFinished({ uid, title, profile }: ConsoleProfile): void {
    const header = new CPUProfileHeader(this, title, uid);
    header.setProtocolProfile(profile);
    this.addProfile(header);
  }

  override createProfileLoadedFromFile(title: string): CPUProfileHeader {
    return new CPUProfileHeader(this, title);
  }

  override removeProfile(header: CPUProfileHeader): void {
    // The stop has to go out before the header is removed, because stopRecordingProfile takes the
    // header from _profileBeingRecorded. Its reply later finds the header gone and is dropped.
    if (header === this._profileBeingRecorded && this.isRecording) {
      this.stopRecordingProfile();
      this.panel.profileBeingRecordedRemoved(this);
    }
    super.removeProfile(header);
  }

  /**
   * The button goes by isRecording and others ask the model, so the two are changed together.
   */
  private _setRecording(isRecording: boolean): void {
    this.isRecording = isRecording;
    Velsor.cpuProfilerModel.setRecording(isRecording);
  }
}
