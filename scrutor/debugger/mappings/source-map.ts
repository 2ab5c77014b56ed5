import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import type { ResourceType } from '../../network/resource-type.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { listOf, numberOf, positionOf, recordOf, textOf } from '../../protocol/foreign.ts';
import { sourceMapRequestHeaders } from '../../runtime/source-map-request.ts';
import { CompilerSourceMappingContentProvider } from '../../workspace/providers/compiler-source-mapping-content-provider.ts';
import { StaticContentProvider } from '../../workspace/providers/static-content-provider.ts';
import { type MappingsText, noSource, SourceMapEntries } from './source-map-entries.ts';

/** Revision 3 of the format, as far as it is read. */
export interface SourceMapPayload {
  /** In place of all other members. */
  sections?: { offset: { line: number; column: number }; map: SourceMapPayload }[];
  sources?: string[];
  sourceRoot?: string;
  sourcesContent?: (string | null)[];
  mappings?: string;
}

/** From which place of a source a stretch of the generated text comes. All numbers count from 0. */
export interface SourceMapEntry {
  lineNumber: number;
  columnNumber: number;
  /** None for code that the compiler has made up; the two numbers below mean nothing then. */
  sourceURL: string | undefined;
  sourceLineNumber: number;
  sourceColumnNumber: number;
}

/** Ties a generated script or style sheet to the sources that it was compiled from. */
export class SourceMap {
  private readonly _sourceURLs: string[] = [];
  private readonly _sourceNumbers = new Map<string, number>();
  private readonly _sourceContentByURL = new Map<string, string>();
  private readonly _entries: SourceMapEntries;

  /** Sources are found relative to `_sourceMappingURL`. Throws when the payload is no source map. */
  constructor(
    private readonly _sourceMappingURL: string,
    payload: SourceMapPayload,
  ) {
    const sections = payload.sections ?? [{ offset: { line: 0, column: 0 }, map: payload }];
    this._entries = new SourceMapEntries(
      sections.map(({ offset, map }) =>
        this._readMap(map, positionOf(offset.line), positionOf(offset.column)),
      ),
    );
  }

  /**
   * The backend fetches it, once there is a page. `compiledURL` is that of the generated text. Null when it cannot be had.
   */
  static load(sourceMapURL: string, compiledURL: string, callback: (map: SourceMap | null) => void): void {
    const { resourceTreeModel } = Velsor;
    const { mainFrame } = resourceTreeModel;
    if (!mainFrame) {
      const pageHasCome = () => {
        resourceTreeModel.removeEventListener('CachedResourcesLoaded', pageHasCome);
        SourceMap.load(sourceMapURL, compiledURL, callback);
      };
      resourceTreeModel.addEventListener('CachedResourcesLoaded', pageHasCome);
      return;
    }
    NetworkAgent.loadResourceForFrontend(
      mainFrame.id,
      sourceMapURL,
      sourceMapRequestHeaders,
      (error, statusCode, _headers, content) => {
        const text = textOf(content);
        const baseURL = sourceMapURL.startsWith('data:') ? compiledURL : sourceMapURL;
        callback(error || !text || numberOf(statusCode, 0) >= 400 ? null : parse(text, baseURL));
      },
    );
  }

  url(): string {
    return this._sourceMappingURL;
  }

  /** Their complete addresses, each once. */
  sources(): readonly string[] {
    return this._sourceURLs;
  }

  hasSource(sourceURL: string): boolean {
    return this._sourceNumbers.has(sourceURL);
  }

  /** The text that the map itself holds. */
  sourceContent(sourceURL: string): string | undefined {
    return this._sourceContentByURL.get(sourceURL);
  }

  sourceContentProvider(sourceURL: string, contentType: ResourceType): ContentProvider {
    const content = this.sourceContent(sourceURL);
    if (content) return new StaticContentProvider(contentType, content);
    return new CompilerSourceMappingContentProvider(sourceURL, contentType);
  }

  /** The last entry that is not after the generated position, even if it lies on an earlier line. */
  findEntry(lineNumber: number, columnNumber: number): SourceMapEntry | null {
    return this._entryAt(this._entries.indexAt(lineNumber, columnNumber));
  }

  /** For a place that is known by its line alone: the line's first entry, else the last one before it. */
  findEntryOfLine(lineNumber: number): SourceMapEntry | null {
    const atStart = this._entries.indexAt(lineNumber, 0);
    const atEnd = this._entries.indexAt(lineNumber, Number.POSITIVE_INFINITY);
    const beginsLater = atEnd > atStart && this._entries.lines[atStart] !== lineNumber;
    return this._entryAt(beginsLater ? atStart + 1 : atStart);
  }

  /** Where the code of a source's line begins; for a line without code, that of the next one that has some. */
  findEntryReversed(sourceURL: string, lineNumber: number): SourceMapEntry | null {
    const source = this._sourceNumbers.get(sourceURL);
    return source === undefined ? null : this._entryAt(this._entries.indexOfSourceLine(source, lineNumber));
  }

  /** Whether any code has left its place. It cannot have, where the generated text is that of the source. */
  movesCode(): boolean {
    return this._entries.areMoved();
  }

  private _entryAt(index: number): SourceMapEntry | null {
    if (index < 0) return null;
    const { lines, columns, sources, sourceLines, sourceColumns } = this._entries;
    return {
      lineNumber: lines[index],
      columnNumber: columns[index],
      sourceURL: sources[index] === noSource ? undefined : this._sourceURLs[sources[index]],
      sourceLineNumber: sourceLines[index],
      sourceColumnNumber: sourceColumns[index],
    };
  }

  private _readMap(map: unknown, lineNumber: number, columnNumber: number): MappingsText {
    const { sources, sourceRoot, sourcesContent, mappings } = recordOf<SourceMapPayload>(map);
    if (!Array.isArray(sources) || typeof mappings !== 'string') {
      throw new TypeError('A source map needs "sources" and "mappings"');
    }
    const root = textOf(sourceRoot).replace(/[^/]$/, '$&/');
    const contents = listOf(sourcesContent);
    const numbers = sources.map((name, index) => this._addSource(root + textOf(name), contents[index]));
    return { mappings, lineNumber, columnNumber, sources: numbers };
  }

  private _addSource(reference: string, content: unknown): number {
    const url = ParsedURL.completeURL(this._sourceMappingURL, reference) || reference;
    if (typeof content === 'string' && content) this._sourceContentByURL.set(url, content);
    const number = this._sourceNumbers.get(url) ?? this._sourceURLs.push(url) - 1;
    this._sourceNumbers.set(url, number);
    return number;
  }
}

function parse(text: string, baseURL: string): SourceMap | null {
  // Servers put such a line first so that the map cannot be loaded as a script.
  const json = text.startsWith(')]}') ? text.slice(Math.max(text.indexOf('\n'), 0)) : text;
  try {
    return new SourceMap(baseURL, JSON.parse(json));
  } catch (error) {
    console.error((error as Error).message);
    return null;
  }
}
