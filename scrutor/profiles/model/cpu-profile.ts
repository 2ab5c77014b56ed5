import { isRecord, type Unread } from '../../protocol/foreign.ts';

/**
 * A CPU profile as the backend sends it and as a ".cpuprofile" file holds it. It is never changed, so that it can
 * be saved as it came. Only the root and the two times are known to be there: `MeasuredProfile` reads the rest.
 */
export interface CPUProfile {
  /** Stands for no function; its children are the outermost frames. */
  readonly head: Unread<CPUProfileNode>;
  /** In seconds. */
  readonly startTime: number;
  readonly endTime: number;
  /** For each sample, the id of the node that was on top of the stack. */
  readonly samples?: number[];
}

export interface CPUProfileNode {
  /** Unique within the profile. */
  id: number;
  /** The same in all nodes of one function. */
  callUID: number;
  /** What is no function of the page stands in parentheses: "(idle)", "(program)", "(garbage collector)". */
  functionName: string;
  /** "0" without a script. */
  scriptId: string;
  url: string;
  /** From 1; 0 when it is not known. */
  lineNumber: number;
  columnNumber: number;
  /** In how many samples the node was on top of the stack. */
  hitCount: number;
  /** Why the function was not optimised; empty or "no reason" when it was. */
  deoptReason: string;
  children: CPUProfileNode[];
}

export function isCPUProfile(value: unknown): value is CPUProfile {
  if (!isRecord(value)) return false;
  const { head, startTime, endTime } = value;
  return isRecord(head) && !Array.isArray(head) && Number.isFinite(startTime) && Number.isFinite(endTime);
}
