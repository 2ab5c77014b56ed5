import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { Script, ScriptSourceMapping } from '../script.ts';
import { ResourceScriptFile } from './resource-script-file.ts';

/**
 * Shows scripts in the file of their address, line for line: inline ones in their document. While the file's
 * text is not the one that runs, it has no answer.
 */
export class ResourceScriptMapping implements ScriptSourceMapping {
  /** By address. */
  private readonly _inlineScripts = new Map<string, Script[]>();
  private readonly _nonInlineScripts = new Map<string, Script[]>();

  constructor(private readonly _workspace: Workspace) {
    _workspace.addEventListener('UISourceCodeAdded', ({ data }) => this._uiSourceCodeAdded(data));
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', () => this._debuggerReset());
  }

  addScript(script: Script): void {
    if (script.isAnonymousScript()) return;
    script.pushSourceMapping(this);
    const table = script.isInlineScript() ? this._inlineScripts : this._nonInlineScripts;
    const scripts = table.get(script.sourceURL);
    if (scripts) scripts.push(script);
    else table.set(script.sourceURL, [script]);
    const uiSourceCode = this._workspace.uiSourceCodeForURL(script.sourceURL);
    if (uiSourceCode) this._bind(uiSourceCode, [script]);
  }

  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const url = Velsor.debuggerModel.scriptForId(scriptId)?.sourceURL;
    const uiSourceCode = url && this._workspace.uiSourceCodeForURL(url);
    if (!uiSourceCode) return null;
    const file = uiSourceCode.scriptFile();
    if (file?.isDivergingFromVM() || (file?.hasDivergedFromVM() && !file.isMergingToVM())) return null;
    return new UILocation(uiSourceCode, lineNumber, columnNumber);
  }

  uiLocationToRawLocation(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber: number,
  ): DebuggerLocation | null {
    const [script] = this._scriptsFor(uiSourceCode);
    return script ? Velsor.debuggerModel.createRawLocation(script, lineNumber, columnNumber) : null;
  }

  private _scriptsFor(uiSourceCode: UISourceCode): Script[] {
    const type = uiSourceCode.contentType();
    if (type === resourceTypes.Document) return this._inlineScripts.get(uiSourceCode.url) ?? [];
    if (type === resourceTypes.Script) return this._nonInlineScripts.get(uiSourceCode.url) ?? [];
    return [];
  }

  private _uiSourceCodeAdded(uiSourceCode: UISourceCode): void {
    const scripts = this._scriptsFor(uiSourceCode);
    if (scripts.length) this._bind(uiSourceCode, scripts);
  }

  /** An earlier script file goes on following the file, for its own script. */
  private _bind(uiSourceCode: UISourceCode, scripts: Script[]): void {
    const updateLocations = () => {
      for (const script of this._scriptsFor(uiSourceCode)) script.updateLocations();
    };
    uiSourceCode.setScriptFile(new ResourceScriptFile(uiSourceCode, scripts[0], updateLocations));
    for (const script of scripts) script.updateLocations();
    uiSourceCode.setSourceMapping(this);
  }

  private _unbind(uiSourceCode: UISourceCode): void {
    const scriptFile = uiSourceCode.scriptFile();
    if (scriptFile instanceof ResourceScriptFile) {
      scriptFile.dispose();
      uiSourceCode.setScriptFile(null);
    }
    uiSourceCode.setSourceMapping(null);
  }

  private _debuggerReset(): void {
    for (const url of [...this._inlineScripts.keys(), ...this._nonInlineScripts.keys()]) {
      const uiSourceCode = this._workspace.uiSourceCodeForURL(url);
      if (uiSourceCode) this._unbind(uiSourceCode);
    }
    this._inlineScripts.clear();
    this._nonInlineScripts.clear();
  }
}
