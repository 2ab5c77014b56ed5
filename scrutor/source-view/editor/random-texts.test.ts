/*
 * Takes an editor through random edits, new texts, undo and redo, and compares its marks after
 * each step with a simple model. In the model a mark belongs to a word, so a line must have its
 * mark whenever its word is in the text. A list of texts stands for the history, and the fixed
 * seeds make a failing walk repeatable.
 */
import { expect, test } from 'vitest';
import { TextRange } from '../../foundation/text/text-range.ts';
import { showRoot } from '../testing.ts';
import { ComponentTextEditor } from './component-text-editor.ts';
import { mockDelegate } from './testing.ts';

test.for([
  ['shown', 1],
  ['hidden', 36],
] as const)(
  'marks stay with their lines through edits, texts from outside, undo and redo (%s)',
  ([place, seed]) => {
    // All 100 walks draw from one sequence, so they differ from each other but not between runs.
    const random = createRandom(seed);
    const root = showRoot();
    for (let walk = 0; walk < 100; walk++) {
      const editor = new ComponentTextEditor(undefined, mockDelegate());
      editor.setReadOnly(false);
      if (place === 'shown') editor.show(root.element);
      takeWalk(editor, random);
      editor.detach();
    }
    root.detach();
  },
);

/** Every line is a word of its own; some of the first ones have that as their mark. */
function takeWalk(editor: ComponentTextEditor, random: (below: number) => number): void {
  let lastWord = 0;
  // The counter runs on, so no word comes twice in a walk: 1 gives 111111111.
  const newLines = (count: number) => Array.from({ length: count }, () => `${++lastWord}`.repeat(9));
  const marks = () =>
    editor.linesWithAttribute('mark').map(line => [line, editor.getAttribute(line, 'mark')]);
  const first = newLines(8);
  const marked = new Set(first.filter(() => random(3)));
  const expectedMarks = (text: string) =>
    text.split('\n').flatMap((word, line) => (marked.has(word) ? [[line, word]] : []));

  editor.setText(first.join('\n'));
  for (const [line, word] of first.entries()) if (marked.has(word)) editor.setAttribute(line, 'mark', word);
  /** The texts of the history. Undo may take back several edits at once. */
  const texts = [editor.text()];
  // The index in `texts` of what the editor shows now.
  let present = 0;
  const steps = [editor.text()];
  const takeStep = () => {
    const text = editor.text();
    const lines = text.split('\n');
    // Splitting gives at least one line, even for an empty text, so `random` never divides by 0.
    const [start, count, inserted] = [random(lines.length), random(3), newLines(random(3))];
    const kind = random(5);
    if (kind === 0 && present > 0) {
      editor.undo();
      // Searching backwards from the entry before finds the place even if undo skipped some. An
      // unknown text gives -1, which fails the check after the step.
      present = texts.lastIndexOf(editor.text(), present - 1);
      return 'undo';
    }
    if (kind === 1 && present < texts.length - 1) {
      editor.redo();
      present = texts.indexOf(editor.text(), present + 1);
      return 'redo';
    }
    if (kind === 2) {
      // The range ends at the start of a line that exists. Of 8 lines, start 7 and count 2 give
      // end 7, a mere insertion.
      const end = Math.min(start + count, lines.length - 1);
      editor.editRange(new TextRange(start, 0, end, 0), inserted.map(line => `${line}\n`).join(''));
    } else {
      lines.splice(start, count, ...inserted);
      // A second change elsewhere, so that the new text differs in more than one place.
      lines.splice(random(lines.length + 1), random(2), ...newLines(random(3)));
      const caretLine = random(text.split('\n').length);
      const [word, column] = [editor.line(caretLine), random(editor.line(caretLine).length + 1)];
      editor.setSelection(TextRange.createFromLocation(caretLine, column));
      editor.setText(lines.join('\n'));
      const place = lines.indexOf(word);
      if (word && place >= 0)
        expect(editor.selection(), text).toEqual(TextRange.createFromLocation(place, column));
    }
    // A new text cuts off what could be redone: with `present` 2 of 5 entries, it becomes entry 3
    // and the old 3 and 4 go.
    if (editor.text() !== text) texts.splice(++present, Number.POSITIVE_INFINITY, editor.text());
    return `${kind === 2 ? 'edited' : 'set'} to\n${editor.text()}`;
  };
  for (let step = 0; step < 12; step++) {
    steps.push(takeStep());
    const walk = steps.join('\n\n');
    expect(present, walk).toBeGreaterThanOrEqual(0);
    expect(marks(), walk).toEqual(expectedMarks(editor.text()));
  }
}

/** The same numbers in every run. */
function createRandom(seed: number): (below: number) => number {
  return below => {
    // The product stays far below 2^53, so it is exact. A seed of 0 would stay 0 for ever.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
}
