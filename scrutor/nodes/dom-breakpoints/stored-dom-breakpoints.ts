import { type StoredDOMBreakpoint, settings } from '../../foundation/settings/settings.ts';
import { isRecord } from '../../protocol/foreign.ts';

export type PageBreakpoint = Omit<StoredDOMBreakpoint, 'url'>;

/**
 * The stored breakpoints of one page, for the life of one document. Until its node has been found, a stored
 * breakpoint is in no list, and a save must not take that for its removal.
 */
export class StoredDOMBreakpoints {
  private _unresolved: StoredDOMBreakpoint[];

  constructor(private readonly _url: string) {
    this._unresolved = allStored().filter(({ url, path }) => url === _url && typeof path === 'string');
  }

  /** Those whose node has not been found yet, each once. */
  unresolvedPaths(): string[] {
    return [...new Set(this._unresolved.map(breakpoint => breakpoint.path))];
  }

  /** Hands over the breakpoints of the path; from now on only the list keeps them. */
  take(path: string): PageBreakpoint[] {
    const taken = this._unresolved.filter(breakpoint => breakpoint.path === path);
    this._unresolved = this._unresolved.filter(breakpoint => breakpoint.path !== path);
    return taken;
  }

  /** A listed breakpoint takes the place of a stored one of its path and type. */
  save(listed: PageBreakpoint[]): void {
    const url = this._url;
    this._unresolved = this._unresolved.filter(
      stored => !listed.some(({ path, type }) => path === stored.path && type === stored.type),
    );
    settings.domBreakpoints.set([
      ...allStored().filter(breakpoint => breakpoint.url !== url),
      ...this._unresolved,
      ...listed.map(breakpoint => ({ url, ...breakpoint })),
    ]);
  }
}

function allStored(): StoredDOMBreakpoint[] {
  return settings.domBreakpoints.get().filter(breakpoint => isRecord(breakpoint));
}
