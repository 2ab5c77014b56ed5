import type { SourceMap } from '../../debugger/mappings/source-map.ts';
import { SourceMapCache } from '../../debugger/mappings/source-map-cache.ts';
import { Counts } from '../../foundation/counts.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { type SourceMapping, UILocation } from '../../workspace/locations.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { CSSStyleModel } from '../css-style-model.ts';
import { CSSLocation } from '../records/css-location.ts';
import type { CSSStyleSheetHeader } from '../records/css-style-sheet-header.ts';
import { GeneratedSheetPoller, type SaveKind } from './generated-sheet-poller.ts';
import type { StylesSourceMapping } from './styles-source-mapping.ts';

/** A style sheet that a preprocessor has written. */
interface GeneratedSheet {
  mapURL: string;
  /** None until it has come. */
  map?: SourceMap;
  /** The addresses of the sources that it was made from. */
  sourceURLs: Set<string>;
}

/**
 * Shows generated style sheets as the sources that their maps name, and makes files of those sources. When one
 * of them is saved, it can bring the sheet that is then generated into the page.
 */
export class SASSSourceMapping implements SourceMapping {
  /** By their address: all sheets of one address share their map. */
  private readonly _sheets = new Map<string, GeneratedSheet>();
  private readonly _sourceMaps = new SourceMapCache();
  /** By the sheet's address, while a regenerated text is on its way to the page. */
  private _ownPushes = new Counts<string>();
  private readonly _poller: GeneratedSheetPoller;

  constructor(
    private readonly _cssModel: CSSStyleModel,
    private readonly _workspace: Workspace,
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
    private readonly _stylesMapping: StylesSourceMapping,
  ) {
    this._poller = new GeneratedSheetPoller(_workspace, (file, text) => this._updateCSSRevision(file, text));
    settings.cssSourceMapsEnabled.addChangeListener(({ data }) => this._toggleSourceMapSupport(data));
    _cssModel.addEventListener('StyleSheetChanged', ({ data }) => this._styleSheetChanged(data.styleSheetId));
    _workspace.addEventListener('UISourceCodeAdded', ({ data: file }) => {
      for (const url of this._sheetURLsOf(file.url)) this._updateLocations(url);
    });
    _workspace.addEventListener('UISourceCodeContentCommitted', ({ data: { uiSourceCode: file } }) => {
      if (file.project().type() === projectTypes.FileSystem) this._sassFileSaved(file.url, 'folder');
    });
    Velsor.fileManager.addEventListener('SavedURL', ({ data: url }) => this._sassFileSaved(url, 'network'));
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => this._reset());
  }

  rawLocationToUILocation({ url, lineNumber, columnNumber }: CSSLocation): UILocation | null {
    const entry = this._sheets.get(url)?.map?.findEntry(lineNumber, columnNumber);
    const file = entry?.sourceURL && this._workspace.uiSourceCodeForURL(entry.sourceURL);
    return file ? new UILocation(file, entry.sourceLineNumber, entry.sourceColumnNumber) : null;
  }

  /** There is no way back through the map. */
  uiLocationToRawLocation({ url }: UISourceCode, lineNumber: number, columnNumber: number): CSSLocation {
    return new CSSLocation(url, lineNumber, columnNumber);
  }

  addHeader(header: CSSStyleSheetHeader): void {
    const { sourceURL: url, sourceMapURL } = header;
    if (!namesSourceMap(header) || !settings.cssSourceMapsEnabled.get()) return;
    const mapURL = ParsedURL.completeURL(url, sourceMapURL);
    if (!mapURL) return;
    const sheet = this._sheets.get(url) ?? { mapURL, sourceURLs: new Set() };
    sheet.mapURL = mapURL;
    this._sheets.set(url, sheet);
    this._loadMap(url, sheet, map => {
      header.pushSourceMapping(this);
      for (const sourceURL of map.sources()) this._addSource(sheet, map, sourceURL);
    });
  }

  /** Ends the mapping of every sheet with that address. */
  removeHeader(header: CSSStyleSheetHeader): void {
    const sheet = namesSourceMap(header) && this._sheets.get(header.sourceURL);
    if (!sheet) return;
    this._sheets.delete(header.sourceURL);
    this._sourceMaps.forget(sheet.mapURL);
    // The model may no longer list this one.
    const headers = new Set([header, ...this._cssModel.styleSheetHeadersForURL(header.sourceURL)]);
    for (const each of headers) each.updateLocations();
  }

  /** No call without a map, or when the sheet's mapping has ended by the time that the map is there. */
  private _loadMap(url: string, sheet: GeneratedSheet, callback: (map: SourceMap) => void): void {
    this._sourceMaps.get(sheet.mapURL, url, map => {
      if (!map || this._sheets.get(url) !== sheet) return;
      sheet.map = map;
      callback(map);
    });
  }

  private _addSource(sheet: GeneratedSheet, map: SourceMap, url: string): void {
    sheet.sourceURLs.add(url);
    if (this._workspace.hasMappingForURL(url) || this._workspace.uiSourceCodeForURL(url)) return;
    this._networkWorkspaceProvider.addFileForURL(
      url,
      map.sourceContentProvider(url, resourceTypes.Stylesheet),
      true,
    );
  }

  private _sheetURLsOf(sourceURL: string): string[] {
    return [...this._sheets].filter(([, sheet]) => sheet.sourceURLs.has(sourceURL)).map(([url]) => url);
  }

  private _updateLocations(url: string): void {
    for (const header of this._cssModel.styleSheetHeadersForURL(url)) header.updateLocations();
  }

  private _toggleSourceMapSupport(isEnabled: boolean): void {
    for (const header of this._cssModel.styleSheetHeaders()) {
      if (isEnabled) this.addHeader(header);
      else this.removeHeader(header);
    }
  }

  /** Once a sheet has been edited, its map no longer describes it. */
  private _styleSheetChanged(id: string): void {
    const header = this._cssModel.styleSheetHeaderForId(id);
    if (header && !this._ownPushes.has(header.sourceURL)) this.removeHeader(header);
  }

  private _sassFileSaved(sourceURL: string, kind: SaveKind): void {
    const sheetURLs = this._sheetURLsOf(sourceURL);
    if (sheetURLs.length && settings.cssReloadEnabled.get()) this._poller.follow(sourceURL, kind, sheetURLs);
  }

  private _updateCSSRevision(file: UISourceCode, text: string): void {
    const { url } = file;
    const pushes = this._ownPushes;
    pushes.raise(url);
    this._stylesMapping.addAndPushRevision(file, text, () => pushes.lower(url));
    const sheet = this._sheets.get(url);
    if (!sheet) return;
    this._sourceMaps.forget(sheet.mapURL);
    this._loadMap(url, sheet, () => this._updateLocations(url));
  }

  private _reset(): void {
    // An answer may never come.
    this._ownPushes = new Counts();
    this._sheets.clear();
    this._sourceMaps.clear();
    this._poller.reset();
  }
}

function namesSourceMap({ sourceURL, sourceMapURL, isInline }: CSSStyleSheetHeader): boolean {
  return Boolean(sourceURL && sourceMapURL) && !isInline;
}
