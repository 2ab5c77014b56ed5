import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TextPromptWithHistory } from './text-prompt-with-history.ts';

let prompt: TextPromptWithHistory;
let element: HTMLElement;

beforeEach(() => {
  element = document.body.appendChild(document.createElement('div'));
  element.style.whiteSpace = 'pre-wrap';
  prompt = new TextPromptWithHistory(() => {});
  prompt.attachAndStartEditing(element);
});

afterEach(() => {
  prompt.detach();
  element.remove();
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
  expect(await press('ArrowUp', 'ArrowUp', 'ArrowUp')).toEqual(['b', 'a', 'a']);
  expect(await press('ArrowDown', 'ArrowDown', 'ArrowDown')).toEqual(['b', 'x', 'x']);
  await press('ArrowUp');
  prompt.pushHistoryItem('b');
  expect(prompt.historyData).toEqual(['a', 'b']);
  prompt.pushHistoryItem('c');
  expect(await press('ArrowUp')).toEqual(['c']);
});

test('a text from elsewhere joins the history and leaves the user at the same place', async () => {
  prompt.setHistoryData(['a', 'b']);
  prompt.text = 'draft';
  await press('ArrowUp', 'ArrowUp');
  prompt.addHistoryItem('c');
  expect(prompt.committedHistory).toEqual(['a', 'b', 'c']);
  expect(await press('ArrowDown', 'ArrowDown', 'ArrowDown')).toEqual(['b', 'c', 'draft']);
});

test('in a text of several lines the arrows move the caret first', async () => {
  prompt.setHistoryData(['old', 'one\ntwo']);
  expect(await press('ArrowUp', 'ArrowUp')).toEqual(['one\ntwo', 'old']);
  prompt.setHistoryData(['old']);
  prompt.text = 'one\ntwo';
  expect(await press('ArrowUp', 'ArrowUp')).toEqual(['one\ntwo', 'old']);
});

test('a new history begins at its newest entry', async () => {
  prompt.setHistoryData(['a', 'b']);
  await press('ArrowUp', 'ArrowUp');
  prompt.setHistoryData(['c', 'd']);
  expect(await press('ArrowUp')).toEqual(['d']);
});
