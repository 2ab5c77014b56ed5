import { longestWait } from '../../foundation/edit-queue.ts';
import type { Progress } from '../../foundation/progress.ts';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { StringPool } from '../../foundation/text/string-pool.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { type VelsorEvent, VelsorObject } from '../../foundation/velsor-object.ts';
import {
  ChunkedFileReader,
  ChunkedXHRReader,
  type OutputStreamDelegate,
} from '../../host/files/chunked-reader.ts';
import { FileOutputStream } from '../../host/files/output-stream.ts';
import {
  endTimeInSeconds,
  isTimelineEvent,
  startTimeInSeconds,
  type TimelineEvent,
} from './timeline-event.ts';
import { TimelineModelLoader, TimelineModelLoadFromFileDelegate } from './timeline-loader.ts';
import { recordingFileName, TimelineSaver, TransferChunkLengthBytes } from './timeline-saver.ts';

export interface TimelineModelEvents {
  RecordAdded: TimelineEvent;
  RecordsCleared: undefined;
  RecordingStarted: undefined;
  RecordingStopped: undefined;
}

/** "starting" and "stopping" last until the backend has answered. */
export type RecordingState = 'idle' | 'starting' | 'recording' | 'stopping';

/** Frames of a captured stack. */
const stackDepth = 30;

/** Holds the raw records of one recording, live or from a file. All that the panel shows is built from its events. */
export class TimelineModel extends VelsorObject<TimelineModelEvents> {
  static readonly Events = {
    RecordAdded: 'RecordAdded',
    RecordsCleared: 'RecordsCleared',
    RecordingStarted: 'RecordingStarted',
    RecordingStopped: 'RecordingStopped',
  } as const;

  private readonly _manager = Velsor.timelineManager;
  private readonly _stringPool = new StringPool();
  private _records: TimelineEvent[] = [];
  private _minimumRecordTime = -1;
  private _maximumRecordTime = -1;
  private _state: RecordingState = 'idle';
  /** When the backend was asked to start or to stop. */
  private _askedAt = 0;
  /** Of the stop that is to be answered. */
  private _stop: object | undefined;
  /** Stands for the one reference to the manager's timeline. A recording of the console is followed without one. */
  private _reference: object | undefined;
  /** Outlasts "recording" until the stop is answered, unless a file has taken the recording's place. */
  private _collectionEnabled = false;
  private _isLoading = false;
  private _isFromFile = false;
  /** A new recording has been asked for: its first record takes the place of those that are held. */
  private _beginsAnew = false;

  constructor() {
    super();
    this._manager.addEventListener('TimelineEventRecorded', this._onRecordAdded, this);
    this._manager.addEventListener('TimelineStarted', this._onStarted, this);
    this._manager.addEventListener('TimelineStopped', this._onStopped, this);
  }

  /** The top-level records in the order of their arrival. The list grows until `reset` puts another in its place. */
  get records(): readonly TimelineEvent[] {
    return this._records;
  }

  get state(): RecordingState {
    return this._state;
  }

  /** Whether the records were loaded. Then they know nothing of the page that is inspected now. */
  get isFromFile(): boolean {
    return this._isFromFile;
  }

  /** In seconds; -1 without records. */
  minimumRecordTime(): number {
    return this._minimumRecordTime;
  }

  /** In seconds; -1 without records. */
  maximumRecordTime(): number {
    return this._maximumRecordTime;
  }

  recordOffsetInSeconds(rawRecord: TimelineEvent): number {
    return startTimeInSeconds(rawRecord) - this._minimumRecordTime;
  }

  /**
   * Records from the backend's answer on. The records that are held go when the first new one comes, which may be
   * never. After an earlier call that is all it asks for; while the model is loading it does nothing. While it is
   * stopping, the new recording follows the old one without a gap.
   */
  startRecording(includeDomCounters: boolean, onRefused?: (error: string) => void): void {
    if (this._isLoading) return;
    if (this._reference) {
      if (this._state !== 'stopping') this._beginsAnew = true;
      return;
    }
    const reference = {};
    this._reference = reference;
    this._askedAt = performance.now();
    if (this._state === 'idle') this._state = 'starting';
    const depth = settings.timelineCaptureStacks.get() ? stackDepth : 0;
    this._manager.start(depth, includeDomCounters, experimentsSettings.gpuTimeline.isEnabled(), error => {
      if (this._reference !== reference) return;
      // Not before: a recording of the console may be running, and a refusal must not cost it.
      this._beginsAnew = !error;
      if (!error) return this._beginCollecting();
      this._reference = undefined;
      this._manager.stop();
      if (this._state === 'starting') this._state = 'idle';
      else if (this._state === 'recording') this._endCollecting();
      onRefused?.(error);
    });
  }

