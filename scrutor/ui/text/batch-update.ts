type Method = () => void;

let level = 0;

/** What waits for the end of the outermost batch, in the order of the first requests. */
let pending = new Map<object, Set<Method>>();

/** Work that is asked for with `invokeOnceAfterBatchUpdate` waits until `endBatchUpdate`. Batches nest. */
export function startBatchUpdate(): void {
  level++;
}

export function endBatchUpdate(): void {
  if (--level > 0) return;
  const work = pending;
  pending = new Map();
  for (const [object, methods] of work) for (const method of methods) method.call(object);
}

/** Outside a batch the method is called at once; inside, once at its end however often it was asked for. */
export function invokeOnceAfterBatchUpdate<T extends object>(object: T, method: (this: T) => void): void {
  if (!level) {
    method.call(object);
    return;
  }
  const methods = pending.get(object);
  if (methods) methods.add(method);
  else pending.set(object, new Set([method]));
}
