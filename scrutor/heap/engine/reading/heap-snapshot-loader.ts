import { findBalancedCurlyBrackets } from '../../../foundation/text/balanced-braces.ts';
import { listOf, numberOf, recordOf, textOf } from '../../../protocol/foreign.ts';
import type { RemoteLoader } from '../../channel/messages.ts';
import { HeapSnapshot } from '../heap-snapshot.ts';
import { HeapSnapshotProgress } from '../progress.ts';
import type { HeapSnapshotWorkerDispatcher } from '../worker-dispatcher.ts';
import { NumberScanner } from './number-scanner.ts';
import type {
  HeapSnapshotHeader,
  HeapSnapshotMetainfo,
  ParsedHeapSnapshot,
  TraceRecords,
} from './parsed-snapshot.ts';

type SnapshotConstructor = new (parsed: ParsedHeapSnapshot, progress: HeapSnapshotProgress) => HeapSnapshot;

/** Reads as far as the text at hand allows, and pauses where it needs more. */
type Reading<Result> = Generator<void, Result>;

/**
 * Reads a snapshot's document from pieces that may end anywhere. It is never held or parsed as a whole: the
 * numbers, which are most of it, go straight into lists of their final size. The members have to come in the order
 * header, nodes, edges, traces, strings; whatever stands between them is skipped.
 */
export class HeapSnapshotLoader implements RemoteLoader {
  private readonly _progress: HeapSnapshotProgress;
  /** What has come and is not consumed yet. */
  private _json = '';
  private _reading = this._readUpToStrings();
  private _foundHeader = false;
  /** Once the reading has reached the strings, which it gets at `close`. */
  private _snapshot: ParsedHeapSnapshot | undefined;

  constructor(private readonly _dispatcher: HeapSnapshotWorkerDispatcher) {
    this._progress = new HeapSnapshotProgress(_dispatcher);
  }

  dispose(): void {
    this._json = '';
    this._reading = this._readUpToStrings();
    this._foundHeader = false;
    this._snapshot = undefined;
  }

  write(chunk: string): void {
    this._json += chunk;
    this._snapshot ??= this._reading.next().value ?? undefined;
  }

  close(): void {
    if (!this._foundHeader) throw new Error('Snapshot token not found');
    const end = this._json.lastIndexOf(']');
    if (!this._snapshot || end < 0) throw new Error('Incomplete JSON');
    this._progress.updateStatus('Parsing strings…');
    const strings: unknown[] = JSON.parse(this._json.slice(0, end + 1));
    this._snapshot.strings = strings.map(textOf);
    this._json = '';
  }

  buildSnapshot(constructorName: string): HeapSnapshot {
    if (!this._snapshot) throw new Error('Incomplete JSON');
    this._progress.updateStatus('Processing snapshot…');
    const snapshotConstructor = this._dispatcher.findClass(constructorName) as SnapshotConstructor;
    const snapshot = new snapshotConstructor(this._snapshot, this._progress);
    this.dispose();
    return snapshot;
  }

  private *_readUpToStrings(): Reading<ParsedHeapSnapshot> {
    const snapshot = yield* this._readHeader();
    const { meta } = snapshot;
    const nodeValues = snapshot.node_count * meta.node_fields.length;
    const nodes = yield* this._readNumbers('"nodes"', nodeValues, 'Loading nodes… %d%');
    const edgeValues = snapshot.edge_count * meta.edge_fields.length;
    const edges = yield* this._readNumbers('"edges"', edgeValues, 'Loading edges… %d%');
    const parsed: ParsedHeapSnapshot = { snapshot, nodes, edges, strings: [] };
    if (HeapSnapshot.enableAllocationProfiler) {
      const functionValues = snapshot.trace_function_count * meta.trace_function_info_fields.length;
      parsed.trace_function_infos = yield* this._readNumbers('"trace_function_infos"', functionValues);
      parsed.trace_tree = yield* this._readTraceTree();
      this._progress.updateStatus('Loading strings…');
    }
    yield* this._skipToList('"strings"');
    return parsed;
  }

  private *_readHeader(): Reading<HeapSnapshotHeader> {
    yield* this._skipTo('"snapshot"');
    this._foundHeader = true;
    this._progress.updateStatus('Loading snapshot info…');
    yield* this._skipTo('{');
    for (;;) {
      const end = findBalancedCurlyBrackets(this._json);
      if (end >= 0) return headerOf(JSON.parse(this._take(end)));
      yield;
    }
  }

  private *_readNumbers(key: string, length: number, progressTitle?: string): Reading<Uint32Array> {
    yield* this._skipToList(key);
    const scanner = new NumberScanner(length);
    for (;;) {
      const end = scanner.scan(this._json);
      this._json = end < 0 ? '' : this._json.slice(end);
      if (progressTitle) this._progress.updateProgress(progressTitle, scanner.count, length);
      if (end >= 0) {
        if (scanner.count < length)
          throw new Error(`The list ${key} has ${scanner.count} of ${length} values`);
        return scanner.values;
      }
      yield;
    }
  }

  private *_readTraceTree(): Reading<TraceRecords> {
    yield* this._skipToList('"trace_tree"');
    for (;;) {
      const next = this._json.indexOf('"strings"');
      if (next >= 0) return JSON.parse(this._take(this._json.lastIndexOf(']', next) + 1));
      yield;
    }
  }

  private *_skipToList(key: string): Reading<void> {
    yield* this._skipTo(key);
    yield* this._skipTo('[');
  }

  /** Afterwards the text begins with the token. */
  private *_skipTo(token: string): Reading<void> {
    while (!this._json.includes(token)) {
      // The piece may have ended inside the token.
      this._json = this._json.slice(-token.length);
      yield;
    }
    this._take(this._json.indexOf(token));
  }

  private _take(length: number): string {
    const taken = this._json.slice(0, length);
    this._json = this._json.slice(length);
    return taken;
  }
}

/** What is absent counts as empty or 0; the engine says what it cannot do without. */
function headerOf(json: unknown): HeapSnapshotHeader {
  const header = recordOf<HeapSnapshotHeader>(json);
  const meta = recordOf<HeapSnapshotMetainfo>(header.meta);
  return {
    uid: numberOf(header.uid, 0),
    node_count: numberOf(header.node_count, 0),
    edge_count: numberOf(header.edge_count, 0),
    root_index: numberOf(header.root_index, 0),
    trace_function_count: numberOf(header.trace_function_count, 0),
    meta: {
      node_fields: listOf(meta.node_fields).map(textOf),
      node_types: listOf(meta.node_types),
      edge_fields: listOf(meta.edge_fields).map(textOf),
      edge_types: listOf(meta.edge_types),
      trace_function_info_fields: listOf(meta.trace_function_info_fields).map(textOf),
      trace_node_fields: listOf(meta.trace_node_fields).map(textOf),
    },
  };
}
