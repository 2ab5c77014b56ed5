import { AskedOnce, type Reply } from '../../foundation/asked-once.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { PageAgent } from '../../protocol/agents.ts';
import { incompleteReply } from '../../protocol/foreign.ts';
import type { ConsoleMessage } from '../../runtime/console/console-message.ts';
import { type Body, type FetchedContent, longestFetch, readContent } from '../body/body.ts';
import { bodyText } from '../body/body-text.ts';
import { populateImageSource } from '../body/image-source.ts';
import {
  type ContentCallback,
  type ContentProvider,
  performSearchInContent,
  type SearchCallback,
  searchMatchesOf,
} from '../content-provider.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { type ResourceType, resourceTypes } from '../resource-type.ts';
import { ConcatenatedScriptsContentProvider } from './concatenated-scripts-content-provider.ts';

const redirectCodes = new Set<number | undefined>([301, 302, 303, 307, 308]);

export interface ResourceEvents {
  'message-added': ConsoleMessage;
  'messages-cleared': undefined;
}

/** A file that a frame of the inspected page has loaded. */
export class Resource extends VelsorObject<ResourceEvents> implements Body {
  static readonly Events = {
    MessageAdded: 'message-added',
    MessagesCleared: 'messages-cleared',
  } as const;

  /** How often the console named this resource, repeats included. */
  errors = 0;
  warnings = 0;
  private _url = '';
  private _parsedURL?: ParsedURL;
  private _messages: ConsoleMessage[] = [];
  private readonly _content = new AskedOnce<FetchedContent>(
    reply => this._fetchContent(reply),
    () => longestFetch(this.request?.bodySize ?? 0),
  );

  constructor(
    /** None when the frame had loaded the resource before the front-end was there. */
    readonly request: NetworkRequest | undefined,
    url: string,
    readonly documentURL: string,
    readonly frameId: string,
    readonly loaderId: string,
    private readonly _type: ResourceType,
    private readonly _mimeType: string,
    private readonly _isHidden = false,
    readonly resourceId?: string,
  ) {
    super();
    this.url = url;
  }

  get url(): string {
    return this._url;
  }

  set url(url: string) {
    this._url = url;
    this._parsedURL = undefined;
  }

  get parsedURL(): ParsedURL {
    this._parsedURL ??= new ParsedURL(this._url);
    return this._parsedURL;
  }

  get displayName(): string {
    return this.parsedURL.displayName;
  }

  /** Then there is an exchange, but no file to show. */
  get isRedirect(): boolean {
    return redirectCodes.has(this.request?.statusCode);
  }

  get type(): ResourceType {
    return this.request?.type ?? this._type;
  }

  get mimeType(): string | undefined {
    return this.request ? this.request.mimeType : this._mimeType;
  }

  /** Errors and warnings of the console that name this resource. */
  get messages(): readonly ConsoleMessage[] {
    return this._messages;
  }

  addMessage(message: ConsoleMessage): void {
    if (!message.isErrorOrWarning() || !message.message) return;
    this._messages.push(message);
    this.dispatchEventToListeners('message-added', message);
  }

  clearErrorsAndWarnings(): void {
    this._messages = [];
    this.errors = 0;
    this.warnings = 0;
    this.dispatchEventToListeners('messages-cleared');
  }

  /** Nothing until it has been fetched. */
  get content(): string | undefined {
    return this._content.answer?.text;
  }

  /** Whether the content is base64 text. */
  get contentEncoded(): boolean {
    return this._content.answer?.isEncoded ?? false;
  }

  contentURL(): string {
    return this._url;
  }

  contentType(): ResourceType {
    return this.type;
  }

  requestContent(callback: ContentCallback): void {
    this._content.ask((refusal, content) => callback(content?.text ?? null, refusal));
  }

  /** A page has only so many, and they go with it. */
  glimpseContent(callback: ContentCallback): void {
    this.requestContent(callback);
  }

  private _fetchContent(reply: Reply<FetchedContent>): void {
    const take = (error: string | null, text: unknown, isEncoded: unknown) => {
      if (!error && typeof text === 'string') reply(null, readContent(text, isEncoded));
      else this._fetchFromScripts(error ?? incompleteReply, reply);
    };
    const { request } = this;
    // A request that is still loading answers when it has finished.
    if (request) {
      request.requestContent((_content, refusal = null) =>
        take(refusal, request.content, request.contentEncoded),
      );
    } else PageAgent.getResourceContent(this.frameId, this._url, this.resourceId, take);
  }

  private _fetchFromScripts(error: string, reply: Reply<FetchedContent>): void {
    const scripts = this._scriptsAsContent();
    if (scripts) {
      scripts.requestContent((text, refusal = null) =>
        reply(refusal, text === null ? undefined : { text, isEncoded: false }),
      );
      return;
    }
    console.error(`Resource content request failed: ${error}`);
    reply(error);
  }

  /** The debugger may still have what the backend no longer has as a resource. */
  private _scriptsAsContent(): ContentProvider | undefined {
    const scripts = Velsor.debuggerModel.scriptsForSourceURL(this._url);
    if (!scripts.length) return undefined;
    if (this.type === resourceTypes.Document) return new ConcatenatedScriptsContentProvider([...scripts]);
    return this.type === resourceTypes.Script ? scripts[0] : undefined;
  }

  canonicalMimeType(): string {
    return this.type.canonicalMimeType() || (this.mimeType ?? '');
  }

  /** Documents are searched here, so that the lines are those that are shown; all others by the backend. */
  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    if (this.type === resourceTypes.Document) {
      this.requestContent(content => {
        const text = bodyText(this) ?? '';
        callback(content === null ? null : performSearchInContent(text, query, caseSensitive, isRegex));
      });
      return;
    }
    if (!this.frameId) {
      callback([]);
      return;
    }
    const answer = (_error: string | null, matches?: unknown) => callback(searchMatchesOf(matches));
    PageAgent.searchInResource(this.frameId, this._url, query, caseSensitive, isRegex, answer);
  }

  declaredContentType(): string | undefined {
    return this.request?.declaredContentType() ?? this._mimeType;
  }

  /** Without content the image fires "error". */
  populateImageSource(image: HTMLImageElement, answered?: (refusal?: string | null) => void): void {
    populateImageSource(this, image, answered);
  }

  /** Whether trees leave it out. */
  isHidden(): boolean {
    return this._isHidden;
  }
}
