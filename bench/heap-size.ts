declare const gc: () => void;

/** For modules that run in a page. Elements of the page and what refers to them go in turns. */
export function heapSize(): number {
  for (let turn = 0; turn < 4; turn++) gc();
  return performance.memory.usedJSHeapSize;
}
