import type { LogEntry, LogLevel } from './messages.ts';

/** Entries kept for a window that starts to listen later. */
const capacity = 1000;

/** What the phone does, as entries of its log. */
export class Journal {
  readonly #entries: LogEntry[] = [];
  /** Entries that have been dropped, so that positions stay valid. */
  #dropped = 0;

  write(level: LogLevel, tag: string, text: string): void {
    this.#entries.push({ level, time: timeOfDay(new Date()), pid: process.pid, tid: process.pid, tag, text });
    if (this.#entries.length <= capacity) return;
    this.#entries.shift();
    this.#dropped++;
  }

  /** The entries from `position` on, and the position to ask for next. */
  since(position: number): { entries: LogEntry[]; next: number } {
    const entries = this.#entries.slice(Math.max(0, position - this.#dropped));
    return { entries, next: this.#dropped + this.#entries.length };
  }
}

/** "12-24 18:05:09.123" */
function timeOfDay(date: Date): string {
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
  return local.toISOString().slice(5, 23).replace('T', ' ');
}
