import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import { showsRunningCode } from '../../workspace/script-file.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { Script, ScriptSourceMapping } from '../script.ts';
import { LoadedScriptFile } from './loaded-script-file.ts';
import type { SourceMap } from './source-map.ts';
import { SourceMapCache, type SourceMapCallback } from './source-map-cache.ts';

/**
 * Shows compiled scripts as the sources that their maps name, and makes files of those sources. While a file's text
 * is not the one that was compiled, it has no answer.
 */
export class CompilerScriptMapping implements ScriptSourceMapping {
  private readonly _sourceMaps = new SourceMapCache();
  private readonly _sourceMapForScriptId = new Map<string, SourceMap>();
  /** The first script that named the map. */
  private readonly _scriptForSourceMap = new Map<SourceMap, Script>();
  /** The first map that listed the source. */
  private readonly _sourceMapForURL = new Map<string, SourceMap>();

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
      if (!this._scriptForSourceMap.has(map)) {
        this._scriptForSourceMap.set(map, script);
        for (const url of map.sources()) this._addSource(url, map, script);
      }
      script.updateLocations();
      // The map describes the text from before the edit.
      script.addEventListener('ScriptEdited', () => {
        this._sourceMapForScriptId.delete(script.scriptId);
        script.updateLocations();
      });
    });
  }

  /** The file has the text of the first map that listed it. */
  hasOtherText({ url }: UISourceCode, { scriptId }: Script): boolean {
    const shown = this._sourceMapForURL.get(url)?.sourceContent(url);
    const compiled = this._sourceMapForScriptId.get(scriptId)?.sourceContent(url);
    return shown !== undefined && compiled !== undefined && shown !== compiled;
  }

  /** Column 0 may stand for a whole line, as in records of the timeline. Code that is indented begins behind it. */
  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const map = this._sourceMapForScriptId.get(scriptId);
    const entry = columnNumber ? map?.findEntry(lineNumber, columnNumber) : map?.findEntryOfLine(lineNumber);
    if (!entry?.sourceURL) return null;
    const uiSourceCode = this._workspace.uiSourceCodeForURL(entry.sourceURL);
    if (!uiSourceCode || !showsRunningCode(uiSourceCode.scriptFile())) return null;
    return new UILocation(uiSourceCode, entry.sourceLineNumber, entry.sourceColumnNumber);
  }

  uiLocationToRawLocation({ url }: UISourceCode, lineNumber: number): DebuggerLocation | null {
    const map = url ? this._sourceMapForURL.get(url) : undefined;
    const entry = map?.findEntryReversed(url, lineNumber);
    if (!map || !entry) return null;
    const script = this._scriptForSourceMap.get(map)!;
    if (!this._sourceMapForScriptId.has(script.scriptId)) return null;
    return Velsor.debuggerModel.createRawLocation(script, entry.lineNumber, entry.columnNumber);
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
    if (this._sourceMapForURL.has(url)) return;
    this._sourceMapForURL.set(url, map);
    if (!this._workspace.hasMappingForURL(url) && !this._workspace.uiSourceCodeForURL(url)) {
      const provider = map.sourceContentProvider(url, resourceTypes.Script);
      // Read-only: what is typed there would reach neither the page nor a folder.
      this._networkWorkspaceProvider.addFileForURL(url, provider, false, script.isContentScript);
    }
    const uiSourceCode = this._workspace.uiSourceCodeForURL(url);
    if (!uiSourceCode) {
      Velsor.showErrorMessage(
        UIString('Failed to locate workspace file mapped to URL %s from source map %s', url, map.url()),
      );
      return;
    }
    this._bind(uiSourceCode, map);
    uiSourceCode.isContentScript = script.isContentScript;
  }

  private _uiSourceCodeAddedToWorkspace(uiSourceCode: UISourceCode): void {
    const { url } = uiSourceCode;
    const map = url && this._sourceMapForURL.get(url);
    if (map && this._workspace.uiSourceCodeForURL(url) === uiSourceCode) this._bind(uiSourceCode, map);
  }

  private _bind(uiSourceCode: UISourceCode, map: SourceMap): void {
    if (uiSourceCode.isEditable() && !uiSourceCode.scriptFile()) {
      const updateLocations = () => this._updateLocations(map);
      const compiledText = map.sourceContent(uiSourceCode.url);
      uiSourceCode.setScriptFile(new LoadedScriptFile(uiSourceCode, updateLocations, compiledText));
    }
    uiSourceCode.setSourceMapping(this);
  }

  private _unbind(uiSourceCode: UISourceCode): void {
    const scriptFile = uiSourceCode.scriptFile();
    if (scriptFile instanceof LoadedScriptFile) {
      scriptFile.dispose();
      uiSourceCode.setScriptFile(null);
    }
    uiSourceCode.setSourceMapping(null);
  }

  private _updateLocations(map: SourceMap): void {
    for (const [scriptId, scriptMap] of this._sourceMapForScriptId)
      if (scriptMap === map) Velsor.debuggerModel.scriptForId(scriptId)?.updateLocations();
  }

  private _debuggerReset(): void {
    for (const url of this._sourceMapForURL.keys()) {
      const uiSourceCode = this._workspace.uiSourceCodeForURL(url);
      if (uiSourceCode) this._unbind(uiSourceCode);
    }
    this._sourceMaps.clear();
    this._sourceMapForScriptId.clear();
    this._scriptForSourceMap.clear();
    this._sourceMapForURL.clear();
  }
}
