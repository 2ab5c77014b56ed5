/**
 * Rules are written as generators, so that they read from the top down and need not think of the clock, of a
 * cancelled run or of the order of replies.
 */
import type { Progress } from '../foundation/progress.ts';
import { runInSlices } from '../host/slices.ts';

/** Work that yields nothing where it may rest, and a `Wait` where it cannot go on. */
export type Steps<Result = void> = Generator<Wait | undefined, Result, void>;

/** Is given what makes the work go on, to be called once. */
type Wait = (resume: () => void) => void;

/** The clock is read at each rest, which costs as much as a few items do. */
const itemsBetweenRests = 256;

/** More would keep what the user asks of the phone meanwhile, such as a body, waiting behind them. */
export const maxCommandsUnderWay = 50;

/** Never calls back once the progress is cancelled. Work that throws is logged, and ends without a result. */
export function performSteps<Result>(
  steps: Steps<Result | undefined>,
  progress: Progress,
  done: (result: Result | undefined) => void,
): void {
  const resume = () => runInSlices(untilItEndsOrWaits(), andThen => andThen?.());

  function* untilItEndsOrWaits(): Generator<void, (() => void) | undefined> {
    try {
      while (!progress.isCanceled()) {
        const step = steps.next();
        if (step.done) return () => done(step.value);
        const wait = step.value;
        if (wait) return () => wait(resume);
        yield;
      }
    } catch (error) {
      reportError(error);
      return () => done(undefined);
    }
  }

  resume();
}

/** A loop over many cheap items. */
export function* forEach<Item>(items: Iterable<Item>, visit: (item: Item) => void): Steps {
  let count = 0;
  for (const item of items) {
    visit(item);
    if (++count % itemsBetweenRests === 0) yield;
  }
}

/** What `ask` calls back with, at once or later. */
export function* answerOf<Answer>(ask: (answered: (answer: Answer) => void) => void): Steps<Answer> {
  const [answer] = yield* answersOf<typeof ask, Answer>([ask], (question, answered) => question(answered));
  return answer;
}

/** Asks about each item, at most `limit` at a time. The answers stand in the order of the items. */
export function* answersOf<Item, Answer>(
  items: readonly Item[],
  ask: (item: Item, answered: (answer: Answer) => void) => void,
  limit = maxCommandsUnderWay,
): Steps<Answer[]> {
  const answers = new Array<Answer>(items.length);
  let underWay = 0;
  let waiting: (() => void) | undefined;
  const nextAnswer: Wait = resume => {
    waiting = resume;
  };
  for (const [index, item] of items.entries()) {
    if (underWay === limit) yield nextAnswer;
    underWay++;
    ask(item, answer => {
      answers[index] = answer;
      underWay--;
      const resume = waiting;
      waiting = undefined;
      resume?.();
    });
  }
  while (underWay) yield nextAnswer;
  return answers;
}
