import { Velsor } from '../../../foundation/velsor.ts';
import { Linkifier } from '../../../ui/link/linkifier.ts';
import type { TimelineCallFrame } from '../../model/timeline-event.ts';

/** Line and column count from 1; a column of 0 is the start of the line. */
export type ScriptPosition = Omit<TimelineCallFrame, 'functionName'>;

/** The links from one recording into scripts. They follow source maps and edits until `reset`. */
export class LocationLinks {
  private readonly _linkifier = new Linkifier();
  private readonly _sharedLinks = new Map<string, HTMLElement>();
  /** By address: what puts live links in the place of those that were made while no script had it. */
  private readonly _renewals = new Map<string, (() => void)[]>();

  constructor() {
    // A page that loads reports its work before its scripts.
    Velsor.debuggerModel.addEventListener('ParsedScriptSource', ({ data: { sourceURL } }) => {
      const renewals = this._renewals.get(sourceURL);
      this._renewals.delete(sourceURL);
      for (const renew of renewals ?? []) renew();
    });
  }

  /** The link stands in an element of its own, in which another may take its place. */
  create({ url, lineNumber, columnNumber }: ScriptPosition, isTabStop = true): HTMLElement {
    const holder = document.createElement('span');
    const linkify = () => {
      const line = Math.max(lineNumber - 1, 0);
      const column = Math.max(columnNumber - 1, 0);
      const link = this._linkifier.linkifyLocation(url, line, column, 'timeline-details');
      if (!isTabStop) link.tabIndex = -1;
      holder.replaceChildren(link);
    };
    linkify();
    if (!Velsor.debuggerModel.scriptsForSourceURL(url).length) {
      const renewals = this._renewals.get(url);
      if (renewals) renewals.push(linkify);
      else this._renewals.set(url, [linkify]);
    }
    return holder;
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
    this._renewals.clear();
  }
}
