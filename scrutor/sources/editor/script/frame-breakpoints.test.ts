/*
 * Checks where the gutter marks of a script stand, and which lines the settings store, while its
 * text is edited, saved, refused by the page, changed from outside, pretty-printed or reloaded.
 * Many tests take a file with two breakpoints, change its text and compare the marks with the
 * store. The tests themselves reply to Debugger.setScriptSource, which decides whether the page
 * takes a text, and settle then answers the requests about breakpoints. In the marks, parentheses
 * stand for pale, by muting or because the breakpoint is disabled, and a question mark for a
 * condition. Lines count from 0.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { compilerMappingPiece } from '../../../debugger/mappings/debugger-script-mapping.ts';
import { acceptBreakpoint, parseScript, reloadPage, startDebugger } from '../../../debugger/testing.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { TestBackend } from '../../../network/testing.ts';
import { openMenu } from '../../../ui/menu/testing.ts';
import { addFile } from '../../../workspace/testing.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';
import { gutterCell, insert, showFrame, shownMarks } from '../testing.ts';
import { JavaScriptSourceFrame } from './javascript-source-frame.ts';

let fileCount = 0;
/**
 * No two statements are alike, so a line can be recognised by its text after a change: the
 * breakpoints on 1 and 3 are those of b() and d().
 */
const scriptSource = 'a();\nb();\nc();\nd();\n';

function open(file: UISourceCode): JavaScriptSourceFrame {
  const panel = {
    addToWatch: vi.fn(),
    showUISourceCode: vi.fn(),
    continueToLocation: vi.fn(),
    doStepIntoSelection: vi.fn(),
  };
  return showFrame(new JavaScriptSourceFrame(panel, file), file);
}

/** A breakpoint on line 1, and one with a condition on line 3. */
function start(script: 'no script' | 'an earlier script' | 'a later script') {
  const backend = startDebugger();
  // What an earlier test has saved under its address would come back.
  const url = `http://shop.test/${fileCount++}.js`;
  const file = addFile(url, scriptSource);
  // Which of the two, frame and script, hears first of a change of the file.
  if (script === 'an earlier script') parseScript(backend, '1', url);
  const frame = open(file);
  if (script === 'a later script') parseScript(backend, '1', url);
  // The stored list keeps the order in which breakpoints are set, not that of their lines, so some
  // tests sort it before they compare.
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  Velsor.breakpointManager.setBreakpoint(file, 3, 'x', true);
  settle(backend);
  return { backend, file, frame };
}

/** Agrees to everything about breakpoints that was asked. */
function settle(backend: TestBackend): void {
  // One reply can bring forth further requests, so it looks again after each, until none of the
  // three kinds is waiting. Debugger.setScriptSource is not among them: whether the page takes a
  // save is for the test to say.
  for (;;) {
    if (backend.sent('Debugger.getScriptSource').length)
      backend.answer('Debugger.getScriptSource', { scriptSource });
    else if (backend.sent('Debugger.removeBreakpoint').length) backend.answer('Debugger.removeBreakpoint');
    else if (backend.sent('Debugger.setBreakpointByUrl').length) acceptBreakpoint(backend, '1');
    else return;
  }
}

/** Answers at once, with a line before the text. */
function prettyPrint(file: UISourceCode): void {
  Velsor.createFormatter = () => ({
    formatContent: (_type, content, callback) =>
      callback(`\n${content}`, {
        originalToFormatted: (line, column = 0) => [line + 1, column],
        formattedToOriginal: (line, column = 0) => [line - 1, column],
      }),
  });
  file.setFormatted(true);
}

const stored = () => settings.breakpoints.get().map(({ lineNumber, condition }) => lineNumber + condition);
/**
 * With no script there is no Debugger.setScriptSource to answer, so tests that run through these
 * three check for that before they reply to a save.
 */
const situations = ['no script', 'an earlier script', 'a later script'] as const;

