import { UIString } from '../../../foundation/text/ui-string.ts';
import { DataGrid } from '../../../grids/table/data-grid.ts';
import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import { Linkifier } from '../../../ui/link/linkifier.ts';
import type { TraceLog } from '../trace-log.ts';
import { CallRow, isDrawingRow } from './call-row.ts';

/**
 * The calls of a trace log as a tree, and the steps through it. A frame holds groups; a group holds one drawing
 * call and the calls that lead up to it. Calls behind the last drawing call stay with it until another comes.
 */
export class CallLog {
  readonly grid = new DataGrid([
    { title: '#', width: '9%', wholeTexts: ['99999'], align: 'right' },
    { title: UIString('Call'), disclosure: true },
    { title: UIString('Location'), width: '22%', align: 'right' },
  ]);
  private readonly _linkifier = new Linkifier();
  /** The frame whose last call has not come yet. */
  private _openFrame: DataGridNode | undefined;
  /** Groups are numbered on across frames. */
  private _groupCount = 0;

  constructor() {
    this.grid.element.classList.add('canvas-call-log');
  }

  append({ calls, startOffset }: TraceLog): void {
    let run: CallRow[] = [];
    calls.forEach((call, at) => {
      run.push(new CallRow(startOffset + at, call, this._linkifier));
      if (!call.isDrawingCall && !call.isFrameEndCall && at < calls.length - 1) return;
      this._appendRun(run);
      run = [];
    });
  }

  /** A log of one frame needs no row for it. The selected call stays the same. */
  flattenSingleFrame(): void {
    const root = this.grid.rootNode;
    if (root.children.length !== 1) return;
    const [frame] = root.children;
    const groups = frame.children;
    const selected = this.grid.selectedNode;
    frame.removeChildren();
    root.removeChild(frame);
    for (const group of groups) root.appendChild(group);
    // A row that moves loses the selection; the frame stood for the last call of its last group.
    if (!this.grid.selectedNode) (selected === frame ? groups.at(-1) : selected)?.revealAndSelect();
  }

  /** A frame or a group stands for its last call. -1 while nothing is selected. */
  selectedCallIndex(): number {
    let row = this.grid.selectedNode;
    while (row?.children.length) row = row.children.at(-1);
    return row instanceof CallRow ? row.index : -1;
  }

  selectFirst(): void {
    this.grid.rootNode.children[0]?.revealAndSelect();
  }

  /** The last row on display: nothing is expanded for it. */
  selectLast(): void {
    let row = this.grid.rootNode.children.at(-1);
    while (row?.expanded && row.children.length) row = row.children.at(-1);
    row?.revealAndSelect();
  }

  stepToCall(forwards: boolean): void {
    const selected = this.grid.selectedNode;
    let row = selected;
    do row = forwards ? row?.traverseNextNode() : row?.traversePreviousNode();
    while (row && !(row instanceof CallRow));
    (row ?? selected)?.revealAndSelect();
  }

  /** Frames and groups are not entered: they stand for what is drawn in them. */
  stepToDrawingCall(forwards: boolean): void {
    let row = this.grid.selectedNode;
    if (!row) return;
    while (row.parent) {
      const sibling: DataGridNode | undefined = forwards ? row.nextSibling : row.previousSibling;
      row = sibling ?? row.parent;
      const hasArrived = sibling ? sibling.hasChildren || isDrawingRow(sibling) : !forwards;
      if (!hasArrived) continue;
      row.revealAndSelect();
      return;
    }
    this.selectLast();
  }

  dispose(): void {
    this._linkifier.reset();
  }

  /** Of these rows, only the last may draw or end its frame. */
  private _appendRun(run: CallRow[]): void {
    const { isDrawingCall, isFrameEndCall } = run.at(-1)!.call;
    const frame = this._openFrame ?? this._appendFrame();
    let group = frame.children.at(-1) ?? this._appendGroup(frame);
    const drawnAt = isDrawingCall ? group.children.findLastIndex(isDrawingRow) : -1;
    if (drawnAt >= 0) {
      const leadingUp = group.children.slice(drawnAt + 1);
      group = this._appendGroup(frame);
      for (const row of leadingUp) group.appendChild(row);
    }
    for (const row of run) group.appendChild(row);
    this._openFrame = isFrameEndCall ? undefined : frame;
  }

  private _appendFrame(): DataGridNode {
    const root = this.grid.rootNode;
    return appendHeading(root, UIString('Frame #%d', root.children.length + 1));
  }

  private _appendGroup(frame: DataGridNode): DataGridNode {
    return appendHeading(frame, UIString('Draw call group #%d', ++this._groupCount));
  }
}

function appendHeading(parent: DataGridNode, title: string): DataGridNode {
  const row = new DataGridNode({ 1: title });
  parent.appendChild(row);
  return row;
}
