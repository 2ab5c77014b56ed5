import type { SourceMap } from '../../debugger/mappings/source-map.ts';
import { SourceMapCache } from '../../debugger/mappings/source-map-cache.ts';
import { findSourcePlace, isSameAddress } from '../../debugger/mappings/source-place.ts';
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
import { comparableText } from './style-file.ts';
import type { StylesSourceMapping } from './styles-source-mapping.ts';

/** A style sheet that a preprocessor has written. */
interface GeneratedSheet {
  mapURL: string;
  /** None until it has come. */
  map?: SourceMap;
  /** What the sheet had when the map came, as `comparableText`: the map holds for no other. */
  mappedText?: string;
  /** What the sheet has since it was edited here; null until that is known. */
  editedText?: string | null;
  /** For each source that it was made from, the address of the file that shows it. */
  fileURLs: Map<string, string>;
}

/**
 * Shows generated style sheets as the sources that their maps name, and makes files of those sources. When one
 * of them is saved, it can bring the sheet that is then generated into the page.
 */
export class SASSSourceMapping implements SourceMapping {
  /** By their address: all sheets of one address share their map. */
  private readonly _sheets = new Map<string, GeneratedSheet>();
  private readonly _sourceMaps = new SourceMapCache();
  /** Those that were made here, with the texts of the maps. */
  private readonly _sourceFiles = new WeakSet<UISourceCode>();
  private readonly _poller: GeneratedSheetPoller;

