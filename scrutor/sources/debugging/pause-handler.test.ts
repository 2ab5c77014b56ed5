/*
 * Checks what the user sees when the debugger pauses, resumes or steps: the marked line, the
 * status, the buttons, the tabs, the caret and the focus. Each test plays both sides, clicking in
 * the real page and answering by hand as the backend, so the state between a request and its reply
 * can be looked at too. Usually a test starts a window, opens the sources panel, reports a pause,
 * clicks a button, lets the command through with `answerStep` and reports the next pause. Results
 * are read from the document rather than from the pause handler's own fields.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { acceptBreakpoint, callFrame, loadScript, parseScript, pause } from '../../debugger/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { TextEditor } from '../../source-view/editor/text-editor.ts';
import { addFile } from '../../workspace/testing.ts';
import { elementWith, textsOf } from '../panes/testing.ts';
import { showSources, startWindow, tabTitles } from '../testing.ts';

/**
 * The `!` is for the type alone: a button that is not on screen gives null, and the test of the
 * long press polls for just that.
 */
const button = (name: string) => document.querySelector<HTMLButtonElement>(`.scripts-${name}`)!;
/**
 * Empty when no line on screen has the mark. Two marks at once would come out joined by a comma,
 * so comparing with one line's text also proves that the mark is single.
 */
const executionLine = () => textsOf('.cm-line.cm-execution-line').join();
const status = () => textsOf('.call-stack > :not(.placard)').join();

function start() {
  const backend = startWindow();
  const [a, b] = ['a', 'b'].map(name =>
    loadScript(backend, name, `http://shop.test/${name}.js`, `${name}0();${name}1();\n${name}2();\n`),
  );
  return { backend, a, b };
}

/** Lets a resume or a step through to the backend, and answers it. */
function answerStep(backend: TestBackend, method: string, reply?: string): void {
  // The command goes out only after the overlay message has been answered, and there may be more
  // than one of those. The loop ends when the command is there, so a click that sends nothing must
  // not be followed by this.
  while (!backend.sent(method).length) backend.answer('Debugger.setOverlayMessage');
  backend.answer(method, reply);
}

test('a pause that is older than the panel is shown whole', () => {
  // The panel does not exist yet when the pause comes, so it hears no event of it. What is
  // expected below has to come from `showPresentState`, which asks the model.
  const { backend } = start();
  Velsor.debuggerModel.setBreakpointsActive(false);
  settings.createSetting('debuggerSidebarHidden', false).set(true);
  const scopeChain = [{ type: 'local', object: { type: 'object', objectId: 'scope' } }];
  pause(backend, [callFrame('a', 1, { scopeChain })]);
  expect(showSources().paused).toBe(true);
  expect([executionLine(), tabTitles()]).toEqual(['a2();', ['[a.js]']]);
  expect(elementWith('Local', '.section')).toBeDefined();
  expect(button('toggle-breakpoints').title).toBe('Activate breakpoints.');
  expect(
    document.querySelectorAll('.breakpoints-deactivated, .breakpoints-list-deactivated').length,
  ).toBeGreaterThan(0);
  // The sidebar was set to hidden, yet a pause shows it and locks it, so the button for hiding it
  // is disabled. The report of a resume unlocks it again.
  expect(button('debugger-show-hide-button').disabled).toBe(true);
  backend.report('Debugger.resumed');
  expect([executionLine(), status(), button('debugger-show-hide-button').disabled]).toEqual([
    '',
    'Not Paused',
    false,
  ]);
});

// The description with `%s` must come out unchanged: it is put into a format string, and must not
// be taken for a placeholder itself. The last reason has no text of its own, so a breakpoint is
// looked for at the top frame; none is set, and the status stays empty.
test.for([
  ['exception', { type: 'string', value: 'boom' }, "Paused on exception: 'boom'."],
  [
    'exception',
    { type: 'object', objectId: '1', description: 'Error: %s' },
    "Paused on exception: 'Error: %s'.",
  ],
  ['XHR', { breakpointURL: 'cart' }, 'Paused on a XMLHttpRequest.'],
  ['EventListener', { eventName: 'listener:click' }, 'Paused on a "click" Event Listener.'],
  ['assert', null, 'Paused on assertion.'],
  [
    'CSPViolation',
    { directiveText: 'a' },
    'Paused on a script blocked due to Content Security Policy directive: "a".',
  ],
  ['debugCommand', undefined, 'Paused on a debugged function'],
  [
    'DOM',
    { nodeId: 1, type: 'node-removed' },
    expect.stringMatching(/^Paused on a "Node removed" breakpoint/),
  ],
  ['other', undefined, ''],
] as const)('a pause for the reason %s says why', ([reason, data, text]) => {
  const { backend } = start();
  showSources();
  Velsor.scrutorView.showPanel('other');
  pause(backend, [callFrame('a', 0)], { reason, data });
  expect(status()).toEqual(text);
});

