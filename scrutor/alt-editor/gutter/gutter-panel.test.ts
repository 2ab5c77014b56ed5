/*
 * Edits a real model and checks that the gutter's marks and chunks follow. The helper passes each
 * TextChanged event on to the gutter, which moves its marks by itself, so the model's attributes
 * serve as an independent comparison.
 */
import { expect, test } from 'vitest';
import { TextRange } from '../../foundation/text/text-range.ts';
import { TextEditorModel } from '../model/text-editor-model.ts';
import { TextEditorGutterPanel } from './gutter-panel.ts';

function createGutter(linesCount: number) {
  const model = new TextEditorModel();
  model.setText(Array(linesCount).fill('line').join('\n'));
  const ignore = () => {};
  const gutter = new TextEditorGutterPanel(model, ignore, ignore);
  model.addEventListener('TextChanged', ({ data }) =>
    gutter.textChanged(data.oldRange, data.newRange, Boolean(data.editRange)),
  );
  const all = (selector: string) => [...gutter.element.querySelectorAll(selector)];
  return {
    model,
    gutter,
    // This relies on a marked line being a chunk of its own: the text of a longer chunk would give
    // NaN.
    marked: () => all('.mark').map(element => Number(element.textContent) - 1),
    // Shortens a chunk to its first and last number: `1\n2\n3` becomes `1-3`, and a single number
    // stays as it is.
    chunks: () => all('.gravik-line-number').map(({ textContent }) => textContent.replace(/\n.*\n|\n/s, '-')),
  };
}

test.for<[string, TextRange, string, number[]]>([
  ['lines inserted at the start of a line', new TextRange(5, 0, 5, 0), '\n\n', [7, 10, 121]],
  ['lines inserted inside it', new TextRange(5, 3, 5, 3), '\n\n', [5, 10, 121]],
  ['lines removed from its start', new TextRange(5, 0, 8, 3), '', [5, 116]],
  ['lines removed from inside it', new TextRange(5, 2, 8, 3), '', [5, 116]],
  ['lines replaced by as many', new TextRange(4, 1, 6, 0), 'a\nb\nc', [8, 119]],
  ['the last lines removed', new TextRange(29, 1, 119, 0), '', [5, 8]],
])('marks follow the attributes of the model: %s', ([, range, text, expected]) => {
  const { model, gutter, marked } = createGutter(120);
  for (const line of [5, 8, 119]) {
    gutter.addDecoration(line, 'mark');
    model.setAttribute(line, 'mark', true);
  }
  model.editRange(range, text);
  expect(marked()).toEqual(expected);
  expect(model.linesWithAttribute('mark')).toEqual(expected);
});

test('a new text has no marks, even with as many lines', () => {
  const { model, gutter, marked } = createGutter(3);
  gutter.addDecoration(2, 'mark');
  model.setText('a\nb\nc');
  // An edit that adds a line puts all remembered marks back on their chunks, so one that setText
  // had failed to forget would reappear here.
  model.editRange(TextRange.createFromLocation(0, 0), '\n');
  expect(marked()).toEqual([]);
});

test('a marked line becomes a chunk of its own, and new lines lengthen the last chunk', () => {
  const { model, gutter, chunks } = createGutter(120);
  gutter.addDecoration(70, 'mark');
  for (let count = 0; count < 3; count++) model.editRange(TextRange.createFromLocation(110, 0), '\n');
  // The mark on index 70 splits 51-100 in three. Each insertion drops the last chunk, shorter than
  // 50 lines, and builds it anew, so 101-120 grows to 101-123 without leaving one-line chunks.
  expect(chunks()).toEqual(['1-50', '51-70', '71', '72-100', '101-123']);
});
