import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { Script, ScriptSourceMapping } from '../script.ts';
import { SourceMap } from './source-map.ts';

type SourceMapCallback = (map: SourceMap | null) => void;

/** Shows compiled scripts as the sources that their maps name, and makes files of those sources. */
export class CompilerScriptMapping implements ScriptSourceMapping {
  private readonly _sourceMapForSourceMapURL = new Map<string, SourceMap>();
  /** By the address of the map, while it is on its way. */
  private readonly _pendingSourceMapLoadingCallbacks = new Map<string, SourceMapCallback[]>();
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
    });
  }

  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const entry = this._sourceMapForScriptId.get(scriptId)?.findEntry(lineNumber, columnNumber);
    if (!entry?.sourceURL) return null;
    const uiSourceCode = this._workspace.uiSourceCodeForURL(entry.sourceURL);
    return uiSourceCode && new UILocation(uiSourceCode, entry.sourceLineNumber, entry.sourceColumnNumber);
  }

  uiLocationToRawLocation({ url }: UISourceCode, lineNumber: number): DebuggerLocation | null {
    const map = url ? this._sourceMapForURL.get(url) : undefined;
    const entry = map?.findEntryReversed(url, lineNumber);
    if (!map || !entry) return null;
    const script = this._scriptForSourceMap.get(map)!;
    return Velsor.debuggerModel.createRawLocation(script, entry.lineNumber, entry.columnNumber);
  }

  /** A map is fetched once, however many scripts name it. No answer when the page begins anew meanwhile. */
  loadSourceMapForScript(script: Script, callback: SourceMapCallback): void {
    const scriptURL =
      script.sourceMapURL && ParsedURL.completeURL(Velsor.inspectedPageURL ?? '', script.sourceURL);
    const mapURL = scriptURL && ParsedURL.completeURL(scriptURL, script.sourceMapURL);
    if (!mapURL) {
      callback(null);
      return;
    }
    const loaded = this._sourceMapForSourceMapURL.get(mapURL);
    const waiting = this._pendingSourceMapLoadingCallbacks.get(mapURL);
    if (loaded) callback(loaded);
    else if (waiting) waiting.push(callback);
    else this._load(mapURL, scriptURL, [callback]);
  }

  private _load(mapURL: string, scriptURL: string, waiting: SourceMapCallback[]): void {
    this._pendingSourceMapLoadingCallbacks.set(mapURL, waiting);
    SourceMap.load(mapURL, scriptURL, map => {
      if (this._pendingSourceMapLoadingCallbacks.get(mapURL) !== waiting) return;
      this._pendingSourceMapLoadingCallbacks.delete(mapURL);
      if (map) this._sourceMapForSourceMapURL.set(mapURL, map);
      for (const callback of waiting) callback(map);
    });
  }

  private _addSource(url: string, map: SourceMap, script: Script): void {
    if (this._sourceMapForURL.has(url)) return;
    this._sourceMapForURL.set(url, map);
    if (!this._workspace.hasMappingForURL(url) && !this._workspace.uiSourceCodeForURL(url)) {
      const provider = map.sourceContentProvider(url, resourceTypes.Script);
      this._networkWorkspaceProvider.addFileForURL(url, provider, true, script.isContentScript);
    }
    const uiSourceCode = this._workspace.uiSourceCodeForURL(url);
    if (!uiSourceCode) {
      Velsor.showErrorMessage(
        UIString('Failed to locate workspace file mapped to URL %s from source map %s', url, map.url()),
      );
      return;
    }
    uiSourceCode.setSourceMapping(this);
    uiSourceCode.isContentScript = script.isContentScript;
  }

  private _uiSourceCodeAddedToWorkspace(uiSourceCode: UISourceCode): void {
    if (uiSourceCode.url && this._sourceMapForURL.has(uiSourceCode.url)) uiSourceCode.setSourceMapping(this);
  }

  private _debuggerReset(): void {
    for (const url of this._sourceMapForURL.keys())
      this._workspace.uiSourceCodeForURL(url)?.setSourceMapping(null);
    this._sourceMapForSourceMapURL.clear();
    this._pendingSourceMapLoadingCallbacks.clear();
    this._sourceMapForScriptId.clear();
    this._scriptForSourceMap.clear();
    this._sourceMapForURL.clear();
  }
}
