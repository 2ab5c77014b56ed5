import { formatLocalized } from '../../foundation/text/ui-string.ts';
import { isRecord, numberOf, oneOf } from '../../protocol/foreign.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { linkifyNodeById } from '../node-labels.ts';
import { type DOMBreakpointType, domBreakpointLabels, domBreakpointTypes } from './dom-breakpoint-types.ts';

/** Why the page has paused at a DOM breakpoint. */
export interface DOMPause {
  /** The node that carries the breakpoint. */
  nodeId: number;
  type: DOMBreakpointType | undefined;
  /** Of a modified subtree: whether it has gained a node or lost one. */
  insertion: boolean;
  /** Of a modified subtree: the parent of the new node, or the removed node. */
  targetNode: unknown;
}

export function domPauseOf(auxData: unknown): DOMPause {
  const { nodeId, type, insertion, targetNode } = isRecord(auxData)
    ? auxData
    : ({} as Record<string, unknown>);
  return {
    nodeId: numberOf(nodeId, 0),
    type: oneOf(type, domBreakpointTypes),
    insertion: Boolean(insertion),
    targetNode,
  };
}

/** A sentence with links to the nodes. For a modified subtree it waits for the backend to name the target. */
export function describeDOMPause(pause: DOMPause, callback: (element: HTMLElement) => void): void {
  if (pause.type !== 'subtree-modified') {
    callback(sentenceFor(pause, undefined));
    return;
  }
  const target = RemoteObject.fromPayload(pause.targetNode);
  target.pushNodeToFrontend(targetNodeId => {
    if (targetNodeId) target.release();
    callback(sentenceFor(pause, targetNodeId));
  });
}

function sentenceFor(pause: DOMPause, targetNodeId: number | undefined): HTMLElement {
  const substitutions = [
    pause.type ? domBreakpointLabels[pause.type] : '',
    linkifyNodeById(pause.nodeId),
    targetNodeId ? linkifyNodeById(targetNodeId) : '',
  ];
  const element = document.createElement('span');
  formatLocalized(
    templateFor(pause, targetNodeId),
    substitutions,
    { s: part => part },
    element,
    (span, part) => {
      span.append(part);
      return span;
    },
  );
  return element;
}

function templateFor({ nodeId, type, insertion }: DOMPause, targetNodeId: number | undefined): string {
  if (type !== 'subtree-modified') return 'Paused on a "%s" breakpoint set on %s.';
  if (!insertion) return 'Paused on a "%s" breakpoint set on %s, because its descendant %s was removed.';
  return targetNodeId === nodeId
    ? 'Paused on a "%s" breakpoint set on %s, because a new child was added to that node.'
    : 'Paused on a "%s" breakpoint set on %s, because a new child was added to its descendant %s.';
}
