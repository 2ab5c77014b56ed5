/*
 * Drives editor frames in a real browser and checks that the text on screen and the file's working
 * copy stay in step. Each test makes a file, puts it into a frame and changes one side: the editor
 * by typing, undoing or selecting, or the file by a revision, a change on disk or pretty print.
 * Then it compares text, selection, clean and dirty state. Pretty print and the disk answer later,
 * so tests wait for a visible sign of them before they go on.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { loadScript, startDebugger } from '../../debugger/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ContentCallback } from '../../network/content-provider.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { TestBackend } from '../../network/testing.ts';
import { StaticContentProvider } from '../../workspace/providers/static-content-provider.ts';
import { addFile, startWorkspaceWithFolder } from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { CSSSourceFrame } from './css-source-frame.ts';
import { insert, showFrame } from './testing.ts';
import { UISourceCodeFrame } from './ui-source-code-frame.ts';

let backend: TestBackend;

beforeEach(() => {
  backend = startDebugger();
});

const open = (file: UISourceCode) => showFrame(new UISourceCodeFrame(file), file);

test('the text is the working copy: typed, undone, saved, and replaced from outside', async () => {
  const file = addFile('http://shop.test/saved.js', 'one');
  const frame = open(file);
  insert(frame, 'x');
  expect(file.workingCopy()).toBe('xone');
  frame.textEditor.undo();
  // Undoing reaches the clean text, so the frame resets the working copy instead of setting an
  // equal one.
  expect(file.isDirty()).toBe(false);

  insert(frame, 'y');
  frame.textEditor.focus();
  await userEvent.keyboard('{Control>}s{/Control}');
  expect([file.isDirty(), file.content(), frame.textEditor.isClean()]).toEqual([false, 'yone', true]);
  expect(frame.element.classList).toContain('source-frame-unsaved-committed-changes');

  // This change does not start in the frame, so the frame takes over the file's text and marks the
  // editor clean.
  file.revertToOriginal();
  expect([frame.textEditor.text(), frame.textEditor.isClean()]).toEqual(['one', true]);
  frame.dispose();
  file.addRevision('unheard');
  expect(frame.textEditor.text()).toBe('one');
});

test('nothing can be typed until the text is there, and a refused one is asked for again', () => {
  const answers: ContentCallback[] = [];
  const provider = new StaticContentProvider(resourceTypes.Script, '');
  // Requests are only collected here, so the test decides when each is answered and with what.
  provider.requestContent = callback => answers.push(callback);
  const file = Velsor.networkWorkspaceProvider.addFileForURL('http://shop.test/slow.js', provider, true);
  const frame = open(file);
  const { textEditor: editor, element } = frame;
  expect(editor.readOnly()).toBe(true);
  answers.pop()!(null);
  expect(editor.readOnly()).toBe(true);
  const parent = element.parentElement!;
  // The first callback has been popped, so the next pop finds one only if showing the frame again
  // has asked anew.
  frame.detach();
  frame.show(parent);
  answers.pop()!('text');
  expect([editor.readOnly(), editor.text(), editor.isClean()]).toEqual([false, 'text', true]);
  editor.undo();
  expect(editor.text()).toBe('text');
});

test('a working copy that is older than the text of the frame is shown, and can be undone', () => {
  const file = addFile('http://shop.test/a.js', 'saved');
  const frame = new UISourceCodeFrame(file);
  // Set between the making of the frame and its first content: the frame must lay "typed" over
  // "saved" as one undo step.
  file.setWorkingCopy('typed');
  const editor = showFrame(frame, file).textEditor;
  expect(editor.text()).toBe('typed');
  editor.undo();
  expect([editor.text(), file.isDirty()]).toEqual(['saved', false]);
});

test('a text that could not be written stays unsaved, also after typing and undoing', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'old' });
  Velsor.showErrorMessage = vi.fn();
  const file = project.uiSourceCode('a.js')!;
  const frame = open(file);
  await expect.poll(() => frame.loaded).toBe(true);
  // Only now, since the file had to be read first.
  folder.failures.write = 'security';
  insert(frame, 'new ');
  frame.commitEditing();
  await expect.poll(() => Velsor.showErrorMessage).toHaveBeenCalledOnce();
  insert(frame, 'x');
  // Takes the x out again. Even if the editor counts as clean then, the working copy must not be
  // reset, or "new " would be lost.
  frame.textEditor.editRange(new TextRange(0, 0, 0, 1), '');
  expect([file.isDirty(), file.workingCopy()]).toEqual([true, 'new old']);
});

test('the user keeps the place while the text leaves the disk, and while it is another one for a time', async () => {
  const text = Array.from({ length: 200 }, (_, line) => `line ${line};`).join('\n');
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': text });
  vi.spyOn(window, 'confirm').mockReturnValue(true);
  const file = project.uiSourceCode('a.js')!;
  const frame = open(file);
  await expect.poll(() => frame.loaded).toBe(true);
  const editor = frame.textEditor;
  const selection = new TextRange(103, 2, 104, 5);
  const place = () => [editor.text(), editor.selection(), editor.firstVisibleLine()];
  // Replaces what is on disk, or leaves the file missing when no text is given, and waits until
  // the file has looked.
  const isOnDisk = async (text?: string) => {
    folder.files.clear();
    if (text !== undefined) folder.files.set('a.js', text);
    await new Promise<void>(resolve => file.checkContentUpdated(resolve));
  };
  editor.scrollToLine(100);
  editor.setSelection(selection);
  await isOnDisk();
  expect(place()).toEqual([text, selection, 100]);
  for (const other of [text, 'short', '']) await isOnDisk(other);
  expect(editor.text()).toBe('');
  // The new first line moves the selection from 103 to 104 and the first visible line from 100 to
  // 101. A line added at the end moves nothing.
  for (const other of [`new\n${text}`, `new\n${text}\nlast`]) {
    await isOnDisk(other);
    expect(place()).toEqual([other, new TextRange(104, 2, 105, 5), 101]);
  }

  // Scrolling leaves the selection alone. Losing the first line then takes the view from 20 to 19
  // and the selection back to 103.
  editor.scrollToLine(20);
  await isOnDisk(text);
  expect(place()).toEqual([text, selection, 19]);
});

// The last column tells whether the editor is read-only once pretty print is off again. While it
// is on, both files are.
test.for([
  ['a.js', 'f(a);g(bc);', false],
  ['a.html', '<script>f(a);g(bc);</script>', true],
] as const)(
  'pretty print keeps the selection of %s, and gives back what could be done before',
  async ([name, text, isReadOnly]) => {
    const file = addFile(`http://shop.test/${name}`, text);
    const editor = open(file).textEditor;
    const selection = new TextRange(0, text.indexOf('bc'), 0, text.indexOf('bc') + 2);
    editor.setSelection(selection);
    file.setFormatted(true);
    await expect.poll(() => editor.linesCount).toBeGreaterThan(1);
    expect([editor.copyRange(editor.selection()), editor.readOnly()]).toEqual(['bc', true]);
    file.setFormatted(false);
    expect([editor.selection(), editor.readOnly(), file.isDirty()]).toEqual([selection, isReadOnly, false]);
    // The change of form must not be a step to undo, or the pretty text would get into the file.
    editor.undo();
    expect([editor.text(), file.isDirty()]).toEqual([text, false]);
  },
);

test('a pretty-printed file that somebody else changes keeps its selection and what is in view', async () => {
  const text = `f(a);f(b);\ng(cd);${'\nf(a);f(b);'.repeat(100)}`;
  const file = addFile('http://shop.test/pretty.js', text);
  const frame = open(file);
  const editor = frame.textEditor;
  editor.setSelection(new TextRange(1, 2, 1, 4));
  expect(frame.statusBarText().textContent).toBe('2 characters selected');
  file.setFormatted(true);
  await expect.poll(() => editor.line(1)).toBe('f(b);');
  expect(frame.statusBarText().textContent).toBe('2 characters selected  \u2758  Read-only');
  editor.scrollToLine(101);
  // Only the first "f(b);" is replaced. The pretty text gains one line above the view, so its
  // first line goes from 101 to 102.
  file.addRevision(text.replace('f(b);', 'f(b);f(c);'));
  await expect.poll(() => editor.line(2)).toBe('f(c);');
  expect([editor.copyRange(editor.selection()), editor.firstVisibleLine()]).toEqual(['cd', 102]);
});

test('a text that the page has refused is sent again with the next save, and once it is taken no more', () => {
  const file = loadScript(backend, '1', 'http://shop.test/refused.js', 'a();');
  const frame = open(file);
  insert(frame, 'new ');
  frame.commitEditing();
  backend.refuse('Debugger.setScriptSource', 'The function is running');
  // Nothing was typed since the refusal, yet the whole text has to go out again.
  frame.commitEditing();
  expect(backend.sent('Debugger.setScriptSource')[0].params!.scriptSource).toBe('new a();');
  backend.answer('Debugger.setScriptSource');
  frame.commitEditing();
  expect(backend.sent('Debugger.setScriptSource')).toEqual([]);
});

test('words are completed while the setting says so', async () => {
  // The second line supplies the word that "q" is completed to.
  const frame = open(addFile('http://shop.test/a.js', '\nquantity'));
  frame.textEditor.focus();
  await userEvent.keyboard('q{Tab} ');
  settings.textEditorAutocompletion.set(false);
  await userEvent.keyboard('q');
  expect([frame.textEditor.line(0), document.querySelector('.generic-suggest')]).toEqual([
    'quantity q',
    null,
  ]);
  // The setting is shared, so it is put back for the tests that follow.
  settings.textEditorAutocompletion.set(true);
});

// The bar marks the caret. Arrows step by 1 and page keys by 10, so 12.5 becomes 22.5 and 5
// becomes -5. Decimals stay, as in -0.10, while a plus sign and leading zeros go. Undefined means
// that the key is left alone.
test.for([
  ['10px|', 'ArrowUp', '11px'],
  ['12|.5em', 'PageUp', '22.5em'],
  ['|5em', 'PageDown', '-5em'],
  ['|0', 'ArrowDown', '-1'],
  ['+|3px', 'ArrowUp', '4px'],
  ['0|07px', 'ArrowUp', '8px'],
  ['0|.5em', 'ArrowDown', '-0.5em'],
  ['-1|.10em', 'ArrowUp', '-0.10em'],
  ['.|5em', 'ArrowUp', undefined],
  ['au|to', 'ArrowUp', undefined],
])('in a style sheet, %s and Alt+%s give %s', ([value, key, stepped]) => {
  const [before, after] = `a { top: ${value}; }`.split('|');
  const file = addFile('http://shop.test/a.css', before + after);
  const frame = showFrame(new CSSSourceFrame(file), file);
  const editor = frame.textEditor;
  editor.setSelection(TextRange.createFromLocation(0, before.length));
  // False when a listener has called preventDefault, which works only on a cancelable event.
  const isLeftAlone = frame.element.dispatchEvent(
    new KeyboardEvent('keydown', { key, altKey: true, cancelable: true }),
  );
  // After a step the new value is selected whole. Otherwise the caret stays without a selection,
  // which copies as an empty text.
  expect([isLeftAlone, editor.copyRange(editor.selection())]).toEqual([!stepped, stepped ?? '']);
  expect(file.workingCopy()).toBe(stepped ? `a { top: ${stepped}; }` : before + after);
});
