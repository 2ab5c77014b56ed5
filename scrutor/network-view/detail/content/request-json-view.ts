import './request-json-view.css';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { ObjectPropertiesSection } from '../../../objects/object-property-tree.ts';
import { parseExactJSON } from '../../../runtime/objects/exact-json.ts';
import { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import { RequestView } from '../request-view.ts';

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
  private _isInitialized = false;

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
    if (this._isInitialized) return;
    this._isInitialized = true;
    const { data, prefix, suffix } = this._parsedJSON;
    const object = RemoteObject.fromLocalObject(data);
    const section = new ObjectPropertiesSection(object, prefix + object.description + suffix);
    section.expand();
    section.editable = false;
    this.element.append(section.element);
  }
}
