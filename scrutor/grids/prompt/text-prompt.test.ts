/*
 * Exercises a completing prompt on a real page element, with real keys and with input events made
 * by hand. The source notes each question in `requests` and hands it to `answer`, which is looked
 * up at that moment, so a test can replace it at any time. Completion timers are faked: an
 * ordinary completion needs 250 ms of advanced time, a forced one needs 0. Some tests keep the
 * callbacks and call them later, to play a slow source.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { type CompletionsReadyCallback, TextPrompt } from './text-prompt.ts';

installFocusTracking();

let element: HTMLElement;
let prompt: TextPrompt;
/** What the source is asked for, as "word" or "word!" when forced. */
let requests: string[];
let answer: (word: string, ready: CompletionsReadyCallback) => void;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  requests = [];
  answer = () => {};
  element = document.body.appendChild(document.createElement('div'));
  prompt = new TextPrompt((_proxy, range, force, ready) => {
    requests.push(`${range}${force ? '!' : ''}`);
    answer(String(range), ready);
  });
  // Has to come before `attach`, which builds the list only if a class name is set by then.
  prompt.setSuggestBoxEnabled('generic-suggest');
});

afterEach(() => {
  // Does nothing for a prompt that a test has detached itself.
  prompt.detach();
  element.remove();
  vi.useRealTimers();
});

const items = () => [...document.querySelectorAll('.suggest-box-content-item')].map(item => item.textContent);
const selectedItem = () => document.querySelector('.suggest-box-content-item.selected')?.textContent;
const proposal = () => prompt.autoCompleteElement?.textContent;

/** Types and waits until completions have been asked for. */
async function type(keys: string): Promise<void> {
  // The delay runs from the first key that schedules a completion, so 250 ms after the last one is
  // enough.
  await userEvent.keyboard(keys);
  vi.advanceTimersByTime(250);
}

/**
 * The word is compared in lower case, so "COL" finds "color". An empty word finds everything.
 */
function offer(completions: string[], selectedIndex?: number): void {
  answer = (word, ready) =>
    ready(
      completions.filter(item => item.startsWith(word.toLowerCase())),
      selectedIndex,
    );
}

