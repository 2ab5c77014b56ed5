/** The browser reports tasks from 50 ms on. */
export class LongestTask {
  private _longest = 0;
  private readonly _observer = new PerformanceObserver(list => this._note(list.getEntries()));

  constructor() {
    this._observer.observe({ type: 'longtask' });
  }

  take(): number {
    // Entries may be queued that the callback hasn't received yet; without this they would count
    // towards the next call. Taking also resets the maximum, so 0 means no long task since.
    this._note(this._observer.takeRecords());
    const longest = this._longest;
    this._longest = 0;
    return longest;
  }

  stop(): void {
    this._observer.disconnect();
  }

  private _note(entries: PerformanceEntryList): void {
    for (const { duration } of entries) this._longest = Math.max(this._longest, duration);
  }
}
