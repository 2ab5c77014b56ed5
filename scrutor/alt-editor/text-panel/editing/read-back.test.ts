/*
 * Lets the browser change the page by typing, pasting, composing and dragging, and checks that the
 * model ends up with the same text, caret and history. A case usually goes from `setState` through
 * some input to `state`, and then through undo back to the start. `shownText` is compared as well
 * where rows could be left over in the page. The last test takes random steps and holds the editor
 * against `PlainText`, a plain string with an anchor and a caret.
 */
import { expect, test, vi } from 'vitest';
import { server, userEvent } from 'vitest/browser';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { compose, EditedFrame, failOnComplaints, insertText, undoKey } from '../../testing.ts';

failOnComplaints();

/**
 * Answers a function, so that the keys are typed when the case runs and not while the table is
 * built.
 */
const keys = (text: string) => () => userEvent.keyboard(text);
/**
 * The last line has no break after it: for 2 this gives f(0); and f(1); with one break between
 * them.
 */
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `f(${index});`).join('\n');

// Each case has a name, the state before, the input and the state after. The closing brackets also
// move: typed after eight blanks, or after two, they land at the indentation of the line that
// opened the block.
test.for<[string, string, (frame: EditedFrame) => Promise<void>, string]>([
  ['a paste', 'ab|cd\nef', frame => frame.paste('1\n2'), 'ab1\n2|cd\nef'],
  ['a paste over lines', 'a^b\ncd\ne|f', frame => frame.paste('1\r\n\r\n2\n'), 'a1\n\n2\n|f'],
  ['a paste that ends with an empty line', 'ab|\ncd', frame => frame.paste('1\n\n'), 'ab1\n\n|\ncd'],
  ['two lines in one piece', 'ab|cd\nef', () => insertText('1\n2'), 'ab1\n2|cd\nef'],
  ['a piece that begins with a break', 'ab|\nef', () => insertText('\n2'), 'ab\n2|\nef'],
  ['a piece that ends with a break', '|ab\nef', () => insertText('1\n'), '1\n|ab\nef'],
  ['a single break in one piece', 'ab|cd\nef', () => insertText('\r\n'), 'ab\n|cd\nef'],
  ['a piece in an empty text', '|', () => insertText('1\n\n2'), '1\n\n2|'],
  ['Enter at the very end', 'ab\ncd|', keys('{Enter}'), 'ab\ncd\n|'],
  ['Backspace below an empty line', 'a\n\n|b', keys('{Backspace}'), 'a\n|b'],
  ['Delete at the end of a line', 'a|\nb', keys('{Delete}'), 'a|b'],
  ['a cut', 'a^b\nc|d', () => userEvent.cut(), 'a|d'],
  ['everything deleted', '^a\nb\nc|', keys('{Delete}'), '|'],
  ['a closing bracket', '  a {\n        |', keys('}'), '  a {\n  }|'],
  ['a closing bracket left of its block', '    a {\n  |', keys('}'), '    a {\n  }|'],
])('%s arrives whole, and is undone in one step', async ([, before, act, after]) => {
  const frame = new EditedFrame('');
  frame.setState(before);
  await act(frame);
  expect(frame.state()).toBe(after);
  await userEvent.keyboard(undoKey);
  expect(frame.state()).toBe(before);
  // `setState` marked the text as clean, so a single undo must lead back to exactly that point of
  // the history.
  expect(frame.editor.isClean()).toBe(true);
});

test('a composition is left alone until it ends, whatever wants to paint meanwhile', async () => {
  const frame = new EditedFrame('');
  frame.setState(`ab|cd\n${numbered(400)}`);
  const { editor } = frame;
  await compose('k');
  // Each of these three calls could repaint the row that the input method is working in, which
  // would break off the composition.
  editor.setMimeType('text/css');
  editor.highlightRange(new TextRange(0, 0, 0, 3), 'marked');
  editor.onResize();
  await compose('か');
  // The model still has the old line, as nothing is read back before the composition ends.
  expect(editor.line(0)).toBe('abcd');
  await insertText('か');
  expect(frame.state()).toMatch(/^abか\|cd\nf/);
  expect(frame.all('.marked')).toHaveLength(1);
  await userEvent.keyboard(undoKey);
  expect(editor.isClean()).toBe(true);
});

