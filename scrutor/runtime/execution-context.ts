/*
 * Keeps the script contexts of one frame in sorted order and tells listeners when they change. A
 * context is inserted at the place that the comparator gives it, and lookups build on that order.
 * Navigation swaps the frame and starts with an empty list, so contexts have to be added again
 * afterwards.
 */
import { lowerBound } from '../foundation/lists.ts';
import { ParsedURL } from '../foundation/text/parsed-url.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import type { ResourceTreeFrame } from '../network/page/resource-tree-frame.ts';

export interface ExecutionContextPayload {
  id: number;
  name: string;
  /** Of the page itself, not of a script that was injected into it. */
  isPageContext: boolean;
  frameId: string;
}

/** A place where scripts run. */
export class ExecutionContext {
  constructor(
    readonly id: number,
    readonly name: string,
    readonly isMainWorldContext: boolean,
  ) {}

  /** The page's own context first, the others by name. */
  static comparator(a: ExecutionContext, b: ExecutionContext): number {
    if (a.isMainWorldContext) return -1;
    return b.isMainWorldContext ? 1 : a.name.localeCompare(b.name);
  }
}

/**
 * Both events carry the whole list, so a listener has to read the contexts from it.
 */
export interface FrameExecutionContextListEvents {
  ContextsUpdated: FrameExecutionContextList;
  ContextAdded: FrameExecutionContextList;
}

/** The contexts of one frame. */
export class FrameExecutionContextList extends VelsorObject<FrameExecutionContextListEvents> {
  static readonly EventTypes = { ContextsUpdated: 'ContextsUpdated', ContextAdded: 'ContextAdded' } as const;

  private _executionContexts: ExecutionContext[] = [];

  constructor(private _frame: ResourceTreeFrame) {
    super();
  }

  executionContexts(): readonly ExecutionContext[] {
    return this._executionContexts;
  }

  mainWorldContext(): ExecutionContext | undefined {
    // Rests on the sort order, which puts the page's own context at the front; undefined while the
    // list is empty.
    return this._executionContexts[0];
  }

  contextBySecurityOrigin(securityOrigin: string): ExecutionContext | undefined {
    // Contexts other than the page's own are matched by their name, which has to equal the origin
    // exactly.
    return this._executionContexts.find(
      context => !context.isMainWorldContext && context.name === securityOrigin,
    );
  }

  get frameId(): string {
    return this._frame.id;
  }

  get url(): string {
    return this._frame.url;
  }

  get displayName(): string {
    const { parentFrame, name, url } = this._frame;
    if (!parentFrame) return UIString('<top frame>');
    const page = new ParsedURL(url).displayName;
    if (!page) return UIString('<iframe>');
    // A frame named "ad" that shows "x.html" gives "ad( x.html )".
    return name ? `${name}( ${page} )` : page;
  }

  _frameNavigated(frame: ResourceTreeFrame): void {
    this._frame = frame;
    // A new array instead of an emptied one: whoever still holds the result of
    // `executionContexts()` keeps the old contexts.
    this._executionContexts = [];
    this.dispatchEventToListeners('ContextsUpdated', this);
  }

  /** One that is told twice is listed once. */
  _addExecutionContext(context: ExecutionContext): void {
    // Compared by id alone; a duplicate fires no event either.
    if (this._executionContexts.some(({ id }) => id === context.id)) return;
    const index = lowerBound(this._executionContexts, context, ExecutionContext.comparator);
    this._executionContexts.splice(index, 0, context);
    this.dispatchEventToListeners('ContextAdded', this);
  }
}
