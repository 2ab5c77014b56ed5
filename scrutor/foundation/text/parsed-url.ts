import { Velsor } from '../velsor.ts';
import { trimEnd, trimURL } from './text.ts';

declare module '../velsor.ts' {
  interface VelsorNamespace {
    /** Host of the inspected page; the models keep it, short names leave it out. */
    inspectedPageDomain?: string;
  }
}

/** Scheme, host, port, path with query. A name and password before the host are skipped. */
const absoluteURL =
  /^([a-z][a-z\d+.-]*):\/\/(?:[^/?#@]*@)?(\[[^\]/?#]*\]|[^:/?#]*)(?::(\d+))?([/?][^#]*)?(?:#.*)?$/is;

/**
 * A URL in its parts. A part that the URL does not have is the empty text, so that parts can be joined
 * without a test. The path holds the query, and is "/" where a valid URL has none.
 */
export class ParsedURL {
  readonly isValid: boolean;
  /** In small letters. */
  readonly scheme: string = '';
  readonly host: string = '';
  readonly port: string = '';
  readonly path: string = '';
  readonly queryParams: string = '';
  /** The path up to its last "/", without it: "/a" for "/a/b.txt". */
  readonly folderPathComponents: string = '';
  /** The path after its last "/", without the query. */
  readonly lastPathComponent: string = '';
  private _displayName = '';

  constructor(readonly url: string) {
    const match = absoluteURL.exec(url);
    this.isValid = Boolean(match);
    if (!match) {
      if (url.startsWith('data:')) this.scheme = 'data';
      return;
    }
    const [, scheme = '', host = '', port = '', path = ''] = match;
    this.scheme = scheme.toLowerCase();
    this.host = host;
    this.port = port;
    this.path = path.startsWith('/') ? path : `/${path}`;
    const [folderAndName, query] = splitAt(this.path, this.path.indexOf('?'));
    this.queryParams = query.slice(1);
    const slash = folderAndName.lastIndexOf('/');
    this.folderPathComponents = folderAndName.slice(0, slash);
    this.lastPathComponent = folderAndName.slice(slash + 1);
  }

  /** Origin, folders and name with query: ["http://h:81", "a", "b.txt?x=1"]. */
  static splitURL(url: string): string[] {
    const parsed = new ParsedURL(url);
    if (!parsed.isValid) return ['', url];
    const query = parsed.queryParams ? `?${parsed.queryParams}` : '';
    return [
      parsed._origin(),
      ...parsed.folderPathComponents.split('/').slice(1),
      parsed.lastPathComponent + query,
    ];
  }

  /** Removes dot segments (RFC 3986, 5.2.4) and, from a path that has a dot, empty segments too. */
  static normalizePath(path: string): string {
    if (!path.includes('.')) return path;
    const segments = path.split('/');
    const kept: string[] = [];
    for (const segment of segments) {
      if (segment === '..') kept.pop();
      else if (segment && segment !== '.') kept.push(segment);
    }
    let normalized = kept.join('/');
    if (path.startsWith('/') && normalized) normalized = `/${normalized}`;
    return ['', '.', '..'].includes(segments.at(-1)!) ? `${normalized}/` : normalized;
  }

  /** The absolute URL that `href` names on the page `baseURL`; none when that is no absolute URL. */
  static completeURL(baseURL: string, href: string | null | undefined): string | undefined {
    if (!href) return baseURL;
    const reference = href.trim();
    if (/^(?:data|blob|javascript):/.test(reference)) return href;
    if (new ParsedURL(reference).isValid || isSchemeWithoutHost(reference)) return reference;

    const base = new ParsedURL(baseURL);
    if (base.isDataURL()) return href;
    if (!base.isValid) return undefined;
    const [path, postfix] = splitAt(reference, reference.search(/[?#]/));
    if (path.startsWith('//')) return `${base.scheme}:${reference}`;
    const [basePath] = splitAt(base.path, base.path.indexOf('?'));
    if (!path) return base._origin() + (postfix.startsWith('?') ? basePath : base.path) + postfix;
    const absolutePath = path.startsWith('/')
      ? path
      : basePath.slice(0, basePath.lastIndexOf('/') + 1) + path;
    return base._origin() + ParsedURL.normalizePath(absolutePath) + postfix;
  }

  isDataURL(): boolean {
    return this.scheme === 'data';
  }

  isAboutBlank(): boolean {
    return this.url === 'about:blank';
  }

  dataURLDisplayName(): string {
    return this.isDataURL() ? trimEnd(this.url, 20) : '';
  }

  /** The short name for lists: the file's name, for a site's root its host. */
  get displayName(): string {
    this._displayName ||= this._makeDisplayName();
    return this._displayName;
  }

  private _makeDisplayName(): string {
    if (this.isDataURL()) return this.dataURLDisplayName();
    if (this.isAboutBlank()) return this.url;
    const name =
      this.lastPathComponent ||
      (this.host && `${this.host}/`) ||
      trimURL(this.url, Velsor.inspectedPageDomain ?? '');
    return name === '/' ? this.url : name;
  }

  private _origin(): string {
    return `${this.scheme}://${this.host}${this.port && `:${this.port}`}`;
  }
}

/** None when the text is no absolute URL. */
export function asParsedURL(url: string): ParsedURL | undefined {
  const parsed = new ParsedURL(url);
  return parsed.isValid ? parsed : undefined;
}

/**
 * Such as "mailto:" and "tel:". A web address that lacks its "//" is a relative one, and so is a path that a compiler
 * has written: "C:/shop/a.ts", "webpack:/src/b.ts".
 */
function isSchemeWithoutHost(reference: string): boolean {
  return /^(?!https?:)[a-z][a-z\d+.-]*:(?![\\/])/i.test(reference);
}

/** A negative index, that of a character that was not found, leaves the second part empty. */
function splitAt(text: string, index: number): [string, string] {
  return index < 0 ? [text, ''] : [text.slice(0, index), text.slice(index)];
}