test('a composition replaces selected lines; one that the text changes under leaves nothing behind', async () => {
  const frame = new EditedFrame('');
  frame.setState('a^b\ncd\ne|f');
  await compose('k');
  await insertText('か');
  expect(frame.state()).toBe('aか|f');
  await compose('n');
  // The new text arrives in the middle of the composition, and the n must not survive in the page
  // or be read back into the model.
  frame.editor.setText('x\ny');
  expect(frame.shownText()).toBe('x\ny');
});

test.for([
  ['a^b\nc|d\nef', 'aか|d\nef'],
  ['^ab\ncd|', 'か|'],
])('a composition over lines leaves none for what hangs under them: %j', async ([before, after]) => {
  const frame = new EditedFrame('');
  frame.setState(before);
  // The element hangs under row 1, which both compositions join to row 0. It must neither keep an
  // empty line in the page nor be read as text.
  frame.editor.addDecoration(1, Object.assign(document.createElement('div'), { textContent: 'bubble' }));
  await compose('k');
  await insertText('か');
  expect([frame.state(), frame.shownText()]).toEqual([after, after.replace('|', '')]);
  await userEvent.keyboard(undoKey);
  expect(frame.state()).toBe(before);
});

test('no-break spaces stay what they are when they are copied, cut or dragged', async () => {
  const frame = new EditedFrame('');
  frame.setState('^a\u00a0b\u00a0|\nc');
  await userEvent.copy();
  // Puts the caret behind the selection, so that the paste adds to the text and does not replace
  // it.
  await userEvent.keyboard('{ArrowRight}');
  await userEvent.paste();
  expect(frame.state()).toBe('a\u00a0b\u00a0a\u00a0b\u00a0|\nc');

  frame.setState('^a\u00a0b\u00a0|\nc');
  await userEvent.cut();
  expect(frame.state()).toBe('|\nc');
  await userEvent.paste();
  expect(frame.state()).toBe('a\u00a0b\u00a0|\nc');

  frame.setState('^a\u00a0b\u00a0|\nc');
  const dataTransfer = new DataTransfer();
  // The event starts at a node inside the text and bubbles, as a real drag would, but with a
  // `dataTransfer` that the test can read afterwards.
  getSelection()!.anchorNode!.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }));
  expect(dataTransfer.getData('text/plain')).toBe('a\u00a0b\u00a0');
});

test('a composition may end in several lines', async () => {
  const frame = new EditedFrame('');
  frame.setState('ab|cd\nef');
  await compose('k');
  await insertText('1\n\n2');
  expect(frame.state()).toBe('ab1\n\n2|cd\nef');
});

test('what changes nothing is no edit: a cancelled composition, a letter typed over itself', async () => {
  const frame = new EditedFrame('');
  frame.setState('ab|');
  // Leaves one undone step. An edit recorded later would take its place, so the redo at the end
  // shows that there was none.
  await userEvent.keyboard(`c${undoKey}`);
  await compose('k');
  await compose('');
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}b');
  expect(frame.state()).toBe('ab|');
  frame.editor.redo();
  expect(frame.state()).toBe('abc|');
});

/** With it, the browser deletes whole words. */
const wordKey = server.platform === 'darwin' ? 'Alt' : 'Control';

// The event does not tell how far such a deletion goes, so the edit comes from comparing the
// texts. In the first case "one " is the common start and " three" the common end, which leaves
// columns 4 to 7. The second removes one character of two code units, from 1 to 3.
test.for([
  ['one |two three', `{${wordKey}>}{Delete}{/${wordKey}}`, 'one | three', 4, 7],
  ['a😀|b', '{Backspace}', 'a|b', 1, 3],
] as const)(
  'a deletion of unknown length is cut down to what differs: %s',
  async ([before, typed, after, from, to]) => {
    const frame = new EditedFrame('');
    frame.setState(before);
    const changed = vi.spyOn(frame.frame, 'onTextChanged');
    // The warning is expected here. Without this it would be collected as a complaint and fail the
    // test.
    const warn = vi.mocked(console.warn).mockImplementation(() => {});
    await userEvent.keyboard(typed);
    expect(frame.state()).toBe(after);
    expect(changed.mock.calls.map(([oldRange]) => oldRange)).toEqual([new TextRange(0, from, 0, to)]);
    expect(warn.mock.calls).toEqual([['Falling back to expensive edit']]);
  },
);

