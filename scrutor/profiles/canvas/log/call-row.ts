/*
 * Builds the table row for one call of the canvas log. Cells are made by column identifier: 0
 * gives the number, counted from 1, 1 the call written out, and any other the link to its source,
 * or nothing when no source is known. isDrawingRow takes any grid node, so it checks the class
 * before it reads the call.
 */
import { createChild } from '../../../foundation/page/elements.ts';
import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import type { Linkifier } from '../../../ui/link/linkifier.ts';
import { CanvasProfileDataGridHelper } from '../call-arguments.ts';
import type { Call } from '../trace-log.ts';

const { createCallArgumentElement } = CanvasProfileDataGridHelper;

/** One call of the log: its number, its text and where it was made. */
export class CallRow extends DataGridNode {
  /** Made once: the linkifier keeps a live location for each link. */
  private _link: HTMLElement | undefined;

  constructor(
    /** In the whole log, from 0. */
    readonly index: number,
    readonly call: Call,
    private readonly _linkifier: Linkifier,
  ) {
    super();
  }

  override createCell(columnIdentifier: string): HTMLTableCellElement {
    const cell = super.createCell(columnIdentifier);
    cell.firstElementChild!.append(this._contentOf(columnIdentifier));
    return cell;
  }

  private _contentOf(columnIdentifier: string): Node | string {
    if (columnIdentifier === '0') return String(this.index + 1);
    if (columnIdentifier === '1') return createCallText(this.call);
    const { sourceURL, lineNumber, columnNumber } = this.call;
    if (!sourceURL) return '';
    this._link ??= this._linkifier.linkifyLocation(
      sourceURL,
      Math.max(0, lineNumber - 1),
      Math.max(0, columnNumber - 1),
    );
    return this._link;
  }
}

export function isDrawingRow(row: DataGridNode): boolean {
  return row instanceof CallRow && row.call.isDrawingCall;
}

function createCallText(call: Call): HTMLElement {
  const text = document.createElement('div');
  text.className = 'canvas-call';
  createChild(text, 'span', 'canvas-function-name').textContent =
    call.functionName || `context.${call.property ?? ''}`;
  // An empty list still gives a pair of parentheses; only a call without a list can show a written
  // value.
  if (call.arguments) {
    text.append('(');
    call.arguments.forEach((argument, argumentIndex) => {
      if (argumentIndex) text.append(', ');
      // The position is kept as a property of the element, so it can be read back from there.
      text.append(Object.assign(createCallArgumentElement(argument), { argumentIndex }));
    });
    text.append(')');
  } else if (call.value) {
    text.append(' = ', createCallArgumentElement(call.value));
  }
  if (call.result) text.append(' => ', createCallArgumentElement(call.result));
  return text;
}
