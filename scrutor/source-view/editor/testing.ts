/*
 * Holds the tests that any `TextEditor` has to pass, with helpers for other tests.
 * `describeTextEditor` takes a function that creates the editor and the selectors for what it
 * draws, so the same expectations can run against different editors. Before each test a new editor
 * with a new mock delegate is shown in a new root, and the root is detached afterwards. Lines and
 * columns count from 0 throughout, while the numbers drawn in the gutter count from 1.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type { View } from '../../ui/view/view.ts';
import { nextFrame, showRoot } from '../testing.ts';
import type { TextEditor, TextEditorDelegate } from './text-editor.ts';

/** The selectors by which a test finds what an editor draws. */
export interface EditorAnatomy {
  /**
   * The element whose `scrollTop` tells how far the text is scrolled.
   */
  scroller: string;
  line: string;
  /**
   * Its text has to be the bare number, as the tests find and compare lines by it.
   */
  lineNumber: string;
  /** These three are on the line's number. */
  breakpoint: string;
  conditional: string;
  disabled: string;
  /** These two are on the line. */
  executionLine: string;
  positionHighlight: string;
  /**
   * One match may be drawn as several elements; the test joins their texts.
   */
  currentMatch: string;
  framedWord: string;
}

/**
 * An empty range, which is how a selection without any text is written.
 */
export const caret = (line: number, column: number) => TextRange.createFromLocation(line, column);

export const numbered = (count: number) =>
  Array.from({ length: count }, (_, index) => `line ${index}`).join('\n');

/**
 * New spies for each call, so no calls are carried from one test to another. `satisfies` checks
 * them against the delegate but keeps their types as mocks.
 */
export function mockDelegate() {
  return {
    onTextChanged: vi.fn(),
    selectionChanged: vi.fn(),
    scrollChanged: vi.fn(),
    editorFocused: vi.fn(),
    populateLineGutterContextMenu: vi.fn(),
    populateTextAreaContextMenu: vi.fn(),
    createLink: vi.fn(() => document.createElement('a')),
  } satisfies TextEditorDelegate;
}

