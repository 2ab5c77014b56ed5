import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { UILocation } from '../../workspace/locations.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import { showsRunningCode } from '../../workspace/script-file.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { Script, ScriptSourceMapping } from '../script.ts';
import { LoadedScriptFile } from './loaded-script-file.ts';
import { ResourceScriptFile } from './resource-script-file.ts';
import type { SourceMap } from './source-map.ts';
import { SourceMapCache, type SourceMapCallback } from './source-map-cache.ts';
import { findSourcePlace, isSameAddress, type SourcePlace } from './source-place.ts';

/**
 * One that a map names. The first map that has listed it counts, and the first script of that, until the page replaces
 * the script by another one from the same text.
 */
interface Source {
  url: string;
  map: SourceMap;
  script: Script;
  /** None until it is known, and where the script's own text has to do. */
  place?: SourcePlace;
}

/**
 * Shows compiled scripts as the sources that their maps name, and makes files of those sources. While a file's text
 * is not the one that was compiled, it has no answer.
 */
export class CompilerScriptMapping implements ScriptSourceMapping {
  private readonly _sourceMaps = new SourceMapCache();
  private readonly _sourceMapForScriptId = new Map<string, SourceMap>();
  private readonly _sources = new Map<string, Source>();
  private readonly _sourceForFileURL = new Map<string, Source>();

  constructor(
    private readonly _workspace: Workspace,
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
  ) {
    _workspace.addEventListener('UISourceCodeAdded', ({ data }) => this._uiSourceCodeAddedToWorkspace(data));
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', () => this._debuggerReset());
  }

  /** Until the map has come, and if it never does, the mappings below this one answer. */
  addScript(script: Script): void {
    script.pushSourceMapping(this);
    this.loadSourceMapForScript(script, map => {
      if (!map) return;
      this._sourceMapForScriptId.set(script.scriptId, map);
      for (const url of map.sources()) this._addSource(url, map, script);
      script.updateLocations();
      // The map describes the text from before the edit.
      script.addEventListener('ScriptEdited', () => {
        this._sourceMapForScriptId.delete(script.scriptId);
        script.updateLocations();
      });
    });
  }

  /** The file has the text of the first map that listed it. */
  hasOtherText(file: UISourceCode, { scriptId }: Script): boolean {
    const source = this._sourceForFileURL.get(file.url);
    if (!source) return false;
    const shown = source.map.sourceContent(source.url);
    const compiled = this._sourceMapForScriptId.get(scriptId)?.sourceContent(source.url);
    return shown !== undefined && compiled !== undefined && shown !== compiled;
  }

