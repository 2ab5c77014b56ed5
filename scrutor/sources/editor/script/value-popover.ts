/*
 * Turns the place of the pointer into an expression, has the selected call frame evaluate it, and
 * shows the answer in a popover with the expression highlighted. The popover helper drives it: it
 * asks for an anchor, then for the value, and reports when the popover goes. Evaluation answers by
 * a callback, so `_anchor` records which question still counts. Columns of an anchor include the
 * last character, unlike those of the editor's selection.
 */
import { AnchorBox } from '../../../foundation/page/elements.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { ObjectPopoverHelper } from '../../../objects/object-popover-helper.ts';
import { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import type { HighlightDescriptor, TextEditor } from '../../../source-view/editor/text-editor.ts';

/** Where the pointer rests: on a name, or in the selection. */
interface ExpressionAnchor extends AnchorBox {
  line: number;
  startColumn: number;
  /** Belongs to the expression. */
  endColumn: number;
  forSelection: boolean;
}

type ShowValue = (value: RemoteObject, wasThrown: boolean, anchor: ExpressionAnchor) => void;

/** While the page is paused: shows what the name or the selection under the pointer is worth in the selected frame. */
export class ValuePopover {
  private readonly _helper: ObjectPopoverHelper<ExpressionAnchor>;
  /** What the popover is for, from the question until it goes. */
  private _anchor: ExpressionAnchor | undefined;
  private _highlight: HighlightDescriptor | undefined;

  constructor(private readonly _editor: TextEditor) {
    this._helper = new ObjectPopoverHelper<ExpressionAnchor>(
      _editor.element,
      (_element, event) => this._anchorAt(event),
      (anchor, show, objectGroup) => this._evaluate(anchor, show, objectGroup),
      () => this._hidden(),
      true,
    );
  }

  isVisible(): boolean {
    return this._helper.isPopoverVisible();
  }

  hide(): void {
    this._helper.hidePopover();
  }

  private _anchorAt({ clientX, clientY }: MouseEvent): ExpressionAnchor | undefined {
    if (!Velsor.debuggerModel.isPaused()) return undefined;
    const editor = this._editor;
    const place = editor.coordinatesToCursorPosition(clientX, clientY);
    if (!place) return undefined;
    const { startLine: line, startColumn: column } = place;

    // A selection rules out everything else: with the pointer outside it, or with more than one
    // line selected, not even a name gives an anchor.
    const selection = editor.selection().normalize();
    if (!selection.isEmpty()) {
      const { startLine, startColumn, endLine, endColumn } = selection;
      const isInside = startLine === line && endLine === line && startColumn <= column && column <= endColumn;
      // The selection ends after its last character and the anchor on it: columns 4 to 9 become 4
      // to 8.
      return isInside ? this._createAnchor(line, startColumn, endColumn - 1, true) : undefined;
    }

    const token = editor.tokenAtTextPosition(line, column);
    if (!token) return undefined;
    const { type, startColumn, endColumn } = token;
    // `this` has a keyword's token type, so its text must be compared as well.
    const isThis = type === 'javascript-keyword' && this._text(line, startColumn, endColumn) === 'this';
    return type === 'javascript-ident' || isThis
      ? this._createAnchor(line, startColumn, endColumn, false)
      : undefined;
  }

  private _createAnchor(
    line: number,
    startColumn: number,
    endColumn: number,
    forSelection: boolean,
  ): ExpressionAnchor | undefined {
    const start = this._editor.cursorPositionToCoordinates(line, startColumn);
    // One column on, to get the right edge of the last character.
    const end = this._editor.cursorPositionToCoordinates(line, endColumn + 1);
    if (!start || !end) return undefined;
    const box = new AnchorBox(start.x, start.y, end.x - start.x, start.height);
    return Object.assign(box, { line, startColumn, endColumn, forSelection });
  }

  private _evaluate(anchor: ExpressionAnchor, show: ShowValue, objectGroup: string): void {
    const { debuggerModel } = Velsor;
    const callFrame = debuggerModel.selectedCallFrame();
    const { line, endColumn } = anchor;
    const startColumn = anchor.forSelection
      ? anchor.startColumn
      : this._startOfChain(line, anchor.startColumn);
    if (!callFrame || startColumn === undefined) {
      this.hide();
      return;
    }
    this._anchor = anchor;
    const expression = this._text(line, startColumn, endColumn);
    callFrame.evaluate(expression, objectGroup, false, true, false, false, (result, wasThrown) => {
      // The pointer may have moved to another name, or the popover gone, before the answer came.
      if (this._anchor !== anchor) return;
      if (!result || !debuggerModel.isPaused()) this.hide();
      else show(RemoteObject.fromPayload(result), wasThrown, anchor);
      // What was thrown is not shown either.
      if (this._anchor !== anchor) return;
      // Covers the whole chain, while the anchor's box covers only the name pointed at.
      // `highlightRange` takes the last column as included, so nothing is added.
      const range = new TextRange(line, startColumn, line, endColumn);
      this._highlight = this._editor.highlightRange(range, 'source-frame-eval-expression');
    });
  }

  /** Where a.b.c begins, given where c does. None when something else than a token stands before a dot. */
  private _startOfChain(line: number, column: number): number | undefined {
    // With `a.b.c` from column 0 and `c` at 4: the dot at 3 leads to `b` at 2, the dot at 1 to `a`
    // at 0, and 0 ends the loop. A start of 1 or less has no room for a name and a dot before it.
    let start: number | undefined = column;
    while (start !== undefined && start > 1 && this._text(line, start - 1, start - 1) === '.')
      start = this._editor.tokenAtTextPosition(line, start - 2)?.startColumn;
    return start;
  }

  private _text(line: number, startColumn: number, endColumn: number): string {
    return this._editor.copyRange(new TextRange(line, startColumn, line, endColumn + 1));
  }

  private _hidden(): void {
    // There is no highlight yet if the popover goes before the answer has come. Dropping the
    // anchor makes that answer ignored.
    if (this._highlight) this._editor.removeHighlight(this._highlight);
    this._highlight = undefined;
    this._anchor = undefined;
  }
}
