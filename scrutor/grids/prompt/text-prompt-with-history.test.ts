/*
 * Presses real keys in a browser page and checks which text each key leaves in a prompt with a
 * history. Every test gets a fresh prompt in edit mode. Its completion source answers at once from
 * `completions`, which it reads when asked, so a test can change the list between two words.
 * Completion timers are faked and run only when a test advances them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TextPromptWithHistory } from './text-prompt-with-history.ts';

let prompt: TextPromptWithHistory;
let element: HTMLElement;
let completions: string[];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  element = document.body.appendChild(document.createElement('div'));
  element.style.whiteSpace = 'pre-wrap';
  completions = [];
  prompt = new TextPromptWithHistory((_proxy, word, _force, ready) =>
    ready(completions.filter(item => item.startsWith(String(word)))),
  );
  prompt.attachAndStartEditing(element);
});

afterEach(() => {
  prompt.detach();
  element.remove();
  vi.useRealTimers();
});

async function press(...keys: string[]): Promise<string[]> {
  const texts: string[] = [];
  for (const key of keys) {
    await userEvent.keyboard(`{${key}}`);
    texts.push(prompt.text);
  }
  return texts;
}

test('walks back to the oldest entry, and forward to the line that was being edited', async () => {
  prompt.setHistoryData(['a', 'b']);
  prompt.text = 'x';
  // The first step back stores the draft, giving [a, b, x], and offset 2 yields "b". Offset 3
  // yields "a", and then both entries are used up, so the text stays.
  expect(await press('ArrowUp', 'ArrowUp', 'ArrowUp')).toEqual(['b', 'a', 'a']);
  expect(await press('ArrowDown', 'ArrowDown', 'ArrowDown')).toEqual(['b', 'x', 'x']);
  await press('ArrowUp');
  // The step back has put the draft "x" on top again. It must go first, or "b" would be compared
  // with "x" and be added twice.
  prompt.pushHistoryItem('b');
  expect(prompt.historyData).toEqual(['a', 'b']);
  prompt.pushHistoryItem('c');
  expect(await press('ArrowUp')).toEqual(['c']);
});

test('a text from elsewhere joins the history and leaves the user at the same place', async () => {
  prompt.setHistoryData(['a', 'b']);
  prompt.text = 'draft';
  await press('ArrowUp', 'ArrowUp');
  // The list turns from [a, b, draft] into [a, b, c, draft]. The offset grows from 3 to 4 and so
  // still points at "a".
  prompt.addHistoryItem('c');
  expect(prompt.committedHistory).toEqual(['a', 'b', 'c']);
  expect(await press('ArrowDown', 'ArrowDown', 'ArrowDown')).toEqual(['b', 'c', 'draft']);
});

test('in a text of several lines the arrows move the caret first', async () => {
  prompt.setHistoryData(['old', 'one\ntwo']);
  expect(await press('ArrowUp', 'ArrowUp')).toEqual(['one\ntwo', 'old']);
  prompt.setHistoryData(['old']);
  // Setting the text leaves the caret on the last line, so the first ArrowUp only moves it. A
  // recalled entry has its caret at the end of its first line instead.
  prompt.text = 'one\ntwo';
  expect(await press('ArrowUp', 'ArrowUp')).toEqual(['one\ntwo', 'old']);
});

test('a new history begins at its newest entry', async () => {
  prompt.setHistoryData(['a', 'b']);
  await press('ArrowUp', 'ArrowUp');
  prompt.setHistoryData(['c', 'd']);
  expect(await press('ArrowUp')).toEqual(['d']);
});

test('Esc refuses a single proposal and does nothing else; without one it is for whoever holds the prompt', async () => {
  const passed = vi.fn();
  prompt.proxyElement!.addEventListener('keydown', ({ key }) => key === 'Escape' && passed());
  const escapeBehind = async (word: string, proposed: string) => {
    completions = [proposed];
    prompt.text = '';
    passed.mockClear();
    await userEvent.keyboard(word);
    vi.advanceTimersByTime(250);
    expect(prompt.text).toBe(proposed);
    await press('Escape');
    return passed.mock.calls.length;
  };
  expect(await escapeBehind('win', 'window')).toBe(0);
  vi.advanceTimersByTime(250);
  // A refusal also cancels the timer and schedules nothing, so "dow" does not return after another
  // 250 ms.
  for (let i = 0; i < 2; i++) {
    expect(await press('Escape')).toEqual(['win']);
    vi.advanceTimersByTime(250);
  }
  expect(passed).toHaveBeenCalledTimes(2);
  // These show nothing that could be refused.
  expect(await escapeBehind('window', 'window')).toBe(1);
  expect(await escapeBehind('FROM', 'FROM ')).toBe(1);
});
