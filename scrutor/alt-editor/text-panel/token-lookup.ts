/*
 * Finds the token that covers a column of a line. Stored highlight ranges are searched first; only
 * a line without them is tokenized on the spot, up to the wanted column. Both ways answer with an
 * inclusive end column inside the line.
 */
import { bisect } from '../../foundation/lists.ts';
import type { TokenPosition } from '../../source-view/editor/text-editor.ts';
import { highlightOf } from '../model/line-highlight.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import { TokenizerRegistry } from '../tokenizers/tokenizer-registry.ts';

/** A line that the highlighter has not reached is read as if it were the first of the text. */
export function tokenAt(
  textModel: TextEditorModel,
  mimeType: string,
  lineNumber: number,
  column: number,
): TokenPosition | undefined {
  if (lineNumber < 0 || lineNumber >= textModel.linesCount) return undefined;
  const line = textModel.line(lineNumber);
  if (column < 0 || column >= line.length) return undefined;
  const ranges = highlightOf(textModel, lineNumber)?.ranges;
  if (!ranges) return tokenAtUnhighlightedLine(mimeType, line, column);

  // The first range not ending before the column is the only candidate; if it starts later, the
  // column lies in a gap.
  const range = ranges[bisect(ranges, ({ endColumn }) => endColumn < column)];
  if (!range || range.startColumn > column) return undefined;
  return {
    startColumn: range.startColumn,
    endColumn: Math.min(range.endColumn, line.length - 1),
    type: range.token,
  };
}

function tokenAtUnhighlightedLine(mimeType: string, line: string, column: number): TokenPosition | undefined {
  const tokenizer = TokenizerRegistry.getInstance().getTokenizer(mimeType);
  if (!tokenizer) return undefined;
  tokenizer.line = line;
  tokenizer.condition = tokenizer.createInitialCondition();
  let startColumn = 0;
  let end = tokenizer.nextToken(0);
  // Token ends are exclusive: with ends 3 and 7, column 3 belongs to the second token, answered as
  // 3 to 6.
  while (end <= column) {
    startColumn = end;
    end = tokenizer.nextToken(startColumn);
  }
  const type = tokenizer.tokenType;
  // A token may take in the line end, so its end is cut to the line's length first.
  return type ? { startColumn, endColumn: Math.min(end, line.length) - 1, type } : undefined;
}
