/*
 * Pairs each debugger script with a workspace file of its own and translates places between the
 * two without changing line or column. A new script goes first to the project delegate, which
 * registers its content under a name built from the script id, and the file found under the
 * returned path is then entered in two tables, one for each direction. Lookups read only these
 * tables, so a script or file that is not in them gives null. When the debugger's global object is
 * cleared, the tables and the delegate are emptied together.
 */
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ConcatenatedScriptsContentProvider } from '../../network/page/concatenated-scripts-content-provider.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { Project } from '../../workspace/project.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import { ContentProviderBasedProjectDelegate } from '../../workspace/providers/content-provider-based-project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { DebuggerLocation } from '../debugger-location.ts';
import type { Script, ScriptSourceMapping } from '../script.ts';

/** Gives every script a read-only "VM" file, in which its places show when no other mapping answers. */
export class DefaultScriptMapping implements ScriptSourceMapping {
  private readonly _projectDelegate = new DebuggerProjectDelegate();
  private readonly _project: Project;
  private readonly _uiSourceCodeForScriptId = new Map<string, UISourceCode>();
  /**
   * Keyed by the file object and not by its URL, so two scripts loaded from one address stay
   * apart.
   */
  private readonly _scriptForUISourceCode = new Map<UISourceCode, Script>();

  constructor(workspace: Workspace) {
    this._project = workspace.addProject(this._projectDelegate);
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', () => this._debuggerReset());
  }

  addScript(script: Script): void {
    const uiSourceCode = this._project.uiSourceCode(this._projectDelegate.addScript(script))!;
    // Both tables are filled before the mapping is attached below, so a lookup set off by
    // attaching it already finds the pair.
    this._uiSourceCodeForScriptId.set(script.scriptId, uiSourceCode);
    this._scriptForUISourceCode.set(uiSourceCode, script);
    uiSourceCode.setSourceMapping(this);
    script.pushSourceMapping(this);
    script.addEventListener('ScriptEdited', ({ data }) => {
      // The listener stays on the script after a reset. The emptied table then keeps a late edit
      // from adding a revision to a file that was dropped.
      if (this._scriptForUISourceCode.has(uiSourceCode)) uiSourceCode.addRevision(data);
    });
  }

  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    const uiSourceCode = this._uiSourceCodeForScriptId.get(scriptId);
    return uiSourceCode ? new UILocation(uiSourceCode, lineNumber, columnNumber) : null;
  }

  uiLocationToRawLocation(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber: number,
  ): DebuggerLocation | null {
    const script = this._scriptForUISourceCode.get(uiSourceCode);
    // Not in another script of its address, which may run another text.
    return script ? new DebuggerLocation(script.scriptId, lineNumber, columnNumber) : null;
  }

  private _debuggerReset(): void {
    this._uiSourceCodeForScriptId.clear();
    this._scriptForUISourceCode.clear();
    this._projectDelegate.reset();
  }
}

class DebuggerProjectDelegate extends ContentProviderBasedProjectDelegate {
  constructor() {
    super(projectTypes.Debugger);
  }

  override id(): string {
    return 'debugger:';
  }

  override displayName(): string {
    return 'debugger';
  }

  /** The path of its file. An inline script stands where it stood in its document, so that lines agree. */
  addScript(script: Script): string {
    const lastComponent = ParsedURL.splitURL(script.sourceURL).at(-1);
    // The id keeps names distinct when scripts share a URL. Script 42 with the last component
    // app.js becomes "VM42 app.js", and with an empty one just "VM42", without a trailing space.
    const name = `VM${script.scriptId}${lastComponent && ` ${lastComponent}`}`;
    const provider = script.isInlineScript() ? new ConcatenatedScriptsContentProvider([script]) : script;
    return this.addContentProvider('', name, script.sourceURL, provider, false, script.isContentScript);
  }
}
