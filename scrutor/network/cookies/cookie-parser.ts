import { Cookie, type CookieType } from './cookie.ts';

/** One pair of a header: `key=value`, or a key alone. Between two semicolons there may be neither. */
export interface KeyValue {
  key: string;
  value: string | undefined;
  /** Where it begins in the header, blanks included. */
  position: number;
}

/** Matches everywhere, if only nothing, so that each header is read to its end. */
const pair = /[^\S\n]*([^\s=;]*)[^\S\n]*(?:=([^;\n]*))?/y;
const delimiter = /[;\n]\s*/y;

/** A header that begins with a semicolon may still hold a cookie, which some clients take, but none of such a name. */
const attributeNames = /^(domain|expires|httponly|max-age|partitioned|path|priority|samesite|secure)$/i;

/** Reads the cookies of a header. Quotation marks have no meaning in it. */
export class CookieParser {
  private readonly _cookies: Cookie[] = [];
  private _position = 0;
  /** The cookie that further pairs may belong to. */
  private _open?: { cookie: Cookie; position: number };

  private constructor(private readonly _header: string) {}

  /** Nothing without a header. */
  static parseCookie(header: string | undefined): Cookie[] | undefined {
    return typeof header === 'string' ? new CookieParser(header)._readCookie() : undefined;
  }

  /** Several "Set-Cookie" headers come as one text, a line each. */
  static parseSetCookie(header: string | undefined): Cookie[] | undefined {
    return typeof header === 'string' ? new CookieParser(header)._readSetCookie() : undefined;
  }

  cookies(): Cookie[] {
    return this._cookies;
  }

  private _readCookie(): Cookie[] {
    for (let read = this._readPair(); read; read = this._readPair()) {
      const { key, value } = read;
      if (key.startsWith('$') && this._open) this._open.cookie.addAttribute(key.slice(1), value);
      else if (value !== undefined && key.toLowerCase() !== '$version') {
        this._start(read, key, value, Cookie.Type.Request);
      }
      this._readDelimiter();
    }
    this._close();
    return this._cookies;
  }

  private _readSetCookie(): Cookie[] {
    let beginsEmpty = false;
    for (let read = this._readPair(); read; read = this._readPair()) {
      const { key, value } = read;
      if (!key && value === undefined) beginsEmpty ||= !this._open;
      else if (this._open) this._open.cookie.addAttribute(key, value);
      else if (beginsEmpty && attributeNames.test(key)) this._start(read, '', '', Cookie.Type.Response);
      else if (value === undefined) this._start(read, '', key, Cookie.Type.Response);
      else this._start(read, key, value, Cookie.Type.Response);
      if (!this._readDelimiter().includes('\n')) continue;
      this._close();
      beginsEmpty = false;
    }
    this._close();
    return this._cookies;
  }

  private _readPair(): KeyValue | undefined {
    const position = this._position;
    if (position === this._header.length) return undefined;
    pair.lastIndex = position;
    const [, key, value] = pair.exec(this._header)!;
    this._position = pair.lastIndex;
    return { key, value: value?.trim(), position };
  }

  /** What was consumed, which is nothing where no delimiter follows. */
  private _readDelimiter(): string {
    delimiter.lastIndex = this._position;
    const match = delimiter.exec(this._header);
    if (!match) return '';
    this._position = delimiter.lastIndex;
    return match[0];
  }

  /** One with neither name nor value is not listed: it only takes its attributes, which are no cookies either. */
  private _start({ position }: KeyValue, name: string, value: string, type: CookieType): void {
    this._close(position);
    this._open = { cookie: new Cookie(name, value, type), position };
    if (name || value) this._cookies.push(this._open.cookie);
  }

  /** A cookie's size reaches up to where the next one begins. */
  private _close(end = this._position): void {
    this._open?.cookie.setSize(end - this._open.position);
    this._open = undefined;
  }
}
