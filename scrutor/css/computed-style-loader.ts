import { longestWait } from '../foundation/edit-queue.ts';
import { safely } from '../foundation/safely.ts';
import { CSSAgent } from '../protocol/agents.ts';
import { CSSStyleDeclaration } from './records/css-style-declaration.ts';

/**
 * Without a style, `wasReset` tells why: the sheets have changed while the answer was on its way, so that it is
 * worth asking again, or the backend has refused.
 */
export type ComputedStyleCallback = (style: CSSStyleDeclaration | null, wasReset: boolean) => void;

interface Question {
  askedAt: number;
  callbacks: ComputedStyleCallback[];
}

/** Several panes want the computed style of the selected node; one command serves them all, if it is answered. */
export class ComputedStyleLoader {
  private readonly _waiting = new Map<number, Question>();

  getComputedStyle(nodeId: number, callback: ComputedStyleCallback): void {
    const { askedAt = -Infinity, callbacks = [] } = this._waiting.get(nodeId) ?? {};
    callbacks.push(callback);
    if (performance.now() - askedAt < longestWait) return;
    this._waiting.set(nodeId, { askedAt: performance.now(), callbacks });
    CSSAgent.getComputedStyleForNode(nodeId, (error, payload: unknown) => {
      // A reply that comes after a reset was made after the change, and so serves those who have asked since.
      const waiting = this._waiting.get(nodeId);
      if (!waiting) return;
      this._waiting.delete(nodeId);
      const style =
        !error && Array.isArray(payload) ? CSSStyleDeclaration.parseComputedStylePayload(payload) : null;
      for (const answer of waiting.callbacks) safely(() => answer(style, false));
    });
  }

  /** The callbacks may ask again at once. */
  reset(): void {
    const waiting = [...this._waiting.values()].flatMap(question => question.callbacks);
    this._waiting.clear();
    for (const answer of waiting) safely(() => answer(null, true));
  }
}
