/**
 * For questions that may overtake each other: only the answer to the newest one counts. Whoever asked the others is not
 * kept for their answers, which may take long to come.
 */
export class NewestOnly {
  /** The callback is there as long as its answer counts. */
  private _newest: { callback?: unknown } = {};

  /** Wraps the callback of a new question. `overtaken` gets an answer that no longer counts, to release it. */
  callback<Answer extends unknown[]>(
    callback: (...answer: Answer) => void,
    overtaken?: (...answer: Answer) => void,
  ): (...answer: Answer) => void {
    this.forget();
    const question: { callback?: (...answer: Answer) => void } = { callback };
    this._newest = question;
    return (...answer) => (question.callback ?? overtaken)?.(...answer);
  }

  /** No answer that is under way counts any more. */
  forget(): void {
    this._newest.callback = undefined;
  }
}
