import { isAncestor, type RangeBoundary } from '../../foundation/page/nodes.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { lineNumberOfRow } from '../chunks/text-editor-chunk.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import type { TextEditorMainChunk } from './main-chunk.ts';
import { blockText, boundaryInBlock, isInDecorations, textBefore } from './page-text.ts';
import {
  clampRange,
  endOf,
  followEdit,
  type Position,
  positionAfter,
  rangeBetween,
  startOf,
} from './positions.ts';

/** From where the browser has changed the page: the numbers of the rows after `before` can no longer be trusted. */
export interface Damage {
  /** None if the first row is damaged. */
  before?: Node;
  firstLine: number;
}

/** Translates between the page's selection and ranges of the text, which run from the anchor to the focus. */
export class SelectionMapper {
  /** The last selection that was seen in the text or set. It lies inside the text. */
  private _lastSelection?: TextRange;
  private _isKeeping = false;

  constructor(
    private readonly _container: HTMLElement,
    private readonly _textModel: TextEditorModel,
    private readonly _chunkForLine: (lineNumber: number) => TextEditorMainChunk,
  ) {}

  /** The page's selection; null if it reaches outside the text. */
  read(damage?: Damage): TextRange | null {
    const { anchorNode, anchorOffset, focusNode, focusOffset, isCollapsed } = getSelection()!;
    if (!anchorNode || !focusNode || isInDecorations(focusNode)) return null;
    const start = this.positionOf({ container: anchorNode, offset: anchorOffset }, damage);
    const end = isCollapsed ? start : this.positionOf({ container: focusNode, offset: focusOffset }, damage);
    return start && end ? rangeBetween(start, end) : null;
  }

  /** Reads the page's selection, and remembers it if it lies in the text. */
  refresh(): TextRange | null {
    const range = this.read();
    return range && this.remember(range);
  }

  last(): TextRange | undefined {
    return this._lastSelection;
  }

  remember(range: TextRange): TextRange {
    this._lastSelection = clampRange(range, this._textModel);
    return this._lastSelection;
  }

  /** For a selection that the browser is about to replace. */
  forget(): void {
    this._lastSelection = undefined;
  }

  /** Makes the range the page's selection. An editable text takes the focus with it. */
  restore(range: TextRange): void {
    this._select(this.remember(range));
  }

  /** For whatever replaces nodes in which the selection may lie, but leaves the text as it is. */
  keep<Result>(change: () => Result): Result {
    return this._carry(change, range => range);
  }

  /** For bringing the rows in line with a model that has changed. In a new text the selection keeps its numbers. */
  keepAcross(oldRange: TextRange, newRange: TextRange, isEdit: boolean, change: () => void): void {
    const follow = (range: TextRange) =>
      clampRange(isEdit ? followEdit(range, oldRange, newRange) : range, this._textModel);
    this._lastSelection &&= follow(this._lastSelection);
    this._carry(change, follow);
  }

  /** For a change after which the selection is set anew. */
  discard<Result>(change: () => Result): Result {
    const wasKeeping = this._isKeeping;
    this._isKeeping = true;
    try {
      return change();
    } finally {
      this._isKeeping = wasKeeping;
    }
  }

  positionOf(boundary: RangeBoundary, damage?: Damage): Position | undefined {
    if (boundary.container === this._container) {
      const { childNodes, lastChild } = this._container;
      const child = childNodes[boundary.offset];
      if (child) return this.positionOf({ container: child, offset: 0 }, damage);
      if (!lastChild) return { line: 0, column: 0 };
      return this.positionOf({ container: lastChild, offset: lastChild.childNodes.length }, damage);
    }
    const block = this._blockOf(boundary.container);
    const firstLine = block && this._firstLineOf(block, damage);
    return block && firstLine !== undefined
      ? positionAfter(textBefore(block, boundary), firstLine)
      : undefined;
  }

  /** The child of the container that holds the node. */
  private _blockOf(node: Node): Node | undefined {
    let block: Node | null = node;
    while (block && block.parentNode !== this._container) block = block.parentNode;
    return block ?? undefined;
  }

  private _firstLineOf(block: Node, damage?: Damage): number | undefined {
    if (!damage) return lineNumberOfRow(block);
    let line = damage.firstLine;
    let current = damage.before ? damage.before.nextSibling : this._container.firstChild;
    for (; current && current !== block; current = current.nextSibling) {
      line = positionAfter(blockText(current), line).line + 1;
    }
    return current ? line : lineNumberOfRow(block);
  }

  private _carry<Result>(change: () => Result, follow: (range: TextRange) => TextRange): Result {
    const range = this._isKeeping ? null : this.read();
    const result = this.discard(change);
    if (!range) return result;
    const focused = document.activeElement;
    this._select(clampRange(follow(range), this._textModel));
    if (focused !== document.activeElement && focused instanceof HTMLElement)
      focused.focus({ preventScroll: true });
    return result;
  }

  /** A selection that is right is left alone: setting it would end a drag of the mouse and a run of arrow keys. */
  private _select(range: TextRange): void {
    const selection = getSelection()!;
    const isInRows = [selection.anchorNode, selection.focusNode].every(node =>
      isAncestor(this._container, node),
    );
    if (isInRows && this.read()?.toString() === range.toString()) return;
    const anchor = this._boundaryOf(startOf(range));
    const focus = this._boundaryOf(endOf(range));
    selection.setBaseAndExtent(anchor.container, anchor.offset, focus.container, focus.offset);
  }

  /** A collapsed chunk stays collapsed. */
  private _boundaryOf({ line, column }: Position): RangeBoundary {
    const block = this._chunkForLine(line).lineRowContainingLine(line)!;
    let offset = column;
    for (let above = lineNumberOfRow(block)!; above < line; above++)
      offset += this._textModel.lineLength(above) + 1;
    return boundaryInBlock(block, offset);
  }
}
