/** A table from event name to the data that the event carries. */
export type EventTable = object;

/** What a listener receives. */
export class VelsorEvent<Data = unknown> {
  defaultPrevented = false;
  _stoppedPropagation = false;

  constructor(
    readonly target: VelsorObject<never>,
    readonly type: string,
    readonly data: Data,
  ) {}

  /** The listeners after the current one are not called in this dispatch. */
  stopPropagation(): void {
    this._stoppedPropagation = true;
  }

  preventDefault(): void {
    this.defaultPrevented = true;
  }

  consume(preventDefault?: boolean): void {
    this.stopPropagation();
    if (preventDefault) this.preventDefault();
  }
}

export type Listener<Data> = (event: VelsorEvent<Data>) => void;

interface Entry {
  listener: Listener<never>;
  thisObject: unknown;
}

/**
 * The base of everything that fires events. `Events` maps each event's name to its data, so a wrong name
 * or a wrong use of `data` does not compile.
 *
 * Dispatch is synchronous and walks a copy of the list: listeners may add, remove and dispatch meanwhile.
 */
export class VelsorObject<Events extends EventTable = Record<string, unknown>> {
  /** Absent until somebody listens: requests, rows and resources are many, their listeners few. */
  declare _listeners?: Map<string, Entry[]>;

  /** A pair that is added twice is called twice. */
  addEventListener<Type extends keyof Events & string>(
    eventType: Type,
    listener: Listener<Events[Type]>,
    thisObject?: unknown,
  ): void {
    if (!listener) {
      console.assert(false, 'addEventListener without a listener');
      return;
    }
    this._listeners ??= new Map();
    const entry: Entry = { listener, thisObject: thisObject ?? undefined };
    const entries = this._listeners.get(eventType);
    if (entries) entries.push(entry);
    else this._listeners.set(eventType, [entry]);
  }

  /** Removes every occurrence of the pair; without a listener, every entry of the receiver. */
  removeEventListener<Type extends keyof Events & string>(
    eventType: Type,
    listener: Listener<Events[Type]> | undefined,
    thisObject?: unknown,
  ): void {
    console.assert(listener, 'removeEventListener without a listener');
    const entries = this._listeners?.get(eventType);
    if (!entries) return;
    const receiver = thisObject ?? undefined;
    const kept = entries.filter(entry =>
      listener
        ? entry.listener !== listener || entry.thisObject !== receiver
        : receiver === undefined || entry.thisObject !== receiver,
    );
    if (kept.length) this._listeners!.set(eventType, kept);
    else this._listeners!.delete(eventType);
  }

  removeAllListeners(): void {
    delete this._listeners;
  }

  hasEventListeners(eventType: keyof Events & string): boolean {
    return this._listeners?.has(eventType) ?? false;
  }

  /** Whether a listener prevented the default. Without listeners this costs one look-up. */
  dispatchEventToListeners<Type extends keyof Events & string>(
    eventType: Type,
    ...eventData: undefined extends Events[Type] ? [eventData?: Events[Type]] : [eventData: Events[Type]]
  ): boolean;
  dispatchEventToListeners(eventType: string, eventData?: unknown): boolean {
    const entries = this._listeners?.get(eventType);
    if (!entries) return false;
    const event = new VelsorEvent(this as unknown as VelsorObject<never>, eventType, eventData);
    for (const entry of [...entries]) {
      entry.listener.call(entry.thisObject, event as VelsorEvent<never>);
      if (event._stoppedPropagation) break;
    }
    return event.defaultPrevented;
  }
}

/** For announcements that belong to no model; each sender declares its own. */
// biome-ignore lint/suspicious/noEmptyInterface: the senders fill it in by declaration merging
export interface Notifications {}

export const notifications = new VelsorObject<Notifications>();
