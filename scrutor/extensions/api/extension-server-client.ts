import { type Command, pageHasGone, type Reply, type ServerMessage } from '../messages.ts';
import { listenForGood } from './listen-for-good.ts';

type Request = { command: Command } & Record<string, unknown>;

/** The page's end of the channel. It checks nothing that it sends: that is up to the server. */
export class ExtensionServerClient {
  private readonly _port: MessagePort;
  private readonly _callbacks = new Map<number, (result: never) => void>();
  private readonly _handlers = new Map<string, (message: never) => void>();
  private _lastRequestId = 0;
  private _lastObjectId = 0;

  /** Requests wait in the channel until the front-end has accepted it. If it does not, nothing is ever heard. */
  constructor(private readonly _injectedScriptId: unknown) {
    this.registerHandler<Reply>('callback', reply => this._onCallback(reply));
    const { port1, port2 } = new MessageChannel();
    this._port = port1;
    this._port.onmessage = event => this._onMessage(event);
    window.parent.postMessage('registerExtension', '*', [port2]);
    listenForGood(window, 'pagehide', () => this._port.postMessage(pageHasGone));
    listenForGood(window, 'message', event => {
      const { data, ports } = event as MessageEvent;
      if (frameThatRegisters(event as MessageEvent)) window.parent.postMessage(data, '*', [...ports]);
    });
  }

  /** Only a request with a callback gets a reply. */
  sendRequest<Result>(message: Request, callback?: (result: Result) => void): void {
    const wantsReply = typeof callback === 'function';
    this._port.postMessage(
      wantsReply ? { ...message, requestId: this._registerCallback(callback) } : message,
    );
  }

  hasHandler(command: string): boolean {
    return this._handlers.has(command);
  }

  registerHandler<Message extends ServerMessage>(
    command: Message['command'],
    handler: (message: Message) => void,
  ): void {
    this._handlers.set(command, handler);
  }

  unregisterHandler(command: string): void {
    this._handlers.delete(command);
  }

  /** Unique among all pages as long as the host gives each another identifier. */
  nextObjectId(): string {
    return `${this._injectedScriptId}_${++this._lastObjectId}`;
  }

  private _registerCallback(callback: (result: never) => void): number {
    this._callbacks.set(++this._lastRequestId, callback);
    return this._lastRequestId;
  }

  private _onCallback({ requestId, result }: Reply): void {
    const callback = this._callbacks.get(requestId);
    this._callbacks.delete(requestId);
    callback?.(result as never);
  }

  private _onMessage({ data }: MessageEvent<ServerMessage>): void {
    this._handlers.get(data.command)?.(data as never);
  }
}

/** The host runs the API in all frames of the origin, and one within this page takes it for the front-end. */
export function frameThatRegisters({ data, origin, source }: MessageEvent): Window | undefined {
  // All strangers without an origin have "null" in common.
  const isOwn = origin === location.origin && origin !== 'null';
  // A page in a window of its own is its own parent.
  return data === 'registerExtension' && isOwn && source !== window ? (source as Window) : undefined;
}
