const { port1: outside, port2: inside } = new MessageChannel();
const waiting: (() => void)[] = [];
inside.onmessage = () => waiting.shift()!();

/**
 * Runs the function in a task of its own, in the order of the calls. Unlike a timer this keeps its pace
 * while the tab is in the background.
 */
export function postTask(task: () => void): void {
  waiting.push(task);
  outside.postMessage(undefined);
}
