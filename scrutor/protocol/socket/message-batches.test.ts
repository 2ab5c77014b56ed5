import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MessageBatches } from './message-batches.ts';

const event = (number: number) => `{"method":"Network.dataReceived","params":{"requestId":"${number}"}}`;
const reply = '{"id":7,"result":{}}';

let delivered: string[][];
let batches: MessageBatches;

beforeEach(() => {
  vi.useFakeTimers();
  delivered = [];
  batches = new MessageBatches(messages => delivered.push(messages));
});

afterEach(() => {
  vi.useRealTimers();
});

test('events gather while many come, and a single one does not wait', () => {
  batches.add(event(1));
  vi.advanceTimersByTime(1);
  expect(delivered).toEqual([[event(1)]]);

  batches.add(event(2));
  vi.advanceTimersByTime(50);
  batches.add(event(3));
  expect(delivered).toHaveLength(1);
  vi.advanceTimersByTime(50);
  expect(delivered.slice(1)).toEqual([[event(2), event(3)]]);
});

test.for([reply, '{"method":"Debugger.paused"}', '{"method":"Page.screencastFrame"}'])(
  '%s comes at once, behind the events before it',
  awaited => {
    for (const message of [event(1), event(2), awaited]) batches.add(message);
    expect(delivered).toEqual([[event(1), event(2), awaited]]);
    vi.runAllTimers();
    expect(delivered).toHaveLength(1);
  },
);

test('a burst comes in parts, complete and in order', () => {
  const burst = Array.from({ length: 3000 }, (_, index) => event(index));
  for (const message of burst) batches.add(message);
  batches.add(event(3000) + ' '.repeat(1_000_000));
  vi.runAllTimers();
  expect(delivered.length).toBeGreaterThan(3);
  expect(delivered.flat().map(text => text.trim())).toEqual([...burst, event(3000)]);
});
