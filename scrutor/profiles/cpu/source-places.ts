import { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Linkifier } from '../../ui/link/linkifier.ts';
import type { MeasuredNode } from '../model/measured-profile.ts';

function hasScript(node: MeasuredNode): boolean {
  return node.scriptId !== '0';
}

/** Null for a function without a place. */
export function linkToSource(node: MeasuredNode, linkifier: Linkifier): HTMLElement | null {
  if (!hasScript(node)) return null;
  const className = 'profile-node-file cut-at-start';
  const location = rawLocationOf(node);
  if (location) return linkifier.linkifyRawLocation(location, className);
  return node.url ? linkifier.linkifyLocation(node.url, ...positionOf(node), className) : null;
}

/** Does nothing when the page no longer has the function's script. */
export function showSource(node: MeasuredNode): void {
  const location = rawLocationOf(node);
  const uiLocation = location && Velsor.debuggerModel.rawLocationToUILocation(location);
  if (uiLocation) Velsor.scrutorView.showPanel('sources', panel => panel.showUILocation(uiLocation));
}

/** In a profile from a file, the script's id may belong to another script in this session. The address decides then. */
function rawLocationOf(node: MeasuredNode): DebuggerLocation | null {
  const { debuggerModel } = Velsor;
  const script = debuggerModel.scriptForId(node.scriptId);
  if (script && (!node.url || script.sourceURL === node.url))
    return new DebuggerLocation(node.scriptId, ...positionOf(node));
  return node.url ? debuggerModel.createRawLocationByURL(node.url, ...positionOf(node)) : null;
}

/** Counted from 0. */
function positionOf({ lineNumber, columnNumber }: MeasuredNode): [line: number, column: number] {
  return [Math.max(lineNumber - 1, 0), Math.max(columnNumber - 1, 0)];
}
