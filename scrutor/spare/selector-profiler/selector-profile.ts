import { CSSAgent } from '../../protocol/agents.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { isRecord, numberOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import { registrationsOf } from '../../protocol/registrations.ts';
import type { Command } from '../../protocol/signatures.ts';

/** Times are milliseconds. */
export interface SelectorProfile {
  totalTime: number;
  data: SelectorProfileEntry[];
}

export interface SelectorProfileEntry {
  selector: string;
  /** Of the style sheet; may be empty. */
  url: string;
  /** From 0. */
  lineNumber: number;
  time: number;
  /** Of the profile's total time. */
  timePercent: number;
  matchCount: number;
}

/** What the domain has beyond the registry. */
const CSS = {
  commands: {
    startSelectorProfiler: '()',
    stopSelectorProfiler: '(): profile',
  },
  events: {},
  enumerations: {},
} as const;

type Commands = typeof CSS.commands;
export type SelectorProfilerAgent = typeof CSSAgent & { [Name in keyof Commands]: Command<Commands[Name]> };

/** The agent of the `CSS` domain, which knows the profiler's commands from the first call on. */
export function selectorProfilerAgent(): SelectorProfilerAgent {
  if (!('startSelectorProfiler' in CSSAgent)) ScrutorBackend.register(registrationsOf({ CSS }));
  return CSSAgent as SelectorProfilerAgent;
}

/** None when the backend has sent no record. */
export function readSelectorProfile(payload: unknown): SelectorProfile | undefined {
  if (!isRecord(payload)) return undefined;
  const totalTime = numberOf(payload.totalTime, 0);
  const data = (recordsOf<SelectorProfileEntry>(payload.data) ?? []).map(entry => {
    const time = numberOf(entry.time, 0);
    return {
      selector: textOf(entry.selector),
      url: textOf(entry.url),
      lineNumber: numberOf(entry.lineNumber, 0),
      time,
      timePercent: totalTime ? (time * 100) / totalTime : 0,
      matchCount: numberOf(entry.matchCount, 0),
    };
  });
  return { totalTime, data };
}
