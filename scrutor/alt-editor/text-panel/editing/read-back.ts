import { consume } from '../../../foundation/page/events.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import type { BraceMatcher } from '../../model/brace-matcher.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import type { TextEditorMainChunk } from '../main-chunk.ts';
import { isInDecorations, linesBetween } from '../page-text.ts';
import type { SelectionMapper } from '../selection-mapper.ts';
import { ChangeWatcher } from './change-watcher.ts';
import { announcedEdit, type EditInfo, findEdit } from './find-edit.ts';
import { type CommandPanel, indentationOf, type KeyCommand } from './key-commands.ts';

export interface ReadBackPanel extends CommandPanel {
  readonly braceMatcher: BraceMatcher;
  readonly charOverrides: ReadonlyMap<string, KeyCommand>;
  undo(): void;
  redo(): void;
  chunkForLine(lineNumber: number): TextEditorMainChunk;
  chunksForLines(firstLine: number, lastLine: number): TextEditorMainChunk[];
  blockForLine(lineNumber: number): HTMLElement | undefined;
  restoreRows(firstLine: number, lastLine: number): void;
  liftOverlays(): void;
  /** Catches up on the painting that a composition has held back. */
  repaintRows(): void;
}

/**
 * Typing, deleting and pasting are the browser's work. This reads the changed rows afterwards and makes the same
 * change in the model, from which the rows are then painted. What the browser would get wrong goes to the model at once.
 */
export class EditReadBack {
  readonly watcher: ChangeWatcher;
  private _announced?: EditInfo;
  private _isComposing = false;

  constructor(
    private readonly _panel: ReadBackPanel,
    private readonly _container: HTMLElement,
    private readonly _textModel: TextEditorModel,
    private readonly _selection: SelectionMapper,
    decorationsChanged: (lineNumber: number) => void,
  ) {
    this.watcher = new ChangeWatcher(_container, {
      chunkForLine: lineNumber => _panel.chunkForLine(lineNumber),
      linesChanged: () => this._readBack(),
      decorationsChanged,
    });
    _container.addEventListener('beforeinput', event => this._handleBeforeInput(event));
    _container.addEventListener('compositionstart', event => this._handleCompositionStart(event));
    _container.addEventListener('compositionend', event => this._handleCompositionEnd(event));
  }

  /** While an input method is at work the page is ahead of the model, and no row may be touched. */
  get isComposing(): boolean {
    return this._isComposing;
  }

  /** Takes what has been composed so far as typed. */
  finishComposition(): void {
    if (!this._isComposing) return;
    this._isComposing = false;
    this._readBack();
    this._panel.repaintRows();
  }

  /** For a model that changes under the page. Answers whether that loses a composition, which is still in the rows. */
  forgetInput(): boolean {
    this._announced = undefined;
    this._isComposing = false;
    return Boolean(this.watcher.takeDirtyLines());
  }

  private _handleBeforeInput(event: InputEvent): void {
    if (this._isComposing || isInDecorations(event.target)) return;
    const selection = this._selection.refresh();
    this._announced = undefined;
    if (this._runCommand(event)) {
      consume(event, true);
      return;
    }
    const edit = selection && announcedEdit(event, selection, this._textModel);
    if (edit && event.cancelable && (insertsLines(event, edit) || this._touchesDecorations(edit.range))) {
      consume(event, true);
      this._panel.restoreSelection(this._apply(edit, null), true);
    } else {
      this._announced = edit ?? undefined;
      this._panel.liftOverlays();
    }
  }

  private _runCommand({ inputType, data }: InputEvent): boolean {
    if (inputType === 'historyUndo') this._panel.undo();
    else if (inputType === 'historyRedo') this._panel.redo();
    else return inputType === 'insertText' && (this._panel.charOverrides.get(data ?? '')?.() ?? false);
    return true;
  }

  /** The browser takes what hangs under a line for text: it would delete that in place of the line's end. */
  private _touchesDecorations(range: TextRange): boolean {
    return this._panel.chunksForLines(range.startLine, range.endLine).some(chunk => chunk.showsElements());
  }

  private _handleCompositionStart(event: CompositionEvent): void {
    if (isInDecorations(event.target)) return;
    const selection = this._selection.refresh()?.normalize();
    // The browser is about to join these lines, and would keep one more for what hangs under them.
    if (selection?.linesCount)
      for (const chunk of this._panel.chunksForLines(selection.startLine, selection.endLine))
        chunk.removeAllDecorations();
    this._announced = undefined;
    this._isComposing = true;
    this._panel.liftOverlays();
  }

  private _handleCompositionEnd(event: CompositionEvent): void {
    if (!this._isComposing) return;
    const range = this._selection.last()?.normalize();
    this._announced = range && { range, text: event.data };
    // The records of the last change are still on their way.
    queueMicrotask(() => this.finishComposition());
  }

  private _readBack(): void {
    const dirty = this._isComposing ? undefined : this.watcher.takeDirtyLines();
    if (!dirty || this._panel.readOnly()) return;
    const before = this._panel.blockForLine(dirty.start - 1);
    const pageLines = linesBetween(this._container, before, this._panel.blockForLine(dirty.end + 1));
    const edit = findEdit(this._textModel, dirty, pageLines, this._announced);
    this._announced = undefined;
    const selection = this._selection.read({ before, firstLine: dirty.start });

    const newSelection = this._selection.discard(() => {
      // The edit may be smaller than what the browser has touched, and rebuilds only its own lines.
      this._panel.restoreRows(dirty.start, dirty.end);
      return edit ? this._apply(edit, selection) : selection;
    });
    if (selection) this._panel.restoreSelection(newSelection);
  }

  /** Answers the selection afterwards: the browser's, if it has made the edit as it stands, else the edit's end. */
  private _apply({ range, text }: EditInfo, selection: TextRange | null): TextRange {
    if (range.isEmpty() && !text) return range;
    const column = text === '}' ? this._closingBlockOffset(range) : undefined;
    const replaced = new TextRange(
      range.startLine,
      column ?? range.startColumn,
      range.endLine,
      range.endColumn,
    );
    const newRange = this._textModel.editRange(replaced, text, this._selection.last());
    return selection && column === undefined ? selection : newRange.collapseToEnd();
  }

  /** Where a closing bracket typed on a blank line belongs, if that is further left: under the line that it closes. */
  private _closingBlockOffset(range: TextRange): number | undefined {
    if (!range.isEmpty() || this._textModel.line(range.startLine).trim()) return undefined;
    const brace = this._panel.braceMatcher.findLeftCandidate(range.startLine, range.startColumn);
    if (brace?.token !== 'block-start') return undefined;
    const offset = indentationOf(this._textModel.line(brace.lineNumber)).length;
    return offset <= range.startColumn ? offset : undefined;
  }
}

/** A browser may lose breaks that end a text, or leave the caret above them. Those from Enter are safe with it. */
function insertsLines({ inputType }: InputEvent, { text }: EditInfo): boolean {
  return text.includes('\n') && inputType !== 'insertLineBreak' && inputType !== 'insertParagraph';
}
