import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { HeapSnapshotLoaderProxy } from './loader-proxy.ts';
import {
  type HeapSnapshotWorkerCall,
  type HeapSnapshotWorkerMessage,
  type HeapSnapshotWorkerReply,
  loaderClassName,
} from './messages.ts';
import type { Completion, ProxyConstructor } from './proxy-object.ts';
import type { HeapSnapshotProxy } from './snapshot-proxy.ts';
import type { HeapSnapshotWorkerWrapper } from './worker-wrapper.ts';

interface Events {
  /** At every check for long calls: whether one has been waiting since before the previous check. */
  wait: boolean;
  /** The worker is lost, and no call will be answered any more; the data says why. */
  error: string;
}

/** A call counts as long after one to two of these, in ms. */
const longCallCheckInterval = 300;

/** The page's end of the channel to one snapshot's worker, which answers every call, in order. */
export class HeapSnapshotWorkerProxy extends VelsorObject<Events> {
  private _nextObjectId = 1;
  private _nextCallId = 1;
  private readonly _callbacks = new Map<number, Completion<never>>();
  private _previousCallbacks: number[] = [];
  private _isChecking = false;
  private _checkTimer: number | undefined;
  private _isDisposed = false;

  constructor(
    private readonly _worker: HeapSnapshotWorkerWrapper,
    private readonly _eventHandler?: (eventName: string, data: unknown) => void,
  ) {
    super();
    _worker.addEventListener('message', event => this._messageReceived(event.data));
    _worker.addEventListener('error', event => this.dispatchEventToListeners('error', event.data));
  }

  /** `failed` hears of a step of the load that went wrong; nothing comes of the loader then. */
  createLoader(
    snapshotConstructorName: string,
    proxyConstructor: ProxyConstructor<HeapSnapshotProxy>,
    failed?: (error: string) => void,
  ): HeapSnapshotLoaderProxy {
    const objectId = this._nextObjectId++;
    this._post({ disposition: 'create', objectId, methodName: loaderClassName });
    return new HeapSnapshotLoaderProxy(this, objectId, snapshotConstructorName, proxyConstructor, failed);
  }

  /** Ends the worker. Nothing is called back or reported afterwards. */
  dispose(): void {
    this._worker.removeAllListeners();
    this._worker.terminate();
    this._isDisposed = true;
    clearTimeout(this._checkTimer);
  }

  disposeObject(objectId: number): void {
    this._post({ disposition: 'dispose', objectId });
  }

  callGetter<Result>(completion: Completion<Result>, objectId: number, getterName: string): void {
    this._post({ disposition: 'getter', objectId, methodName: getterName }, completion);
  }

  /**
   * The proxy can be used at once, since its calls reach the worker after this one. The completion gets it too,
   * or null when the method made no object.
   */
  callFactoryMethod<Made>(
    completion: Completion<Made | null> | undefined,
    objectId: number,
    methodName: string,
    proxyConstructor: ProxyConstructor<Made>,
    ...methodArguments: unknown[]
  ): Made {
    const newObjectId = this._nextObjectId++;
    const proxy = new proxyConstructor(this, newObjectId);
    this._post(
      { disposition: 'factory', objectId, methodName, methodArguments, newObjectId },
      completion && { ...completion, done: (isMade: boolean) => completion.done?.(isMade ? proxy : null) },
    );
    return proxy;
  }

  callMethod<Result>(
    completion: Completion<Result> | undefined,
    objectId: number,
    methodName: string,
    ...methodArguments: unknown[]
  ): void {
    this._post({ disposition: 'method', objectId, methodName, methodArguments }, completion);
  }

  /** Fires "wait" from now on, for as long as calls wait. Only calls with a completion count. */
  startCheckingForLongRunningCalls(): void {
    if (this._isChecking) return;
    this._isChecking = true;
    this._checkLongRunningCalls();
  }

  private _checkLongRunningCalls(): void {
    const hasLongCall = this._previousCallbacks.some(callId => this._callbacks.has(callId));
    this._scheduleCheck();
    this.dispatchEventToListeners('wait', hasLongCall);
  }

  private _scheduleCheck(): void {
    this._previousCallbacks = [...this._callbacks.keys()];
    this._checkTimer = this._callbacks.size
      ? window.setTimeout(() => this._checkLongRunningCalls(), longCallCheckInterval)
      : undefined;
  }

  private _post(call: Omit<HeapSnapshotWorkerCall, 'callId'>, completion?: Completion<never>): void {
    if (this._isDisposed) return;
    const callId = this._nextCallId++;
    if (completion) this._callbacks.set(callId, completion);
    if (this._isChecking && this._checkTimer === undefined) this._scheduleCheck();
    this._worker.postMessage({ callId, ...call });
  }

  private _messageReceived(message: HeapSnapshotWorkerMessage): void {
    if ('eventName' in message) {
      this._eventHandler?.(message.eventName, message.data);
      return;
    }
    const completion = this._callbacks.get(message.callId);
    this._callbacks.delete(message.callId);
    if (!message.error) completion?.done?.(message.result as never);
    else if (completion?.failed) completion.failed(message.error);
    else logFailure(message);
  }
}

function logFailure({ errorMethodName, errorCallStack = '' }: HeapSnapshotWorkerReply): void {
  if (errorMethodName) {
    Velsor.log(UIString("An error happened when a call for method '%s' was requested", errorMethodName));
  }
  Velsor.log(errorCallStack);
}
