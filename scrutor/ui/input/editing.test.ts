/*
 * Edits a cell in a browser and checks what a run reports when it ends, and where the focus goes
 * then. A list that can take the focus holds the cell, and an input beside the list serves as the
 * place to leave for. Keys go through `userEvent`, so the browser itself changes the text, while
 * two shared mocks record which handler got what. Some tests poll, because a loss of focus can be
 * reported later than the act that causes it.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { EditingConfig, isBeingEdited, markBeingEdited, startEditing } from './editing.ts';
import { installFocusTracking } from './focus.ts';

let list: HTMLElement;
let cell: HTMLElement;
let other: HTMLInputElement;
const onCommit = vi.fn();
const onCancel = vi.fn();
const config = () => new EditingConfig(onCommit, onCancel, 'context');

beforeAll(installFocusTracking);

beforeEach(() => {
  list = createChild(document.body, 'div');
  list.tabIndex = 0;
  cell = createChild(list, 'span');
  cell.textContent = 'old';
  other = createChild(document.body, 'input');
  list.focus();
});

afterEach(() => {
  document.body.replaceChildren();
  // Also drops implementations such as the one that opens a second run, which must not act in the
  // next test.
  vi.resetAllMocks();
});

async function type(keys: string): Promise<void> {
  // With the whole text selected, the first key replaces it: 'new' typed over 'old' gives 'new'.
  getSelection()!.selectAllChildren(cell);
  await userEvent.keyboard(keys);
}

test('Enter commits, Esc puts the old text back; both leave the element as it was', async () => {
  // Checked inside the handler, because `_close` has to come before it. The empty `class` stays:
  // taking out the last class name leaves the attribute behind.
  onCancel.mockImplementation(element => {
    expect(isBeingEdited(element)).toBe(false);
    expect(element.outerHTML).toBe('<span class="">old</span>');
  });
  startEditing(cell, config());
  expect(startEditing(cell, config())).toBeUndefined();
  await type('new{Escape}');
  expect(onCancel).toHaveBeenCalledExactlyOnceWith(cell, 'context');
  expect(document.activeElement).toBe(list);

  startEditing(cell, config());
  await type('new{Enter}');
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(cell, 'new', 'old', 'context', '');
  expect(document.activeElement).toBe(list);
});

test('what is typed counts when the page around the front-end hides all of it', async () => {
  // `afterEach` replaces the children of the body but not its style, which would hide the later
  // tests.
  onTestFinished(() => void document.body.style.removeProperty('display'));
  startEditing(cell, config());
  await type('new');
  document.body.style.display = 'none';
  // The cell is invisible, but so is the body. `isTakenAway` is therefore false, and `watchField`
  // reports `left`, which commits.
  await expect.poll(() => onCommit.mock.calls).toEqual([[cell, 'new', 'old', 'context', '']]);
  expect(onCancel).not.toHaveBeenCalled();
});

test('what is typed counts when the focus turns up elsewhere, though the field was never told that it left', async () => {
  const swallow = (event: FocusEvent) => event.stopImmediatePropagation();
  // Capturing on the window comes before the listener on the field, so `onBlur` is not called.
  // What remains is the `focusin` listener on the document, which sees `other` get the focus.
  window.addEventListener('blur', swallow, true);
  onTestFinished(() => window.removeEventListener('blur', swallow, true));
  startEditing(cell, config());
  await type('new');
  other.focus();
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(cell, 'new', 'old', 'context', '');
  expect(document.activeElement).toBe(other);
});

test('a line feed at the end belongs to the text: it goes when all is typed over, and else stays', async () => {
  // ArrowRight puts the caret behind the second line feed, so 'third' is appended. The last row
  // types nothing and shows that the `br` added for the run does not count as text.
  for (const [keys, text] of [
    ['new', 'new'],
    ['{Delete}', ''],
    ['{ArrowRight}third', 'first\n\nthird'],
    ['', 'first\n\n'],
  ]) {
    cell.textContent = 'first\n\n';
    startEditing(cell, config());
    await type(`${keys}{Enter}`);
    expect(onCommit).toHaveBeenLastCalledWith(cell, text, 'first\n\n', 'context', '');
    expect(cell.querySelector('br')).toBeNull();
  }
});

test('undo leads back to the text that the edit began with, and never into an earlier edit', async () => {
  const undo = '{Control>}z{/Control}';
  startEditing(cell, config());
  await type('{Backspace}{Escape}');
  startEditing(cell, config());
  await type(`${undo}{Enter}`);
  expect(onCommit).toHaveBeenLastCalledWith(cell, 'old', 'old', 'context', '');

  startEditing(cell, config());
  await type(`{Backspace}new{Enter}`);
  startEditing(cell, config());
  // Three undos are more than this run has to take back: the text stops at 'new' and does not go
  // on to 'old'. One redo brings back 'newer', and '!' makes it 'newer!'.
  await type(`newer${undo}${undo}${undo}{Control>}y{/Control}!{Enter}`);
  expect(onCommit).toHaveBeenLastCalledWith(cell, 'newer!', 'new', 'context', '');
});

test('leaving the field commits, and the focus goes where the user wants it', async () => {
  startEditing(cell, config());
  await userEvent.click(other);
  expect(onCommit).toHaveBeenLastCalledWith(cell, 'old', 'old', 'context', '');
  expect(document.activeElement).toBe(other);

  list.focus();
  startEditing(cell, config());
  // Tab itself merely records the direction. The browser then moves the focus to `other`, and that
  // loss commits with 'forward'.
  await type('{Tab}');
  expect(onCommit).toHaveBeenLastCalledWith(cell, 'old', 'old', 'context', 'forward');
  expect(document.activeElement).toBe(other);
});

test('only the user ends a run by leaving: not another window, nor whatever takes the field away', async () => {
  startEditing(cell, config());
  await type('half');
  // The browser reports a loss to another window like any other, but the field stays the active element.
  cell.dispatchEvent(new FocusEvent('blur'));
  expect(isBeingEdited(cell)).toBe(true);
  // Removed during a key press, the cell goes by the user's own act, so its text is committed.
  window.addEventListener('keydown', () => cell.remove(), { once: true });
  await userEvent.keyboard('{Control}');
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(cell, 'half', 'old', 'context', '');

  // Outside a key press the same removal is nobody's act: `interrupt` cancels, and the cell
  // returns to 'half', with which this run began. The one commit counted is the earlier one.
  for (const takeAway of [() => cell.remove(), () => list.replaceChildren()]) {
    list.append(cell);
    list.focus();
    startEditing(cell, config());
    await type('other');
    takeAway();
    await expect.poll(() => onCancel).toHaveBeenCalled();
    // Otherwise the call from the first round would satisfy the poll of the second.
    onCancel.mockReset();
    // In the list, the next letter could be a command.
    expect([onCommit.mock.calls.length, cell.textContent, document.activeElement]).toEqual([
      1,
      'half',
      document.body,
    ]);
  }
});

// The columns are the keys, the texts committed and the texts given to `unsentHandler`. `_leave`
// compares texts, so a '!' typed and deleted again counts as untouched, and Tab commits 'old'.
// Enter does not pass through `_leave` and takes 'begun' as it is. Escape goes straight to
// `cancel`, which reports nothing unsent.
test.for([
  ['{Enter}', ['begun'], []],
  ['!{Tab}', ['!begun'], []],
  ['{Tab}', ['old'], ['begun']],
  ['!{Backspace}{Tab}', ['old'], ['begun']],
  ['{Escape}', [], []],
])(
  'a text from an earlier run is only offered: %s makes of it %s, and leaves %s unsent',
  async ([keys, committed, unsent]) => {
    const onUnsent = vi.fn();
    startEditing(cell, Object.assign(config(), { begunText: 'begun', unsentHandler: onUnsent }));
    expect(cell.textContent).toBe('begun');
    // The helper `type` would select the text and let '!' replace it. Here the caret is at the
    // start, which gives '!begun'.
    await userEvent.keyboard(keys as string);
    expect(onCommit.mock.calls.map(([, newText, oldText]) => [newText, oldText])).toEqual(
      (committed as string[]).map(text => [text, 'old']),
    );
    expect(onUnsent.mock.calls.flat()).toEqual(unsent);
  },
);

test('a run ends with its field also where the browser does not report the loss, as Firefox', async () => {
  // Events that a script dispatches have `isTrusted` false and still get through.
  const silence = (event: Event) => event.isTrusted && event.stopImmediatePropagation();
  for (const type of ['blur', 'focusout']) {
    window.addEventListener(type, silence, true);
    onTestFinished(() => window.removeEventListener(type, silence, true));
  }
  startEditing(cell, config());
  await type('kept');
  window.addEventListener('keydown', () => list.replaceChildren(), { once: true });
  await userEvent.keyboard('{Control}');
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(cell, 'kept', 'old', 'context', '');

  list.append(cell);
  startEditing(cell, config());
  await type('other');
  cell.remove();
  await expect.poll(() => onCancel).toHaveBeenCalled();
  expect([onCommit.mock.calls.length, cell.textContent]).toEqual([1, 'kept']);

  // What comes in its place has taken the focus by then.
  list.append(cell);
  startEditing(cell, config());
  await type('other');
  cell.remove();
  other.focus();
  // No poll is needed: `focusin` for `other` makes `watchField` look at once. The cell is out of
  // the page while the body is visible, so the run is cancelled although the focus has gone
  // elsewhere.
  expect([onCommit.mock.calls.length, cell.textContent]).toEqual([1, 'kept']);
});

test('a chain of fields gives the focus back to where it began', async () => {
  const next = createChild(list, 'span');
  // The second run starts inside the commit of the first. Just once, or the commit of `next` would
  // open a third.
  onCommit.mockImplementationOnce(() => startEditing(next, config()));
  startEditing(cell, config());
  await type('{Shift>}{Tab}{/Shift}');
  expect(onCommit).toHaveBeenLastCalledWith(cell, 'old', 'old', 'context', 'backward');
  expect(document.activeElement).toBe(next);
  await userEvent.keyboard('b{Enter}');
  expect(onCommit).toHaveBeenLastCalledWith(next, 'b', '', 'context', '');
  expect(document.activeElement).toBe(list);
});

test('handlers of keys and pastes can end the run', async () => {
  const custom = config();
  // Replaces `_outcomeOf` altogether: Enter has no outcome now and breaks the line, while '='
  // commits at once with a direction.
  custom.setCustomFinishHandler(event => (event.key === '=' ? 'move-forward' : undefined));
  startEditing(cell, custom);
  await type('a{Enter}=');
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(
    cell,
    expect.stringMatching(/^a\n/),
    'old',
    'context',
    'forward',
  );

  const pasting = config();
  pasting.setPasteHandler(() => 'cancel');
  startEditing(cell, pasting);
  cell.dispatchEvent(new ClipboardEvent('paste'));
  expect(onCancel).toHaveBeenCalledOnce();
});

test('several lines: Enter breaks the line, Ctrl+Enter alone commits', async () => {
  const multiline = config();
  multiline.setMultilineOptions('one', 'text/html', 'theme', true, true);
  const session = startEditing(cell, multiline)!;
  const editor = cell.querySelector('textarea')!;
  expect(editor.selectionEnd).toBe(0);
  session.setWidth(300);
  // 300 less the margin of 30, and less the editor's own offset.
  expect(editor.offsetWidth).toBe(270 - editor.offsetLeft);

  const button = createChild(cell, 'button');
  // With no `endsAt` in the options, the run goes on while the focus is elsewhere.
  button.focus();
  editor.focus();
  await userEvent.keyboard('{Control>}{Shift>}{Enter}{/Shift}{/Control}');
  expect(onCommit).not.toHaveBeenCalled();
  editor.setSelectionRange(3, 3);
  await userEvent.keyboard('{Enter}two{Control>}{Enter}{/Control}');
  expect(onCommit).toHaveBeenCalledExactlyOnceWith(cell, 'one\ntwo', 'one', 'context', '');
});

test('keys belong to fields, prompts and whatever is marked', () => {
  const prompt = createChild(list, 'div', 'text-prompt');
  const buttons = ['checkbox', 'radio'].map(type => Object.assign(createChild(list, 'input'), { type }));
  expect([other, prompt].map(isBeingEdited)).toEqual([true, true]);
  expect([cell, list, ...buttons].map(isBeingEdited)).toEqual([false, false, false, false]);
  expect([markBeingEdited(list, true), markBeingEdited(list, true)]).toEqual([true, false]);
  // A text node matches no selector, so the answer comes from the marked list around it.
  expect(isBeingEdited(cell.firstChild)).toBe(true);
  expect([markBeingEdited(list, false), markBeingEdited(list, false)]).toEqual([true, false]);
  expect(isBeingEdited(cell)).toBe(false);
});