test.for(situations)('with %s, marks go with their lines and become the breakpoints at the save', script => {
  const { backend, frame } = start(script);
  // Breakpoints are off as a whole, to see at the end that moving them with a save does not switch
  // them on again.
  Velsor.debuggerModel.setBreakpointsActive(false);
  insert(frame, '\n\n');
  frame.textEditor.editRange(new TextRange(3, 0, 4, 0), '');
  expect([shownMarks(), stored()]).toEqual([['(4?)'], ['1', '3x']]);
  frame.commitEditing();
  if (script !== 'no script') backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([['4?'], ['4x']]);
  expect(Velsor.debuggerModel.breakpointsActive()).toBe(false);
});

test.for(situations)('with %s, breakpoints outlast edits that are undone or discarded', script => {
  const { backend, file, frame } = start(script);
  const retype = () => frame.textEditor.editRange(frame.textEditor.range(), scriptSource);
  // Each way back has to leave the saved text behind, since the next round starts from it.
  for (const takeBack of [() => frame.textEditor.undo(), () => file.resetWorkingCopy(), retype]) {
    insert(frame, '\n\n');
    expect(shownMarks()).toEqual(['(3)', '(5?)']);
    takeBack();
    settle(backend);
    expect([shownMarks(), stored()]).toEqual([
      ['1', '3?'],
      ['1', '3x'],
    ]);
  }
  // The text is the saved one already; writing it over itself must neither lose the marks nor mute
  // them.
  retype();
  expect(shownMarks()).toEqual(['1', '3?']);
});

test.for(situations)('with %s, what is done to breakpoints elsewhere during the editing lasts', script => {
  const { backend, frame } = start(script);
  insert(frame, '\n');
  // Relies on the order in which start has set them: the first is on b(), the second on d().
  const [first, second] = Velsor.breakpointManager.allBreakpoints();
  first.remove();
  second.setEnabled(false);
  expect(shownMarks()).toEqual(['(4?)']);
  frame.commitEditing();
  if (script !== 'no script') backend.answer('Debugger.setScriptSource');
  settle(backend);
  // Still pale, though the text is saved: now it is the disabled breakpoint that makes the
  // parentheses, not the muting.
  expect([shownMarks(), stored()]).toEqual([['(4?)'], ['4x']]);
});

test.for(situations)('with %s, a text that was edited before it got a frame moves the marks too', script => {
  const backend = startDebugger();
  const url = `http://shop.test/${fileCount++}.js`;
  const file = addFile(url, scriptSource);
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  if (script === 'an earlier script') parseScript(backend, '1', url);
  settle(backend);
  // The text changes while there is no frame whose marks could go along, so the one opened next
  // has to find b() on 2 by itself, although its breakpoint is kept on 1.
  file.setWorkingCopy(`\n${scriptSource}`);
  const frame = open(file);
  if (script === 'a later script') parseScript(backend, '1', url);
  settle(backend);
  expect(shownMarks()).toEqual(['(2)']);
  frame.commitEditing();
  if (script !== 'no script') backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([['2'], ['2']]);
});

test('a save is undone, and the next one refused: the breakpoints are those of the lines that came back', () => {
  const { backend, frame } = start('an earlier script');
  const { textEditor } = frame;
  // The whole text is replaced, not just added to, and the breakpoints still have to come out at
  // b() on 2 and d() on 4.
  textEditor.editRange(textEditor.range(), `new();\n${scriptSource}`);
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([
    ['2', '4?'],
    ['2', '4x'],
  ]);
  textEditor.undo();
  frame.commitEditing();
  // The file is saved without new(), but the page goes on running the text that has it. So 1 and 3
  // are stored, and the marks stand there but are pale.
  backend.answer('Debugger.setScriptSource', 'Not now');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([
    ['(1)', '(3?)'],
    ['1', '3x'],
  ]);
});

