/*
 * Presses keys in a text editor shown in a real browser and compares text, caret and selection
 * with what is expected. A string with signs in it describes both the start and the end of a case:
 * setMarkedText brings it into the editor and takes the focus, and markedText reads the result
 * back in the same form. Each test gets a new editor, but the indentation setting is shared
 * between them and is put back afterwards. The test about keys that the browser must not get gives
 * the keymap to a bare component instead.
 */
import { redo, undo } from '@codemirror/commands';
import { EditorView } from '@codemirror/view';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../../../foundation/settings/settings.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import type { View } from '../../../ui/view/view.ts';
import { showRoot, silentDelegate } from '../../testing.ts';
import { ComponentTextEditor } from '../component-text-editor.ts';
import { editorKeys } from './editor-keys.ts';

let root: View;
let editor: ComponentTextEditor;

beforeEach(() => {
  // With detection on, the unit would come from the text of each case: "  a {" alone would make it
  // two blanks, and Enter after the brace would lead to column 4 instead of the expected 6.
  settings.textEditorAutoDetectIndent.set(false);
  root = showRoot();
  editor = new ComponentTextEditor(undefined, silentDelegate);
  editor.show(root.element);
});

afterEach(() => {
  root.detach();
  settings.textEditorAutoDetectIndent.set(true);
});

/** "|" is the caret, "[" and "]" hold a selection. */
function setMarkedText(marked: string): void {
  const places: TextRange[] = [];
  const text = marked.replace(/[|[\]]/g, (_sign, offset: number) => {
    const before = marked
      .slice(0, offset)
      .replace(/[|[\]]/g, '')
      .split('\n');
    places.push(TextRange.createFromLocation(before.length - 1, before.at(-1)!.length));
    return '';
  });
  // A single sign is a caret: its place serves as both ends of an empty selection.
  const [start, end = start] = places;
  editor.setText(text);
  editor.setSelection(new TextRange(start.startLine, start.startColumn, end.startLine, end.startColumn));
  editor.focus();
}

/**
 * The counterpart of setMarkedText. As the range is normalized, a selection made backwards reads
 * like one made forwards.
 */
function markedText(): string {
  const lines = editor.text().split('\n');
  const range = editor.selection();
  const { endLine, endColumn, startLine, startColumn } = range.normalize();
  const put = (line: number, column: number, sign: string) => {
    lines[line] = lines[line].slice(0, column) + sign + lines[line].slice(column);
  };
  if (range.isEmpty()) {
    put(endLine, endColumn, '|');
  } else {
    // The end goes in first: on a line that holds both, a "[" would push the end one column beyond
    // endColumn.
    put(endLine, endColumn, ']');
    put(startLine, startColumn, '[');
  }
  return lines.join('\n');
}

test.each([
  ['Enter between braces', 'a {|}', '{Enter}', 'a {\n    |\n}'],
  ['Enter after a brace', '  a {|', '{Enter}', '  a {\n      |'],
  ['Enter in front of a line after a brace', '{\n|a', '{Enter}', '{\n\n|a'],
  ['Enter inside the blanks of a line', '{\n    a\n  |  b', '{Enter}', '{\n    a\n  \n  |  b'],
  ['Enter after text', 'x\n  a|b', '{Enter}', 'x\n  a\n  |b'],
  ['} on a line of blanks', '  if (a) {\n      |', '}', '  if (a) {\n  }|'],
  ['} without a partner', 'a\n    |', '}', 'a\n    }|'],
  ['} after text', '  {\n      a|', '}', '  {\n      a}|'],
  ['Tab', 'abcde|f', '{Tab}', 'abcde   |f'],
  ['Tab with a selection', 'a[b\nc]d', '{Tab}', '    a[b\n    c]d'],
  ['Shift and Tab', '     a|', '{Shift>}{Tab}{/Shift}', ' a|'],
  ['Home', '  ab|', '{Home}', '  |ab'],
  ['Home twice', '  ab|', '{Home}{Home}', '|  ab'],
  ['by words over a line break, left', 'ab\n|cd', '{Control>}{ArrowLeft}{/Control}', 'ab|\ncd'],
  ['by words over a line break, right', 'ab|\ncd', '{Control>}{ArrowRight}{/Control}', 'ab\n|cd'],
  ['the same, selecting', 'ab\n|cd', '{Control>}{Shift>}{ArrowLeft}{/Shift}{/Control}', 'ab[\n]cd'],
  ['by words through blanks, left', 'ab\n  |cd', '{Control>}{ArrowLeft}{/Control}', 'ab\n|  cd'],
  ['by words through blanks, right', 'ab|  \ncd', '{Control>}{ArrowRight}{/Control}', 'ab  |\ncd'],
  ['by words inside a line', 'ab cd|', '{Control>}{ArrowLeft}{/Control}', 'ab |cd'],
  ['a word deleted at the start of a line', 'ab cd\n|e', '{Control>}{Backspace}{/Control}', 'ab cd|e'],
  ['a bracket closed', '|', '(a', '(a|)'],
])('%s', async (_name, before, keys, after) => {
  setMarkedText(before);
  await userEvent.keyboard(keys);
  expect(markedText()).toBe(after);
});

