import type { NetworkRequest } from '../../network/request/network-request.ts';
import { View } from '../../ui/view/view.ts';
import { blocksIn, type SearchedRow } from './search/searched-rows.ts';

export interface RequestViewEvents {
  /** Another text can be read, and searched. */
  TextChanged: undefined;
}

/** Shows something of one request, the same for as long as the view lives. */
export class RequestView extends View<RequestViewEvents> {
  constructor(readonly request: NetworkRequest) {
    super();
    this.element.classList.add('fill');
  }

  /** What the find bar looks through, read anew for each step. None while there is nothing yet to be searched. */
  searchedRows(): Iterable<SearchedRow> | undefined {
    return blocksIn(this.element);
  }
}
