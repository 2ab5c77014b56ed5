import { Linkifier } from '../../../ui/link/linkifier.ts';
import type { TimelineCallFrame } from '../../model/timeline-event.ts';

/** Line and column count from 1; a column of 0 is the start of the line. */
export type ScriptPosition = Omit<TimelineCallFrame, 'functionName'>;

/** The links from one recording into scripts. They follow source maps and edits until `reset`. */
export class LocationLinks {
  private readonly _linkifier = new Linkifier();
  private readonly _sharedLinks = new Map<string, HTMLElement>();

  create({ url, lineNumber, columnNumber }: ScriptPosition): HTMLElement {
    const line = Math.max(lineNumber - 1, 0);
    const column = Math.max(columnNumber - 1, 0);
    return this._linkifier.linkifyLocation(url, line, column, 'timeline-details');
  }

  /** One link for all who ask about that position: to read its text from, not to show. */
  shared(position: ScriptPosition): HTMLElement {
    const key = `${position.lineNumber}:${position.columnNumber}:${position.url}`;
    let link = this._sharedLinks.get(key);
    if (!link) {
      link = this.create(position);
      this._sharedLinks.set(key, link);
    }
    return link;
  }

  reset(): void {
    this._linkifier.reset();
    this._sharedLinks.clear();
  }
}