  /** Also ends a recording that is still starting. It ends with the backend's answer, whatever that says. */
  stopRecording(): void {
    if (this._state === 'idle' || (this._state === 'stopping' && !this._reference)) return;
    this._state = 'stopping';
    this._askedAt = performance.now();
    const stop = {};
    this._stop = stop;
    const release = () =>
      this._manager.stop(() => {
        if (this._stop === stop) this._endCollecting();
      });
    if (!this._reference) {
      // The console's recording is nobody's: only who has taken a reference can release the last one.
      this._manager.start(undefined, undefined, undefined, release);
      return;
    }
    this._reference = undefined;
    release();
  }

  /** Ends a start or stop that has not been answered for long. False while the answer may still come. */
  giveUpLostAnswer(): boolean {
    if (performance.now() - this._askedAt <= longestWait) return false;
    if (this._state === 'starting') {
      this._reference = undefined;
      this._manager.stop();
      this._state = 'idle';
    } else if (this._state === 'stopping') this._endCollecting();
    return true;
  }

  /** A recording that runs goes on into the empty model. */
  reset(isForFile = false): void {
    this._isFromFile = isForFile;
    this._beginsAnew = false;
    this._records = [];
    this._stringPool.reset();
    this._minimumRecordTime = -1;
    this._maximumRecordTime = -1;
    this.dispatchEventToListeners('RecordsCleared');
  }

  /** Saves the records that are held now. */
  saveToFile(): void {
    const records = [...this._records];
    const stream = new FileOutputStream();
    stream.open(recordingFileName(new Date()), accepted => {
      if (accepted) new TimelineSaver(stream).save(records, navigator.appVersion);
    });
  }

  /** Ends a recording that runs or starts. The progress is done once, however the load ends. */
  loadFromFile(file: File, progress: Progress): void {
    this._load(delegate => new ChunkedFileReader(file, TransferChunkLengthBytes, delegate), progress);
  }

  loadFromURL(url: string, progress: Progress): void {
    this._load(delegate => new ChunkedXHRReader(url, delegate), progress);
  }

  /** Stores a checked record, whatever the state. */
  _addRecord(record: TimelineEvent): void {
    try {
      this._stringPool.internObjectStrings(record);
    } catch {
      // Too deep for the pool, which only saves memory.
    }
    const startTime = startTimeInSeconds(record);
    const endTime = endTimeInSeconds(record);
    const isFirst = this._records.push(record) === 1;
    if (isFirst || startTime < this._minimumRecordTime) this._minimumRecordTime = startTime;
    if (isFirst || endTime > this._maximumRecordTime) this._maximumRecordTime = endTime;
    this.dispatchEventToListeners('RecordAdded', record);
  }

  private _load(
    createReader: (delegate: OutputStreamDelegate) => ChunkedFileReader | ChunkedXHRReader,
    progress: Progress,
  ): void {
    this.stopRecording();
    this._collectionEnabled = false;
    this._isLoading = true;
    const finish = () => {
      this._isLoading = false;
      progress.done();
    };
    const formerRecords = this._records;
    const discard = () => {
      if (this._records !== formerRecords) this.reset();
    };
    const reader = createReader(new TimelineModelLoadFromFileDelegate(progress, finish, discard));
    reader.start(new TimelineModelLoader(this, reader, finish));
  }

  private _onRecordAdded({ data: record }: VelsorEvent<unknown>): void {
    if (!this._collectionEnabled || this._isLoading || !isTimelineEvent(record)) return;
    // A file has another clock, and still lies on the disk.
    if (this._beginsAnew || this._isFromFile) this.reset();
    this._addRecord(record);
  }

  /** The console's records join those that are held, unless these are a file's. */
  private _onStarted({ data: fromConsole }: VelsorEvent<boolean>): void {
    if (fromConsole && this._state !== 'stopping') this._beginCollecting();
  }

  private _onStopped({ data: fromConsole }: VelsorEvent<boolean>): void {
    if (fromConsole && this._state === 'recording' && !this._reference) this._endCollecting();
  }

  private _beginCollecting(): void {
    if (this._state === 'recording') return;
    // The backend works in order: a stop that has no answer yet is done.
    this._stop = undefined;
    this._state = 'recording';
    this._collectionEnabled = true;
    this.dispatchEventToListeners('RecordingStarted');
  }

  private _endCollecting(): void {
    this._stop = undefined;
    this._state = this._reference ? 'starting' : 'idle';
    this._collectionEnabled = false;
    this._beginsAnew = false;
    this.dispatchEventToListeners('RecordingStopped');
  }
}
