import type { BodyRecord, Report } from '../messages.ts';
import type { Command, Reply } from '../window/answers.ts';

/** Where the traffic of a window comes from. */
export interface Source {
  /** The window is ready: from now on it may hear events. */
  open(report: Report): void;
  close(report: Report): void;
  body(requestId: string): BodyRecord | undefined;
  /** A source that knows more than traffic answers before the phone does; undefined leaves it to the phone. */
  answer?(command: Command): Reply | Promise<Reply> | undefined;
}