test('after a refused save the marks stay pale, and keep their lines through edits that are discarded', () => {
  const { backend, file, frame } = start('an earlier script');
  insert(frame, '(\n');
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource', 'Syntax error');
  insert(frame, '\n\n');
  // Goes back to the text saved last, with its '(' line, not to the one that the page runs. So the
  // marks return from 4 and 6 to 2 and 4, and stay pale.
  file.resetWorkingCopy();
  expect(shownMarks()).toEqual(['(2)', '(4?)']);
  insert(frame, ')', 0, 1);
  frame.commitEditing();
  // Only this reply ends the difference between file and page, and the muting with it.
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([
    ['2', '4?'],
    ['2', '4x'],
  ]);
});

test("typing on before the reply to a save loses nothing to the frame of the script's own file", () => {
  const { backend, frame } = start('an earlier script');
  // This second frame lends its marks to the same manager, and they must not stand in for those of
  // the file that is saved.
  open(Velsor.workspace.uiSourceCodesForProjectType('debugger')[0]);
  insert(frame, '\n');
  frame.commitEditing();
  // Moves the lines on to 3 and 5, but the reply to the first save has to store 2 and 4, the lines
  // of the text that was saved.
  insert(frame, '\n');
  backend.answer('Debugger.setScriptSource');
  expect(stored()).toEqual(['2', '4x']);
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource');
  expect(stored()).toEqual(['3', '5x']);
});

test('a reload after a refused save leaves each breakpoint once', () => {
  const { backend, frame } = start('an earlier script');
  insert(frame, '(\n');
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource', 'Syntax error');
  // The refused text has b() on 2, the one that the page ran has it on 1. The reload must not
  // leave a breakpoint for both: two entries are stored, not four.
  reloadPage(backend);
  expect(stored()).toEqual(['2', '4x']);
});

test.for(situations)('with %s, breakpoints stay with their lines through changes from outside', script => {
  const { backend, file } = start(script);
  const take = (text: string) => {
    file.addRevision(text);
    if (script !== 'no script') backend.answer('Debugger.setScriptSource');
    settle(backend);
    return [shownMarks(), stored()];
  };
  // b() is found on 3 although it is indented now, and d() on 5.
  expect(take('new();\na();\nif (1) {\n  b();\n}\nd();\n')).toEqual([
    ['3', '5?'],
    ['3', '5x'],
  ]);
  expect(take('a();\nd();\n')).toEqual([['1?'], ['1x']]);
  // The old text is back, but the breakpoint of b(), which went with its line in the step before,
  // is not.
  expect(take(scriptSource)).toEqual([['3?'], ['3x']]);
});

// The marks are those after the second text. In the first row b() goes from 1 to 2 and then 3, as
// new() is put above a() and then below it. In the second row the lines on top do the same, and
// what is added at the end moves nothing.
test.for([
  ['at one place', `new();\n${scriptSource}`, `new();\na();\nnew();\nb();\nc();\nd();\n`, ['3', '5?']],
  ['above and below', `new();\n${scriptSource}new();`, `\nnew();\n${scriptSource}new();\n`, ['3', '5?']],
] as const)(
  'breakpoints stay with their lines when changes from outside %s are undone',
  ([, first, second, marks]) => {
    const { backend, file, frame } = start('an earlier script');
    for (const text of [first, second]) {
      file.addRevision(text);
      backend.answer('Debugger.setScriptSource');
      settle(backend);
    }
    expect(shownMarks()).toEqual(marks);
    // Each text from outside is one step to undo, so two lead back to the text of the start. It is
    // unsaved then, hence the pale marks.
    frame.textEditor.undo();
    frame.textEditor.undo();
    expect([frame.textEditor.text(), shownMarks()]).toEqual([scriptSource, ['(1)', '(3?)']]);
    frame.commitEditing();
    backend.answer('Debugger.setScriptSource');
    settle(backend);
    expect(stored()).toEqual(['1', '3x']);
  },
);

