import { AskedOnce } from '../../foundation/asked-once.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { Velsor } from '../../foundation/velsor.ts';
import {
  type ContentCallback,
  type ContentProvider,
  performSearchInContent,
  type SearchCallback,
} from '../../network/content-provider.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { incompleteReply, numberOf, textOf, type Unread } from '../../protocol/foreign.ts';
import type { UILocation } from '../../workspace/locations.ts';
import type { CSSLiveLocation } from '../css-live-location.ts';
import { CSSLocation } from './css-location.ts';
import { type HeaderPayload, originOf, type StyleSheetOrigin } from './payloads.ts';

/** Knows which file shows a place of a sheet. One that no longer serves a sheet answers null for it. */
export interface CSSSourceMapping {
  rawLocationToUILocation(rawLocation: CSSLocation): UILocation | null;
}

/** One style sheet of the document: where it comes from, and which places in the workspace stand for it. */
export class CSSStyleSheetHeader implements ContentProvider {
  readonly id: string;
  readonly frameId: string;
  readonly sourceURL: string;
  /** `sourceURL` comes from a comment in the sheet. */
  readonly hasSourceURL: boolean;
  /** As the sheet writes it, so perhaps relative. */
  readonly sourceMapURL: string;
  readonly origin: StyleSheetOrigin;
  readonly title: string;
  readonly disabled: boolean;
  /** Written inside a document; `startLine` and `startColumn` say where. */
  readonly isInline: boolean;
  readonly startLine: number;
  readonly startColumn: number;
  private readonly _resourceURL: string;
  private readonly _locations = new Set<CSSLiveLocation>();
  private readonly _sourceMappings: CSSSourceMapping[] = [];
  private _firstText?: AskedOnce<string>;

  constructor(payload: Unread<HeaderPayload>) {
    this.id = textOf(payload.styleSheetId);
    this.frameId = textOf(payload.frameId);
    this.sourceURL = textOf(payload.sourceURL);
    this.hasSourceURL = Boolean(payload.hasSourceURL);
    this.sourceMapURL = textOf(payload.sourceMapURL);
    this.origin = originOf(payload.origin);
    this.title = textOf(payload.title);
    this.disabled = Boolean(payload.disabled);
    this.isInline = Boolean(payload.isInline);
    this.startLine = numberOf(payload.startLine, 0);
    this.startColumn = numberOf(payload.startColumn, 0);
    this._resourceURL = this.origin === 'scrutor' ? addedRulesURL(this.frameId) : this.sourceURL;
  }

  /** What the sheet is filed under; it stays when the frame goes on to another address. May be empty. */
  resourceURL(): string {
    return this._resourceURL;
  }

  // Ranges count in the sheet's own text, locations in the resource around it.

  lineNumberInSource(lineNumber: number): number {
    return this.startLine + lineNumber;
  }

  columnNumberInSource(lineNumber: number, columnNumber: number): number {
    return lineNumber ? columnNumber : this.startColumn + columnNumber;
  }

  locationInSource(lineNumber: number, columnNumber: number): CSSLocation {
    return new CSSLocation(
      this._resourceURL,
      this.lineNumberInSource(lineNumber),
      this.columnNumberInSource(lineNumber, columnNumber),
    );
  }

  /** Takes a place in the resource. The mapping that came last is asked first. */
  rawLocationToUILocation(lineNumber: number, columnNumber?: number): UILocation | null {
    const rawLocation = new CSSLocation(this._resourceURL, lineNumber, columnNumber);
    for (const mapping of this._sourceMappings.toReversed()) {
      const uiLocation = mapping.rawLocationToUILocation(rawLocation);
      if (uiLocation) return uiLocation.uiSourceCode.overrideLocation(uiLocation);
    }
    return null;
  }

  pushSourceMapping(sourceMapping: CSSSourceMapping): void {
    this._sourceMappings.push(sourceMapping);
    this.updateLocations();
  }

  addLiveLocation(location: CSSLiveLocation): void {
    this._locations.add(location);
    location.update();
  }

  _removeLocation(location: CSSLiveLocation): void {
    this._locations.delete(location);
  }

  /** For a mapping whose answers have changed. */
  updateLocations(): void {
    for (const location of [...this._locations]) {
      if (this._locations.has(location)) location.update();
    }
  }

  contentURL(): string {
    return this._resourceURL;
  }

  contentType(): ResourceType {
    return resourceTypes.Stylesheet;
  }

  /** The text that the sheet has come with, for who asks before it can have been edited. No call without an answer. */
  requestFirstText(callback: (text: string) => void): void {
    this._firstText ??= new AskedOnce(reply =>
      Velsor.cssModel.getStyleSheetText(this.id, text => reply(null, text ?? undefined)),
    );
    this._firstText.ask((_refusal, text) => {
      if (text !== undefined) callback(text);
    });
  }

  /** The console says why a text cannot be had. */
  requestContent(callback: ContentCallback): void {
    CSSAgent.getStyleSheetText(this.id, (error, text: unknown) => {
      if (!error && typeof text === 'string') {
        callback(text);
        return;
      }
      const refusal = error ?? incompleteReply;
      Velsor.log(`Failed to get text for stylesheet ${this.id}: ${refusal}`);
      callback(null, refusal);
    });
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    this.requestContent(content =>
      callback(content === null ? null : performSearchInContent(content, query, caseSensitive, isRegex)),
    );
  }
}

/** The sheet that takes the rules added here has no address; this one puts it beside the frame's document. */
function addedRulesURL(frameId: string): string {
  const frame = Velsor.resourceTreeModel.frameForId(frameId);
  if (!frame) return '';
  const { host, folderPathComponents } = new ParsedURL(frame.url);
  const folder = `scrutor://${host}${folderPathComponents}`;
  return `${folder}${folder.endsWith('/') ? '' : '/'}scrutor-stylesheet`;
}
