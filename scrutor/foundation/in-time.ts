import { longestWait } from './edit-queue.ts';

/** For what is good to have, but keeps the user from what they have asked for; in ms. */
export const briefWait = 1000;

/** Wraps the callback of a question. When no answer comes in time, `missed` is called instead, and a later one is dropped. */
export function inTime<Answer extends unknown[]>(
  callback: (...answer: Answer) => void,
  missed: () => void,
  wait = longestWait,
): (...answer: Answer) => void {
  let isOver = false;
  const timer = setTimeout(() => {
    isOver = true;
    missed();
  }, wait);
  return (...answer) => {
    if (isOver) return;
    isOver = true;
    clearTimeout(timer);
    callback(...answer);
  };
}
