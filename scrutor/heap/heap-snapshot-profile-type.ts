import { longestWait } from '../foundation/edit-queue.ts';
import { SilenceTimer } from '../foundation/silence-timer.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { longestFetch } from '../network/body/body.ts';
import { ProfileType, type ProfileTypeEvents } from '../profiles/profile-type.ts';
import { HeapProfilerAgent } from '../protocol/agents.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { HeapSnapshotRealWorker } from './channel/real-worker.ts';
import type { HeapSnapshotWorkerWrapper } from './channel/worker-wrapper.ts';
import { HeapProfileHeader, type HeapProfileType } from './heap-profile-header.ts';
import type { HeapProfilerReceiver } from './model/heap-profiler-dispatcher.ts';
import type { SnapshotRecord, SnapshotRequest } from './model/snapshot-requests.ts';
import { HeapObjectRevealer } from './object-revealer.ts';
import type { HeapTrackingSamples } from './tracking/tracking-samples.ts';

export interface HeapProfileTypeEvents extends ProfileTypeEvents {
  /** The header's snapshot is in its worker. */
  SnapshotReceived: HeapProfileHeader;
  /** These three come from the type that records allocations. */
  TrackingStarted: undefined;
  HeapStatsUpdate: HeapTrackingSamples;
  TrackingStopped: undefined;
}

/** Takes a snapshot at each click, and loads snapshots from files. */
export class HeapSnapshotProfileType
  extends ProfileType<HeapProfileHeader, HeapProfileTypeEvents>
  implements HeapProfileType, HeapProfilerReceiver
{
  static readonly TypeId: string = 'HEAP';
  static readonly SnapshotReceived = 'SnapshotReceived';

  private _requestedAt = Number.POSITIVE_INFINITY;
  private _resetCount = 0;

  constructor(
    readonly createWorker: () => HeapSnapshotWorkerWrapper = () => new HeapSnapshotRealWorker(),
    id = HeapSnapshotProfileType.TypeId,
    name = UIString('Take Heap Snapshot'),
  ) {
    super(id, name);
    Velsor.heapProfilerDispatcher.register(this);
  }

  override panelIsReady(): void {
    ContextMenu.registerProvider(new HeapObjectRevealer(this));
  }

  override fileExtension(): string {
    return '.heapsnapshot';
  }

  override get buttonTooltip(): string {
    return UIString('Take heap snapshot.');
  }

  override get treeItemTitle(): string {
    return UIString('HEAP SNAPSHOTS');
  }

  override get description(): string {
    return UIString(
      "Heap snapshot profiles show memory distribution among your page's JavaScript objects and related DOM nodes.",
    );
  }

  override isInstantProfile(): boolean {
    return true;
  }

  /** Waits for the snapshot that is being taken, but not for ever. That one still finds its header when it comes. */
  override canLoadFile(): boolean {
    const former = this._profileBeingRecorded;
    if (!former) return true;
    return !former.fromFile() && performance.now() - this._requestedAt > longestWait;
  }

  override whyBusy(): string | undefined {
    return (
      super.whyBusy() ?? (this._profileBeingRecorded ? UIString('A snapshot is being taken.') : undefined)
    );
  }

  override buttonClicked(): boolean {
    this._takeHeapSnapshot();
    userMetrics.ProfilesHeapProfileTaken.record();
    return false;
  }

  override createProfileLoadedFromFile(title: string): HeapProfileHeader {
    return new HeapProfileHeader(this, title);
  }

  override removeProfile(header: HeapProfileHeader): void {
    const { uid } = header;
    if (this.isFinished(header) && typeof uid === 'number') HeapProfilerAgent.removeProfile(uid);
    super.removeProfile(header);
  }

  /** After a load of the page some backends count from 1 again: the newest snapshot with the number is meant. */
  addHeapSnapshotChunk(uid: number, chunk: string): void {
    this._profiles.findLast(header => header.uid === uid)?.transferChunk(chunk);
  }

  /** The backend has let go of its snapshots, and knows nothing of files. */
  resetProfiles(): void {
    this._resetCount++;
    this._removeProfiles(this._profiles.filter(header => !header.fromFile()));
  }

  _snapshotReceived(header: HeapProfileHeader): void {
    if (header === this._profileBeingRecorded) this.completeProfile(header);
    this.dispatchEventToListeners(HeapSnapshotProfileType.SnapshotReceived, header);
  }

  private _takeHeapSnapshot(): void {
    if (this._profileBeingRecorded) return;
    const header = new HeapProfileHeader(this, UIString('Snapshotting…'));
    this._profileBeingRecorded = header;
    this.addProfile(header);
    this._requestedAt = performance.now();
    Velsor.heapProfilerDispatcher.takeHeapSnapshot(this._requestFor(header));
  }

  /** The placeholder may have been deleted by the time that the backend is through. */
  protected _requestFor(header: HeapProfileHeader): SnapshotRequest {
    const silence = new SilenceTimer(() => this._answerOverdue(header));
    silence.restart(longestFetch(0));
    const resetCount = this._resetCount;
    return {
      progress: (done, total) => {
        silence.restart(longestFetch(0));
        this.panel._reportProfileProgress(header, done, total);
        return resetCount === this._resetCount;
      },
      taken: record => {
        silence.stop();
        if (this.holds(header)) this._completeHeader(header, record);
        else HeapProfilerAgent.removeProfile(record.uid);
      },
      refused: error => {
        silence.stop();
        this._recordingRefused(header, UIString('Failed to take a heap snapshot: %s', error));
      },
    };
  }

  private _completeHeader(header: HeapProfileHeader, { title, uid, maxJSObjectId }: SnapshotRecord): void {
    Object.assign(header, { title, uid, maxJSObjectId });
    Object.assign(header.sidebarElement, { mainTitle: title, subtitle: '', wait: false });
    this.completeProfile(header);
    this.panel._showProfile(header);
    header.existingView()?._refreshView();
  }
}