describe('proposals', () => {
  beforeEach(() => {
    prompt.attachAndStartEditing(element);
  });

  test.for(['{ArrowRight}', '{End}', '{Tab}'])('%s accepts a single word', async key => {
    offer(['color']);
    const accepted = vi.fn();
    prompt.addEventListener('text-prompt-item-accepted', accepted);
    await type('col');
    expect([proposal(), prompt.text, prompt.isSuggestBoxVisible()]).toEqual(['or', 'color', false]);
    await userEvent.keyboard(key);
    // The grey element has been replaced by a plain text node, so the text is the same but nothing
    // is proposed any more.
    expect([proposal(), prompt.text]).toEqual([undefined, 'color']);
    expect(accepted).toHaveBeenCalledOnce();
    await userEvent.keyboard('!');
    expect(element.textContent).toBe('color!');
  });

  test('a later line begins like the first one, with letters as well as with Ctrl+Space', async () => {
    element.style.whiteSpace = 'pre-wrap';
    offer(['color']);
    // A line break ends a word whatever stop characters are set, so the source is asked for "col"
    // alone.
    await type('1 +{Shift>}{Enter}{/Shift}col');
    expect([requests.at(-1), proposal()]).toEqual(['col', 'or']);
    // At once, and not when the completion is due that the line break has scheduled.
    await userEvent.keyboard('{ArrowRight}{Shift>}{Enter}{/Shift}{Control>} {/Control}');
    // A pending timer is normally kept, and a new request joins it. Only a forced request clears
    // it first and starts one without delay.
    vi.advanceTimersByTime(0);
    expect([requests.at(-1), proposal()]).toEqual(['!', 'color']);
  });

  test('text that comes without a key takes the place of the proposal', async () => {
    offer(['color']);
    await type('COL');
    // As from a menu: the browser announces it first.
    element.dispatchEvent(new InputEvent('beforeinput', { inputType: 'insertFromPaste' }));
    // The announcement alone puts the typed word back and schedules a new completion, before any
    // text has arrived.
    expect([prompt.text, proposal()]).toEqual(['COL', undefined]);
    vi.advanceTimersByTime(250);
    expect(proposal()).toBe('or');
    document.execCommand('insertText', false, 'lie');
    // The small "col" is the item's spelling. Only `input` is at work here: it removes the grey
    // rest but does not restore the typed "COL", which would undo what has just been written into
    // the word.
    expect([prompt.text, proposal()]).toEqual(['collie', undefined]);
  });

  test('the typed characters come back as they were', async () => {
    offer(['color']);
    await type('a COL');
    expect(prompt.text).toBe('a color');
    prompt.clearAutoComplete(true);
    // While "or" is proposed, the item's own "col" stands in the text. The typed spelling is kept
    // apart and written back when the proposal goes.
    expect(prompt.text).toBe('a COL');
    expect(prompt.isCaretAtEndOfPrompt()).toBe(true);
  });

  test('a burst of typing asks once, 250 ms after its first key', async () => {
    await userEvent.keyboard('ab');
    // The timer started with "a" has 50 ms left. "c" does not restart it, and the word is read
    // only when it fires, hence "abc".
    vi.advanceTimersByTime(200);
    await userEvent.keyboard('c');
    vi.advanceTimersByTime(50);
    expect(requests).toEqual(['abc']);
  });

  test('late answers are dropped', async () => {
    const late: CompletionsReadyCallback[] = [];
    answer = (_word, ready) => late.push(ready);
    await type('c');
    await userEvent.keyboard('o');
    // Typing "o" has made the prompt forget the open question about "c".
    late[0](['color', 'cursor']);
    expect([prompt.text, items()]).toEqual(['co', []]);

    prompt.text = '';
    prompt.complete();
    const elsewhere = document.body.appendChild(document.createElement('input'));
    elsewhere.focus();
    // This question is still the latest one, but the selection has left the element with the
    // focus. A proposal would pull the caret back.
    late.at(-1)!(['color', 'cursor']);
    expect(items()).toEqual([]);
    getSelection()!.removeAllRanges();
    // Without a range in the selection this returns before it asks, so the callback below is still
    // the one from the question before.
    prompt.complete();
    late.at(-1)!(['color', 'cursor']);
    expect([prompt.text, items()]).toEqual(['', []]);
    elsewhere.remove();
  });

  test('the answer to an earlier question leaves the latest one open', async () => {
    const late: CompletionsReadyCallback[] = [];
    answer = (_word, ready) => late.push(ready);
    await type('c');
    await type('o');
    // The callbacks run in the order of the questions. The one for "c" is dropped without closing
    // the one for "co", which then proposes "lor".
    for (const ready of late) ready(['color']);
    expect([requests, proposal()]).toEqual([['c', 'co'], 'lor']);
  });

  test('undo and redo know the text with and without what was proposed', async () => {
    offer(['color', 'width']);
    await type('a COL');
    await userEvent.keyboard('{ArrowRight}');
    await type(' + wi');
    await userEvent.keyboard('!');
    prompt.text = 'other';
    const seen: string[] = [];
    const press = async (keys: string, times: number) => {
      for (let i = 0; i < times; i++) {
        await userEvent.keyboard(keys);
        seen.push(prompt.text);
      }
    };
    await press('{Control>}z{/Control}', 4);
    await press('{Control>}{Shift>}z{/Shift}{/Control}', 1);
    await press('{Control>}y{/Control}', 4);
    const [typed, chosen, all] = ['a COL', 'a color', 'a color + wi!'];
    // Four steps back lead from "other" to the empty text, and five forward return to it, where
    // the last press finds nothing more to redo. The rest "dth", proposed for "wi" but never
    // accepted, appears in no state.
    expect(seen).toEqual([all, chosen, typed, '', typed, chosen, all, 'other', 'other']);
  });

  test('after undo the caret is where it was, and what is typed then goes there', async () => {
    // The caret goes from 7 to 4, and "x" makes "one xtwo". Undo has to put it back at 4, not at
    // the end, for "y" to land before "two".
    await userEvent.keyboard('one two{ArrowLeft}{ArrowLeft}{ArrowLeft}x{Control>}z{/Control}y');
    expect(prompt.text).toBe('one ytwo');
  });

  test('a word that has been typed over comes back in one step', async () => {
    prompt.text = 'red';
    getSelection()!.selectAllChildren(element);
    await userEvent.keyboard('blue{Control>}z{/Control}');
    expect(prompt.text).toBe('red');
  });

  test('a word that is moved with the mouse goes back in one step', async () => {
    await type('one two');
    for (const [inputType, text] of [
      ['deleteByDrag', ' two'],
      ['insertFromDrop', ' twoone'],
    ]) {
      // Events made by hand change no text, so the test writes the result of each half between its
      // two events. A drag is a deletion followed by an insertion, and one undo has to cover both.
      element.dispatchEvent(new InputEvent('beforeinput', { inputType }));
      element.textContent = text;
      element.dispatchEvent(new InputEvent('input', { inputType }));
    }
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(prompt.text).toBe('one two');
  });

  test('members are completed after a full stop', async () => {
    await type('window.al');
    expect(requests).toEqual(['al']);
  });
});

