import { longestWait } from '../../foundation/edit-queue.ts';

/** In ms. By then a user who looks at the list has seen which row is selected. */
const timeToSee = 1000;

/** Nobody has seen what has changed while the browser showed another page. */
let pageShownAt = 0;
document.addEventListener('visibilitychange', () => {
  pageShownAt = performance.now();
});

/**
 * Who has chosen the selected row of a tree or table: the user, what the user has done, or nobody. A row that only stands
 * in for one that has gone is nobody's choice, and the next key may still be meant for the other. So no key changes
 * anything by it until the user has had time to see it, or has chosen it.
 *
 * A row is known by an object that is the same when the list is drawn anew.
 */
export class RowChoice {
  private _standIn: { row: object; gone: object | undefined; since: number } | undefined;

  /** The callback tells of a row that has gone whether the user has replaced it, and the new one has yet to come. */
  constructor(private readonly _isSuccessorAwaited: (gone: object) => boolean = () => false) {}

  /** By the user, or in answer to what the user has done. */
  chosen(): void {
    this._standIn = undefined;
  }

  /** To be called after the row was selected in place of one that has gone without the user's doing. */
  standsIn(row: object, gone?: object): void {
    const isNext = gone && gone === this._standIn?.row;
    this._standIn = { row, gone: isNext ? this._standIn?.gone : gone, since: performance.now() };
  }

  /** The row comes into view only now. */
  shown(): void {
    if (this._standIn) this._standIn.since = performance.now();
  }

  isStandIn(row: object): boolean {
    return this._standIn?.row === row;
  }

  /** The row that was selected last by somebody's choice, if it has gone and this one stands in for it. */
  goneBefore(row: object | undefined): object | undefined {
    return row && this.isStandIn(row) ? this._standIn?.gone : undefined;
  }

  /** The user's own row is on its way. Until it has come, an arrow key would lead to a stranger. */
  isWaiting(row: object): boolean {
    const gone = this.goneBefore(row);
    if (!gone || !this._standIn || performance.now() - this._standIn.since >= longestWait) return false;
    return this._isSuccessorAwaited(gone);
  }

  /** Whether keys may change what the row stands for. */
  isKnown(row: object): boolean {
    if (!this._standIn || !this.isStandIn(row)) return true;
    const since = Math.max(this._standIn.since, pageShownAt);
    return performance.now() - since >= timeToSee && !this.isWaiting(row);
  }
}
