/*
 * Turns messages into calls on objects that live in the worker, which the page knows only by
 * number. An object enters the table through a "create" or "factory" call, and later calls find it
 * by its id until "dispose" removes it. Calls run synchronously, so events sent during one go out
 * before its reply.
 */
import type {
  HeapSnapshotWorkerCall,
  HeapSnapshotWorkerMessage,
  HeapSnapshotWorkerReply,
} from '../channel/messages.ts';

/**
 * With `never[]` a class with any constructor fits, but it has to be cast before it can be called
 * with arguments.
 */
export type WorkerClass = new (...constructorArguments: never[]) => object;

/** The classes that the page may name: the loader, and the kinds of snapshot that it can build. */
export type ClassTable = ReadonlyMap<string, WorkerClass>;

type CreatedByPage = new (dispatcher: HeapSnapshotWorkerDispatcher) => object;

/** The worker's end of the channel: keeps the objects that the page has asked for, and runs its calls on them. */
export class HeapSnapshotWorkerDispatcher {
  private readonly _objects = new Map<number, object>();

  constructor(
    private readonly _classes: ClassTable,
    private readonly _postMessage: (message: HeapSnapshotWorkerMessage) => void,
  ) {}

  /** Posts one reply, whatever becomes of the call. */
  dispatchMessage({ data: call }: { data: HeapSnapshotWorkerCall }): void {
    const reply: HeapSnapshotWorkerReply = { callId: call.callId };
    try {
      const result = this._run(call);
      // A call without a result is answered with its `callId` alone.
      if (result !== undefined) reply.result = result;
    } catch (thrown) {
      const error = thrown instanceof Error ? thrown : new Error(String(thrown));
      // An error with an empty message is reported by its name, so that the reply still shows a
      // failure.
      reply.error = error.message || error.name;
      reply.errorCallStack = error.stack ?? '';
      if (call.methodName) reply.errorMethodName = call.methodName;
    }
    this._postMessage(reply);
  }

  sendEvent(eventName: string, data: unknown): void {
    this._postMessage({ eventName, data });
  }

  findClass(name: string): WorkerClass {
    const found = this._classes.get(name);
    if (!found) throw new Error(`No class is named ${name}`);
    return found;
  }

  private _run(call: HeapSnapshotWorkerCall): unknown {
    const { objectId, methodName = '' } = call;
    switch (call.disposition) {
      case 'create':
        // Here `methodName` carries the name of a class. If the constructor throws, nothing is
        // stored under the id.
        this._objects.set(objectId, new (this.findClass(methodName) as CreatedByPage)(this));
        return;
      case 'dispose':
        // An unknown id is no error here, unlike in the calls that go through `_objectOf`.
        this._objects.delete(objectId);
        return;
      case 'getter':
        return Reflect.get(this._objectOf(call), methodName);
      case 'factory': {
        const made = this._callMethod(call);
        // The page gets only whether an object was made; the object itself stays here, under the
        // id that the page chose.
        if (typeof made !== 'object' || !made) return false;
        this._objects.set(call.newObjectId!, made);
        return true;
      }
      case 'method':
        return this._callMethod(call);
    }
  }

  private _callMethod(call: HeapSnapshotWorkerCall): unknown {
    const { methodName = '', methodArguments = [] } = call;
    const object = this._objectOf(call);
    const method: unknown = Reflect.get(object, methodName);
    if (typeof method !== 'function') throw new Error(`${methodName} is no method`);
    // `Reflect.get` returns the bare function, so the object has to be passed along as `this`.
    return method.apply(object, methodArguments);
  }

  private _objectOf({ objectId }: HeapSnapshotWorkerCall): object {
    const object = this._objects.get(objectId);
    if (!object) throw new Error(`No object has the id ${objectId}`);
    return object;
  }
}
