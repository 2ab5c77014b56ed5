/** A kind of content. The records of `resourceTypes` are the only ones: compare by identity. */
export class ResourceType {
  /** The MIME type of source files by their extension, in lower case and without the dot. */
  static readonly mimeTypesForExtensions: ReadonlyMap<string, string> = new Map([
    ['js', 'text/javascript'],
    ['css', 'text/css'],
    ['html', 'text/html'],
    ['htm', 'text/html'],
    ['xml', 'application/xml'],
    ['xsl', 'application/xml'],
    ['asp', 'application/x-aspx'],
    ['aspx', 'application/x-aspx'],
    ['jsp', 'application/x-jsp'],
    ['c', 'text/x-c++src'],
    ['cc', 'text/x-c++src'],
    ['cpp', 'text/x-c++src'],
    ['h', 'text/x-c++src'],
    ['m', 'text/x-c++src'],
    ['mm', 'text/x-c++src'],
    ['coffee', 'text/x-coffeescript'],
    ['dart', 'text/javascript'],
    ['ts', 'text/typescript'],
    ['json', 'application/json'],
    ['gyp', 'application/json'],
    ['gypi', 'application/json'],
    ['cs', 'text/x-csharp'],
    ['java', 'text/x-java'],
    ['php', 'text/x-php'],
    ['phtml', 'application/x-httpd-php'],
    ['py', 'text/x-python'],
    ['sh', 'text/x-sh'],
    ['scss', 'text/x-scss'],
  ]);

  constructor(
    private readonly _name: string,
    private readonly _title: string,
    private readonly _categoryTitle: string,
    private readonly _color: string,
    private readonly _isTextType: boolean,
  ) {}

  /** The short name in style classes, filters and the MIME table. */
  name(): string {
    return this._name;
  }

  title(): string {
    return this._title;
  }

  categoryTitle(): string {
    return this._categoryTitle;
  }

  color(): string {
    return this._color;
  }

  isTextType(): boolean {
    return this._isTextType;
  }

  toString(): string {
    return this._name;
  }

  /** The highlighting that suits the kind, '' where the content's own MIME type decides. */
  canonicalMimeType(): string {
    if (this === resourceTypes.Document) return 'text/html';
    if (this === resourceTypes.Script) return 'text/javascript';
    if (this === resourceTypes.Stylesheet) return 'text/css';
    return '';
  }
}

/** By the protocol's names, in the order in which lists of the kinds show them. */
export const resourceTypes = {
  Document: new ResourceType('document', 'Document', 'Documents', 'rgb(47,102,236)', true),
  Stylesheet: new ResourceType('stylesheet', 'Stylesheet', 'Stylesheets', 'rgb(157,231,119)', true),
  Image: new ResourceType('image', 'Image', 'Images', 'rgb(164,60,255)', false),
  Script: new ResourceType('script', 'Script', 'Scripts', 'rgb(255,121,0)', true),
  XHR: new ResourceType('xhr', 'XHR', 'XHR', 'rgb(231,231,10)', true),
  Font: new ResourceType('font', 'Font', 'Fonts', 'rgb(255,82,62)', false),
  WebSocket: new ResourceType('websocket', 'WebSocket', 'WebSockets', 'rgb(186,186,186)', false),
  Other: new ResourceType('other', 'Other', 'Other', 'rgb(186,186,186)', false),
};

/** Backends also send names that the table lacks ("Media", "Fetch"): those are `Other`. */
export function resourceTypeForProtocolName(name: unknown): ResourceType {
  const known = typeof name === 'string' && Object.hasOwn(resourceTypes, name);
  return known ? resourceTypes[name as keyof typeof resourceTypes] : resourceTypes.Other;
}