// JavaScript has a sign for line comments, so each line gets its own. CSS and HTML have the block
// form alone, which goes around the selection once.
test.each([
  ['text/javascript', '  // a\n  // b'],
  ['text/css', '  /* a\n  b */'],
  ['text/html', '  <!-- a\n  b -->'],
])('lines of %s are commented out and back', async (mimeType, commented) => {
  setMarkedText('  [a\n  b]');
  editor.setMimeType(mimeType);
  const toggle = '{Control>}/{/Control}';
  await userEvent.keyboard(toggle);
  expect(editor.text()).toBe(commented);
  await userEvent.keyboard(toggle);
  expect(editor.text()).toBe('  a\n  b');
});

test('a } goes below its line whatever keys have brought it', async () => {
  setMarkedText('  {\n      |');
  // No keydown event comes with this input, so no key binding sees it and the input handler has to
  // move the brace. The editor may take the change over a moment later, hence the poll.
  document.execCommand('insertText', false, '}');
  await expect.poll(markedText).toBe('  {\n  }|');
});

test('an undone edit comes into view, and nothing can be typed in a text to be read', async () => {
  editor.setText('x\n'.repeat(500));
  const far = TextRange.createFromLocation(400, 0);
  editor.setSelection(far);
  editor.editRange(far, 'far');
  editor.scrollToLine(0);
  editor.focus();
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.line(400)).toBe('x');
  expect(editor.firstVisibleLine()).toBeGreaterThan(300);

  editor.setReadOnly(true);
  // Typing, a line break, the handler for "}" and deletion change the text in different ways, and
  // each has to respect the read-only state.
  await userEvent.keyboard('a{Enter}}{Backspace}');
  expect(editor.text()).toBe('x\n'.repeat(500));
});

test.each([
  ['a Mac', true, ['z', 'Z']],
  ['other machines', false, ['z', 'Z', 'y']],
])('with nothing to undo or redo the browser does not get the key on %s', (_machine, isMac, keys) => {
  // In an empty component undo and redo have nothing to do and return false, which would normally
  // pass the key on.
  const commands = { undoAndReveal: undo, redoAndReveal: redo, autocomplete: () => false };
  const { contentDOM } = new EditorView({ parent: root.element, extensions: editorKeys(isMac, commands) });
  const reachesBrowser = (key: string) => {
    const modifiers = { ctrlKey: !isMac, metaKey: isMac, shiftKey: key === 'Z' };
    const keyCode = key.toUpperCase().charCodeAt(0);
    // False means that a handler has called preventDefault, so true stands for a key that the
    // browser would act on.
    return contentDOM.dispatchEvent(
      new KeyboardEvent('keydown', { key, keyCode, cancelable: true, ...modifiers }),
    );
  };
  expect(keys.filter(reachesBrowser)).toEqual([]);
  // A key without a binding must get through, or a keymap that swallows everything would pass as
  // well.
  expect(reachesBrowser('q')).toBe(true);
});

test('an undone edit comes into view at the end of a wide line too', async () => {
  editor.setText('x'.repeat(900));
  const end = TextRange.createFromLocation(0, 900);
  editor.setSelection(end);
  editor.editRange(end, 'far');
  // Column 900 has to be out of view before the undo. With one line in the text, scrolling down
  // cannot bring it back.
  editor.element.querySelector('.cm-scroller')!.scrollLeft = 0;
  editor.focus();
  await userEvent.keyboard('{Control>}z{/Control}');
  const { left, right } = editor.element.getBoundingClientRect();
  const caretX = () => editor.cursorPositionToCoordinates(0, 900)?.x;
  await expect.poll(caretX).toBeLessThan(right);
  expect(caretX()).toBeGreaterThan(left);
});

test.each([
  ['few lines with a tab', ['\ta', 2], '  '],
  ['some lines with a tab', ['\ta', 3], '\t'],
])('the indentation is that of the text: %s', (_name, [line, count], unit) => {
  settings.textEditorAutoDetectIndent.set(true);
  // Filled up to 200 lines below, so one line in a hundred is 2. Two lines with a tab do not
  // exceed that, three do. The two lines with two blanks just reach it and win over the 50 with
  // four; three blanks are odd and do not count.
  const lines = [
    ...Array(count).fill(line),
    ...Array(2).fill('  a'),
    ...Array(50).fill('    a'),
    ...Array(20).fill('   a'),
  ];
  editor.setText([...lines, ...Array(200 - lines.length).fill('a')].join('\n'));
  expect(editor.indent()).toBe(unit);
  // With odd numbers of blanks alone there is nothing to choose from, and four blanks are the
  // fallback.
  editor.setText('   a\n b');
  expect(editor.indent()).toBe('    ');
});
