/*
 * Takes the types of DOM breakpoints from the protocol's enumeration, so that menu, rows and
 * checks of foreign values share one list, and labels them.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { DOMDebuggerAgent } from '../../protocol/agents.ts';

export type DOMBreakpointType = (typeof domBreakpointTypes)[number];

/** In the order of the menu. */
export const domBreakpointTypes = Object.values(DOMDebuggerAgent.DOMBreakpointType);

export const domBreakpointLabels: Record<DOMBreakpointType, string> = {
  'subtree-modified': UIString('Subtree modified'),
  'attribute-modified': UIString('Attribute modified'),
  'node-removed': UIString('Node removed'),
};