describe('list', () => {
  beforeEach(() => {
    prompt.attachAndStartEditing(element);
  });

  test('the source says what is proposed first', async () => {
    offer(['color', 'cursor'], 1);
    await type('c');
    // Index 1 selects "cursor" in the list and proposes its rest in the text, though "color" comes
    // first.
    expect([items(), selectedItem(), proposal()]).toEqual([['color', 'cursor'], 'cursor', 'ursor']);
  });

  test('Tab goes as far as all items agree, and asks again', async () => {
    offer(['borderLeft', 'borderRight']);
    await type('b');
    // Both items agree up to "border", so "order" becomes text. As this is only a prefix, the list
    // stays and a forced question follows at once.
    await userEvent.keyboard('{Tab}');
    expect(prompt.text).toBe('border');
    vi.advanceTimersByTime(0);
    expect(requests).toEqual(['b', 'border!']);
    expect(proposal()).toBe('Left');
  });

  test('Shift+Tab leaves the field with what was typed', async () => {
    const button = document.createElement('button');
    // Stands before the wrapper, so that Shift+Tab has somewhere to go. The prompt only clears its
    // proposal and leaves the move to the browser.
    element.parentElement!.before(button);
    offer(['color']);
    await type('col');
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
    expect([prompt.text, document.activeElement]).toEqual(['col', button]);
    button.remove();
  });

  test('moving through it shows each item in place, and Enter keeps it', async () => {
    offer(['color', 'cursor']);
    const clientKeys = vi.fn();
    prompt.proxyElement!.addEventListener('keydown', clientKeys);
    await type('x c');
    // The typed letters have reached the wrapper, since the prompt does not count them as handled.
    // Only the keys from here on matter.
    clientKeys.mockClear();
    await userEvent.keyboard('{ArrowDown}');
    // "color" was selected when the list opened, so one step down shows "cursor". The selection
    // covers what lies behind the typed "c".
    expect([prompt.text, String(getSelection())]).toEqual(['x cursor', 'ursor']);
    await userEvent.keyboard('{ArrowDown}');
    // From the last item the selection goes round to the first.
    expect([prompt.text, String(getSelection())]).toEqual(['x color', 'olor']);
    await userEvent.keyboard('{Enter}');
    expect([prompt.text, prompt.isSuggestBoxVisible()]).toEqual(['x color', false]);
    expect(clientKeys).not.toHaveBeenCalled();
    // With the list closed, Enter is of no use to the prompt and goes on to the wrapper.
    await userEvent.keyboard('{Enter}');
    expect(clientKeys).toHaveBeenCalledOnce();
  });

  test('the first Esc closes it, the second is the client’s', async () => {
    offer(['color', 'cursor']);
    const clientKeys = vi.fn();
    await type('c');
    prompt.proxyElement!.addEventListener('keydown', clientKeys);
    await userEvent.keyboard('{Escape}');
    expect([prompt.text, prompt.isSuggestBoxVisible()]).toEqual(['c', false]);
    expect(clientKeys).not.toHaveBeenCalled();
    await userEvent.keyboard('{Escape}');
    expect(clientKeys).toHaveBeenCalledOnce();
  });

  test('inside the text it comes only when asked for, without a proposal', async () => {
    offer(['color', 'cursor']);
    prompt.text = 'c d';
    await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
    vi.advanceTimersByTime(250);
    // Attaching to the empty element has scheduled a completion, and it comes due here. The caret
    // is behind "c" and not at the end, so it ends without a question.
    expect(requests).toEqual([]);
    await userEvent.keyboard('{Control>} {/Control}');
    vi.advanceTimersByTime(0);
    // The list opens for "c", but grey text is put in only at the end of the prompt, so "c d"
    // stays as it is.
    expect([requests.at(-1), items(), proposal(), prompt.text]).toEqual([
      'c!',
      ['color', 'cursor'],
      undefined,
      'c d',
    ]);
  });

  test('proposes nothing for an empty text when told so', () => {
    offer(['color', 'cursor']);
    // Attaching has already scheduled the completion. The setting still counts, because it is read
    // when the answer arrives.
    prompt.disableDefaultSuggestionForEmptyInput();
    vi.advanceTimersByTime(250);
    expect([items(), selectedItem(), prompt.text]).toEqual([['color', 'cursor'], undefined, '']);
  });
});