  constructor(
    private readonly _cssModel: CSSStyleModel,
    private readonly _workspace: Workspace,
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
    private readonly _stylesMapping: StylesSourceMapping,
  ) {
    this._poller = new GeneratedSheetPoller(_workspace, (file, text) => this._updateCSSRevision(file, text));
    settings.cssSourceMapsEnabled.addChangeListener(({ data }) => this._toggleSourceMapSupport(data));
    _cssModel.addEventListener('StyleSheetChanged', ({ data }) => this._sheetEdited(data.styleSheetId, null));
    _cssModel.addEventListener('StyleSheetTextKnown', ({ data }) =>
      this._sheetEdited(data.styleSheetId, data.text),
    );
    _workspace.addEventListener('UISourceCodeAdded', ({ data }) => this._fileAdded(data));
    _workspace.addEventListener('UISourceCodeContentCommitted', ({ data: { uiSourceCode: file } }) => {
      if (file.project().type() === projectTypes.FileSystem) this._sassFileSaved(file.url, 'folder');
    });
    Velsor.fileManager.addEventListener('SavedURL', ({ data: url }) => this._sassFileSaved(url, 'network'));
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => this._reset());
  }

  rawLocationToUILocation({ url, lineNumber, columnNumber }: CSSLocation): UILocation | null {
    const sheet = this._sheets.get(url);
    if (!sheet || !isMapped(sheet)) return null;
    const entry = sheet.map?.findEntry(lineNumber, columnNumber);
    const fileURL = entry?.sourceURL && sheet.fileURLs.get(entry.sourceURL);
    const file = fileURL && this._workspace.uiSourceCodeForURL(fileURL);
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
    const sheet: GeneratedSheet = this._sheets.get(url) ?? { mapURL, fileURLs: new Map() };
    sheet.mapURL = mapURL;
    this._sheets.set(url, sheet);
    header.requestFirstText(text => {
      // A late answer may hold the first edit.
      if (sheet.editedText === undefined) sheet.mappedText = comparableText(text);
    });
    this._loadMap(header, sheet, () => header.pushSourceMapping(this));
  }

  /** The mapping goes with the last sheet of that address. */
  removeHeader({ sourceURL: url }: CSSStyleSheetHeader): void {
    const sheet = this._sheets.get(url);
    if (!sheet || this._cssModel.styleSheetHeadersForURL(url).length) return;
    this._sheets.delete(url);
    this._sourceMaps.forget(sheet.mapURL, url);
  }

  /** No call without a map, or when the sheet's mapping has ended by the time that the map is there. */
  private _loadMap(header: CSSStyleSheetHeader, sheet: GeneratedSheet, callback: () => void): void {
    this._sourceMaps.get(sheet.mapURL, header.sourceURL, map => {
      if (!map || this._sheets.get(header.sourceURL) !== sheet) return;
      sheet.map = map;
      for (const sourceURL of map.sources()) this._addSource(header, sheet, map, sourceURL);
      callback();
    });
  }

  private _addSource(
    header: CSSStyleSheetHeader,
    sheet: GeneratedSheet,
    map: SourceMap,
    sourceURL: string,
  ): void {
    const { sourceURL: sheetURL } = header;
    let isLate = false;
    findSourcePlace(this._workspace, map, sourceURL, header, place => {
      if (!place || sheet.map !== map || this._sheets.get(sheetURL) !== sheet) return;
      const { fileURL, isGenerated } = place;
      sheet.fileURLs.set(sourceURL, fileURL);
      if (fileURL === sheetURL && !isGenerated) this._stylesMapping.leaveToSource(fileURL);
      if (!isGenerated) this._showSource(map, sourceURL, fileURL);
      if (isLate) this._updateLocations(sheetURL);
    });
    isLate = true;
  }

  /** A sheet that was generated anew may have brought another text of its source. */
  private _showSource(map: SourceMap, sourceURL: string, fileURL: string): void {
    const file = this._workspace.uiSourceCodeForURL(fileURL);
    if (file ? !this._sourceFiles.has(file) : this._workspace.hasMappingForURL(fileURL)) return;
    const provider = map.sourceContentProvider(sourceURL, resourceTypes.Stylesheet);
    this._sourceFiles.add(this._networkWorkspaceProvider.addFileForURL(fileURL, provider, true));
    const text = map.sourceContent(sourceURL);
    const isEdited = file?.isDirty() || file?.history.length;
    if (text !== undefined && file?.contentLoaded() && !isEdited && text !== file.plainContent())
      file.followPage(text);
  }

  /** A folder's files are listed while the page is there already. */
  private _fileAdded(file: UISourceCode): void {
    const isOfFolder = file.project().type() === projectTypes.FileSystem;
    for (const [sheetURL, sheet] of this._sheets) {
      if (!sheet.map?.hasSource(file.url)) continue;
      const [header] = this._cssModel.styleSheetHeadersForURL(sheetURL);
      if (isOfFolder && header) this._addSource(header, sheet, sheet.map, file.url);
      this._updateLocations(sheetURL);
    }
  }

  private _sheetURLsOf(fileURL: string): string[] {
    const isSource = ({ fileURLs }: GeneratedSheet) => [...fileURLs.values()].includes(fileURL);
    return [...this._sheets].filter(([, sheet]) => isSource(sheet)).map(([url]) => url);
  }

  private _updateLocations(url: string): void {
    for (const header of this._cssModel.styleSheetHeadersForURL(url)) header.updateLocations();
  }

  private _toggleSourceMapSupport(isEnabled: boolean): void {
    if (!isEnabled) {
      this._sourceMaps.clear();
      for (const sheet of this._sheets.values()) {
        sheet.map = undefined;
        sheet.fileURLs.clear();
      }
    }
    for (const header of this._cssModel.styleSheetHeaders()) {
      if (isEnabled) this.addHeader(header);
      else header.updateLocations();
    }
  }

  /** Null for a text that is not known yet. */
  private _sheetEdited(id: string, text: string | null): void {
    const url = this._cssModel.styleSheetHeaderForId(id)?.sourceURL ?? '';
    const sheet = this._sheets.get(url);
    // What the page does to its sheets is no edit.
    if (!sheet || (text !== null && sheet.editedText === undefined)) return;
    const wasMapped = isMapped(sheet);
    sheet.editedText = text && comparableText(text);
    if (isMapped(sheet) !== wasMapped) this._updateLocations(url);
  }

  private _sassFileSaved(sourceURL: string, kind: SaveKind): void {
    // A server that compiles on request has no file of the sheet, and tells the page itself.
    const sheetURLs = this._sheetURLsOf(sourceURL).filter(url => !isSameAddress(url, sourceURL));
    if (sheetURLs.length && settings.cssReloadEnabled.get()) this._poller.follow(sourceURL, kind, sheetURLs);
  }

  private _updateCSSRevision(file: UISourceCode, text: string): void {
    const { url } = file;
    const sheet = this._sheets.get(url);
    const [header] = this._cssModel.styleSheetHeadersForURL(url);
    if (sheet) sheet.editedText ??= null;
    // That also gives it to the sheet.
    file.addRevision(text);
    if (!sheet || !header) return;
    this._sourceMaps.forget(sheet.mapURL, url);
    this._loadMap(header, sheet, () => {
      sheet.mappedText = comparableText(text);
      this._updateLocations(url);
    });
  }

  private _reset(): void {
    this._sheets.clear();
    this._sourceMaps.clear();
    this._poller.reset();
  }
}

function isMapped({ editedText, mappedText }: GeneratedSheet): boolean {
  return editedText === undefined || editedText === mappedText;
}

function namesSourceMap({ sourceURL, sourceMapURL, isInline }: CSSStyleSheetHeader): boolean {
  return Boolean(sourceURL && sourceMapURL) && !isInline;
}
