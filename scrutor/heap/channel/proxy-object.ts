/*
 * Ties a page-side object to one object of the worker by its id, and lets subclasses name only
 * members that `Remote` declares, with arguments and results checked against it. Each call adds
 * the id and goes on to the worker proxy, which holds the completion until the reply comes.
 * Nothing waits here.
 */
import type { HeapSnapshotWorkerProxy } from './worker-proxy.ts';

/** What waits for a call's reply. A failure that nobody waits for is logged. */
export interface Completion<Result> {
  done?: (result: Result) => void;
  failed?: (error: string) => void;
}

export type ProxyConstructor<Made> = new (worker: HeapSnapshotWorkerProxy, objectId: number) => Made;

type ArgumentsOf<Method> = Method extends (...methodArguments: infer Arguments) => unknown
  ? Arguments
  : never;
/**
 * With `never` as the parameters, a method with any parameter list matches.
 */
type ResultOf<Method> = Method extends (...methodArguments: never) => infer Result ? Result : never;

/** Stands on the page for one object of the worker, whose members `Remote` describes. */
export class HeapSnapshotProxyObject<Remote> {
  constructor(
    readonly worker: HeapSnapshotWorkerProxy,
    protected readonly _objectId: number,
  ) {}

  /** The worker forgets the object. */
  dispose(): void {
    // Only posts a message. The proxy is not marked, so a later call through it is still sent, and
    // fails in the worker.
    this.worker.disposeObject(this._objectId);
  }

  disposeWorker(): void {
    this.worker.dispose();
  }

  /**
   * Returns before the worker has run the method, so the proxy exists even when `completion` later
   * gets null.
   */
  protected callFactoryMethod<Name extends keyof Remote & string, Made>(
    completion: Completion<Made | null> | undefined,
    methodName: Name,
    proxyConstructor: ProxyConstructor<Made>,
    ...methodArguments: ArgumentsOf<Remote[Name]>
  ): Made {
    const { worker, _objectId } = this;
    return worker.callFactoryMethod(completion, _objectId, methodName, proxyConstructor, ...methodArguments);
  }

  protected callGetter<Name extends keyof Remote & string>(
    completion: Completion<Remote[Name]>,
    getterName: Name,
  ): void {
    this.worker.callGetter(completion, this._objectId, getterName);
  }

  protected callMethod<Name extends keyof Remote & string>(
    completion: Completion<ResultOf<Remote[Name]>> | undefined,
    methodName: Name,
    ...methodArguments: ArgumentsOf<Remote[Name]>
  ): void {
    this.worker.callMethod(completion, this._objectId, methodName, ...methodArguments);
  }
}
