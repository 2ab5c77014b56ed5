import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { HeapProfilerAgent } from '../../protocol/agents.ts';
import type { HeapSnapshotWorkerWrapper } from '../channel/worker-wrapper.ts';
import { HeapProfileHeader } from '../heap-profile-header.ts';
import { HeapSnapshotProfileType } from '../heap-snapshot-profile-type.ts';
import type { IntervalSize } from '../model/heap-profiler-dispatcher.ts';
import { closeInterval, createSamples, type HeapTrackingSamples, updateSizes } from './tracking-samples.ts';

/**
 * Records how much is allocated over time, and ends with a snapshot. Between the stop and that snapshot the header
 * is still the one being recorded, and no new recording starts.
 */
export class TrackingHeapSnapshotProfileType extends HeapSnapshotProfileType {
  static override readonly TypeId = 'HEAP-RECORD';
  static readonly HeapStatsUpdate = 'HeapStatsUpdate';
  static readonly TrackingStarted = 'TrackingStarted';
  static readonly TrackingStopped = 'TrackingStopped';

  /** Headers whose stop has not been answered. Statistics belong to the oldest, even when it has been deleted. */
  private readonly _stopping = new Set<HeapProfileHeader>();

  constructor(createWorker?: () => HeapSnapshotWorkerWrapper) {
    super(createWorker, TrackingHeapSnapshotProfileType.TypeId, UIString('Record Heap Allocations'));
  }

  /** Objects of the page are looked for among the snapshots, not among the recordings. */
  override panelIsReady(): void {}

  override hasTemporaryView(): boolean {
    return true;
  }

  override isInstantProfile(): boolean {
    return false;
  }

  override get buttonTooltip(): string {
    return this.isRecording
      ? UIString('Stop recording heap profile.')
      : UIString('Start recording heap profile.');
  }

  override get treeItemTitle(): string {
    return UIString('HEAP TIMELINES');
  }

  override get description(): string {
    return UIString(
      'Record JavaScript object allocations over time. Use this profile type to isolate memory leaks.',
    );
  }

  /** A recording ends with a snapshot. */
  override whyBusy(): string | undefined {
    return this.isRecording ? undefined : super.whyBusy();
  }

  override buttonClicked(): boolean {
    const header = this._profileBeingRecorded;
    if (!header) this._startRecording();
    else if (this.isRecording) this._stopRecording(header);
    return this.isRecording;
  }

  override removeProfile(header: HeapProfileHeader): void {
    if (this.isRecording && header === this._profileBeingRecorded) {
      this._stopRecording(header);
      this.panel.profileBeingRecordedRemoved(this);
    }
    super.removeProfile(header);
  }

  heapStatsUpdate(sizes: IntervalSize[]): void {
    const samples = this._profileSamples;
    if (samples) updateSizes(samples, sizes);
  }

  lastSeenObjectId(lastSeenObjectId: number, timestamp: number): void {
    const samples = this._profileSamples;
    if (!samples) return;
    closeInterval(samples, lastSeenObjectId, timestamp);
    this.dispatchEventToListeners(TrackingHeapSnapshotProfileType.HeapStatsUpdate, samples);
    this._profileBeingRecorded!.sidebarElement.wait = true;
  }

  /** Where statistics go now, if anywhere. */
  private get _profileSamples(): HeapTrackingSamples | undefined {
    const header = this._profileBeingRecorded;
    const [oldest = header] = this._stopping;
    return oldest === header ? header?._profileSamples : undefined;
  }

  private _startRecording(): void {
    const header = new HeapProfileHeader(this, UIString('Recording…'));
    header._profileSamples = createSamples();
    this._profileBeingRecorded = header;
    this.isRecording = true;
    this.addProfile(header);
    const stoppingBefore = [...this._stopping];
    HeapProfilerAgent.startTrackingHeapObjects(error => {
      // The backend works in order: a stop that has no answer by now gets none.
      for (const former of stoppingBefore) this._stopping.delete(former);
      if (!error || header !== this._profileBeingRecorded) return;
      if (this.isRecording) this._leaveRecording();
      this._recordingRefused(header, UIString('Failed to record heap allocations: %s', error));
    });
    this.dispatchEventToListeners(TrackingHeapSnapshotProfileType.TrackingStarted);
  }

  private _stopRecording(header: HeapProfileHeader): void {
    this._stopping.add(header);
    Velsor.heapProfilerDispatcher.stopTrackingHeapObjects(this._requestFor(header), () =>
      this._stopping.delete(header),
    );
    this._leaveRecording();
  }

  private _leaveRecording(): void {
    this.isRecording = false;
    this.dispatchEventToListeners(TrackingHeapSnapshotProfileType.TrackingStopped);
  }
}