test('waiting for a pause disables the button, until it comes or is refused', () => {
  const { backend } = start();
  showSources();
  backend.commands.length = 0;
  button('pause').click();
  expect(backend.commands.map(({ method }) => method)).toEqual([
    'Debugger.setSkipAllPauses',
    'Debugger.pause',
  ]);
  expect(button('pause').disabled).toBe(true);
  // The second argument is an error. The refusal ends the waiting, and the button can be used
  // again.
  backend.answer('Debugger.pause', 'No');
  expect(button('pause').disabled).toBe(false);

  button('pause').click();
  // Here the pause overtakes the refusal. It has ended the waiting already, so the late error is
  // ignored; otherwise it would clear a pause that is really there.
  pause(backend, [callFrame('a', 0)]);
  backend.answer('Debugger.pause', 'Too late');
  expect([button('pause').title, button('step-out').disabled]).toEqual([
    'Resume script execution (F8).',
    false,
  ]);
});

test.for([
  ['pause', 'resume'],
  ['step-over', 'stepOver'],
  ['step-into', 'stepInto'],
  ['step-out', 'stepOut'],
])('after a refused %s the pause is shown again, unless it is over', ([name, command]) => {
  const { backend } = start();
  const panel = showSources();
  pause(backend, [callFrame('a', 1)]);
  button(name).click();
  // The mark goes at the click, before any reply.
  expect([panel.paused, executionLine()]).toEqual([false, '']);
  answerStep(backend, `Debugger.${command}`, 'No');
  expect([panel.paused, executionLine()]).toEqual([true, 'a2();']);

  // This time the resume is reported before the refusal. The model no longer has the details with
  // which the step began, so the refusal does not bring the old pause back.
  button(name).click();
  backend.report('Debugger.resumed');
  answerStep(backend, `Debugger.${command}`, 'No');
  expect(panel.paused).toBe(false);
});

test('a pause whose end is never answered can be left again', () => {
  const { backend } = start();
  const panel = showSources();
  pause(backend, [callFrame('a', 1)]);
  // The clock has to be replaced before the click, or the time limit for the reply would run on
  // the real one.
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  button('step-over').click();
  backend.answer('Debugger.setOverlayMessage');
  backend.answer('Debugger.setOverlayMessage');
  // The overlay messages were answered but the step was not. Running the timers out counts as a
  // refusal, and the pause is shown again.
  vi.runAllTimers();
  expect([panel.paused, executionLine()]).toEqual([true, 'a2();']);
  // Leaving works only while a pause is shown, so a resume that reaches the backend proves that
  // the state was restored as well as the look.
  button('pause').click();
  answerStep(backend, 'Debugger.resume');
});

test("the caret goes along with the user's own step, unless it has been moved meanwhile", () => {
  const { backend, a } = start();
  const panel = showSources();
  panel.showUISourceCode(a, 0);
  const editor = panel.visibleView!.textEditor;
  pause(backend, [callFrame('a', 1)]);
  expect([executionLine(), editor.selection().startLine]).toEqual(['a2();', 0]);
  const goOn = (name: string, command: string, meanwhile = () => {}) => {
    button(name).click();
    answerStep(backend, `Debugger.${command}`);
    meanwhile();
    pause(backend, [callFrame('a', 1)]);
    return editor.selection().startLine;
  };
  expect(goOn('pause', 'resume')).toBe(0);
  expect(goOn('step-over', 'stepOver')).toBe(1);
  expect(goOn('step-over', 'stepOver', () => editor.setSelection(new TextRange(0, 2, 0, 2)))).toBe(0);
});

/**
 * True only for the editor's text itself: a field inside the editor has the focus for itself and
 * does not match.
 */
const hasText = () => document.activeElement!.matches('.cm-content');