test('attaching changes nothing that detaching does not undo', async () => {
  const before = document.body.appendChild(document.createElement('input'));
  before.focus();
  const html = element.outerHTML;
  prompt.attachAndStartEditing(element);
  expect(() => prompt.attach(element)).toThrow('Cannot attach an attached TextPrompt');
  offer(['color']);
  await type('col');
  expect(document.activeElement).toBe(element);
  window.addEventListener('keydown', () => prompt.detach(), { once: true });
  // The prompt leaves modifier keys alone, so this one travels up to the window and detaches the
  // prompt while "or" is still proposed.
  await userEvent.keyboard('{Control}');
  expect(document.activeElement).toBe(before);
  expect(element.textContent).toBe('col');
  expect(element.parentElement).toBe(document.body);
  element.replaceChildren();
  // Removing the last class leaves an empty attribute behind, which is the one difference allowed.
  // The children were emptied above because the typed text is meant to stay.
  expect(element.outerHTML.replace(' class=""', '')).toBe(html);
  before.remove();
});

test('a click elsewhere takes the focus there, though the prompt gives it back', async () => {
  const [before, goal] = [0, 1].map(() => document.body.appendChild(document.createElement('input')));
  before.focus();
  // Detaching in the middle of the click hands the focus back to `before`, yet the clicked field
  // has to have it in the end.
  prompt.attachAndStartEditing(element, { left: () => prompt.detach(), takenAway() {} });
  offer(['color']);
  await type('col');
  expect(proposal()).toBe('or');
  await userEvent.click(goal);
  expect(document.activeElement).toBe(goal);
  expect(element.textContent).toBe('col');
  before.remove();
  goal.remove();
});

test('whoever leaves while a word is proposed, and comes back by key, goes on behind what they have typed', async () => {
  const before = document.createElement('button');
  element.before(before);
  prompt.attachAndStartEditing(element);
  offer(['color']);
  await type('a col');
  expect(proposal()).toBe('or');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(document.activeElement).toBe(before);
  // Taking the proposal back rewrites the text node instead of replacing it, so the caret position
  // in it survives the absence and "d" follows "col".
  await userEvent.keyboard('{Tab}d');
  expect(element.textContent).toBe('a cold');

  // A client may take the proposal back only after the press.
  await type('{Backspace}');
  await userEvent.click(before);
  // The button has the focus now, so the text is restored without touching the selection. Setting
  // the caret here would draw the focus back into the prompt.
  prompt.clearAutoComplete(true);
  await userEvent.keyboard('{Tab}t');
  expect(element.textContent).toBe('a colt');
  before.remove();
});

test('a prompt that was out of the page while a word was proposed takes the next letter behind what was typed', async () => {
  prompt.attachAndStartEditing(element);
  offer(['color']);
  await type('a col');
  expect(proposal()).toBe('or');
  const view = prompt.proxyElement!;
  // Taking the wrapper out of the page loses the caret, while the proposal stays in the element.
  view.remove();
  document.body.append(view);
  element.focus();
  // The key press takes the proposal back before the letter goes in, and that sets the caret
  // behind "col", wherever focusing has put it.
  await userEvent.keyboard('d');
  expect(element.textContent).toBe('a cold');
});

test('lines of the text are told apart', () => {
  prompt.attachAndStartEditing(element);
  prompt.text = 'one\ntwo';
  const at = (offset: number) => {
    getSelection()!.collapse(element.firstChild, offset);
    return [prompt.isCaretOnFirstLine(), prompt.isCaretOnLastLine()];
  };
  // Offset 3 lies just before the line break and 4 just behind it, so neighbouring positions
  // belong to different lines.
  expect([at(3), at(4)]).toEqual([
    [true, false],
    [false, true],
  ]);
  prompt.text = '';
  // The line break element gives the caret a place but adds nothing to the text, which still reads
  // as empty.
  expect([prompt.text, element.innerHTML, prompt.isCaretInsidePrompt()]).toEqual(['', '<br>', true]);
});
