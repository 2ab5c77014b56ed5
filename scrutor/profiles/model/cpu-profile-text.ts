import { isRecord } from '../../protocol/foreign.ts';
import type { CPUProfile } from './cpu-profile.ts';

/** In characters. Making as much text takes some 10 ms. */
const pieceLength = 1_000_000;

/**
 * What a ".cpuprofile" file holds, in pieces: `JSON.stringify` would stand still for seconds over a profile of
 * minutes, and fail where stacks are thousands of frames deep.
 */
export function* textOfProfile({ head, ...others }: CPUProfile): Generator<string> {
  let text = `${JSON.stringify(others).slice(0, -1)},"head":`;
  /** Nodes, and texts that are ready; the next one is the last. */
  const waiting: unknown[] = ['}', head];
  while (waiting.length) {
    const next = waiting.pop();
    text += typeof next === 'string' ? next : openNode(next as Record<string, unknown>, waiting);
    if (text.length < pieceLength) continue;
    yield text;
    text = '';
  }
  yield text;
}

/** Returns the text up to the node's first child; the children and what closes the node have to wait. */
function openNode(node: Record<string, unknown>, waiting: unknown[]): string {
  const { children, ...members } = node;
  if (!Array.isArray(children)) return JSON.stringify(node);
  waiting.push(']}');
  for (let at = children.length - 1; at >= 0; at--) {
    waiting.push(isRecord(children[at]) ? children[at] : JSON.stringify(children[at]));
    if (at) waiting.push(',');
  }
  const own = JSON.stringify(members).slice(0, -1);
  return `${own}${own.length > 1 ? ',' : ''}"children":[`;
}
