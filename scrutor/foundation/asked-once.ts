import { safely } from './safely.ts';

/** Says why there is no answer, or null and the answer. */
export type Reply<Answer> = (refusal: string | null, answer?: Answer) => void;

interface Asker<Answer> {
  hear(refusal: string | null, answer?: Answer): void;
}

/**
 * A question that is sent once, however many want to know. The answer is kept; after a refusal the next to ask has
 * the question sent again. An asker that throws keeps the answer from nobody else.
 */
export class AskedOnce<Answer> {
  private _answer: Answer | undefined;
  /** There only while the question is under way. */
  private _askers: Asker<Answer>[] | undefined;
  private _sentAt = 0;

  /**
   * `_send` may reply before it returns. A reply with neither a refusal nor an answer counts as refused. When none has
   * come for longer than `_longestWait`, in ms, the next to ask has the question sent once more.
   */
  constructor(
    private readonly _send: (reply: Reply<Answer>) => void,
    private readonly _longestWait = () => Number.POSITIVE_INFINITY,
  ) {}

  /** Nothing until it has come. */
  get answer(): Answer | undefined {
    return this._answer;
  }

  /** Calls back once: at once when the answer is there, else when it has come, in the order of asking. */
  ask(callback: Reply<Answer>): void {
    if (this._answer !== undefined) callback(null, this._answer);
    else if (!this._askers) this._sendFor([{ hear: callback }]);
    else {
      this._askers.push({ hear: callback });
      // Whichever reply comes first counts.
      if (performance.now() - this._sentAt > this._longestWait()) this._sendFor(this._askers);
    }
  }

  /**
   * The answer holds no longer, and a reply that is under way counts no more. Those who wait for it are refused, and
   * may ask again at once.
   */
  forget(refusal: string): void {
    const askers = this._askers ?? [];
    this._answer = undefined;
    this._askers = undefined;
    for (const asker of askers) safely(() => asker.hear(refusal));
  }

  /** As `forget`, but for those who wait the question is sent again. */
  renew(): void {
    this._answer = undefined;
    if (this._askers) this._sendFor([...this._askers]);
  }

  private _sendFor(askers: Asker<Answer>[]): void {
    this._askers = askers;
    this._sentAt = performance.now();
    const reply: Reply<Answer> = (refusal, answer) => {
      if (this._askers !== askers) return;
      if (refusal !== null || answer === undefined) {
        this.forget(refusal || 'The reply holds no answer.');
        return;
      }
      this._askers = undefined;
      this._answer = answer;
      for (const asker of askers) safely(() => asker.hear(null, answer));
    };
    try {
      this._send(reply);
    } catch (error) {
      reply(String(error));
      throw error;
    }
  }
}
