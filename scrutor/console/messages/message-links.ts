import { CSSLocation } from '../../css/records/css-location.ts';
import { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { CallFrame } from '../../runtime/console/console-message.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import { linkifyResourceAsNode } from '../../ui/link/links.ts';

export const linkClass = 'console-message-url';
const placeClass = `${linkClass} cut-at-start`;

/** Makes the links of all messages; the view resets it when the console is cleared. */
export const messageLinkifier = new Linkifier();

/** Line and column count from 1, as the backend has them in messages. */
export function linkToLine(url: string, line: number, column: number): HTMLElement {
  return messageLinkifier.linkifyLocation(url, fromZero(line), fromZero(column), placeClass);
}

/** As `linkToLine`, for a place in a style sheet. */
export function linkToStyleLine(url: string, line: number, column: number): HTMLElement {
  const [styleSheetId] = Velsor.cssModel.styleSheetIdsForURL(url);
  const location = new CSSLocation(url, fromZero(line), fromZero(column));
  return messageLinkifier.linkifyCSSLocation(styleSheetId, location, placeClass)!;
}

/**
 * A row may first be drawn long after its page has gone, when the script's id means nothing or another script:
 * the link is a plain one then, and there is none for a frame without an address.
 */
export function linkToFrame({ scriptId, url, lineNumber, columnNumber }: CallFrame): HTMLElement | undefined {
  const location = new DebuggerLocation(scriptId, fromZero(lineNumber), fromZero(columnNumber));
  if (Velsor.debuggerModel.scriptForId(scriptId)?.sourceURL === url) {
    return messageLinkifier.linkifyRawLocation(location, placeClass)!;
  }
  if (!url) return undefined;
  const link = linkifyResourceAsNode(url, location.lineNumber, placeClass);
  link.columnNumber = location.columnNumber;
  return link;
}

function fromZero(position: number): number {
  return Math.max(position - 1, 0);
}
