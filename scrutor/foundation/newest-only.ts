/** For questions that may overtake each other: only the answer to the newest one counts. */
export class NewestOnly {
  private _newest: object | undefined;

  /** Wraps the callback of a new question. `overtaken` gets an answer that no longer counts, to release it. */
  callback<Answer extends unknown[]>(
    callback: (...answer: Answer) => void,
    overtaken?: (...answer: Answer) => void,
  ): (...answer: Answer) => void {
    const wrapped = (...answer: Answer) => (this._newest === wrapped ? callback : overtaken)?.(...answer);
    this._newest = wrapped;
    return wrapped;
  }

  /** No answer that is under way counts any more. */
  forget(): void {
    this._newest = undefined;
  }
}