test('a text from outside that the page refuses leaves the marks pale, until one comes that it takes', () => {
  const { backend, file } = start('an earlier script');
  file.addRevision(`(\n${scriptSource}`);
  expect(shownMarks()).toEqual(['(2)', '(4?)']);
  backend.answer('Debugger.setScriptSource', 'Syntax error');
  file.addRevision(`\n\n${scriptSource}`);
  // The marks have moved on, but no removal is waiting at the backend: the breakpoints in the
  // running code are left alone until the page takes a text.
  expect([shownMarks(), backend.sent('Debugger.removeBreakpoint')]).toEqual([['(3)', '(5?)'], []]);
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([
    ['3', '5?'],
    ['3', '5x'],
  ]);
});

test('breakpoints of a saved file are stored on its lines, and stay at their code while the page runs another text', () => {
  const { backend, file, frame } = start('an earlier script');
  Velsor.breakpointManager.setBreakpoint(file, 2, 'y', true);
  settle(backend);
  // Empties the list, so that the check below sees only commands sent from here on.
  backend.commands.length = 0;
  // b() gives way to '(' and an empty line, which loses its breakpoint and moves c() from 2 to 3
  // and d() from 3 to 4.
  frame.textEditor.editRange(new TextRange(1, 0, 2, 0), '(\n\n');
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource', 'Syntax error');
  expect([shownMarks(), stored()]).toEqual([
    ['(3?)', '(4?)'],
    ['4x', '3y'],
  ]);
  // The only command left unanswered is the removal for the deleted line. The other two are not
  // set anew, since the page still runs the text in which they have their old lines.
  expect(backend.commands.map(({ method }) => method)).toEqual(['Debugger.removeBreakpoint']);
  prettyPrint(file);
  expect(shownMarks()).toEqual(['(4?)', '(5?)']);
});

test('two breakpoints of the pretty text that share a plain line outlast an edit that is undone', () => {
  const { backend, file, frame } = start('an earlier script');
  // Here a statement takes two pretty lines: a(); becomes a and then ();.
  Velsor.createFormatter = () => ({
    formatContent: (_type, content, callback) =>
      callback(content.replaceAll('(', '\n('), {
        originalToFormatted: (line, column = 0) => [line * 2 + Math.sign(column), 0],
        formattedToOriginal: line => [line >> 1, line % 2],
      }),
  });
  file.setFormatted(true);
  for (const line of [0, 1]) Velsor.breakpointManager.setBreakpoint(file, line, '', true);
  settle(backend);
  file.setFormatted(false);
  insert(frame, '\n');
  expect(shownMarks()).toEqual(['(1)', '(2)', '(4?)']);
  frame.textEditor.undo();
  settle(backend);
  file.setFormatted(true);
  // The pair stands apart again, on 0 and 1, so the edit has not merged them. b() and d() are on 2
  // and 6, twice their plain lines.
  expect(shownMarks()).toEqual(['0', '1', '2', '6?']);
});

test('a breakpoint of the pretty text outlasts a load of the page and an edit of the plain text after it', () => {
  const { backend, file } = start('an earlier script');
  prettyPrint(file);
  Velsor.breakpointManager.setBreakpoint(file, 3, 'y', true);
  settle(backend);
  expect(stored()).toEqual(['1', '3x', '3y']);
  reloadPage(backend);
  parseScript(backend, '2', file.url);
  const sameFile = Velsor.workspace.uiSourceCodeForURL(file.url)!;
  const frame = open(sameFile);
  settle(backend);
  insert(frame, '\n');
  // Plain lines, each one further down by the insertion: b() on 2, c() with y on 3, d() with x on
  // 4.
  expect(shownMarks()).toEqual(['(2)', '(3?)', '(4?)']);
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([
    ['2', '3?', '4?'],
    ['2', '4x', '4y'],
  ]);
});

