import { parseHTTPDate } from '../../foundation/text/http-date.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { PageAgent } from '../../protocol/agents.ts';
import {
  incompleteReply,
  numberOf,
  optionalTextOf,
  recordsOf,
  textOf,
  type Unread,
} from '../../protocol/foreign.ts';

/** What a captured cookie was read from. */
export const CookieType = { Request: 0, Response: 1 } as const;
export type CookieType = (typeof CookieType)[keyof typeof CookieType];

/** A text from a header, or a number from the backend's store. */
export type CookieAttribute = string | number | undefined;

/** A cookie of a captured header, or (without a type) of the backend's store. */
export class Cookie {
  static readonly Type = CookieType;

  private readonly _attributes = new Map<string, CookieAttribute>();
  private _size = 0;

  constructor(
    private readonly _name: string,
    private readonly _value: string,
    private readonly _type?: CookieType,
  ) {}

  name(): string {
    return this._name;
  }

  value(): string {
    return this._value;
  }

  type(): CookieType | undefined {
    return this._type;
  }

  httpOnly(): boolean {
    return this._attributes.has('httponly');
  }

  secure(): boolean {
    return this._attributes.has('secure');
  }

  /** Whether it goes when the browser closes. */
  session(): boolean {
    return !this._attributes.has('expires') && !this._attributes.has('max-age');
  }

  path(): string | undefined {
    return this._text('path');
  }

  port(): CookieAttribute {
    return this._attributes.get('port');
  }

  domain(): string | undefined {
    return this._text('domain');
  }

  expires(): CookieAttribute {
    return this._attributes.get('expires');
  }

  maxAge(): string | undefined {
    return this._text('max-age');
  }

  /** In characters of the header, attributes and delimiters included. */
  size(): number {
    return this._size;
  }

  setSize(size: number): void {
    this._size = size;
  }

  /** Counts from `requestDate`, or from now. The date is invalid when the header's text is no date. */
  expiresDate(requestDate?: Date): Date | undefined {
    const maxAge = this.maxAge();
    if (maxAge) return new Date((requestDate?.getTime() ?? Date.now()) + 1000 * Number(maxAge));
    const expires = this.expires();
    return expires ? dateOfExpiry(expires) : undefined;
  }

  /** By their names in lower case; those that were written without "=" have no value. */
  attributes(): ReadonlyMap<string, CookieAttribute> {
    return this._attributes;
  }

  addAttribute(key: string, value?: CookieAttribute): void {
    this._attributes.set(key.toLowerCase(), value);
  }

  /** Deletes it from the backend's store; only for cookies that came from there. */
  remove(callback?: (error: string | null) => void): void {
    const url = `${this.secure() ? 'https' : 'http'}://${this.domain()}${this.path()}`;
    PageAgent.deleteCookie(this._name, url, callback);
  }

  private _text(attribute: string): string | undefined {
    return this._attributes.get(attribute)?.toString();
  }
}

/** How a script's own dates begin as texts, which some servers send. */
const scriptDate = /^\s*(?:\d{4}-\d\d-\d\d|[a-z]{3} [a-z]{3} \d\d \d{4})/i;

/** Invalid when the text is no date, such as the "0" and "-1" that are to end a cookie. */
export function dateOfExpiry(expires: string | number): Date {
  if (typeof expires === 'number') return new Date(expires);
  return new Date(parseHTTPDate(expires) ?? (scriptDate.test(expires) ? expires : Number.NaN));
}

/** A lower number is in seconds, also that of the year 9999, a usual date for "never". In ms it would be before 1980. */
const leastMilliseconds = 3e11;

/** A record of the backend's store. */
export interface CookiePayload {
  name: string;
  value: string;
  domain?: string;
  path?: string;
  port?: number | string;
  /** Since 1970, in ms or in seconds. A cookie without a number above 0 goes with the session. */
  expires?: number;
  httpOnly?: boolean;
  secure?: boolean;
  size: number;
}

/** The backend's store of cookies, and which of them go where. */
export const Cookies = {
  /** All of them, once; a failure is silent unless somebody asks for it. */
  getCookiesAsync(callback: (cookies: Cookie[]) => void, failed?: (error: string) => void): void {
    PageAgent.getCookies((error, payloads: unknown) => {
      const cookies = recordsOf<CookiePayload>(payloads);
      if (error || !cookies) failed?.(error ?? incompleteReply);
      else callback(cookies.map(Cookies.buildCookieProtocolObject));
    });
  },

  buildCookieProtocolObject(payload: Unread<CookiePayload>): Cookie {
    const cookie = new Cookie(textOf(payload.name), textOf(payload.value));
    cookie.addAttribute('domain', optionalTextOf(payload.domain));
    cookie.addAttribute('path', optionalTextOf(payload.path));
    cookie.addAttribute('port', numberOf(payload.port, undefined));
    const expires = numberOf(payload.expires, 0);
    if (expires > 0) cookie.addAttribute('expires', expires < leastMilliseconds ? expires * 1000 : expires);
    if (payload.httpOnly) cookie.addAttribute('httpOnly');
    if (payload.secure) cookie.addAttribute('secure');
    cookie.setSize(numberOf(payload.size, 0));
    return cookie;
  },

  /** A cookie without a path goes nowhere. */
  cookieMatchesResourceURL(cookie: Cookie, resourceURL: string | ParsedURL): boolean {
    const url = typeof resourceURL === 'string' ? new ParsedURL(resourceURL) : resourceURL;
    if (!url.isValid || !Cookies.cookieDomainMatchesResourceDomain(cookie.domain() ?? '', url.host))
      return false;
    const path = cookie.path();
    const port = cookie.port();
    return (
      path !== undefined &&
      url.path.startsWith(path) &&
      (!port || String(port) === url.port) &&
      (!cookie.secure() || url.scheme === 'https')
    );
  },

  /** A leading dot stands for the domain itself and all below it. */
  cookieDomainMatchesResourceDomain(cookieDomain: string, resourceDomain: string): boolean {
    if (!cookieDomain.startsWith('.')) return resourceDomain === cookieDomain;
    return `.${resourceDomain}`.toLowerCase().endsWith(cookieDomain.toLowerCase());
  },
};
