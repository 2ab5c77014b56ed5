/*
 * Checks the CodeMirror-based editor in a real browser page. The behaviour expected of a text
 * editor is tested by a shared suite, which is handed a factory and this editor's selectors. The
 * tests after it cover scrolling, undo, line attributes, elements between lines, focus and
 * settings, each with a fresh editor in a fresh root view. Many depend on layout, so they wait for
 * a frame or poll before they measure.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import type { View } from '../../ui/view/view.ts';
import { nextFrame, showRoot } from '../testing.ts';
import { ComponentTextEditor } from './component-text-editor.ts';
import { attributesOf, caret, describeTextEditor, markLines, mockDelegate, numbered } from './testing.ts';

// The keys name the parts that the suite looks for, the values tell where this editor draws them.
describeTextEditor(delegate => new ComponentTextEditor(undefined, delegate), {
  scroller: '.cm-scroller',
  line: '.cm-line',
  lineNumber: '.cm-gutterElement',
  breakpoint: '.cm-gutterElement.cm-breakpoint',
  conditional: '.cm-gutterElement.cm-breakpoint-conditional',
  disabled: '.cm-gutterElement.cm-breakpoint-disabled',
  executionLine: '.cm-line.cm-execution-line',
  positionHighlight: '.cm-line.cm-highlight',
  currentMatch: '.cm-line-with-selection .cm-column-with-selection:not(.cm-token-highlight)',
  framedWord: '.cm-token-highlight',
});

describe('beyond that', () => {
  let root: View;
  let delegate: ReturnType<typeof mockDelegate>;
  let editor: ComponentTextEditor;

  beforeEach(() => {
    root = showRoot();
    delegate = mockDelegate();
    editor = new ComponentTextEditor(undefined, delegate);
    editor.show(root.element);
  });

  // Takes the editor out of the page, so that its elements and its focus do not reach into the
  // next test.
  afterEach(() => root.detach());

  // Limited to the content, which leaves out the gutters. The texts come in document order.
  const textOf = (selector: string) =>
    [...editor.element.querySelectorAll(`.cm-content ${selector}`)].map(({ textContent }) => textContent);

  test('selected text has the colours of the host', () => {
    // Each colour is given out once, to the first caller. The editor from `beforeEach` was built
    // before, so these go to the one created below.
    vi.spyOn(ScrutorFrontendHost, 'getSelectionBackgroundColor').mockReturnValueOnce('rgb(1, 2, 3)');
    vi.spyOn(ScrutorFrontendHost, 'getSelectionForegroundColor').mockReturnValueOnce('rgb(4, 5, 6)');
    const inHost = new ComponentTextEditor(undefined, delegate);
    inHost.show(root.element);
    inHost.setText('text');
    const { backgroundColor, color } = getComputedStyle(
      inHost.element.querySelector('.cm-line')!,
      '::selection',
    );
    expect([backgroundColor, color]).toEqual(['rgb(1, 2, 3)', 'rgb(4, 5, 6)']);
  });

  test('a line of which an edge of the view cuts off the most is brought into view', async () => {
    editor.setText(numbered(1000));
    const scroller = editor.element.querySelector('.cm-scroller')!;
    const rowHeight = editor.element.querySelector('.cm-line')!.getBoundingClientRect().height;
    // Allows a pixel of rounding at either edge. A line that has no row in the page gives
    // undefined, which does not pass as true.
    const isWhole = (line: number) => {
      const row = [...scroller.querySelectorAll('.cm-line')].find(row => row.textContent === `line ${line}`);
      const [view, box] = [scroller.getBoundingClientRect(), row?.getBoundingClientRect()];
      return box && box.top > view.top - 1 && box.bottom < view.bottom + 1;
    };
    editor.scrollToLine(500);
    expect(editor.firstVisibleLine()).toBe(500);
    scroller.scrollTop += rowHeight - 3;
    editor.revealLine(500);
    await expect.poll(() => isWhole(500)).toBe(true);

    editor.scrollToLine(500);
    const last = editor.lastVisibleLine();
    // Three pixels of the next one show.
    scroller.scrollTop += (last - 499) * rowHeight + 3 - scroller.clientHeight;
    editor.revealLine(last + 1);
    await expect.poll(() => isWhole(last + 1)).toBe(true);
  });

  test('undoing a text that was set while the editor was hidden leads to where it differs', () => {
    // Both texts are set without a view in the page, yet the undo after showing has to find the
    // second change and place the caret there.
    editor.detach();
    editor.setText(numbered(100));
    editor.setText(numbered(100).replace('line 50', 'edited'));
    editor.show(root.element);
    editor.undo();
    expect(editor.text()).toBe(numbered(100));
    expect(editor.selection().startLine).toBe(50);
  });

  test('redoing a text that was set leads to where it differs', () => {
    editor.setText(numbered(100));
    editor.setText(numbered(100).replace('line 50', 'edited'));
    editor.setSelection(TextRange.createFromLocation(50, 0));
    editor.editRange(TextRange.createFromLocation(50, 0), 'typed');
    // Two rounds: the first undo takes back "typed", the second the text that was set. The single
    // redo then brings back only "edited".
    for (const _ of '12') editor.undo();
    editor.redo();
    expect([editor.line(50), editor.selection().startLine]).toEqual(['edited', 50]);
  });

  // Forty lines are meant to move the text far, three only a little. In both cases what was in
  // view stays in view under its new line numbers.
  test.for([40, 3])(
    '%i other lines above leave the view at its lines, and so does undoing them',
    async count => {
      editor.setReadOnly(false);
      editor.setText(numbered(1000));
      editor.scrollToLine(500);
      editor.setSelection(caret(505, 2));
      const above = 'new\n'.repeat(count);
      editor.setText(above + numbered(1000));
      // This text differs from the one before at both its ends, so the thousand lines between them
      // have to be recognised as kept.
      editor.setText(`${above}${above}${numbered(1000)}\nnew`);
      editor.focus();
      // With three lines, the first visible line goes 506, 503, 500 and the caret 511, 508, 505,
      // one undo between each.
      for (const added of [2 * count, count, 0]) {
        await nextFrame();
        expect([editor.firstVisibleLine(), editor.selection()]).toEqual([500 + added, caret(505 + added, 2)]);
        await userEvent.keyboard('{Control>}z{/Control}');
      }
    },
  );

  test('a lone carriage return ends a line, and a later text can be undone', () => {
    editor.setText('a\rb');
    editor.setText('second');
    editor.undo();
    expect(editor.text()).toBe('a\nb');
    // Counted over both set texts and the undo together.
    expect(delegate.onTextChanged).toHaveBeenCalledOnce();
  });

  // The second case mixes two kinds of line end, so one separator for the whole text would not
  // pass.
  test.for([
    ['\r\n', '\r\n', 'b\r\nc\r\n'],
    ['\n', '\r', 'b\nc\r'],
  ])('a copied text keeps its line ends (%j, %j)', ([first, second, copied]) => {
    editor.setText(`a\r\nb${first}c${second}d`);
    editor.focus();
    // From the start of "b" to the start of "d", so both of the varying line ends are within the
    // copy.
    editor.setSelection(new TextRange(1, 0, 3, 0));
    const clipboardData = new DataTransfer();
    const event = new ClipboardEvent('copy', { clipboardData, bubbles: true });
    editor.element.querySelector('.cm-content')!.dispatchEvent(event);
    expect(clipboardData.getData('text/plain')).toBe(copied);
  });

  test('attributes come back when an edit is undone', () => {
    // Breaks before and inside a line, plain typing, and removals and replacements that begin or
    // end in the middle of lines. Each takes another way through the lines' attributes.
    const edits: [range: TextRange, text: string][] = [
      [caret(1, 0), '\n'],
      [caret(1, 1), '\n'],
      [caret(1, 0), 'x'],
      [new TextRange(1, 0, 2, 0), ''],
      [new TextRange(1, 0, 3, 0), 'x\ny\n'],
      [new TextRange(1, 1, 2, 0), ''],
      [new TextRange(0, 1, 2, 0), 'x\ny\nz'],
      [new TextRange(1, 0, 1, 1), 'new'],
    ];
    for (const [range, text] of edits) {
      // Starts every round from the same four marked lines, whatever the round before has left.
      markLines(editor);
      editor.editRange(range, text);
      editor.undo();
      expect(attributesOf(editor), `${range} ${text}`).toBe('abcd');
    }
  });

  test('attributes come back to their own lines when edits are undone together', () => {
    markLines(editor);
    // Each removal shifts the rest up: "a b c d" becomes "a c d", then "a d", then "d". A single
    // undo brings back all three lines, so the removals count as one step of the history.
    for (const line of [1, 1, 0]) editor.editRange(new TextRange(line, 0, line + 1, 0), '');
    editor.undo();
    expect([editor.text(), attributesOf(editor)]).toEqual(['a\nb\nc\nd', 'abcd']);
  });

  test('a line whose text is all kept keeps its attributes, though the edit reaches up to it', () => {
    markLines(editor);
    // The lines become "ax", "y", "zc" and "d". Only "y" is wholly new and has no attribute, while
    // "c" keeps its own behind the inserted z.
    editor.editRange(new TextRange(0, 1, 2, 0), 'x\ny\nz');
    expect(attributesOf(editor)).toBe('a-cd');
  });

  test('a highlighted range has its ends marked', () => {
    editor.setText('var value = 1');
    // The end column is part of the range: 4 to 8 are the five letters of "value".
    editor.highlightRange(new TextRange(0, 4, 0, 8), 'probe');
    expect(textOf('.cm-persist-highlight.probe')).toEqual(['value']);
    expect([textOf('.probe-start'), textOf('.probe-end')]).toEqual([['v'], ['e']]);
  });

  test('an element under a line goes with an edit anywhere', () => {
    editor.setText('a\nb');
    const field = createElementWithClass('input', 'condition');
    editor.addDecoration(0, field);
    expect(field.isConnected).toBe(true);
    editor.editRange(caret(1, 0), 'x');
    expect(field.isConnected).toBe(false);
  });

  // The caret starts behind "ab", right above the first element. Arrow keys have to step over it
  // and deletions have to join the lines around it, as if it were not there. With Shift and the
  // arrow, the break and "cd" are selected, and x replaces them.
  test.for([
    ['x', 'abx\ncd\nef'],
    ['{Enter}', 'ab\n\ncd\nef'],
    ['{ArrowDown}{Home}x', 'ab\nxcd\nef'],
    ['{ArrowDown}{Home}{Backspace}', 'abcd\nef'],
    ['{Backspace}', 'a\ncd\nef'],
    ['{Delete}', 'abcd\nef'],
    ['{Shift>}{ArrowDown}{/Shift}x', 'abx\nef'],
    ['{ArrowDown}{ArrowDown}x', 'ab\ncd\nefx'],
  ])('typing %s beside an element under a line changes nothing else', async ([keys, text]) => {
    editor.setText('ab\ncd\nef');
    editor.focus();
    editor.setSelection(caret(0, 2));
    for (const line of [0, 2]) editor.addDecoration(line, createElementWithClass('div', 'bubble'));
    // Lets the new elements be laid out, since moving up or down goes by where the lines are
    // drawn.
    await nextFrame();
    await userEvent.keyboard(keys);
    expect(editor.text()).toBe(text);
  });

  test('no token for a blank; tokens in languages that come late', async () => {
    editor.setText('x.name = this');
    editor.setMimeType('text/javascript');
    // Column 6 is the blank behind "name".
    expect(editor.tokenAtTextPosition(0, 6)).toBeUndefined();
    editor.setText('def f(): pass');
    editor.setMimeType('text/x-python');
    // Polled, because this language is loaded on demand and the text has no tokens until then.
    await expect.poll(() => editor.tokenAtTextPosition(0, 0)?.type).toBe('code-keyword');
  });

  test('the last line can be put at the top, but the only one cannot be moved', async () => {
    editor.setText(numbered(1000));
    await nextFrame();
    editor.scrollToLine(999);
    // Room is left below the text so that its last line can reach the top. The single line further
    // down must not get that room, or there would be something to scroll.
    expect(editor.firstVisibleLine()).toBe(999);
    editor.scrollToLine(0);
    await nextFrame();
    expect(editor.element.querySelector('.cm-scroller')!.scrollTop).toBe(0);
    editor.setText('one');
    await nextFrame();
    const { scrollHeight, clientHeight } = editor.element.querySelector('.cm-scroller')!;
    expect(scrollHeight).toBe(clientHeight);
  });

  // The outer element stays, so the editor can be shown again; what was drawn inside it is gone.
  test('a hidden editor keeps no elements', () => {
    editor.setText(numbered(1000));
    editor.detach();
    expect(editor.element.childElementCount).toBe(0);
  });

  test('whoever gets the focus in place of the text passes it on', () => {
    for (const element of [editor.element, editor.element.querySelector<HTMLElement>('.cm-scroller')!]) {
      // Without this the second round would begin with the text still focused and prove nothing.
      (document.activeElement as HTMLElement).blur();
      element.focus();
      expect(document.activeElement).toBe(editor.element.querySelector('.cm-content'));
    }
  });

  test('the frames of a selected word go when the same letters are selected inside another', () => {
    editor.setText('foo food');
    editor.setSelection(new TextRange(0, 0, 0, 3));
    expect(textOf('.cm-token-highlight')).toEqual(['foo']);
    // Columns 4 to 7 are the "foo" of "food". As it is no whole word, even the standalone "foo"
    // loses its frame.
    editor.setSelection(new TextRange(0, 4, 0, 7));
    expect(textOf('.cm-token-highlight')).toEqual([]);
  });

  test('settings reach editors that are shown, and those that are shown again', () => {
    editor.setText('a  b');
    // The setting is shared by all editors and outlives the test, so it is put back even if a
    // check fails.
    try {
      settings.showWhitespacesInEditor.set(true);
      expect(textOf('.cm-whitespace')).toEqual(['  ']);
      editor.detach();
      // Changed while the editor is out of the page, so the new value has to be picked up when it
      // is shown.
      settings.showWhitespacesInEditor.set(false);
      editor.show(root.element);
      expect(textOf('.cm-whitespace')).toEqual([]);
    } finally {
      settings.showWhitespacesInEditor.set(false);
    }
  });
});