  /** Column 0 may stand for a whole line, as in records of the timeline. Code that is indented begins behind it. */
  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const map = this._sourceMapForScriptId.get(scriptId);
    const entry = columnNumber ? map?.findEntry(lineNumber, columnNumber) : map?.findEntryOfLine(lineNumber);
    const source = entry?.sourceURL ? this._sources.get(entry.sourceURL) : undefined;
    const uiSourceCode = source && this._fileOf(source);
    if (!entry || !uiSourceCode || !showsRunningCode(uiSourceCode.scriptFile())) return null;
    return new UILocation(uiSourceCode, entry.sourceLineNumber, entry.sourceColumnNumber);
  }

  uiLocationToRawLocation({ url }: UISourceCode, lineNumber: number): DebuggerLocation | null {
    const source = this._sourceForFileURL.get(url);
    const entry = source?.map.findEntryReversed(source.url, lineNumber);
    if (!source || !entry || !this._sourceMapForScriptId.has(source.script.scriptId)) return null;
    return Velsor.debuggerModel.createRawLocation(source.script, entry.lineNumber, entry.columnNumber);
  }

  /** A map is fetched once, however many scripts name it. None when the page begins anew meanwhile. */
  loadSourceMapForScript(script: Script, callback: SourceMapCallback): void {
    const scriptURL =
      script.sourceMapURL && ParsedURL.completeURL(Velsor.inspectedPageURL ?? '', script.sourceURL);
    const mapURL = scriptURL && ParsedURL.completeURL(scriptURL, script.sourceMapURL);
    if (mapURL) this._sourceMaps.get(mapURL, scriptURL, callback);
    else callback(null);
  }

  private _addSource(url: string, map: SourceMap, script: Script): void {
    const source: Source = { url, map, script };
    const first = this._sources.get(url);
    if (!first) {
      this._sources.set(url, source);
      this._place(source);
      return;
    }
    const { sourceURL } = first.script;
    if (!sourceURL || !isSameAddress(script.sourceURL, sourceURL)) return;
    // The code was replaced while the page runs.
    const file = this._fileOf(first);
    file?.setCodeReplaced(this.hasOtherText(file, script));
    if (script.sourceURL === sourceURL) return;
    const { place } = first;
    const text = map.sourceContent(url);
    const isSameText = text !== undefined && text === first.map.sourceContent(url);
    // A folder's file has the new text by now, or as soon as it is looked at.
    const isComing = place && this._workspace.hasMappingForURL(place.fileURL);
    if (place?.isGenerated === false && (isSameText || isComing)) this._move(first, source, place);
    else if (this._workspace.hasMappingForURL(url)) this._place(source, first);
  }

  private _place(source: Source, first = source): void {
    const { url, map, script } = source;
    let isLate = false;
    findSourcePlace(this._workspace, map, url, script, place => {
      // The page may have begun anew.
      if (!place || this._sources.get(url) !== first || source.place?.fileURL === place.fileURL) return;
      if (source !== first && place.fileURL !== url) return;
      this._move(first, source, place);
      if (isLate) this._updateLocations(url);
    });
    isLate = true;
  }

  /** From now on the script of `source` is the one that runs. */
  private _move(first: Source, source: Source, place: SourcePlace): void {
    this._leaveFile(first);
    source.place = place;
    this._sources.set(source.url, source);
    this._sourceForFileURL.set(place.fileURL, source);
    this._showSource(source, place.fileURL);
  }

  private _showSource(source: Source, fileURL: string): void {
    const { url, map, script } = source;
    if (!this._workspace.hasMappingForURL(fileURL) && !this._workspace.uiSourceCodeForURL(fileURL)) {
      const provider = map.sourceContentProvider(url, resourceTypes.Script);
      // Read-only: what is typed there would reach neither the page nor a folder.
      this._networkWorkspaceProvider.addFileForURL(fileURL, provider, false, script.isContentScript);
    }
    const uiSourceCode = this._fileOf(source);
    if (!uiSourceCode) {
      Velsor.showErrorMessage(
        UIString('Failed to locate workspace file mapped to URL %s from source map %s', url, map.url()),
      );
      return;
    }
    this._bind(uiSourceCode, source);
    uiSourceCode.isContentScript = script.isContentScript;
  }

  private _fileOf({ place }: Source): UISourceCode | null {
    return place ? this._workspace.uiSourceCodeForURL(place.fileURL) : null;
  }

  private _uiSourceCodeAddedToWorkspace(uiSourceCode: UISourceCode): void {
    const { url } = uiSourceCode;
    if (!url || this._workspace.uiSourceCodeForURL(url) !== uiSourceCode) return;
    const shown = this._sourceForFileURL.get(url);
    const source = this._sources.get(url);
    if (shown) this._bind(uiSourceCode, shown);
    // A folder's files are listed while the page runs already.
    else if (source && uiSourceCode.project().type() === projectTypes.FileSystem) this._place(source);
  }

  private _bind(uiSourceCode: UISourceCode, { url, map, script, place }: Source): void {
    if (place?.isGenerated) return;
    const scriptFile = uiSourceCode.scriptFile();
    // It has the address of the script, whose text it would replace with its own.
    if (scriptFile instanceof ResourceScriptFile && script.sourceURL === uiSourceCode.url) {
      scriptFile.dispose();
      uiSourceCode.setScriptFile(null);
    }
    if (uiSourceCode.isEditable() && !uiSourceCode.scriptFile()) {
      const updateLocations = () => this._updateLocations(url);
      const compiledText = map.sourceContent(url);
      uiSourceCode.setScriptFile(new LoadedScriptFile(uiSourceCode, updateLocations, compiledText));
    }
    uiSourceCode.setSourceMapping(this);
  }

  private _leaveFile(source: Source): void {
    const { place } = source;
    const uiSourceCode = this._fileOf(source);
    uiSourceCode?.setCodeReplaced(false);
    if (place) this._sourceForFileURL.delete(place.fileURL);
    if (!uiSourceCode || place?.isGenerated) return;
    const scriptFile = uiSourceCode.scriptFile();
    if (scriptFile instanceof LoadedScriptFile) {
      scriptFile.dispose();
      uiSourceCode.setScriptFile(null);
    }
    uiSourceCode.setSourceMapping(null);
  }

  private _updateLocations(sourceURL: string): void {
    for (const [scriptId, map] of this._sourceMapForScriptId)
      if (map.hasSource(sourceURL)) Velsor.debuggerModel.scriptForId(scriptId)?.updateLocations();
  }

  private _debuggerReset(): void {
    for (const source of this._sources.values()) this._leaveFile(source);
    this._sourceMaps.clear();
    this._sourceMapForScriptId.clear();
    this._sources.clear();
  }
}
