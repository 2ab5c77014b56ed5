import type { TextRange } from '../../foundation/text/text-range.ts';

export type SyntaxMode = 'markup' | 'style-sheet' | 'script';

export interface ComponentChange {
  kind: 'inserted' | 'removed';
  /** In the text as the changes before this one have left it. */
  range: TextRange;
}

export interface ComponentListener {
  /** One action's changes, in their order, when all are made. A replacement is a removal and an insertion. */
  changed(changes: readonly ComponentChange[]): void;
  /** A press of any button on a line's number. */
  gutterClicked(row: number, event: MouseEvent): void;
}

/**
 * What `AlternateComponentTextEditor` needs of a code editor. Rows count from 0. Marks stay with their row's number
 * while the text changes, and those of rows outside the text are not drawn.
 */
export interface SecondComponent {
  setReadOnly(readOnly: boolean): void;
  readOnly(): boolean;
  focus(): void;
  /** To the top of the view, or to its middle. */
  scrollToLine(row: number, center: boolean, animate: boolean): void;

  /** Is not reported as a change, and starts a new history. */
  setText(text: string): void;
  /** With the line ends of the last `setText`. */
  text(): string;
  /** Empty outside the text. */
  line(row: number): string;
  linesCount(): number;
  setMode(mode: SyntaxMode): void;

  clearBreakpoints(): void;
  /** The classes, separated by blanks, go to the row's cell in the gutter. */
  setBreakpoint(row: number, className: string): void;
  addGutterDecoration(row: number, className: string): void;
  removeGutterDecoration(row: number, className: string): void;
  /** Over the whole width of the row. Answers the marker's identifier. */
  addMarker(row: number, className: string): number;
  removeMarker(id: number): void;
}