test('overlay boxes leave no line behind when rows are joined, and outlast a key that does nothing', async () => {
  const frame = new EditedFrame('');
  frame.setState('ab|\ncd');
  frame.editor.highlightRange(new TextRange(0, 0, 1, 1), 'marked');
  await userEvent.keyboard('{Delete}');
  expect(frame.state()).toBe('ab|cd');
  // Two steps take the caret from column 2 to 4, the end of the text, where Delete finds nothing.
  await userEvent.keyboard('{ArrowRight>2/}{Delete}');
  await expect.poll(() => frame.all('.marked')).toHaveLength(1);
});

test.for([
  ['to another line', 1, 2, 'one  three\nfo^two|ur'],
  ['along its own line', 0, 10, 'one  th^two|ree\nfour'],
  ['onto itself', 0, 7, 'one ^two| three\nfour'],
] as const)('a word is dragged %s', async ([, line, column, after]) => {
  const frame = new EditedFrame('');
  frame.setState('one ^two| three\nfour');
  const { editor } = frame;
  const origin = editor.element.getBoundingClientRect();
  const pointAt = (line: number, column: number) => {
    const { x, y } = editor.cursorPositionToCoordinates(line, column)!;
    // The positions of a drag count from the corner of the element, and the 6 pixels lead from the
    // top edge into the row.
    return { x: x - origin.x, y: y - origin.y + 6 };
  };
  await userEvent.dragAndDrop(editor.element, editor.element, {
    sourcePosition: pointAt(0, 5),
    targetPosition: pointAt(line, column),
  });
  await expect.poll(() => frame.state()).toBe(after);
  // If a drag has left fewer than two steps to undo, the surplus key must do no harm.
  await userEvent.keyboard(undoKey + undoKey);
  expect(editor.text()).toBe('one two three\nfour');
  expect(editor.isClean()).toBe(true);
});

test.for([
  ['ab|\ncd', '{Delete}', 'ab|cd'],
  ['ab\n|cd', '{Backspace}', 'ab|cd'],
  ['ab|\ncd', '{Enter}x', 'ab\nx|\ncd'],
  ['|\ncd', 'x', 'x|\ncd'],
  ['ab|\ncd', '{ArrowRight}x', 'ab\nx|cd'],
])('what hangs under a line is no text: %j, %s', async ([before, typed, after]) => {
  const frame = new EditedFrame('');
  frame.setState(before);
  frame.editor.addDecoration(0, Object.assign(document.createElement('div'), { textContent: 'bubble' }));
  await userEvent.keyboard(typed);
  expect(frame.state()).toBe(after);
});

test('a key works on a caret that has been scrolled out of view', async () => {
  const frame = new EditedFrame('');
  frame.setState(`a\nb|\n${numbered(900)}`);
  frame.editor.scrollToLine(800);
  await userEvent.keyboard('x');
  expect(frame.state()).toMatch(/^a\nbx\|\nf\(0\)/);
  // The caret is in row 1, so the view must have come back from row 800 to the top.
  expect(frame.editor.firstVisibleLine()).toBeLessThan(2);
});

