/*
 * Plays the backend against a console store that is started anew for each test: `report` and
 * `repeat` send protocol events, `addOwn` adds a message from the front-end's side, and `listed`
 * reads back texts and counts. The order of calls matters, since a repeat count refers to the last
 * backend message and is treated differently once a front-end message has come between.
 */
import { beforeEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { ConsoleMessage } from './console-message.ts';

let backend: TestBackend;

beforeEach(() => {
  backend = startModels();
});

const report = (text: string, more: object = {}) =>
  backend.report('Console.messageAdded', {
    message: { source: 'javascript', level: 'error', text, ...more },
  });
const repeat = (count: number) => backend.report('Console.messageRepeatCountUpdated', { count });
const addOwn = (text: string) => Velsor.console.addMessage(ConsoleMessage.create('other', 'log', text));
const listed = () => Velsor.console.messages.map(({ message, repeatCount }) => [message, repeatCount]);

test('repeats raise the count in place, or are listed after what the front-end said meanwhile', () => {
  const updated: string[] = [];
  Velsor.console.addEventListener('repeat-count-updated', ({ data }) => updated.push(data.message));
  // Ignored, as there is no backend message yet that it could count for.
  repeat(5);
  report('A');
  repeat(3);
  expect([listed(), Velsor.console.errors, updated]).toEqual([[['A', 3]], 3, ['A']]);

  addOwn('command');
  // The total goes from 3 to 5 after a front-end message, so a copy of A is listed with 2; the
  // total of 6 then raises that copy in place to 3.
  repeat(5);
  repeat(6);
  expect(listed()).toEqual([
    ['A', 3],
    ['command', 1],
    ['A', 3],
  ]);
  expect([Velsor.console.errors, updated]).toEqual([6, ['A', 'A']]);
  addOwn('command');
  // An unchanged total gives a difference of 0, which a separately listed repeat shows as 1.
  repeat(6);
  expect(listed().at(-1)).toEqual(['A', 1]);
  expect(Velsor.console.messages.map(({ index }) => index)).toEqual([0, 1, 2, 3, 4]);
});

test('a clear is announced while the old messages are there; the backend may be told to keep them', () => {
  report('A', { level: 'warning', repeatCount: 5, url: '', line: 0 });
  expect(Velsor.console.messages[0]).toMatchObject({ url: null, line: 0, repeatCount: 5, repeatDelta: 5 });
  const seen: number[] = [];
  Velsor.console.addEventListener('console-cleared', () => seen.push(Velsor.console.messages.length));
  settings.preserveConsoleLog.set(true);
  // With the setting on, the backend's clear changes nothing and fires no event;
  // `requestClearMessages` doesn't consult the setting.
  backend.report('Console.messagesCleared');
  expect([Velsor.console.warnings, seen]).toEqual([5, []]);
  Velsor.console.requestClearMessages();
  settings.preserveConsoleLog.set(false);
  expect(backend.sent('Console.clearMessages')).toHaveLength(1);
  expect([Velsor.console.warnings, Velsor.console.messages, seen]).toEqual([0, [], [1]]);
  repeat(7);
  expect(listed()).toEqual([]);
});

test('what the backend tells while it is being enabled is old', () => {
  const outdated: unknown[] = [];
  const { create } = ConsoleMessage;
  ConsoleMessage.create = (...values) => {
    // The twelfth argument is `isOutdated`.
    outdated.push(values[11]);
    return create(...values);
  };
  settings.monitoringXHREnabled.set(true);
  Velsor.console.enableAgent();
  settings.monitoringXHREnabled.set(false);
  report('old');
  backend.answer('Console.enable', 'no console');
  report('new');
  expect(outdated).toEqual([true, false]);
  expect(backend.sent('Console.setMonitoringXHREnabled')).toHaveLength(1);
});

test('a malformed message is text and numbers all the same', () => {
  // `String` would throw on this object, because its `toString` can't be called.
  const odd = { toString: 1 };
  backend.report('Console.messageAdded', { message: { text: odd, level: odd, line: 'x', url: 7 } });
  backend.report('Console.messageAdded', { message: null });
  expect(Velsor.console.messages).toEqual([
    expect.objectContaining({ message: '{"toString":1}', level: '{"toString":1}', line: 0, url: '7' }),
  ]);
});