test('while a file is edited, a load of the page brings its breakpoints to their lines in the saved text', () => {
  const { backend, file, frame } = start('an earlier script');
  insert(frame, '\n');
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource', 'Not now');
  // The saved text has b() on 2 and d() on 4; this unsaved line moves the marks on to 3 and 5.
  insert(frame, '\n');
  // The file of a folder stays when the page goes.
  backend.report('Debugger.globalObjectCleared');
  parseScript(backend, '2', file.url);
  const lines = backend.sent('Debugger.setBreakpointByUrl').map(({ params }) => params!.lineNumber);
  // The lines of the saved text, neither 1 and 3 of the start nor 3 and 5 of the unsaved one.
  expect(lines).toEqual([2, 4]);
});

test('a breakpoint that was set in the pretty text stays at its code when another program writes the file', () => {
  const { backend, file } = start('an earlier script');
  prettyPrint(file);
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  settle(backend);
  expect(shownMarks()).toEqual(['1', '2', '4?']);
  file.addRevision(`\n\n${scriptSource}`);
  // By now the new text is pretty, too.
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect(shownMarks()).toEqual(['3', '4', '6?']);
});

test.for(['closed', 'open', 'open and edited on'])(
  'after a reload, which ends an edit, breakpoints are at their code; the file is %s',
  state => {
    const { backend, file, frame } = start('an earlier script');
    insert(frame, 'new();\n\n');
    frame.commitEditing();
    backend.answer('Debugger.setScriptSource');
    Velsor.breakpointManager.setBreakpoint(file, 0, '', true);
    settle(backend);
    expect(shownMarks()).toEqual(['0', '3', '5?']);
    // As an editor does that has kept unsaved text.
    Velsor.workspace.addEventListener('UISourceCodeAdded', ({ data }) =>
      data.requestContent(() => {
        // Other files can be added too; only the one with the address of the edited file gets the
        // unsaved text.
        if (state !== 'open and edited on' || data.uri() !== file.uri()) return;
        data.setWorkingCopy(`\n${scriptSource}`);
        open(data);
      }),
    );
    // The listener has to be in place before this, or it would miss the file that is added anew.
    reloadPage(backend);
    parseScript(backend, '1', file.url);
    if (state === 'open') open(Velsor.workspace.uiSourceCodeForURL(file.url)!);
    settle(backend);
    // The page comes back with the text of the start, so b() and d() return from 3 and 5 to 1 and
    // 3. Unsaved text changes nothing in the store; only its marks are a line further down.
    expect(stored()).toEqual(['1', '3x']);
    if (state !== 'closed') expect(shownMarks()).toEqual(state === 'open' ? ['1', '3?'] : ['(2)', '(4?)']);
  },
);

test('after a reload, which ends an edit, a breakpoint of the pretty text is at its code, too', () => {
  const { backend, file, frame } = start('an earlier script');
  insert(frame, 'new();\n\n');
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  prettyPrint(file);
  Velsor.breakpointManager.setBreakpoint(file, 5, 'y', true);
  settle(backend);
  expect(shownMarks()).toEqual(['4', '5?', '6?']);
  reloadPage(backend);
  parseScript(backend, '1', file.url);
  const sameFile = Velsor.workspace.uiSourceCodeForURL(file.url)!;
  open(sameFile);
  settle(backend);
  prettyPrint(sameFile);
  settle(backend);
  expect(shownMarks()).toEqual(['2', '3?', '4?']);
});

