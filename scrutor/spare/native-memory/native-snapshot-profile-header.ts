import type { ProxyConstructor } from '../../heap/channel/proxy-object.ts';
import { HeapProfileHeader, type HeapProfileType } from '../../heap/heap-profile-header.ts';
import { HeapSnapshotView } from '../../heap/view/heap-snapshot-view.ts';
import type { ProfileUid } from '../../profiles/profile-header.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { incompleteReply, isRecord } from '../../protocol/foreign.ts';
import { CollectedGraph } from './collected-graph.ts';
import type { Capture } from './memory-agent-dispatcher.ts';
import { NativeHeapSnapshotProxy } from './native-heap-snapshot-proxy.ts';

/** One graph of native objects. It collects the backend's chunks, and feeds its worker itself when the reply is there. */
export class NativeSnapshotProfileHeader extends HeapProfileHeader implements Capture {
  /** From the start of the capture to its reply. */
  isTemporary = false;
  private readonly _graph = new CollectedGraph();

  constructor(type: HeapProfileType, title: string, uid: ProfileUid = -1) {
    super(type, title);
    this.uid = uid;
    this.maxJSObjectId = 0;
  }

  override createView(panel: ProfilesPanel): HeapSnapshotView {
    return new NativeHeapSnapshotView(panel, this);
  }

  /** The backend keeps no graph that it could send again. */
  override canSaveToFile(): boolean {
    return false;
  }

  /** It would take a native id for that of a script's object. */
  override backendKnowsObjects(): boolean {
    return false;
  }

  isCapturing(): boolean {
    return this.isTemporary && !this.hasFailed() && this.profileType().holds(this);
  }

  addNativeSnapshotChunk(chunk: unknown): void {
    this._graph.addChunk(chunk);
  }

  _didReceiveMemorySnapshot(error: string | null, memoryBlock: unknown, graphMeta: unknown): void {
    this.isTemporary = false;
    if (error || !isRecord(memoryBlock) || !isRecord(graphMeta)) {
      this.failLoad(error ?? incompleteReply);
      return;
    }
    try {
      this.transferChunk(this._graph.toSnapshotText(graphMeta));
    } catch (damage) {
      this.failLoad((damage as Error).message);
      return;
    }
    this.finishHeapSnapshot(null);
    this.profileType().completeProfile(this);
  }

  protected override startSnapshotTransfer(): void {}

  protected override snapshotConstructorName(): string {
    return 'NativeHeapSnapshot';
  }

  protected override snapshotProxyConstructor(): ProxyConstructor<NativeHeapSnapshotProxy> {
    return NativeHeapSnapshotProxy;
  }
}

export class NativeHeapSnapshotView extends HeapSnapshotView {
  declare readonly profile: NativeSnapshotProfileHeader;
}
