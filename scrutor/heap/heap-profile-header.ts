import { SilenceTimer } from '../foundation/silence-timer.ts';
import { toISO8601Compact } from '../foundation/text/dates.ts';
import { bytesToString } from '../foundation/text/numbers.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ChunkedFileReader } from '../host/files/chunked-reader.ts';
import { FileOutputStream } from '../host/files/output-stream.ts';
import { longestFetch } from '../network/body/body.ts';
import { ProfileHeader } from '../profiles/profile-header.ts';
import type { ProfileType } from '../profiles/profile-type.ts';
import type { ProfilesPanel } from '../profiles/profiles-panel.ts';
import { ProfileSidebarTreeElement } from '../profiles/sidebar/sidebar-items.ts';
import { HeapProfilerAgent } from '../protocol/agents.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import type { HeapSnapshotLoaderProxy } from './channel/loader-proxy.ts';
import { progressUpdateEvent } from './channel/messages.ts';
import type { ProxyConstructor } from './channel/proxy-object.ts';
import { HeapSnapshotProxy } from './channel/snapshot-proxy.ts';
import { HeapSnapshotWorkerProxy } from './channel/worker-proxy.ts';
import type { HeapSnapshotWorkerWrapper } from './channel/worker-wrapper.ts';
import type { HeapProfileTypeEvents } from './heap-snapshot-profile-type.ts';
import {
  BackendSnapshotLoader,
  SaveSnapshotHandler,
  type SnapshotTransferHandler,
} from './snapshot-transfers.ts';
import type { HeapTrackingSamples } from './tracking/tracking-samples.ts';
import { HeapSnapshotView } from './view/heap-snapshot-view.ts';

/** What a header and its view ask of their type. */
export interface HeapProfileType extends ProfileType<HeapProfileHeader, HeapProfileTypeEvents> {
  /** Called once for each snapshot. */
  createWorker(): HeapSnapshotWorkerWrapper;
  /** The header's snapshot is in its worker. */
  _snapshotReceived(header: HeapProfileHeader): void;
}

/** The page decodes a chunk and copies it to the worker in one task, which has to stay short. */
const bytesPerChunk = 2_000_000;

/**
 * One heap snapshot. It gets into a worker of its own once, from the backend or from a file; the page never holds
 * its text, so a save asks the backend for it again.
 */
export class HeapProfileHeader extends ProfileHeader<HeapSnapshotView> {
  /** The highest id among the snapshot's objects, once that is known. */
  maxJSObjectId: number | undefined;
  /** Only a recording of allocations has them. */
  _profileSamples: HeapTrackingSamples | undefined;

  /** There from the start of the load on; it stands for the worker, too. */
  private _loader: HeapSnapshotLoaderProxy | undefined;
  private _reader: ChunkedFileReader | undefined;
  private _snapshotProxy: HeapSnapshotProxy | undefined;
  /** Takes the backend's chunks, until its answer. */
  private _transferHandler: SnapshotTransferHandler | undefined;
  /** Whether what has come so far may be all. */
  private _isTextWhole = false;
  private readonly _silence = new SilenceTimer(() => this._transferHalted());
  private _backendLoader: BackendSnapshotLoader | undefined;
  private _save: SaveSnapshotHandler | undefined;
  /** Chosen at the first save. */
  private _fileName: string | undefined;
  /** Removed, or failed. */
  private _hasEnded = false;

  constructor(
    private readonly _heapType: HeapProfileType,
    title: string,
  ) {
    super(_heapType, title);
  }

  override profileType(): HeapProfileType {
    return this._heapType;
  }

