/*
 * Finds a value for the argument under the pointer and marks the argument while its popover is
 * open. A value that the element carries is shown at once; otherwise the backend evaluates it, for
 * which the element must lie in a call's row. As that answer may come late, the awaited argument
 * is remembered and forgotten again on hiding.
 */
import type { DataGrid } from '../../../grids/table/data-grid.ts';
import { ObjectPopoverHelper, type ShowObjectCallback } from '../../../objects/object-popover-helper.ts';
import { CanvasAgent } from '../../../protocol/agents.ts';
import { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import type { ArgumentElement } from '../call-arguments.ts';
import { CallRow } from './call-row.ts';

/** Shows the value of the argument under the pointer, in the log and in the sidebar. */
export class ArgumentPopover {
  private readonly _helper: ObjectPopoverHelper<ArgumentElement>;
  /** The argument whose value is still to be shown. */
  private _awaited: ArgumentElement | undefined;
  /** The marked copy of the argument that the popover points at. */
  private _anchor: HTMLElement | undefined;

  constructor(
    viewElement: HTMLElement,
    private readonly _logGrid: DataGrid,
    private readonly _traceLogId: string,
  ) {
    this._helper = new ObjectPopoverHelper(
      viewElement,
      argumentAround,
      (argument, show, objectGroup) => this._resolve(argument, show, objectGroup),
      () => this._hidden(),
      true,
    );
    this._helper.setRemoteObjectFormatter(formatAsHexadecimal);
  }

  hide(): void {
    this._helper.hidePopover();
  }

  private _resolve(argument: ArgumentElement, show: ShowObjectCallback, objectGroup: string): void {
    const row = this._logGrid.dataGridNodeFromNode(argument);
    // Outside the log there is no call to evaluate, so an argument without a value of its own gets
    // no popover.
    if (argument.popoverValue) show(argument.popoverValue, false, this._mark(argument));
    else if (row instanceof CallRow) this._evaluate(row, argument, show, objectGroup);
    else this.hide();
  }

  private _evaluate(
    row: CallRow,
    argument: ArgumentElement,
    show: ShowObjectCallback,
    objectGroup: string,
  ): void {
    this._awaited = argument;
    const position = argument.argumentIndex ?? -1;
    CanvasAgent.evaluateTraceLogCallArgument(
      this._traceLogId,
      row.index,
      position,
      objectGroup,
      (error, result) => {
        const value = RemoteObject.fromReply(error, result);
        // The pointer may have moved on, the popover may have been hidden, or the row may have
        // been taken off the page since the question was asked.
        if (value && this._awaited === argument && argument.isConnected)
          show(value, false, this._mark(argument));
      },
    );
  }

  private _mark(argument: ArgumentElement): HTMLElement {
    this._anchor?.remove();
    const copy = argument.cloneNode(true) as HTMLElement;
    copy.classList.add('canvas-popover-anchor', 'source-frame-eval-expression');
    argument.parentElement!.append(copy);
    // The copy lands at the end of the parent and is moved back over the argument. With an
    // offsetLeft of 150, and 120 px to the right of the argument, it gets a left of 30 px.
    const distance = copy.getBoundingClientRect().left - argument.getBoundingClientRect().left;
    copy.style.left = `${copy.offsetLeft - distance}px`;
    this._anchor = copy;
    return copy;
  }

  private _hidden(): void {
    this._anchor?.remove();
    // Forgetting the awaited argument makes an answer that is still on its way come to nothing.
    this._anchor = this._awaited = undefined;
  }
}

function argumentAround(element: Element): ArgumentElement | undefined {
  const argument = element.closest<ArgumentElement>('.canvas-call-argument');
  return argument && !argument.suppressPopover ? argument : undefined;
}

/** Members of enumerations are looked up by such numbers. A fraction or a negative number stays as it is. */
function formatAsHexadecimal({ type, description }: RemoteObject): string {
  // Only digits pass: "18" becomes 0x0012, while "1.5" and "-1" are returned unchanged.
  if (type !== 'number' || !/^\d+$/.test(description)) return description;
  return `0x${Number(description).toString(16).toUpperCase().padStart(4, '0')}`;
}
