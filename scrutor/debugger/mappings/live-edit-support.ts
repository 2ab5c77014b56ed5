/*
 * Finds or makes the file in which a script can be edited, and sends the text committed to a copy
 * to the page as the new source of its script. A file that is mapped to the script is preferred;
 * otherwise one copy is kept for each script id. A copy carries a script file that calls
 * setScriptSource on a commit and logs the answer through the static methods, which
 * ResourceScriptFile uses as well. Copies and their table last until GlobalObjectCleared.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { recordOf, textOf } from '../../protocol/foreign.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { CompileError, Script, ScriptEditError } from '../script.ts';
import { BaseScriptFile } from './base-script-file.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    liveEditSupport: LiveEditSupport;
  }
}

/** Makes editable copies of scripts that have no file to edit; what is committed to a copy goes to the page. */
export class LiveEditSupport {
  private readonly _workspaceProvider: SimpleWorkspaceProvider;
  /**
   * Emptied together with the provider's files, since a later page may use the same ids for other
   * scripts.
   */
  private readonly _copyForScriptId = new Map<string, UISourceCode>();

  constructor(workspace: Workspace) {
    this._workspaceProvider = new SimpleWorkspaceProvider(workspace, projectTypes.LiveEdit);
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', () => {
      this._copyForScriptId.clear();
      this._workspaceProvider.reset();
    });
  }

  static logSuccess(): void {
    Velsor.log(UIString('Recompilation and update succeeded.'), 'debug');
  }

  static logDetailedError(error: string | null, errorData?: unknown, contextScript?: Script): void {
    // Without details the error alone is logged. A null error logs nothing, which
    // ResourceScriptFile relies on when the script is gone or no longer the newest.
    if (!errorData) {
      if (error) Velsor.log(UIString('LiveEdit failed: %s', error), 'warning');
      return;
    }
    const { compileError } = recordOf<ScriptEditError>(errorData);
    if (!compileError) {
      Velsor.log(`Unknown LiveEdit error: ${JSON.stringify(errorData)}; ${error}`, 'warning');
      return;
    }
    const { message, lineNumber, columnNumber } = recordOf<CompileError>(compileError);
    const place =
      contextScript && ` at ${contextScript.sourceURL}:${textOf(lineNumber)}:${textOf(columnNumber)}`;
    Velsor.log(`LiveEdit compile failed: ${textOf(message)}${place ?? ''}`, 'error');
  }

  /** Where the script that a "VM" file shows can be edited: a file that is mapped to it, else a copy. */
  uiSourceCodeForLiveEdit(uiSourceCode: UISourceCode): UISourceCode {
    const location = uiSourceCode.uiLocationToRawLocation(0, 0) as DebuggerLocation | null;
    const script = location && Velsor.debuggerModel.scriptForId(location.scriptId);
    // The page has begun anew while the menu was open.
    if (!script) return uiSourceCode;
    // If the first position still leads to the VM file itself, no other file shows the script at
    // present, and a copy is needed.
    const mapped = script.rawLocationToUILocation(0, 0, true)!.uiSourceCode;
    if (mapped !== uiSourceCode) return mapped;
    return this._copyForScriptId.get(script.scriptId) ?? this._createCopy(script);
  }

  private _createCopy(script: Script): UISourceCode {
    const copy = this._workspaceProvider.addUniqueFileForURL(
      script.sourceURL,
      script,
      true,
      script.isContentScript,
    );
    copy.setScriptFile(new LiveEditScriptFile(copy, script));
    this._copyForScriptId.set(script.scriptId, copy);
    return copy;
  }
}

/** A copy maps to nothing, so it always counts as diverged. */
class LiveEditScriptFile extends BaseScriptFile {
  /**
   * Follows the last answer, so that SavedAgain repeats a text only after an error.
   */
  private _isRefused = false;

  constructor(
    private readonly _copy: UISourceCode,
    private readonly _script: Script,
  ) {
    super();
    _copy.addEventListener('SavedAgain', () => {
      if (this._isRefused) this.textCommitted();
    });
  }

  override textCommitted(): void {
    const [text, script] = [this._copy.plainContent() ?? '', this._script];
    // Compares the objects and not just the ids: after a reset the id may be gone or belong to
    // another script, and nothing is sent then.
    if (Velsor.debuggerModel.scriptForId(script.scriptId) !== script) return;
    Velsor.debuggerModel.setScriptSource(script.scriptId, text, (error, errorData) => {
      this._isRefused = Boolean(error);
      if (error) LiveEditSupport.logDetailedError(error, errorData, script);
      else LiveEditSupport.logSuccess();
    });
  }

  hasDivergedFromVM(): boolean {
    return true;
  }
}