test.for([1, 8])('random keys across the edge of a chunk do as in a plain text (seed %i)', async seed => {
  let random = seed;
  const pick = <Item>(items: Item[]) => {
    // The same seed always gives the same steps, which makes a failure repeatable. Products stay
    // below 2 to the power of 53 and so are exact. Seed 1 gives 48271, which modulo the 17 steps
    // is 8: the undo.
    random = (random * 48271) % 2147483647;
    return items[random % items.length];
  };
  const original = numbered(100);
  const frame = new EditedFrame('');
  frame.setState(original.replace('f(50)', '|f(50)'));
  const plain = new PlainText(frame.state());
  const typing = (text: string) => [keys(text), () => plain.insert(text)];
  // Each step pairs the input with what it should do to the string. `PlainText` has no history, so
  // after an undo it takes over the state of the frame. Backspace and Delete are listed twice to
  // come up more often.
  const steps = [
    ...['a', '.', '/', '*', '"'].map(typing),
    [keys('{Enter}'), () => plain.breakLine()],
    [() => frame.paste('p(q)\n\nr'), () => plain.insert('p(q)\n\nr')],
    [() => insertText('s\nt(u)'), () => plain.insert('s\nt(u)')],
    [keys(undoKey), () => plain.adopt(frame.state())],
    ...[1, 2].flatMap(() => [
      [keys('{Backspace}'), () => plain.remove(-1)],
      [keys('{Delete}'), () => plain.remove(1)],
    ]),
    [keys('{ArrowLeft>5/}'), () => plain.move(-5)],
    [keys('{ArrowRight>5/}'), () => plain.move(5)],
    [keys('{Shift>}{ArrowLeft>7/}{/Shift}'), () => plain.extend(-7)],
    [keys('{Shift>}{ArrowRight>7/}{/Shift}'), () => plain.extend(7)],
  ];

  for (let count = 0; count < 200; count++) {
    const [act, expected] = pick(steps);
    await act();
    expected();
    expect(frame.state(), `step ${count}`).toBe(plain.state());
    expect(frame.shownText()).toBe(frame.editor.text());
  }
  // As many undos as there were steps are enough if no step has left more than one entry in the
  // history.
  for (let count = 0; count < 200; count++) frame.editor.undo();
  expect(frame.shownText()).toBe(original);
});

/** What keys do to a string; its states are those of `EditedFrame`. */
class PlainText {
  private _text = '';
  private _anchor = 0;
  private _caret = 0;

  constructor(state: string) {
    this.adopt(state);
  }

  adopt(state: string): void {
    this._text = state.replace(/[|^]/g, '');
    // Each sign is looked for with the other one taken out, so that both offsets count in the bare
    // text: "a^bc|d" gives the caret 3 and the anchor 1.
    this._caret = state.replace('^', '').indexOf('|');
    this._anchor = state.includes('^') ? state.replace('|', '').indexOf('^') : this._caret;
  }

  state(): string {
    const [from, to] = this._span();
    // The two-character strings are taken apart into the sign before the selected text and the one
    // after it.
    const [first, second] = from === to ? ['', '|'] : from === this._anchor ? '^|' : '|^';
    return this._text.slice(0, from) + first + this._text.slice(from, to) + second + this._text.slice(to);
  }

  insert(text: string): void {
    const [from, to] = this._span();
    this._text = this._text.slice(0, from) + text + this._text.slice(to);
    this._anchor = this._caret = from + text.length;
  }

  breakLine(): void {
    const [from, to] = this._span();
    const prefix = this._text.slice(0, from).split('\n').at(-1)!;
    const indent = /^ */.exec(prefix)![0] + (/\( *$/.test(prefix) ? '    ' : '');
    // A selection that ends at the start of a line gets a bare break, as `KeyCommands` then leaves
    // Enter to the browser.
    this.insert(this._text[to - 1] === '\n' ? '\n' : `\n${indent}`);
  }

  remove(direction: number): void {
    if (this._anchor === this._caret) {
      // Backspace between a pair of round brackets takes both, so the anchor first moves behind
      // the closing one: "f(|)" becomes "f|".
      if (direction < 0 && this._text.startsWith('()', this._caret - 1)) this._anchor++;
      this.extend(direction);
    }
    this.insert('');
  }

  /** The first step out of a selection only goes to its edge. */
  move(steps: number): void {
    const [from, to] = this._span();
    // With 10 to 17 selected, five steps right end at 17 + 4 = 21, and five steps left at 10 - 4 =
    // 6.
    const rest = from === to ? steps : steps - Math.sign(steps);
    this._anchor = this._caret = (steps < 0 ? from : to) + rest;
  }

  /**
   * The caret is not held within the text, so the walk has to begin far from both ends, as it does
   * at f(50).
   */
  extend(steps: number): void {
    this._caret += steps;
  }

  private _span(): number[] {
    return [this._anchor, this._caret].sort((a, b) => a - b);
  }
}
