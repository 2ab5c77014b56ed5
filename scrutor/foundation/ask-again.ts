/** How often the backend is asked for what it refuses, where one refusal alone would cost the user something. */
export const mostAttempts = 4;

/**
 * How long to wait for the answer to a question before it counts as lost, in ms: each time twice as long, for a page
 * that is busy. `attempt` counts from 0.
 */
export function waitForAnswer(attempt: number): number {
  return 8000 * 2 ** attempt;
}

type Reply<Answer extends unknown[]> = (error: string | null, ...answer: Answer) => void;

/**
 * Sends a command once more whenever it is refused. The last refusal is the answer. For what the model needs without the
 * user's having asked: nobody would repeat that by hand.
 */
export function askAgain<Answer extends unknown[]>(
  ask: (reply: Reply<Answer>) => void,
  callback?: Reply<Answer>,
  isStillWanted = () => true,
): void {
  let attempts = 0;
  const answered: Reply<Answer> = (error, ...answer) => {
    if (error && ++attempts < mostAttempts && isStillWanted()) ask(answered);
    else callback?.(error, ...answer);
  };
  ask(answered);
}
