import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AskedOnce, type Reply } from './asked-once.ts';

let replies: Reply<string>[];
let question: AskedOnce<string>;
let heard: unknown[];
beforeEach(() => {
  replies = [];
  question = new AskedOnce(reply => void replies.push(reply));
  heard = [];
});

const ask = (name: string) =>
  question.ask((refusal, answer) => heard.push(`${name}: ${refusal === null ? answer : `no, ${refusal}`}`));

test('one question serves all who wait, in their order, though one of them throws; the answer is kept', () => {
  const reported = vi.spyOn(window, 'reportError').mockReturnValue();
  ask('first');
  question.ask(() => {
    throw new Error('An asker');
  });
  ask('last');
  replies[0](null, 'yes');
  expect(heard).toEqual(['first: yes', 'last: yes']);
  expect(reported).toHaveBeenCalledOnce();
  ask('late');
  expect([heard.at(-1), question.answer, replies.length]).toEqual(['late: yes', 'yes', 1]);
});

test('a refusal is told to those who wait, and the next to ask has the question sent again', () => {
  question.ask(refusal => {
    heard.push(refusal);
    ask('at once');
  });
  ask('second');
  replies[0]('busy');
  replies[1](null);
  ask('third');
  replies[2](null, 'yes');
  expect(heard).toEqual([
    'busy',
    'second: no, busy',
    'at once: no, The reply holds no answer.',
    'third: yes',
  ]);
});

test('a reply from before a change counts no more; who waits is refused, or gets the new answer', () => {
  ask('first');
  question.forget('gone');
  ask('second');
  replies[0](null, 'old');
  question.renew();
  ask('third');
  replies[1](null, 'old');
  expect(heard).toEqual(['first: no, gone']);
  replies[2](null, 'new');
  expect(heard.slice(1)).toEqual(['second: new', 'third: new']);
  question.renew();
  expect([question.answer, replies.length]).toEqual([undefined, 3]);
});

test('a question that seems lost is sent once more for the next to ask, and the first reply serves all', () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  question = new AskedOnce(
    reply => void replies.push(reply),
    () => 100,
  );
  for (const [index, time] of [0, 100, 101, 102].entries()) {
    now.mockReturnValue(time);
    ask(String(index));
  }
  expect(replies).toHaveLength(2);
  replies[0](null, 'yes');
  replies[1](null, 'late');
  expect(heard).toEqual(['0: yes', '1: yes', '2: yes', '3: yes']);
});

test('a question that cannot be sent is a refusal', () => {
  const broken = new AskedOnce<string>(() => {
    throw new Error('No link');
  });
  for (const _ of [1, 2]) expect(() => broken.ask(refusal => heard.push(refusal))).toThrow('No link');
  expect(heard).toEqual(['Error: No link', 'Error: No link']);
});