// The second entry only names the case. The function runs after the step is answered and before
// the next pause. Deleting the first character leaves the caret at its place but changes its line,
// which counts as having moved on.
test.for<[string, string, boolean, (text: TextEditor) => void]>([
  ['step-over', 'the text', true, () => {}],
  ['pause', 'the text', true, () => {}],
  ['pause', 'a text with an edit', false, text => text.editRange(new TextRange(0, 0, 0, 1), '')],
  ['pause', 'a text with an edit that was taken back', false, writeAndUndo],
  ['step-over', 'a field in the text', false, focusFieldIn],
  ['step-over', 'another panel', false, () => Velsor.scrutorView.showPanel('other')],
])('%s leads the keys into another file from %s: %s', ([name, , isLed, meanwhile]) => {
  const { backend, a } = start();
  const panel = showSources();
  panel.showUISourceCode(a, 0);
  const text = panel.visibleView!.textEditor;
  text.focus();
  pause(backend, [callFrame('a', 1)]);
  button(name).click();
  answerStep(backend, name === 'pause' ? 'Debugger.resume' : 'Debugger.stepOver');
  meanwhile(text);
  pause(backend, [callFrame('b', 1)]);
  expect([executionLine(), panel.visibleView!.textEditor.selection().startLine]).toEqual(['b2();', 1]);
  expect(hasText()).toBe(isLed);
});

test('a step leads the keys on into a text that comes late, and from there to the source', () => {
  const { backend, a } = start();
  const panel = showSources();
  panel.showUISourceCode(a, 0);
  panel.visibleView!.focus();
  pause(backend, [callFrame('a', 1)]);
  button('step-over').click();
  answerStep(backend, 'Debugger.stepOver');
  const page = 'http://shop.test/page.html';
  parseScript(backend, 'inline', page, { startLine: 1 });
  pause(backend, [callFrame('inline', 2)]);
  backend.answer('Debugger.getScriptSource', { scriptSource: 'one();\ntwo();' });
  expect([tabTitles().at(-1), hasText()]).toEqual(['[VMinline page.html]', true]);
  addFile(page, '<script>\none();\ntwo();');
  const { textEditor } = panel.visibleView!;
  expect([tabTitles().at(-1), textEditor.selection().startLine, hasText()]).toEqual(['[page.html]', 2, true]);
});

/**
 * These commands act on the focused text and fire input events as typing does. Afterwards text and
 * caret are as before, so only the event can tell that the user has written.
 */
function writeAndUndo(): void {
  document.execCommand('insertText', false, 'x');
  document.execCommand('delete');
}

/** As that for a condition. */
function focusFieldIn(text: TextEditor): void {
  const field = document.createElement('input');
  text.addDecoration(0, field);
  field.focus();
}

test('a second F8 waits until the page is known to run again', () => {
  const { backend } = start();
  showSources();
  pause(backend, [callFrame('a', 0)]);
  button('pause').click();
  // The first click has cleared the pause, so this one would ask for a new pause; it is dropped
  // while the resume is unanswered.
  button('pause').click();
  answerStep(backend, 'Debugger.resume');
  expect(backend.sent('Debugger.pause')).toEqual([]);
  button('pause').click();
  expect(backend.sent('Debugger.pause')).toHaveLength(1);
});

test('a pause that is reported anew leaves no mark of the old one', () => {
  const { backend, a } = start();
  showSources();
  Velsor.breakpointManager.setBreakpoint(a, 1, '', true);
  acceptBreakpoint(backend, 'a');
  pause(backend, [callFrame('a', 1)]);
  expect([status(), textsOf('.breakpoint-hit').length]).toEqual(['Paused on a JavaScript breakpoint.', 1]);
  pause(backend, [callFrame('a', 0)]);
  expect([status(), textsOf('.breakpoint-hit').length, executionLine()]).toEqual(['', 0, 'a0();a1();']);
});

