/*
 * Follows a `TimelineModel` by its events and turns its records into closed `TimelineFrame`
 * objects. A record passes from `_addRecord`, which unpacks tasks, to `_handle`, which opens or
 * closes the frame of the record's thread and books the time of main-thread work. The open frames
 * are the state that these steps share; a frame still open at the end is not handed on.
 */
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { optionalTextOf } from '../../protocol/foreign.ts';
import { addTime } from './categories.ts';
import { aggregateTimeForRecord } from './record-styles.ts';
import {
  dataOf,
  durationInSeconds,
  endTimeInSeconds,
  isBackgroundRecord,
  RecordType,
  startTimeInSeconds,
  type TimelineEvent,
} from './timeline-event.ts';
import { TimelineFrame } from './timeline-frame.ts';
import type { TimelineModel } from './timeline-model.ts';

export interface FrameReceiver {
  addFrame(frame: TimelineFrame): void;
}

/**
 * Cuts the model's records into frames, one sequence for the main thread and one for all others, and hands each on
 * when the next begins. It starts with the records that the model holds, so both receivers should be empty.
 */
export class TimelineFrameController {
  /**
   * A slot is empty until a record opens a frame there. All threads other than the main one share
   * `background`.
   */
  private readonly _openFrames: { main?: TimelineFrame; background?: TimelineFrame } = {};

  constructor(
    private readonly _model: TimelineModel,
    private readonly _frameOverview: FrameReceiver,
    private readonly _presentationModel: FrameReceiver,
  ) {
    _model.addEventListener('RecordAdded', this._onRecordAdded, this);
    _model.addEventListener('RecordsCleared', this._onRecordsCleared, this);
    for (const record of _model.records) this._addRecord(record);
  }

  dispose(): void {
    this._model.removeEventListener('RecordAdded', this._onRecordAdded, this);
    this._model.removeEventListener('RecordsCleared', this._onRecordsCleared, this);
  }

  private _onRecordAdded(event: VelsorEvent<TimelineEvent>): void {
    this._addRecord(event.data);
  }

  /**
   * Drops the open frames without handing them on; otherwise the next `BeginFrame` would close one
   * that started before the clearing.
   */
  private _onRecordsCleared(): void {
    this._openFrames.main = undefined;
    this._openFrames.background = undefined;
  }

  /** A task counts as "other" as a whole; each record inside it then takes its share out of that. */
  private _addRecord(record: TimelineEvent): void {
    if (record.type !== RecordType.Program) {
      this._handle(record);
      return;
    }
    const { main } = this._openFrames;
    if (main) addTime(main.timeByCategory, 'other', durationInSeconds(record));
    for (const child of record.children ?? []) this._handle(child, record);
  }

  private _handle(record: TimelineEvent, task?: TimelineEvent): void {
    const thread = isBackgroundRecord(record) ? 'background' : 'main';
    const openFrame = this._openFrames[thread];
    // Names the main thread's frame that the open one shows. It neither opens a frame nor takes
    // time, and has no effect while none is open.
    if (record.type === RecordType.ActivateLayerTree) {
      if (openFrame) openFrame.mainThreadFrameId = idOf(record);
      return;
    }
    const beginsFrame = record.type === RecordType.BeginFrame;
    // The rest of a task in which a frame begins belongs to the new frame.
    const carryOver = beginsFrame && task ? endTimeInSeconds(task) - startTimeInSeconds(record) : 0;
    if (beginsFrame && openFrame) {
      this._close(openFrame, startTimeInSeconds(record), carryOver);
      this._openFrames[thread] = this._open(record, carryOver);
      return;
    }
    // Without an open frame any other record starts one, so work before the first `BeginFrame` has
    // a frame too.
    const frame = openFrame ?? this._open(record, carryOver);
    this._openFrames[thread] = frame;
    // A background record can open a frame, but its time is not counted, so `cpuTime` stays 0
    // there.
    if (thread === 'background') return;
    const duration = durationInSeconds(record);
    aggregateTimeForRecord(frame.timeByCategory, record);
    frame.cpuTime += duration;
    // The task was booked under "other" as a whole, so what the record has put into its own
    // categories is taken out again here.
    addTime(frame.timeByCategory, 'other', -duration);
  }

  private _open(record: TimelineEvent, carryOver: number): TimelineFrame {
    const offset = this._model.recordOffsetInSeconds(record);
    const frame = new TimelineFrame(
      startTimeInSeconds(record),
      offset,
      isBackgroundRecord(record),
      idOf(record),
    );
    frame.timeByCategory.other = carryOver;
    return frame;
  }

  /**
   * The carry-over has to leave "other" before the rest is added to `cpuTime`. For a frame from 90
   * ms, a task from 100 to 120, a call of 4 ms in it and a new frame at 110, "other" is 20 - 4 -
   * 10 = 6 ms and `cpuTime` 4 + 6 = 10 ms. The new frame starts with the other 10 ms.
   */
  private _close(frame: TimelineFrame, endTime: number, carryOver: number): void {
    frame.endTime = endTime;
    frame.duration = endTime - frame.startTime;
    addTime(frame.timeByCategory, 'other', -carryOver);
    frame.cpuTime += frame.timeByCategory.other ?? 0;
    this._frameOverview.addFrame(frame);
    this._presentationModel.addFrame(frame);
  }
}

/**
 * Ids are kept as text, so a numeric 7 in the data becomes "7".
 */
function idOf(record: TimelineEvent): string | undefined {
  return optionalTextOf(dataOf(record).id);
}
