/*
 * Translates between positions in a script and positions in the file that has its address, leaving
 * line and column as they are. Named scripts are kept by address and bound to their file when
 * either of the two arrives, whichever comes later. Binding gives the file a script file that
 * compares its text with the running code, and positions are answered only while that code is the
 * one shown. GlobalObjectCleared undoes the bindings and empties both tables.
 */
import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { UILocation } from '../../workspace/locations.ts';
import { showsRunningCode } from '../../workspace/script-file.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { Script, ScriptSourceMapping } from '../script.ts';
import { ComparingScriptFile } from './comparing-script-file.ts';
import { LoadedScriptFile } from './loaded-script-file.ts';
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
    // A file that holds the source of this script keeps the binding it has. The script is in the
    // table all the same.
    if (uiSourceCode && !isSourceOf(uiSourceCode, script)) this._bind(uiSourceCode);
  }

  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const script = Velsor.debuggerModel.scriptForId(scriptId);
    const uiSourceCode = script?.sourceURL && this._workspace.uiSourceCodeForURL(script.sourceURL);
    if (!uiSourceCode || isSourceOf(uiSourceCode, script)) return null;
    if (!showsRunningCode(uiSourceCode.scriptFile())) return null;
    return new UILocation(uiSourceCode, lineNumber, columnNumber);
  }

  hasOtherText(uiSourceCode: UISourceCode, script: Script): boolean {
    const scriptFile = uiSourceCode.scriptFile();
    return scriptFile instanceof ResourceScriptFile && scriptFile.isEarlierText(script);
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
    // The debugger's own copies of a script have its address too.
    const isFileOfAddress = this._workspace.uiSourceCodeForURL(uiSourceCode.url) === uiSourceCode;
    // A file that comes before its scripts is left alone here, and addScript binds it later.
    if (isFileOfAddress && this._scriptsFor(uiSourceCode).length) this._bind(uiSourceCode);
  }

  /** For a file that is bound, another script of its address has come. */
  private _bind(uiSourceCode: UISourceCode): void {
    // The same list goes to the script file and into updateLocations, so a script that is appended
    // to it later is reached without a new script file.
    const scripts = Velsor.debuggerModel.scriptsForSourceURL(uiSourceCode.url);
    const updateLocations = () => {
      for (const script of scripts) script.updateLocations();
    };
    // A second script of the address finds the script file in place. A new one would forget the
    // shown texts and the edits that still wait.
    if (!(uiSourceCode.scriptFile() instanceof ComparingScriptFile)) {
      const isScript = uiSourceCode.contentType() === resourceTypes.Script;
      uiSourceCode.setScriptFile(
        isScript
          ? new ResourceScriptFile(uiSourceCode, scripts, updateLocations)
          : new LoadedScriptFile(uiSourceCode, updateLocations),
      );
    }
    updateLocations();
    uiSourceCode.setSourceMapping(this);
    // Needed for a file that was bound before, too: until the text of the script that is now last
    // arrives, the file is compared with the one before.
    uiSourceCode.scriptFile()?.checkMapping();
  }

  private _unbind(uiSourceCode: UISourceCode): void {
    const scriptFile = uiSourceCode.scriptFile();
    if (scriptFile instanceof ComparingScriptFile) {
      // Otherwise the file would keep the listeners of a script file that it no longer has.
      scriptFile.dispose();
      uiSourceCode.setScriptFile(null);
    }
    uiSourceCode.setSourceMapping(null);
  }

  private _debuggerReset(): void {
    // The addresses come from the tables, so these can be cleared only after the loop.
    for (const url of [...this._inlineScripts.keys(), ...this._nonInlineScripts.keys()]) {
      const uiSourceCode = this._workspace.uiSourceCodeForURL(url);
      if (uiSourceCode) this._unbind(uiSourceCode);
    }
    this._inlineScripts.clear();
    this._nonInlineScripts.clear();
  }
}

/** Whether the file has the text that the script was compiled from, although the script has its address. */
function isSourceOf(uiSourceCode: UISourceCode, script: Script): boolean {
  // For inline scripts a LoadedScriptFile is simply what _bind gives their document, and tells
  // nothing of a compiled source.
  return !script.isInlineScript() && uiSourceCode.scriptFile() instanceof LoadedScriptFile;
}