test('the line follows the selected frame alone, and is revealed only when the user has asked for something', async () => {
  const { backend, a, b } = start();
  const panel = showSources();
  pause(backend, [callFrame('a', 1), callFrame('b', 1, { functionName: 'caller' })]);
  elementWith('b.js', '.placard .subtitle').click();
  expect([tabTitles(), executionLine()]).toEqual([['a.js', '[b.js]'], 'b2();']);
  // The location of the frame in `a` was disposed of when the other was chosen, so updating it
  // must not draw the mark back.
  a.updateLiveLocations();
  expect(executionLine()).toBe('b2();');

  panel.showUISourceCode(a);
  // The mark moves in `b` without bringing that file to the front; with `a` visible, no marked
  // line is seen.
  b.updateLiveLocations();
  expect([tabTitles()[0], executionLine()]).toEqual(['[a.js]', '']);
  document.querySelector<HTMLElement>('.sources-toggle-pretty-print-status-bar-item')!.click();
  await expect.poll(() => tabTitles()[1]).toBe('[b.js]');
  expect([executionLine(), panel.visibleView!.textEditor.selection().startLine]).toEqual(['b2();', 2]);
});

test.for([false, true])(
  'the line is shown in the file that comes late, with the user elsewhere: %s',
  isElsewhere => {
    const { backend, a } = start();
    const panel = showSources();
    const page = 'http://shop.test/page.html';
    const lines = Array.from({ length: 300 }, (_, line) => `line${line}();`).join('\n');
    parseScript(backend, 'inline', page, { startLine: 10, endLine: 300 });
    pause(backend, [callFrame('inline', 250)]);
    backend.answer('Debugger.getScriptSource', { scriptSource: lines.slice(lines.indexOf('line10')) });
    expect([tabTitles(), executionLine()]).toEqual([['[VMinline page.html]'], 'line250();']);
    if (isElsewhere) panel.showUISourceCode(a);
    addFile(page, lines);
    expect([tabTitles().at(-1), executionLine()]).toEqual(
      isElsewhere ? ['[a.js]', ''] : ['[page.html]', 'line250();'],
    );
  },
);

test.for([
  ['still there', '[page.html]', 'line250();'],
  ['elsewhere', '[a.js]', ''],
])(
  'a line that was shown before the pretty text came is shown in that, unless the user has left: %s',
  async ([place, ...shown]) => {
    const { backend, a } = start();
    const panel = showSources();
    document.querySelector<HTMLElement>('.sources-toggle-pretty-print-status-bar-item')!.click();
    const page = 'http://shop.test/page.html';
    const text = `<script>${Array.from({ length: 300 }, (_, line) => `line${line}();`).join('')}</script>`;
    const location = { scriptId: 'inline', lineNumber: 0, columnNumber: text.indexOf('line250') };
    parseScript(backend, 'inline', page, { startColumn: '<script>'.length });
    pause(backend, [callFrame('inline', 0, { location })]);
    addFile(page, text);
    if (place === 'elsewhere') panel.showUISourceCode(a);
    const seen = () => [...textsOf('.placard .subtitle'), tabTitles().at(-1), executionLine()];
    await expect.poll(seen).toEqual(['page.html:252', ...shown]);
  },
);

test('holding the resume button offers to block pauses for a moment; the next one is shown', async () => {
  const { backend } = start();
  showSources();
  pause(backend, [callFrame('a', 1)]);
  button('pause').dispatchEvent(new MouseEvent('mousedown'));
  await expect.poll(() => button('long-resume')).not.toBeNull();
  // The button stays pressed through these moves, as `buttons: 1` says, and letting go over the
  // option chooses it.
  document.querySelector('.emulate-active')!.dispatchEvent(new MouseEvent('mouseleave', { buttons: 1 }));
  button('long-resume').dispatchEvent(new MouseEvent('mousemove', { buttons: 1 }));
  document.dispatchEvent(new MouseEvent('mouseup'));
  expect(backend.sent('Debugger.setSkipAllPauses')[0].params).toEqual({ skipped: true, untilReload: true });
  answerStep(backend, 'Debugger.resume');
  expect(executionLine()).toBe('');
  pause(backend, [callFrame('b', 1)]);
  expect(executionLine()).toBe('b2();');
});

test('the button for exceptions goes round its three states, each with a glyph of its own', () => {
  start();
  showSources();
  const element = button('pause-on-exceptions-status-bar-item');
  const seen = [1, 2, 3].map(() => {
    element.click();
    return [settings.pauseOnExceptionStateString.get(), getComputedStyle(element).getPropertyValue('--icon')];
  });
  // Three clicks end at `none`, and the set below shrinks if two states share a glyph.
  expect(seen.map(([state]) => state)).toEqual(['all', 'uncaught', 'none']);
  expect(new Set(seen.map(([, icon]) => icon)).size).toBe(3);
});
