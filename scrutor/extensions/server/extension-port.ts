import { safely } from '../../foundation/safely.ts';
import { pageHasGone, type ServerMessage } from '../messages.ts';

export interface RegisteredExtension {
  origin: string;
  /** May be empty. */
  name: string;
}

/** The front-end's end of the channel to one page. */
export class ExtensionPort {
  private readonly _waiting: unknown[] = [];
  private _holds = 0;
  private _hasGone = false;
  private readonly _farewells: (() => void)[] = [];

  /** `_receive` gets the page's messages in their order. */
  constructor(
    private readonly _port: MessagePort,
    readonly extension: RegisteredExtension,
    private readonly _receive: (message: unknown, port: ExtensionPort) => void,
  ) {
    _port.onmessage = ({ data }) => {
      if (data === pageHasGone) {
        this._end();
        return;
      }
      this._waiting.push(data);
      this._deliver();
    };
  }

  /** For what an extension has only as long as the page that has asked for it. */
  whenGone(callback: () => void): void {
    if (this._hasGone) callback();
    else this._farewells.push(callback);
  }

  private _end(): void {
    this._hasGone = true;
    this._waiting.length = 0;
    for (const callback of this._farewells.splice(0)) safely(callback);
  }

  post(message: ServerMessage): void {
    this._port.postMessage(message);
  }

  /** Keeps the page's messages back until the function that it returns is called. */
  hold(): () => void {
    this._holds++;
    return () => {
      this._holds--;
      this._deliver();
    };
  }

  private _deliver(): void {
    while (!this._holds && this._waiting.length) {
      // A hold that ends within the message must not deliver the next from in there.
      this._holds++;
      this._receive(this._waiting.shift(), this);
      this._holds--;
    }
  }
}
