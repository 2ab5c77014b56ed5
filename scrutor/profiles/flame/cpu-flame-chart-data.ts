import { secondsToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { MeasuredNode, MeasuredProfile } from '../model/measured-profile.ts';
import type { ColorGenerator } from './color-generator.ts';
import type {
  FlameChartDataProvider,
  FlameChartEntryInfoRow,
  FlameChartTimelineData,
} from './flame-chart-data.ts';

export interface CPUTimelineData extends FlameChartTimelineData {
  entryNodes: MeasuredNode[];
  entrySelfTimes: Float32Array;
}

/** A stretch of samples in which one node stood at one level. */
interface ChartEntry {
  node: MeasuredNode;
  level: number;
  firstSample: number;
  sampleCount: number;
  /** Those in which it was the innermost frame. */
  selfCount: number;
}

/** So that a profile with little activity does not fill the overview's height. */
const leastStackDepth = 5;

/** The samples of a CPU profile as the bars of a flame chart. */
export class CPUFlameChartDataProvider implements FlameChartDataProvider<MeasuredNode> {
  private _timelineData: CPUTimelineData | undefined;

  constructor(private readonly _profile: MeasuredProfile) {}

  timelineData(colorGenerator: ColorGenerator): CPUTimelineData | null {
    const { samples, head } = this._profile;
    if (!samples.length || !head.totalTime) return null;
    this._timelineData ??= calculateTimelineData(this._profile, colorGenerator);
    return this._timelineData;
  }

  /** The first two times are those of this one bar; the aggregated ones are its node's in the whole profile. */
  prepareHighlightedEntryInfo(entryIndex: number): FlameChartEntryInfoRow[] | null {
    const data = this._timelineData;
    const node = data?.entryNodes[entryIndex];
    if (!node) return null;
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
    return this._timelineData!.entryNodes[entryIndex];
  }
}

function calculateTimelineData(profile: MeasuredProfile, colorGenerator: ColorGenerator): CPUTimelineData {
  const entries = entriesOf(profile);
  const interval = profile.samplingIntervalMs;
  const { length } = entries;
  const data: CPUTimelineData = {
    maxStackDepth: leastStackDepth,
    totalTime: profile.head.totalTime,
    entryNodes: entries.map(({ node }) => node),
    entryTitles: entries.map(({ node }) => node.functionName),
    entryLevels: new Uint16Array(length),
    entryOffsets: new Float32Array(length),
    entryTotalTimes: new Float32Array(length),
    entrySelfTimes: new Float32Array(length),
    entryDeoptFlags: new Uint8Array(length),
    colorEntryIndexes: [],
  };
  const colorIndexByUID = new Int32Array(profile.nodes.length).fill(-1);
  entries.forEach(({ node, level, firstSample, sampleCount, selfCount }, index) => {
    data.maxStackDepth = Math.max(data.maxStackDepth, level + 1);
    data.entryLevels[index] = level;
    data.entryOffsets[index] = firstSample * interval;
    data.entryTotalTimes[index] = sampleCount * interval;
    data.entrySelfTimes[index] = selfCount * interval;
    data.entryDeoptFlags[index] = node.deoptReason ? 1 : 0;
    if (colorIndexByUID[node.UID] < 0) {
      const id = `${node.functionName}:${node.url}:${node.lineNumber}`;
      colorIndexByUID[node.UID] = colorGenerator._colorPairForID(id).index;
    }
    const colorIndex = colorIndexByUID[node.UID];
    data.colorEntryIndexes[colorIndex] ??= [];
    data.colorEntryIndexes[colorIndex].push(index);
  });
  return data;
}

/** A sample costs what it changes of the stack before it, not the stack's depth. */
function entriesOf(profile: MeasuredProfile): ChartEntry[] {
  const { samples, head, gcNode } = profile;
  const idToNode = profile.buildIdToNodeMap();
  const entries: ChartEntry[] = [];
  /** By level. */
  const open: ChartEntry[] = [];
  const closeFrom = (level: number, sample: number) => {
    while (open.length > level) {
      const entry = open.pop()!;
      entry.sampleCount = sample - entry.firstSample;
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
      const entry = { node, level: open.length, firstSample: sample, sampleCount: 0, selfCount: 0 };
      entries.push(entry);
      open.push(entry);
    }
    if (open.length) open.at(-1)!.selfCount++;
  }
  closeFrom(0, samples.length);
  return entries;
}

function millisecondsToString(milliseconds: number): string {
  if (milliseconds === 0) return '0';
  if (milliseconds < 1000) return UIString('%.1f\u2009ms', milliseconds);
  return secondsToString(milliseconds / 1000, true);
}
