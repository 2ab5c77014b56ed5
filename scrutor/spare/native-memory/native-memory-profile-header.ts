import { bytesToString } from '../../foundation/text/numbers.ts';
import type { HeapSnapshotView } from '../../heap/view/heap-snapshot-view.ts';
import type { ProfileView } from '../../profiles/profile-view.ts';
import { type MemoryBlock, readDistribution } from './distribution/memory-block.ts';
import { NativeMemorySnapshotView } from './distribution/native-memory-snapshot-view.ts';
import type { ImageRecord } from './engine/native-heap-snapshot.ts';
import type { NativeHeapSnapshotProxy } from './native-heap-snapshot-proxy.ts';
import { NativeSnapshotProfileHeader } from './native-snapshot-profile-header.ts';

/** How the browser's memory is shared among its subsystems. The graph serves the list of images alone. */
export class NativeMemoryProfileHeader extends NativeSnapshotProfileHeader {
  /** Null until the reply. */
  _memoryBlock: MemoryBlock | null = null;

  /** Of a heap view it has `_refreshView` alone. Nobody asks for more: no object is revealed in a distribution. */
  override createView(): HeapSnapshotView {
    const view: ProfileView = new NativeMemorySnapshotView(this);
    return view as HeapSnapshotView;
  }

  /** Never calls back if the graph does not load. */
  requestImages(callback: (images: ImageRecord[]) => void): void {
    this.load(snapshot => (snapshot as NativeHeapSnapshotProxy).images(callback));
  }

  override _didReceiveMemorySnapshot(error: string | null, memoryBlock: unknown, graphMeta: unknown): void {
    super._didReceiveMemorySnapshot(error, memoryBlock, graphMeta);
    if (this.hasFailed()) return;
    this._memoryBlock = readDistribution(memoryBlock);
    this.existingView()?._refreshView();
  }

  protected override _updateSnapshotStatus(): void {
    super._updateSnapshotStatus();
    this.sidebarElement.subtitle = bytesToString(this._memoryBlock!.size);
  }
}
