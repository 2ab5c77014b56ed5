import { DOMAgent } from '../protocol/agents.ts';
import { idOf, numberOf } from '../protocol/foreign.ts';
import { nodeIdsOf } from './node-payloads.ts';

/** The one search of the document, whose results the backend keeps until they are discarded. */
export class NodeSearch {
  /** Has no id until the backend has answered. */
  private _current: { id?: string } | undefined;

  start(query: string, callback: (resultCount: number | undefined) => void): void {
    this.cancel();
    const search: { id?: string } = {};
    this._current = search;
    DOMAgent.performSearch(query, (error, searchId: unknown, resultCount: unknown) => {
      if (!error) search.id = idOf(searchId);
      if (search === this._current) callback(search.id ? numberOf(resultCount, 0) : undefined);
      else if (search.id) DOMAgent.discardSearchResults(search.id);
    });
  }

  /** None also when the search has ended by the time of the reply. */
  result(index: number, callback: (nodeId: number | undefined) => void): void {
    const search = this._current;
    if (!search?.id) {
      callback(undefined);
      return;
    }
    DOMAgent.getSearchResults(search.id, index, index + 1, (error, payload: unknown) => {
      if (error) console.error(error);
      const nodeIds = error || search !== this._current ? undefined : nodeIdsOf(payload);
      callback(nodeIds?.length === 1 ? nodeIds[0] : undefined);
    });
  }

  cancel(): void {
    if (this._current?.id) DOMAgent.discardSearchResults(this._current.id);
    this._current = undefined;
  }
}