test('a breakpoint that a source map shows in another file goes with its line in the compiled one', async () => {
  await new Promise<void>(resolve => compilerMappingPiece.use(() => resolve()));
  const backend = startDebugger();
  const url = `http://shop.test/${fileCount++}.js`;
  const file = addFile(url, scriptSource);
  parseScript(backend, '1', url, { sourceMapURL: `${url}.map` });
  const map = { sources: [`${url}.ts`], sourcesContent: [scriptSource], mappings: 'AAAA;AACA;AACA;AACA' };
  backend.answer('Network.loadResourceForFrontend', { statusCode: 200, content: JSON.stringify(map) });
  const frame = open(file);
  Velsor.breakpointManager.setBreakpoint(file, 3, 'x', true);
  settle(backend);
  // The compiled file shows no mark, as the map places the breakpoint in the other file, but the
  // store has its line in the compiled one.
  expect([shownMarks(), stored()]).toEqual([[], ['3x']]);

  insert(frame, '\n\n');
  // While the text is unsaved the mark does appear here, since it has to carry the line from 3 to
  // 5.
  expect(shownMarks()).toEqual(['(5?)']);
  frame.commitEditing();
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect(stored()).toEqual(['5x']);

  // One empty line on top where the saved text had two: d() goes from 5 to 4.
  file.addRevision(`\n${scriptSource}`);
  backend.answer('Debugger.setScriptSource');
  settle(backend);
  expect(stored()).toEqual(['4x']);
});

test('a page that is loaded with a newer text than the file shows leaves each breakpoint at its code, once', async () => {
  await new Promise<void>(resolve => compilerMappingPiece.use(() => resolve()));
  const backend = startDebugger();
  const url = `http://shop.test/${fileCount++}.ts`;
  const file = addFile(url, scriptSource);
  const load = (sourcesContent: string, firstMapping: string) => {
    parseScript(backend, '1', `${url}.js`, { sourceMapURL: `${url}.map` });
    const location = { scriptId: '1', lineNumber: 1, columnNumber: 0 };
    backend.report('Debugger.breakpointResolved', { breakpointId: `${url}.js:1:0`, location });
    const map = {
      sources: [url],
      sourcesContent: [sourcesContent],
      mappings: `${firstMapping};AACA;AACA;AACA`,
    };
    backend.answer('Network.loadResourceForFrontend', { statusCode: 200, content: JSON.stringify(map) });
  };
  load(scriptSource, 'AAAA');
  open(file);
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  settle(backend);

  // The file stays, as a folder's does.
  backend.report('Debugger.globalObjectCleared');
  load(`\n${scriptSource}`, 'AACA');
  settle(backend);
  // The page's source has b() on 2, the file still has it on 1. The mark keeps to the text that is
  // shown, and is pale because the two differ.
  expect(shownMarks()).toEqual(['(1)']);
  file.addRevision(`\n${scriptSource}`);
  settle(backend);
  expect([shownMarks(), stored()]).toEqual([['2'], ['2']]);
});

test("a snippet's marks are never pale, and stand where its breakpoints are", () => {
  startDebugger();
  const model = Velsor.scriptSnippetModel;
  const file = model.project().uiSourceCode(model.createScriptSnippet(scriptSource))!;
  const frame = open(file);
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  insert(frame, '\n');
  // b() is on 2 in the unsaved text, yet the mark stays on 1: the marks of a snippet are not lent,
  // but placed by the breakpoint's own line.
  expect(shownMarks()).toEqual(['1']);
  file.resetWorkingCopy();
  expect([shownMarks(), stored()]).toEqual([['1'], ['1']]);
});

test('clicks on a number set, switch and remove, and none of them while the marks are muted', async () => {
  const { frame } = start('no script');
  // With Shift a click sets a breakpoint on 0, where there is none, and disables the one on 1.
  // With Alt it does nothing on 2, and a plain click removes the one on 3.
  await userEvent.click(gutterCell(0), { modifiers: ['Shift'] });
  await userEvent.click(gutterCell(1), { modifiers: ['Shift'] });
  await userEvent.click(gutterCell(2), { modifiers: ['Alt'] });
  await userEvent.click(gutterCell(3));
  expect(shownMarks()).toEqual(['0', '(1)']);
  const menu = () => openMenu(gutterCell(1)).labels;
  expect(menu()).toEqual([
    '(Continue to Here)',
    'Remove Breakpoint',
    'Edit Breakpoint…',
    'Enable Breakpoint',
  ]);

  // A space is enough to make the text unsaved, and so to mute the marks.
  insert(frame, ' ');
  await userEvent.click(gutterCell(2));
  frame.toggleBreakpointOnCurrentLine();
  expect(stored().sort()).toEqual(['0', '1']);
  expect(menu().filter(label => !label.startsWith('('))).toEqual([]);
});