  override createSidebarTreeElement(): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(this, 'heap-snapshot-sidebar-tree-item');
  }

  override createView(panel: ProfilesPanel): HeapSnapshotView {
    return new HeapSnapshotView(panel, this);
  }

  /** The ids of a file mean nothing to it. */
  backendKnowsObjects(): boolean {
    return !this.fromFile();
  }

  /** The class that the worker builds. */
  protected snapshotConstructorName(): string {
    return 'JSHeapSnapshot';
  }

  protected snapshotProxyConstructor(): ProxyConstructor<HeapSnapshotProxy> {
    return HeapSnapshotProxy;
  }

  // Loading

  /** Calls back at once when the snapshot is in its worker; never while it is still being taken, or if it fails. */
  override load(callback: (snapshot: HeapSnapshotProxy) => void): void {
    if (this.uid === -1 || this._hasEnded) return;
    if (this._snapshotProxy) {
      callback(this._snapshotProxy);
      return;
    }
    if (!this._loader && !this.fromFile()) {
      this._backendLoader = new BackendSnapshotLoader(this._setUpWorker(), error => this.failLoad(error));
      this._startTransfer(this._backendLoader);
    }
    this._loader?.addConsumer(callback);
  }

  override loadFromFile(file: File): void {
    this._reader = new ChunkedFileReader(file, bytesPerChunk, {
      // The worker tells how far it is.
      onTransferStarted: () => {},
      onChunkTransferred: () => {},
      onTransferFinished: () => {},
      onError: (reader, error) => this.failRead(reader.fileName(), error),
    });
    this._reader.start(this._setUpWorker());
  }

  private _setUpWorker(): HeapSnapshotLoaderProxy {
    const item = this.sidebarElement;
    item.subtitle = UIString('Loading…');
    item.wait = true;
    const worker = new HeapSnapshotWorkerProxy(this._heapType.createWorker(), (eventName, text) => {
      if (eventName === progressUpdateEvent) item.subtitle = String(text);
    });
    worker.addEventListener('wait', ({ data: isWaiting }) => {
      item.wait = isWaiting;
    });
    worker.addEventListener('error', ({ data: reason }) => this.failLoad(reason));
    this._loader = worker.createLoader(
      this.snapshotConstructorName(),
      this.snapshotProxyConstructor(),
      error => this.failLoad(error),
    );
    this._loader.addConsumer(snapshot => this._snapshotReceived(snapshot));
    return this._loader;
  }

  private _snapshotReceived(snapshot: HeapSnapshotProxy): void {
    this._snapshotProxy = snapshot;
    this._updateSnapshotStatus();
    snapshot.worker.startCheckingForLongRunningCalls();
    if (this.fromFile()) {
      snapshot.maxJsNodeId(id => {
        this.maxJSObjectId = id;
      });
    }
    this._heapType._snapshotReceived(this);
  }

  /** The sidebar item at rest: after the load, and after a save. */
  protected _updateSnapshotStatus(): void {
    this.sidebarElement.subtitle = bytesToString(this._snapshotProxy!.totalSize);
    this.sidebarElement.wait = false;
  }

  protected override _abortLoad(): void {
    this._hasEnded = true;
    this._reader?.cancel();
    this._loader?.disposeWorker();
    this._save?.discard();
    this._save = undefined;
    this._endTransfer();
  }

  // The backend's text

  transferChunk(chunk: string): void {
    if (!this._transferHandler) return;
    this._isTextWhole = chunk.trimEnd().endsWith('}');
    this._silence.restart(longestFetch(chunk.length));
    this._transferHandler.transferChunk(chunk);
  }

  private _startTransfer(handler: SnapshotTransferHandler): void {
    this._transferHandler = handler;
    this.startSnapshotTransfer();
  }

  /** Asks for the text, which comes through `transferChunk` and ends with `finishHeapSnapshot`. */
  protected startSnapshotTransfer(): void {
    const handler = this._transferHandler;
    this._isTextWhole = false;
    this._silence.restart(longestFetch(0));
    HeapProfilerAgent.getHeapSnapshot(Number(this.uid), error => {
      if (handler === this._transferHandler) this.finishHeapSnapshot(error);
    });
  }

  /** A whole text needs no answer. The rest of another one still counts, however late. */
  private _transferHalted(): void {
    if (this._isTextWhole) {
      this.finishHeapSnapshot(null);
      return;
    }
    this.showSilence();
  }

  protected finishHeapSnapshot(error: string | null): void {
    this._endTransfer()?.finishTransfer(error);
  }

  private _endTransfer(): SnapshotTransferHandler | undefined {
    const handler = this._transferHandler;
    this._silence.stop();
    this._transferHandler = undefined;
    return handler;
  }

  // Saving

  override canSaveToFile(): boolean {
    return Boolean(this._snapshotProxy) && !this.fromFile() && !this._save && !this._hasEnded;
  }

  override whyNotSaved(): string | undefined {
    return ScrutorBackend.isConnectionClosed ? UIString('the connection is closed') : undefined;
  }

  override saveToFile(): void {
    this._fileName ??= `Heap-${toISO8601Compact(new Date())}${this._heapType.fileExtension()}`;
    const stream = new FileOutputStream();
    stream.open(this._fileName, accepted => {
      if (accepted) this._saveTo(stream);
    });
  }

  private _saveTo(stream: FileOutputStream): void {
    // The user may have taken long to accept.
    if (this._hasEnded) {
      stream.discard();
      stream.close();
      return;
    }
    this._save = new SaveSnapshotHandler(stream, this._backendLoader!.numberOfChunks, {
      progress: percentage => {
        this.sidebarElement.subtitle = UIString('Saving… %d%', percentage);
      },
      ended: error => {
        this._save = undefined;
        this._updateSnapshotStatus();
        if (error) Velsor.showErrorMessage(UIString("Failed to save '%s': %s", this.title, error));
      },
    });
    this._startTransfer(this._save);
  }
}
