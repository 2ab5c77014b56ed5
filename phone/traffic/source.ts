import type { BodyRecord, Report } from '../messages.ts';

/** Where the traffic of a window comes from. */
export interface Source {
  /** The window is ready: from now on it may hear events. */
  open(report: Report): void;
  close(report: Report): void;
  body(requestId: string): BodyRecord | undefined;
}
