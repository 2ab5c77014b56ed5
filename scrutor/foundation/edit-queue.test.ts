/*
 * Drives the queue with steps that note their name and hold back `done`, so that each test decides
 * when, and whether, the backend answers. Fake timers stand in for the wait of the second test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { EditQueue, type EditStep, longestWait } from './edit-queue.ts';

test('one step is in flight, only the newest preview waits, and commits keep their turn', () => {
  const sent: string[] = [];
  const replies: (() => void)[] = [];
  const step =
    (name: string): EditStep =>
    done => {
      sent.push(name);
      replies.push(done);
    };
  const queue = new EditQueue();
  for (const text of ['1', '12', '123']) queue.preview(step(text));
  expect(sent).toEqual(['1']);
  replies.shift()!();
  expect(sent).toEqual(['1', '123']);

  queue.preview(step('1234'));
  queue.enqueue(step('commit'));
  // This step has nothing to send and calls `done` while it is still being started, so 'cancel'
  // follows from inside that call.
  queue.enqueue(done => done());
  queue.enqueue(step('cancel'));
  queue.preview(step('next edit'));
  expect(replies).toHaveLength(1);
  while (replies.length) replies.shift()!();
  expect(sent).toEqual(['1', '123', 'commit', 'cancel', 'next edit']);
});

test('a step that is never answered holds up the next only for a while, and its late answer ends no other', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const replies: (() => void)[] = [];
  const queue = new EditQueue();
  for (const _ of [1, 2, 3]) queue.enqueue(done => replies.push(done));
  vi.advanceTimersByTime(longestWait - 1);
  expect(replies).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(replies).toHaveLength(2);
  // The first step has already been given up, so its answer must not end the second, which is
  // still in flight.
  replies[0]();
  expect(replies).toHaveLength(2);
  replies[1]();
  expect(replies).toHaveLength(3);
});
