import './request-json-view.css';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { parseExactJSON } from '../../../runtime/objects/exact-json.ts';
import { JSONTree } from '../json-tree.ts';
import { RequestView } from '../request-view.ts';
import type { SearchedRow } from '../search/searched-rows.ts';

/** A value, and what the body has around it. */
export interface ParsedJSON {
  data: object;
  prefix: string;
  suffix: string;
}

/** Servers put these before JSON so that other sites can't run it as a script. */
const guard = /^(?:\)\]\}'?,?|while\s*\(1\);?|for\s*\(;;\);?)/;

/** One call around the value: `callback({…});`. */
const callStart = /^(?:\/\*\*\/\s*)?[\w$.]+\s*\(/;
const callEnd = /\)\s*;?$/;

/** A JSON body as a tree. */
export class RequestJSONView extends RequestView {
  private _tree: JSONTree | undefined;

  constructor(
    request: NetworkRequest,
    private readonly _parsedJSON: ParsedJSON,
  ) {
    super(request);
    this.element.classList.add('json', 'request-json-view');
  }

  /** Nothing unless the text is an object or an array, bare, behind a guard or as the argument of one call. */
  static parseJSON(text: string): ParsedJSON | undefined {
    const body = text.trim();
    let prefix = guard.exec(body)?.[0] ?? '';
    let suffix = '';
    if (!prefix) {
      const end = callEnd.exec(body.slice(-20))?.[0];
      const start = end && callStart.exec(body.slice(0, 1000))?.[0];
      if (start) [prefix, suffix] = [start, end];
    }
    const json = body.slice(prefix.length, body.length - suffix.length).trim();
    if (!/^[[{]/.test(json)) return undefined;
    try {
      return { data: parseExactJSON(json) as object, prefix, suffix };
    } catch {
      return undefined;
    }
  }

  hasContent(): boolean {
    return true;
  }

  override wasShown(): void {
    if (this._tree) return;
    const { data, prefix, suffix } = this._parsedJSON;
    this._tree = new JSONTree(data, prefix, suffix);
    this.element.append(this._tree.element);
  }

  override searchedRows(): Iterable<SearchedRow> | undefined {
    return this._tree?.searchedRows();
  }
}
