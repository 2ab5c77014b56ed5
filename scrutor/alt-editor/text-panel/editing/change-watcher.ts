/*
 * Gathers what a mutation observer reports about the rows of a container into one span of line
 * numbers, which waits until it is taken. Changes in the elements under a line are kept apart and
 * told line by line; the others widen the span. The listener hears of the span last, and again
 * with every later batch for as long as `takeDirtyLines` has not emptied it.
 */
import { NonLeakingMutationObserver } from '../../../foundation/page/mutation-observer.ts';
import { enclosingNodeOrSelfWithClass } from '../../../foundation/page/nodes.ts';
import { lineNumberOfRow } from '../../chunks/text-editor-chunk.ts';
import type { TextEditorMainChunk } from '../main-chunk.ts';
import { isInDecorations, rowClass } from '../page-text.ts';
import type { DirtyLines } from './find-edit.ts';

export interface ChangeListener {
  chunkForLine(lineNumber: number): TextEditorMainChunk;
  /** There are dirty lines to take. */
  linesChanged(): void;
  decorationsChanged(lineNumber: number): void;
}

/** Notes which lines somebody other than the panel changes in the page. */
export class ChangeWatcher {
  private _mutationObserver?: NonLeakingMutationObserver;
  private _dirtyLines?: DirtyLines;

  constructor(
    private readonly _container: HTMLElement,
    private readonly _listener: ChangeListener,
  ) {}

  attach(): void {
    // A second call must not leave two observers that report everything twice.
    this.detach();
    this._mutationObserver = new NonLeakingMutationObserver(records => this._handleMutations(records));
    this._mutationObserver.observe(this._container, { subtree: true, childList: true, characterData: true });
  }

  /**
   * Lines noted so far stay, and can still be taken afterwards.
   */
  detach(): void {
    this._mutationObserver?.disconnect();
    this._mutationObserver = undefined;
  }

  /** All that has changed since the last call. */
  takeDirtyLines(): DirtyLines | undefined {
    const lines = this._dirtyLines;
    this._dirtyLines = undefined;
    return lines;
  }

  private _handleMutations(records: MutationRecord[]): void {
    const decoratedLines = new Set<number>();
    for (const record of records) {
      const row = enclosingNodeOrSelfWithClass(record.target, rowClass);
      const lineNumber = lineNumberOfRow(row);
      if (isInDecorations(record.target)) {
        if (lineNumber !== undefined) decoratedLines.add(lineNumber);
      } else if (record.target === this._container) {
        // A removed node that is not back in the page has no siblings, so it counts only by a line
        // number of its own.
        for (const block of [...record.removedNodes, ...record.addedNodes]) this._markDirty(block);
      } else {
        this._markDirty(row);
      }
    }
    for (const lineNumber of decoratedLines) this._listener.decorationsChanged(lineNumber);
    if (this._dirtyLines) this._listener.linesChanged();
  }

  private _markDirty(block: Node | undefined): void {
    const row = block && this._nearestRow(block);
    const start = lineNumberOfRow(row);
    if (start === undefined) return;
    const chunk = this._listener.chunkForLine(start);
    const end = row === chunk.element ? chunk.endLine - 1 : start;
    const dirty = this._dirtyLines ?? { start, end };
    this._dirtyLines = { start: Math.min(dirty.start, start), end: Math.max(dirty.end, end) };
  }

  /** A block that the browser made counts as a change of the row before it, or else of the one after it. */
  private _nearestRow(block: Node): Node | undefined {
    for (const direction of ['previousSibling', 'nextSibling'] as const) {
      for (let node: Node | null = block; node; node = node[direction]) {
        if (lineNumberOfRow(node) !== undefined) return node;
      }
    }
    return undefined;
  }
}
