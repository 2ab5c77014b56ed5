import type { TextRange } from '../../foundation/text/text-range.ts';

/** Says whether it has dealt with the key or the typed character; if not, that takes its ordinary course. */
export type KeyHandler = () => boolean;

/** What a controller that edits needs of the text panel. */
export interface EditedPanel {
  readOnly(): boolean;
  /** From the anchor to the caret; null when the page's selection lies outside the text. */
  selection(): TextRange | null;
  setSelection(range: TextRange): void;
}

/** What a controller that marks text needs of the text panel. */
export interface OverlayPanel<Highlight> {
  /** Marks the matches that are accepted; `end` is the column after the match. */
  highlightRegex(
    source: string,
    cssClass: string,
    accepts: (line: string, start: number, end: number) => boolean,
  ): Highlight;
  highlightRange(range: TextRange, cssClass: string): Highlight;
  removeHighlight(highlight: Highlight): void;
}