/** What callers of a `TextEditor` rely on, whichever it is. */
export function describeTextEditor(
  createEditor: (delegate: TextEditorDelegate) => TextEditor,
  anatomy: EditorAnatomy,
): void {
  // Assigned anew before each test. The helpers below read `editor` when they are called, so they
  // must not run while the tests are being declared.
  let root: View;
  let delegate: ReturnType<typeof mockDelegate>;
  let editor: TextEditor;

  const all = (selector: string) => [...editor.element.querySelectorAll(selector)];
  const textsOf = (selector: string) => all(selector).map(({ textContent }) => textContent);
  const scrollTop = () => editor.element.querySelector(anatomy.scroller)!.scrollTop;

  describe('as any text editor', () => {
    beforeEach(() => {
      root = showRoot();
      delegate = mockDelegate();
      editor = createEditor(delegate);
      editor.setReadOnly(false);
      editor.show(root.element);
    });

    afterEach(() => {
      root.detach();
      // Ends `stopTimers` here too, so that a test that failed halfway doesn't leave the fake
      // timers to the next one.
      vi.useRealTimers();
    });

    test('a text comes back with its line ends, unreported, and the first one cannot be undone', () => {
      editor.setText('first');
      // The first text is the bottom of the history: undo must not go back to the empty editor
      // before it.
      editor.undo();
      expect(editor.text()).toBe('first');
      for (const text of ['', 'a\nb', 'a\r\nb\r\nc']) {
        editor.setText(text);
        expect(editor.text()).toBe(text);
      }
      // Still about the last text of the loop, whose three lines end in `\r\n`.
      expect([editor.linesCount, editor.line(1), editor.range()]).toEqual([
        3,
        'b',
        new TextRange(0, 0, 2, 1),
      ]);
      // The range runs backwards and is copied from its earlier end. Line breaks come out as `\n`
      // although the text has `\r\n`.
      expect(editor.copyRange(new TextRange(2, 0, 0, 0))).toBe('a\nb\n');
      expect(delegate.onTextChanged).not.toHaveBeenCalled();
    });

    test('edits are reported once, when the editor already has the new text', () => {
      editor.setText('one\ntwo\nthree');
      editor.markClean();
      // Runs in the middle of the edit, so it sees what a delegate sees: the text and the clean
      // state must be up to date before the report.
      delegate.onTextChanged.mockImplementation(() => {
        expect(editor.text()).toBe('one\n2\n2b\nthree');
        expect(editor.isClean()).toBe(false);
      });
      // The result is where the new text stands: two lines, the second ending at column 2 behind
      // `2b`. Its `\r\n` becomes the line end of the text.
      expect(editor.editRange(new TextRange(1, 0, 1, 3), '2\r\n2b')).toEqual(new TextRange(1, 0, 2, 2));
      expect(delegate.onTextChanged).toHaveBeenCalledExactlyOnceWith(
        new TextRange(1, 0, 1, 3),
        new TextRange(1, 0, 2, 2),
      );
      // The implementation has to go too, since it expects the edited text and undo reports
      // another one.
      delegate.onTextChanged.mockReset();
      editor.undo();
      expect(editor.isClean()).toBe(true);
      editor.redo();
      expect([editor.line(2), editor.isClean()]).toEqual(['2b', false]);
    });

    test('a typed character is reported as one column; a read-only editor takes none', async () => {
      editor.setText('ac');
      editor.setSelection(caret(0, 1));
      editor.focus();
      await userEvent.keyboard('b');
      expect(delegate.editorFocused).toHaveBeenCalledOnce();
      // The old range is empty at column 1, the new one spans columns 1 to 2.
      expect(delegate.onTextChanged).toHaveBeenCalledExactlyOnceWith(caret(0, 1), new TextRange(0, 1, 0, 2));
      await expect.poll(() => delegate.selectionChanged.mock.lastCall).toEqual([caret(0, 2)]);

      editor.setReadOnly(true);
      editor.focus();
      // A letter, a bracket, a deletion and a line break are each tried, since an editor may
      // handle them in different ways.
      await userEvent.keyboard('x({Backspace}{Enter}');
      expect([editor.readOnly(), editor.text()]).toEqual([true, 'abc']);
    });

    test('an edit by the delegate is reported after the one that caused it', async () => {
      editor.setText('a');
      const texts: string[] = [];
      delegate.onTextChanged.mockImplementation(() => {
        texts.push(editor.text());
        // Only the first report leads to another edit; without the condition each edit would cause
        // the next without end.
        if (texts.length === 1) editor.editRange(caret(0, 0), '!');
      });
      editor.focus();
      await userEvent.keyboard('b');
      expect(texts).toEqual(['ba', '!ba']);
      await expect.poll(() => delegate.selectionChanged.mock.lastCall).toEqual([editor.selection()]);
    });

    test('there is always a selection, inside the text, wherever the focus is', async () => {
      editor.setText('one\ntwo\nthree');
      expect(editor.selection()).toEqual(caret(0, 0));
      const field = root.element.appendChild(document.createElement('input'));
      field.focus();
      // The start is the fixed end and the range's end is where the caret stands. This direction
      // has to survive.
      const backwards = new TextRange(2, 4, 1, 1);
      editor.setSelection(backwards);
      expect([editor.selection(), editor.lastSelection()]).toEqual([backwards, backwards]);
      expect(delegate.selectionChanged).toHaveBeenLastCalledWith(backwards);
      // Setting a selection must not take the focus from the field.
      expect(document.activeElement).toBe(field);

      editor.focus();
      await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}');
      field.focus();
      // Shift and the arrow move only the caret's end, from column 1 to 0. The selection is read
      // after the focus has left.
      expect(editor.selection()).toEqual(new TextRange(2, 4, 1, 0));

      editor.setText('a');
      editor.setSelection(backwards);
      // Both ends lie beyond the only line, so both become the end of the text and the selection
      // is empty.
      expect(editor.selection()).toEqual(caret(0, 1));
      await nextFrame();
      expect(delegate.selectionChanged.mock.calls.flat().every(range => range instanceof TextRange)).toBe(
        true,
      );
    });

    test('the mouse places the caret and selects, also in a read-only editor that was scrolled', async () => {
      editor.setText(numbered(1000));
      const field = root.element.appendChild(document.createElement('input'));
      // Turns a place in the text into a point relative to the editor's element. One pixel to the
      // right and five down put it inside the character and not on its edge. The place must be
      // drawn, or there are no coordinates.
      const at = (line: number, column: number) => {
        const { x, y } = editor.cursorPositionToCoordinates(line, column)!;
        const origin = editor.element.getBoundingClientRect();
        return { position: { x: x - origin.x + 1, y: y - origin.y + 5 } };
      };
      for (const readOnly of [false, true]) {
        editor.setReadOnly(readOnly);
        editor.setSelection(caret(0, 0));
        field.focus();
        editor.scrollToLine(500);
        await nextFrame();
        await userEvent.click(editor.element, at(505, 2));
        expect([editor.selection(), editor.firstVisibleLine()]).toEqual([caret(505, 2), 500]);
        await userEvent.dblClick(editor.element, at(507, 6));
        expect(editor.selection()).toEqual(new TextRange(507, 5, 507, 8));
      }
    });

    test('attributes move with their lines and end with them', () => {
      // The result has one character per line. A break at the start of `b` pushes it down, giving
      // `a-bcd`; a break at its end leaves it in place and adds a bare line behind it, giving
      // `ab-cd`.
      const cases: [name: string, range: TextRange, text: string, result: string][] = [
        ['a line break in front of a line', caret(1, 0), '\n', 'a-bcd'],
        ['a line break behind a line', caret(1, 1), '\n', 'ab-cd'],
        ['text in front of a line', caret(1, 0), 'x', 'abcd'],
        ['a complete line removed', new TextRange(1, 0, 2, 0), '', 'acd'],
        ['complete lines replaced', new TextRange(1, 0, 3, 0), 'x\ny\n', 'a--d'],
        ['two lines joined', new TextRange(1, 1, 2, 0), '', 'abd'],
        ['a whole line without its end', new TextRange(1, 0, 1, 1), 'new', 'abcd'],
      ];
      for (const [name, range, text, result] of cases) {
        markLines(editor);
        editor.editRange(range, text);
        expect(attributesOf(editor), name).toBe(result);
      }
      editor.setAttribute(9, 'name', 'x');
      expect(editor.getAttribute(9, 'name')).toBeUndefined();
      editor.removeAttribute(1, 'name');
      expect(editor.linesWithAttribute('name')).toEqual([0, 2, 3]);
      // A new text keeps attributes of lines found again in their old order. `a` and `c` are; `d`
      // now stands ahead of `a` and loses its own, and `b` had none left.
      editor.setText('x\nd\na\ny\nb\nc');
      expect(attributesOf(editor)).toBe('--a--c');
      // After forgetting, even equal lines count as new.
      editor.forgetText();
      editor.setText('a\nb\nc\nd');
      expect(attributesOf(editor)).toBe('----');
    });

    test('markers stay with their lines: breakpoint, execution line, revealed position', async () => {
      // With timeouts held back, no marker can vanish by a timer between the steps.
      stopTimers();
      editor.setText('a\nb\nc\nd');
      editor.addBreakpoint(2, true, true);
      editor.addBreakpoint(4, false, false);
      editor.setExecutionLine(2);
      // A position beyond the text goes to the last line, here `d`.
      editor.highlightPosition(9);
      editor.editRange(caret(0, 0), '\n');
      await nextFrame();
      const { breakpoint, conditional, disabled, executionLine, positionHighlight } = anatomy;
      const markers = [breakpoint, conditional, disabled, executionLine, positionHighlight];
      // The added first line moves `c` from index 2 to 3, which the gutter shows as 4.
      expect(markers.map(textsOf)).toEqual([['4'], ['4'], ['4'], ['c'], ['d']]);

      editor.editRange(new TextRange(2, 0, 3, 0), '');
      // `b` is gone and two lines are put in front of `c`, so it moves to index 4, shown as 5.
      editor.editRange(caret(2, 0), 'x\ny\n');
      await nextFrame();
      expect(markers.map(textsOf)).toEqual([['5'], ['5'], ['5'], ['c'], ['d']]);

      editor.removeBreakpoint(4);
      editor.clearExecutionLine();
      editor.clearPositionHighlight();
      expect(all(markers.join())).toEqual([]);

      editor.addBreakpoint(1, false, true);
      editor.setExecutionLine(1);
      editor.setText('new\nlines\na\nx');
      await nextFrame();
      // The breakpoint follows `a` to its place in the new text, while the execution line ends
      // with the old text.
      expect(markers.map(textsOf)).toEqual([['3'], ['3'], [], [], []]);
      editor.setText('v\nw\nx\ny\nz');
      expect(all(breakpoint)).toEqual([]);
    });

    test('the caret comes back with its code, unless that was forgotten', () => {
      for (const [isForgotten, place] of [
        [false, caret(2, 1)],
        [true, caret(0, 0)],
      ] as const) {
        editor.setText('a\nb\nc');
        editor.setSelection(caret(2, 1));
        editor.setText('');
        if (isForgotten) editor.forgetText();
        // The empty text is set twice before the code returns, and the caret must be remembered
        // across both.
        for (const text of ['', 'a\nb\nc']) editor.setText(text);
        expect(editor.selection()).toEqual(place);
      }
    });

    test('a highlighted range ends with its last column', () => {
      editor.setText('var value = 1');
      const left = (column: number) => editor.cursorPositionToCoordinates(0, column)!.x;
      // `to` is the column behind the last marked one. The range may be drawn in several boxes, so
      // the first and the last give its edges, with a tolerance for fractions of pixels.
      const expectMarked = (from: number, to: number) => {
        const boxes = all('.probe').map(element => element.getBoundingClientRect());
        expect(Math.abs(boxes[0].left - left(from))).toBeLessThan(1.5);
        expect(Math.abs(boxes.at(-1)!.right - left(to))).toBeLessThan(1.5);
      };
      const highlight = editor.highlightRange(new TextRange(0, 4, 0, 8), 'probe');
      // The end column 8 is itself marked, so the right edge is where column 9 begins.
      expectMarked(4, 9);
      editor.removeHighlight(highlight);
      editor.highlightRange(caret(0, 1), 'probe');
      // For the same reason an empty range marks one column.
      expectMarked(1, 2);
    });

    test('an element under a line keeps working, until its line changes or the text is set anew', async () => {
      editor.setText('a\nb');
      const field = createElementWithClass('input', 'condition');
      editor.addDecoration(0, field);
      await userEvent.click(field);
      await userEvent.keyboard('f(x)> {Backspace}1');
      // Every key, Backspace included, went to the field and none to the text of the editor.
      expect([field.value, editor.text()]).toEqual(['f(x)>1', 'a\nb']);
      const [first, second] = [0, 1].map(line => editor.cursorPositionToCoordinates(line, 0)!);
      const { top, bottom } = field.getBoundingClientRect();
      expect(first.y + first.height).toBeLessThanOrEqual(top);
      expect(second.y).toBeGreaterThanOrEqual(bottom);

      const endings = [
        () => editor.removeDecoration(0, field),
        () => editor.editRange(caret(0, 0), 'x'),
        () => editor.setText('a\nb'),
      ];
      for (const end of endings) {
        expect(field.isConnected).toBe(true);
        end();
        expect(field.isConnected).toBe(false);
        // Puts the field back, so that the next way of ending it starts from the same state.
        editor.addDecoration(0, field);
      }
    });

    test('positions and points in the window', () => {
      editor.setText('first\nsecond');
      const box = editor.cursorPositionToCoordinates(1, 3)!;
      expect(editor.coordinatesToCursorPosition(box.x + 1, box.y + box.height / 2)).toEqual(caret(1, 3));
      // Column 6 is the end of `second` and still a place; column 7 below is not.
      expect(editor.cursorPositionToCoordinates(1, 6)).toBeDefined();
      for (const [line, column] of [
        [1, 7],
        [2, 0],
        [0, -1],
      ])
        expect(editor.cursorPositionToCoordinates(line, column)).toBeUndefined();
      expect(editor.coordinatesToCursorPosition(3, box.y)).toBeUndefined();
      const cover = root.element.appendChild(createElementWithClass('div', 'fill'));
      // Whatever lies over the editor hides its text from this lookup, even where the coordinates
      // fit.
      expect(editor.coordinatesToCursorPosition(box.x, box.y)).toBeUndefined();
      cover.remove();
    });

    test('a token has a name, and its last column belongs to it', () => {
      editor.setText('x.name = this');
      editor.setMimeType('text/javascript');
      // `name` takes columns 2 to 5, and the end column is its last character, not the one behind
      // it.
      expect(editor.tokenAtTextPosition(0, 4)).toEqual({
        startColumn: 2,
        endColumn: 5,
        type: 'javascript-ident',
      });
      expect(editor.tokenAtTextPosition(0, 9)?.type).toBe('javascript-keyword');
      // The dot, the column behind the last character and a negative column have no token.
      for (const column of [1, 13, -1]) expect(editor.tokenAtTextPosition(0, column)).toBeUndefined();
    });

    test('scrolling: by line, into view, and back after the editor was hidden', async () => {
      stopTimers();
      editor.setText(numbered(1000));
      editor.scrollToLine(520);
      expect(editor.firstVisibleLine()).toBe(520);
      const before = scrollTop();
      editor.revealLine(530);
      // A line that is already in view must not cause any scrolling.
      expect(scrollTop()).toBe(before);

      editor.revealLine(910);
      const middle = (editor.firstVisibleLine() + editor.lastVisibleLine()) / 2;
      // A line far away is brought to about the middle of the view.
      expect(Math.abs(middle - 910)).toBeLessThan(2);
      // The browser tells of a scroll with the next frame.
      await nextFrame();
      expect(delegate.scrollChanged).not.toHaveBeenCalled();
      vi.advanceTimersByTime(100);
      // Two scrolls give one report, with the line where the view came to rest.
      expect(delegate.scrollChanged).toHaveBeenCalledExactlyOnceWith(editor.firstVisibleLine());

      const place = scrollTop();
      editor.detach();
      editor.show(root.element);
      await nextFrame();
      // An element that leaves the page loses its scroll position, so the editor has to restore
      // it.
      expect(scrollTop()).toBe(place);
    });

    test('a hidden editor does what it is told, and shows it later', () => {
      editor.detach();
      editor.setText(numbered(1000));
      editor.setSelection(new TextRange(3, 4, 2, 0));
      expect(editor.selection()).toEqual(new TextRange(3, 4, 2, 0));
      expect(editor.copyRange(editor.selection())).toBe('line 2\nline');
      editor.scrollToLine(700);
      editor.editRange(caret(0, 0), 'more\n');
      expect(delegate.onTextChanged).toHaveBeenCalledOnce();
      editor.show(root.element);
      expect(editor.firstVisibleLine()).toBe(701);
    });

    test('the current match is revealed and set apart, until the search ends', async () => {
      editor.setText(numbered(1000));
      // Here the end column is exclusive: 5 to 8 is `800`.
      const match = new TextRange(800, 5, 800, 8);
      editor.highlightSearchResults([match], match);
      await expect.poll(() => textsOf(anatomy.currentMatch).join('')).toBe('800');
      expect(editor.firstVisibleLine()).toBeLessThan(800);
      expect(editor.lastVisibleLine()).toBeGreaterThan(800);
      expect(editor.selection().compareTo(caret(800, 5))).toBe(0);
      editor.cancelSearchResultsHighlight();
      expect(all(anatomy.currentMatch)).toEqual([]);
    });

    test('the occurrences of a selected word are framed', async () => {
      editor.setText('foo food\nfoo(a.foo)\n$foo fooé $foo');
      editor.focus();
      // Only whole words count. `foo` is framed three times, not in `food`, `$foo` or `fooé`;
      // `$foo` is a word of its own with two places. A selection over two lines or of a part of
      // `food` frames nothing.
      const cases: [selection: TextRange, frames: number][] = [
        [new TextRange(0, 0, 0, 3), 3],
        [new TextRange(0, 0, 1, 3), 0],
        [new TextRange(2, 4, 2, 0), 2],
        [new TextRange(0, 4, 0, 7), 0],
      ];
      for (const [selection, frames] of cases) {
        editor.setSelection(selection);
        await expect.poll(() => all(anatomy.framedWord).length).toBe(frames);
      }
    });

    test('presses in the gutter, and menus for gutter and text', async () => {
      editor.setText('a\nb\nc');
      const pressed = vi.fn();
      // The event counts lines from 0, so the cell that shows 3 reports 2.
      editor.addEventListener('GutterClick', ({ data }) => pressed(data.lineNumber, data.event.button));
      const cell = all(anatomy.lineNumber).find(({ textContent }) => textContent === '3')!;
      editor.focus();
      await userEvent.click(cell);
      expect(pressed).toHaveBeenCalledExactlyOnceWith(2, 0);
      await userEvent.keyboard('x');
      // The press left both focus and caret alone, so the letter lands at the start of the text.
      expect(editor.line(0)).toBe('xa');
      await userEvent.click(cell, { button: 'right' });
      expect(delegate.populateLineGutterContextMenu.mock.lastCall?.[1]).toBe(2);
      await userEvent.click(all(anatomy.line)[1], { button: 'right', position: { x: 8, y: 5 } });
      expect(delegate.populateTextAreaContextMenu.mock.lastCall?.[1]).toBe(1);
    });
  });
}

/** Four lines, each with its own text as the attribute "name". */
export function markLines(editor: TextEditor): void {
  editor.setText('a\nb\nc\nd');
  for (const line of [0, 1, 2, 3]) editor.setAttribute(line, 'name', editor.line(line));
}

/** The attribute "name" of every line, with a dash for a line without it. */
export function attributesOf(editor: TextEditor): string {
  return Array.from(
    { length: editor.linesCount },
    (_, line) => editor.getAttribute(line, 'name') ?? '-',
  ).join('');
}

/** Frames go on. */
function stopTimers(): void {
  // Only timeouts started after this call are held, so it has to come before the steps that start
  // them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
}
