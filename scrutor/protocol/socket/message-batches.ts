/** The longest that an event waits for others, in milliseconds. The first one after a pause does not wait. */
const gatherTime = 100;

/** Handing over a batch costs as much as receiving many messages, so batches are large. The page handles them in slices. */
const maxMessages = 1000;
const maxCharacters = 500_000;

/** Only an event begins like this; what begins otherwise may be a reply, and somebody waits for that. */
const eventStart = '{"method"';

/** The user waits for these: for the pause after a step, and for each frame of a mirrored screen. */
const awaitedStart = /^\{"method":\s*"(Debugger\.paused|Page\.screencastFrame)"/;

/** Gathers the backend's messages, and hands them over in their order. */
export class MessageBatches {
  private _messages: string[] = [];
  private _length = 0;
  private _timer?: ReturnType<typeof setTimeout>;
  private _lastTime = Number.NEGATIVE_INFINITY;

  constructor(private readonly _deliver: (messages: string[]) => void) {}

  add(message: string): void {
    this._messages.push(message);
    this._length += message.length;
    const isFull = this._messages.length >= maxMessages || this._length >= maxCharacters;
    if (isFull || !message.startsWith(eventStart) || awaitedStart.test(message)) this.flush();
    else this._timer ??= setTimeout(() => this.flush(), this._lastTime + gatherTime - performance.now());
  }

  flush(): void {
    clearTimeout(this._timer);
    this._timer = undefined;
    if (!this._messages.length) return;
    const messages = this._messages;
    this._messages = [];
    this._length = 0;
    this._lastTime = performance.now();
    this._deliver(messages);
  }
}
