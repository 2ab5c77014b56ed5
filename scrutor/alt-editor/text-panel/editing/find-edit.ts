import { withLineFeeds } from '../../../foundation/text/text.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { positionAfter, rangeBetween } from '../positions.ts';

/** The range, as it was before, is replaced by the text. */
export interface EditInfo {
  range: TextRange;
  text: string;
}

/** The lines that the browser may have changed, by their old numbers. The end belongs to them. */
export interface DirtyLines {
  start: number;
  end: number;
}

/** The edit that the browser is about to make, as far as its event tells. */
export function announcedEdit(
  { inputType, data, dataTransfer }: InputEvent,
  selection: TextRange,
  textModel: TextEditorModel,
): EditInfo | undefined {
  const range = selection.normalize();
  if (inputType === 'insertLineBreak' || inputType === 'insertParagraph') return { range, text: '\n' };
  if (inputType.startsWith('insert')) {
    const text = data ?? dataTransfer?.getData('text/plain');
    return text ? { range, text: withLineFeeds(text) } : undefined;
  }
  if (!inputType.startsWith('delete')) return undefined;
  if (!range.isEmpty()) return { range, text: '' };

  const isBackward = inputType.endsWith('Backward');
  const grown = isBackward ? textModel.growRangeLeft(range) : textModel.growRangeRight(range);
  // How much of a line goes with a word, or with a character of several code units, is for the browser to say.
  const isPlain = inputType.startsWith('deleteContent') && !/\p{Cs}|\p{M}/u.test(textModel.copyRange(grown));
  return isPlain || grown.linesCount ? { range: grown, text: '' } : undefined;
}

/**
 * The edit that turns the dirty lines into those that the page shows in their place; none if they are the same.
 * Only the announced edit knows which of several equal characters or lines is the new one, so it is tried first.
 */
export function findEdit(
  textModel: TextEditorModel,
  dirty: DirtyLines,
  pageLines: string[],
  announced?: EditInfo,
): EditInfo | undefined {
  const oldText = linesOf(textModel, dirty.start, dirty.end + 1).join('\n');
  const newText = pageLines.join('\n');
  if (pageLines.length && oldText === newText) return undefined;
  if (announced && explains(announced, textModel, dirty, pageLines)) return announced;

  if (Velsor.debugDefaultTextEditor) console.warn('Falling back to expensive edit');
  if (pageLines.length) return difference(oldText, newText, dirty.start);
  const lines = new TextRange(dirty.start, 0, dirty.end, textModel.lineLength(dirty.end));
  const isLast = dirty.end === textModel.linesCount - 1;
  const range = isLast ? textModel.growRangeLeft(lines) : textModel.growRangeRight(lines);
  return range.isEmpty() ? undefined : { range, text: '' };
}

/** Rehearses the edit on a copy of the lines concerned. */
function explains(
  edit: EditInfo,
  textModel: TextEditorModel,
  dirty: DirtyLines,
  pageLines: string[],
): boolean {
  const { range, text } = edit;
  const first = Math.min(range.startLine, dirty.start);
  const end = Math.max(range.endLine, dirty.end) + 1;
  const copy = textModel.slice(first, end);
  copy.editRange(range.shift(-first), text);
  const shown = linesOf(textModel, first, dirty.start).concat(
    pageLines,
    linesOf(textModel, dirty.end + 1, end),
  );
  return linesOf(copy, 0, copy.linesCount).join('\n') === shown.join('\n');
}

/** What is left when the common start and end are cut off. */
function difference(oldText: string, newText: string, firstLine: number): EditInfo {
  const shorter = Math.min(oldText.length, newText.length);
  let start = 0;
  while (start < shorter && oldText[start] === newText[start]) start++;
  let tail = 0;
  while (start + tail < shorter && oldText.at(-1 - tail) === newText.at(-1 - tail)) tail++;
  const positionAt = (offset: number) => positionAfter(oldText.slice(0, offset), firstLine);
  return {
    range: rangeBetween(positionAt(start), positionAt(oldText.length - tail)),
    text: newText.slice(start, newText.length - tail),
  };
}

function linesOf(textModel: TextEditorModel, from: number, to: number): string[] {
  return Array.from({ length: to - from }, (_, index) => textModel.line(from + index));
}
