import type { CPUProfile, CPUProfileNode } from '../model/cpu-profile.ts';

/**
 * A profile with one sample of 1 ms for each stack. A stack is its functions' names from the outermost on, with
 * blanks between them; "gc" is the collector. `members` are those of a function's nodes, by its name.
 */
export function profileOf(
  stacks: string[],
  members: Record<string, Partial<CPUProfileNode>> = {},
): CPUProfile {
  const names: string[] = [];
  let lastId = 0;
  const createNode = (name: string): CPUProfileNode => ({
    id: ++lastId,
    callUID: names.indexOf(name) + 1 || names.push(name),
    functionName: name,
    scriptId: '0',
    url: '',
    lineNumber: 0,
    columnNumber: 0,
    hitCount: 0,
    deoptReason: '',
    children: [],
    ...members[name],
  });
  const head = createNode('(root)');
  const samples = stacks.map(stack => {
    let node = head;
    for (const word of stack.split(' ').filter(Boolean)) {
      const name = word === 'gc' ? '(garbage collector)' : word;
      const { children } = node;
      node =
        children.find(child => child.functionName === name) ?? children[children.push(createNode(name)) - 1];
    }
    node.hitCount++;
    return node.id;
  });
  return { head, startTime: 0, endTime: stacks.length / 1000, samples };
}

/** The stack repeated that many times, for `profileOf`. */
export function times(count: number, stack: string): string[] {
  return new Array(count).fill(stack);
}
