import type { NetworkRequest, NetworkRequestEvents } from '../../network/request/network-request.ts';
import { View } from '../../ui/view/view.ts';
import { blocksIn, type SearchedRow } from './search/searched-rows.ts';

export interface RequestViewEvents {
  /** Another text can be read, and searched. */
  TextChanged: undefined;
}

/** Shows something of one request, the same for as long as the view lives. */
export class RequestView extends View<RequestViewEvents> {
  private _unfollow: (() => void)[] = [];

  constructor(readonly request: NetworkRequest) {
    super();
    this.element.classList.add('fill');
    // A clicked text scrolls by key. Not before: a click on its tab leaves the keys there.
    this.element.addEventListener('mousedown', ({ target }) => {
      const holder = (target as Element).closest('[tabindex]');
      if (!this.element.contains(holder)) this.element.tabIndex = 0;
    });
  }

  override willHide(): void {
    for (const unfollow of this._unfollow.splice(0)) unfollow();
  }

  /** Until the view is hidden, `refresh` shows each such change. */
  protected _follow(change: keyof NetworkRequestEvents, refresh: () => void): void {
    const listener = () => {
      refresh.call(this);
      this.dispatchEventToListeners('TextChanged');
    };
    this.request.addEventListener(change, listener);
    this._unfollow.push(() => this.request.removeEventListener(change, listener));
  }

  /** What the find bar looks through, read anew for each step. None while there is nothing yet to be searched. */
  searchedRows(): Iterable<SearchedRow> | undefined {
    return blocksIn(this.element);
  }
}