test('a breakpoint that the backend has put further down is switched off on either line', () => {
  const { backend, frame } = start('an earlier script');
  // Asked for on 0 and placed on 2, the breakpoint has to go by a toggle on either line, and none
  // may be added.
  for (const line of [0, 2]) {
    frame.textEditor.setSelection(TextRange.createFromLocation(0, 0));
    frame.toggleBreakpointOnCurrentLine();
    // Not left to settle, which names no line when it accepts.
    acceptBreakpoint(backend, '1', 2);
    expect(shownMarks()).toEqual(['1', '2', '3?']);
    frame.textEditor.setSelection(TextRange.createFromLocation(line, 0));
    frame.toggleBreakpointOnCurrentLine();
    expect([shownMarks(), stored()]).toEqual([
      ['1', '3?'],
      ['1', '3x'],
    ]);
    settle(backend);
  }
});

test("a line's menu is its own, though the field of a condition above it closes", async () => {
  start('no script');
  openMenu(gutterCell(0)).choose('Add Conditional Breakpoint…');
  await userEvent.keyboard('x');
  await userEvent.click(gutterCell(2), { button: 'right' });
  await userEvent.click(page.getByText('Add Breakpoint'));
  expect(stored().sort()).toEqual(['0x', '1', '2', '3x']);
});

test('a condition is asked for under its line', async () => {
  const { frame } = start('no script');
  const ask = (line: number, item: string) => openMenu(gutterCell(line)).choose(item);
  ask(0, 'Add Conditional Breakpoint…');
  // The label counts lines from 1, so the first one is 1 here and 0 in the store.
  expect(frame.element.querySelector('label')!.textContent).toMatch(/^The breakpoint on line 1 will/);
  await userEvent.keyboard('n{Escape}');
  ask(2, 'Add Conditional Breakpoint…');
  await userEvent.keyboard('{Enter}');
  ask(3, 'Edit Breakpoint…');
  // What is typed takes the place of the old condition x instead of being added to it.
  await userEvent.keyboard('y > 1{Enter}');
  expect(stored().sort()).toEqual(['1', '2', '3y > 1']);

  // Going to another tab leaves the field too; a page that takes the file away leaves nothing half typed.
  const parent = frame.element.parentElement!;
  ask(1, 'Edit Breakpoint…');
  await userEvent.keyboard('z');
  window.addEventListener('keydown', () => frame.detach(), { once: true });
  await userEvent.keyboard('{Control}');
  frame.show(parent);
  ask(2, 'Edit Breakpoint…');
  await userEvent.keyboard('z');
  frame.detach();
  await Promise.resolve();
  frame.show(parent);
  expect([shownMarks(), frame.element.querySelector('input')]).toEqual([['1?', '2', '3?'], null]);
  expect(frame.textEditor.text()).toBe(scriptSource);

  // Whoever clicks below it finds the caret there, though the lines then move up.
  ask(0, 'Add Conditional Breakpoint…');
  await userEvent.click(frame.element.querySelectorAll('.cm-line')[1]);
  expect(`${frame.textEditor.selection()}`).toBe(`${TextRange.createFromLocation(1, 4)}`);
  expect([shownMarks()[0], frame.element.querySelector('input')]).toEqual(['0', null]);

  // A button that is pressed now gives the focus back to no field that is about to go.
  ask(1, 'Edit Breakpoint…');
  const left = frame.element.querySelector('input')!;
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  frame.element.querySelector<HTMLElement>('.cm-content')!.focus();
  // While the button is down the focused field has left the document, yet the frame still has an
  // input; that one goes when the button is released.
  expect([left.isConnected, Boolean(frame.element.querySelector('input'))]).toEqual([false, true]);
  document.body.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
  expect(frame.element.querySelector('input')).toBe(null);
});
