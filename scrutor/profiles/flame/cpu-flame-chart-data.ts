import { secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { runInSlices } from '../../host/slices.ts';
import type { MeasuredNode, MeasuredProfile } from '../model/measured-profile.ts';
import type { ColorGenerator } from './color-generator.ts';
import type {
  FlameChartDataProvider,
  FlameChartEntryInfoRow,
  FlameChartTimelineData,
} from './flame-chart-data.ts';
import { NumberList } from './number-list.ts';

export interface CPUTimelineData extends FlameChartTimelineData {
  /** Their UIDs. */
  entryNodes: Uint32Array;
  entrySelfTimes: Float32Array;
}

/** So that a profile with little activity does not fill the overview's height. */
const leastStackDepth = 5;

/** The samples of a CPU profile as the bars of a flame chart. */
export class CPUFlameChartDataProvider implements FlameChartDataProvider<MeasuredNode> {
  private _timelineData: CPUTimelineData | null = null;
  private _stop: (() => void) | undefined;

  /** The entries of a long profile take a while: `setBusy` is then called with true, and with false once they are there. */
  constructor(
    private readonly _profile: MeasuredProfile,
    private readonly _setBusy?: (isBusy: boolean) => void,
  ) {}

  timelineData(colorGenerator: ColorGenerator): CPUTimelineData | null {
    const { samples, head } = this._profile;
    if (!samples.length || !head.totalTime || this._stop) return this._timelineData;
    let isBusy = false;
    this._stop = runInSlices(calculateTimelineData(this._profile, colorGenerator), data => {
      this._timelineData = data;
      if (isBusy) this._setBusy?.(false);
    });
    isBusy = !this._timelineData;
    if (isBusy) this._setBusy?.(true);
    return this._timelineData;
  }

  dispose(): void {
    this._stop?.();
  }

  /** The first two times are those of this one bar; the aggregated ones are its node's in the whole profile. */
  prepareHighlightedEntryInfo(entryIndex: number): FlameChartEntryInfoRow[] | null {
    const data = this._timelineData;
    if (!data || entryIndex < 0) return null;
    const node = this.entryData(entryIndex);
    const rows: FlameChartEntryInfoRow[] = [];
    const add = (title: string, text: string) => rows.push({ title, text });
    add(UIString('Name'), node.functionName);
    add(UIString('Self time'), millisecondsToString(data.entrySelfTimes[entryIndex]));
    add(UIString('Total time'), millisecondsToString(data.entryTotalTimes[entryIndex]));
    if (node.url) add(UIString('URL'), `${node.url}:${node.lineNumber}`);
    add(UIString('Aggregated self time'), secondsToString(node.selfTime / 1000, true));
    add(UIString('Aggregated total time'), secondsToString(node.totalTime / 1000, true));
    if (node.deoptReason) add(UIString('Not optimized'), node.deoptReason);
    return rows;
  }

  canJumpToEntry(entryIndex: number): boolean {
    return this.entryData(entryIndex).scriptId !== '0';
  }

  entryData(entryIndex: number): MeasuredNode {
    return this._profile.nodes[this._timelineData!.entryNodes[entryIndex]];
  }
}

/** Nodes, samples or entries between two looks at the clock. */
const stepsAtOnce = 500;

/** Stretches of samples in which one node stood at one level, by entry number. */
class Entries {
  /** The nodes' UIDs. */
  readonly nodes = new NumberList();
  readonly levels = new NumberList();
  readonly firstSamples = new NumberList();
  readonly sampleCounts = new NumberList();
  /** Of the samples in which the entry was the innermost frame. */
  readonly selfCounts = new NumberList();
  /** How many there are at each level. */
  readonly levelSizes: number[] = [];

  /** Returns the entry's number. Its counts are filled in when it ends. */
  add(node: MeasuredNode, level: number, firstSample: number): number {
    this.levelSizes[level] = (this.levelSizes[level] ?? 0) + 1;
    this.levels.push(level);
    this.firstSamples.push(firstSample);
    this.sampleCounts.push(0);
    this.selfCounts.push(0);
    return this.nodes.push(node.UID);
  }
}

/** An entry that may go on. */
interface OpenEntry {
  entry: number;
  node: MeasuredNode;
  firstSample: number;
  selfCount: number;
}

/** A profile of minutes has millions of samples and of entries, so the work yields all along. */
function* calculateTimelineData(
  profile: MeasuredProfile,
  colorGenerator: ColorGenerator,
): Generator<undefined, CPUTimelineData> {
  const entries = yield* entriesOf(profile);
  const interval = profile.samplingIntervalMs;
  const { length } = entries.nodes;
  // Lists of numbers take their memory as they are filled. One of millions of objects would take it in one long task.
  const entryNodes = new Uint32Array(length);
  const data: CPUTimelineData = {
    maxStackDepth: Math.max(entries.levelSizes.length, leastStackDepth),
    totalTime: profile.head.totalTime,
    entryNodes,
    titleOf: entry => profile.nodes[entryNodes[entry]].functionName,
    entryLevels: new Uint16Array(length),
    entryOffsets: new Float32Array(length),
    entryTotalTimes: new Float32Array(length),
    entrySelfTimes: new Float32Array(length),
    entryDeoptFlags: new Uint8Array(length),
    entryColors: new Uint32Array(length),
    entriesByLevel: entries.levelSizes.map(size => new Uint32Array(size)),
  };
  const nextOfLevel = entries.levelSizes.map(() => 0);
  const colorByUID = new Int32Array(profile.nodes.length).fill(-1);
  for (let entry = 0; entry < length; entry++) {
    const node = profile.nodes[entries.nodes.get(entry)];
    const level = entries.levels.get(entry);
    entryNodes[entry] = node.UID;
    data.entryLevels[entry] = level;
    data.entryOffsets[entry] = entries.firstSamples.get(entry) * interval;
    data.entryTotalTimes[entry] = entries.sampleCounts.get(entry) * interval;
    data.entrySelfTimes[entry] = entries.selfCounts.get(entry) * interval;
    data.entryDeoptFlags[entry] = node.deoptReason ? 1 : 0;
    if (colorByUID[node.UID] < 0) {
      const id = `${node.functionName}:${node.url}:${node.lineNumber}`;
      colorByUID[node.UID] = colorGenerator._colorPairForID(id).index;
    }
    data.entryColors[entry] = colorByUID[node.UID];
    data.entriesByLevel[level][nextOfLevel[level]++] = entry;
    if (entry % stepsAtOnce === 0) yield;
  }
  return data;
}

/** A sample costs what it changes of the stack before it, not the stack's depth. */
function* entriesOf(profile: MeasuredProfile): Generator<undefined, Entries> {
  const { samples, head, gcNode } = profile;
  const idToNode = new Map<number, MeasuredNode>();
  for (const node of profile.nodes) {
    idToNode.set(node.id, node);
    if (node.UID % stepsAtOnce === 0) yield;
  }
  const entries = new Entries();
  /** By level. */
  const open: OpenEntry[] = [];
  const closeFrom = (level: number, sample: number) => {
    while (open.length > level) {
      const { entry, firstSample, selfCount } = open.pop()!;
      entries.sampleCounts.set(entry, sample - firstSample);
      entries.selfCounts.set(entry, selfCount);
    }
  };

  for (let sample = 0; sample < samples.length; sample++) {
    // Innermost first. An unknown node has as few as the root.
    const newFrames: MeasuredNode[] = [];
    let shared = idToNode.get(samples[sample]) ?? head;
    for (; shared.parent && open[shared.depth]?.node !== shared; shared = shared.parent)
      newFrames.push(shared);

    // A collection has no stack of its own: it stands on the one that it has interrupted.
    if (!gcNode || newFrames.at(-1) !== gcNode) closeFrom(shared.depth + 1, sample);
    else if (open.at(-1)?.node === gcNode) newFrames.length = 0;

    for (let node = newFrames.pop(); node; node = newFrames.pop()) {
      const entry = entries.add(node, open.length, sample);
      open.push({ entry, node, firstSample: sample, selfCount: 0 });
    }
    if (open.length) open.at(-1)!.selfCount++;
    if (sample % stepsAtOnce === 0) yield;
  }
  closeFrom(0, samples.length);
  return entries;
}

function millisecondsToString(milliseconds: number): string {
  if (milliseconds === 0) return '0';
  if (milliseconds < 1000) return UIString('%.1f\u2009ms', milliseconds);
  return secondsToString(milliseconds / 1000, true);
}
