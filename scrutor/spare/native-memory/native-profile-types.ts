/*
 * Defines the two kinds of native capture and what a click does for them. Both hand a common base
 * the header class from which it makes its profiles. A click lists a temporary header, starts its
 * load and gives it to the one dispatcher that the types share. The dispatcher passes chunks and
 * reply on to the header, which then has its type complete the profile.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { HeapSnapshotRealWorker } from '../../heap/channel/real-worker.ts';
import type { HeapSnapshotWorkerWrapper } from '../../heap/channel/worker-wrapper.ts';
import type { HeapProfileHeader, HeapProfileType } from '../../heap/heap-profile-header.ts';
import {
  type HeapProfileTypeEvents,
  HeapSnapshotProfileType,
} from '../../heap/heap-snapshot-profile-type.ts';
import { ProfileType } from '../../profiles/profile-type.ts';
import { MemoryAgentDispatcher } from './memory-agent-dispatcher.ts';
import { NativeMemoryProfileHeader } from './native-memory-profile-header.ts';
import { NativeSnapshotProfileHeader } from './native-snapshot-profile-header.ts';

type WorkerMaker = () => HeapSnapshotWorkerWrapper;

/** Captures the browser's own memory at each click. One capture runs at a time, of whichever type. */
export class NativeProfileTypeBase
  extends ProfileType<NativeSnapshotProfileHeader, HeapProfileTypeEvents>
  implements HeapProfileType
{
  private readonly _dispatcher = MemoryAgentDispatcher.instance();
  private _nextProfileUid = 1;

  constructor(
    private readonly _profileHeaderConstructor: typeof NativeSnapshotProfileHeader,
    id: string,
    name: string,
    readonly createWorker: WorkerMaker = createNativeWorker,
  ) {
    super(id, name);
  }

  override isInstantProfile(): boolean {
    return true;
  }

  override buttonClicked(): boolean {
    // A deleted or failed capture does not block a new one, even while its command is unanswered.
    // A refused click uses up no number.
    if (this._dispatcher.isCaptureRunning()) return false;
    const uid = this._nextProfileUid++;
    const header = new this._profileHeaderConstructor(this, UIString('Snapshot %d', uid), uid);
    // The flag and the place in the list must both be there before `startCapture`: without either,
    // `isCapturing` is false and the dispatcher drops the chunks and the reply.
    header.isTemporary = true;
    this.addProfile(header);
    // Called for the load that it starts, which the header feeds once the reply is there. Nobody
    // waits for the snapshot here.
    header.load(() => {});
    this._dispatcher.startCapture(header);
    return false;
  }

  override getProfiles(): NativeSnapshotProfileHeader[] {
    // A failed capture passes the filter once its reply has come, since the header clears the flag
    // before it checks for errors.
    return super.getProfiles().filter(header => !header.isTemporary);
  }

  /**
   * An empty title gets the default text too. The uid stays -1, and the counter is not touched.
   */
  createTemporaryProfile(title?: string): NativeSnapshotProfileHeader {
    return new this._profileHeaderConstructor(this, title || UIString('Snapshotting…'));
  }

  createProfile(profile: { title: string }): NativeSnapshotProfileHeader {
    return new this._profileHeaderConstructor(this, profile.title);
  }

  _snapshotReceived(header: HeapProfileHeader): void {
    // Borrows the event key of `HeapSnapshotProfileType`, so a listener needs no second key for
    // native graphs.
    this.dispatchEventToListeners(HeapSnapshotProfileType.SnapshotReceived, header);
  }
}

export class NativeSnapshotProfileType extends NativeProfileTypeBase {
  static readonly TypeId = 'NATIVE_SNAPSHOT';

  /**
   * Without `createWorker`, undefined reaches the base, whose default then makes the real worker.
   */
  constructor(createWorker?: WorkerMaker) {
    const name = UIString('Take Native Heap Snapshot');
    super(NativeSnapshotProfileHeader, NativeSnapshotProfileType.TypeId, name, createWorker);
  }

  override get buttonTooltip(): string {
    return UIString('Capture native heap graph.');
  }

  override get treeItemTitle(): string {
    return UIString('NATIVE SNAPSHOT');
  }

  override get description(): string {
    return UIString('Native memory snapshot profiles show native heap graph.');
  }
}

/**
 * Sends the same command as the other type, graph included. The header class makes the difference:
 * it also keeps the memory block and shows that.
 */
export class NativeMemoryProfileType extends NativeProfileTypeBase {
  static readonly TypeId = 'NATIVE_MEMORY_DISTRIBUTION';

  constructor(createWorker?: WorkerMaker) {
    const name = UIString('Capture Native Memory Distribution');
    super(NativeMemoryProfileHeader, NativeMemoryProfileType.TypeId, name, createWorker);
  }

  override get buttonTooltip(): string {
    return UIString('Capture native memory distribution.');
  }

  override get treeItemTitle(): string {
    return UIString('MEMORY DISTRIBUTION');
  }

  override get description(): string {
    return UIString('Native memory snapshot profiles show memory distribution among browser subsystems.');
  }
}

/**
 * The URL is resolved against this module, not the page. The entry has imports, so it must run as
 * a module.
 */
function createNativeWorker(): HeapSnapshotWorkerWrapper {
  return new HeapSnapshotRealWorker(
    new Worker(new URL('./engine/native-snapshot-worker.ts', import.meta.url), { type: 'module' }),
  );
}
