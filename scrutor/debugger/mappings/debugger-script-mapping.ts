import { Piece } from '../../foundation/piece.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { Script } from '../script.ts';
import type { CompilerScriptMapping } from './compiler-script-mapping.ts';
import { DefaultScriptMapping } from './default-script-mapping.ts';
import { ResourceScriptMapping } from './resource-script-mapping.ts';

/** Fetched for the first script that names a source map. */
export const compilerMappingPiece = new Piece(() => import('./compiler-script-mapping.ts'));

/** Hands every new script to the mappings. The later one gets it, the earlier it is asked for a place. */
export class DebuggerScriptMapping {
  private _compilerMapping: CompilerScriptMapping | undefined;

  constructor(
    private readonly _workspace: Workspace,
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
  ) {
    const defaultMapping = new DefaultScriptMapping(_workspace);
    const resourceMapping = new ResourceScriptMapping(_workspace);
    const snippetMapping = Velsor.scriptSnippetModel.scriptMapping;
    Velsor.debuggerModel.addEventListener('ParsedScriptSource', ({ data: script }) => {
      defaultMapping.addScript(script);
      resourceMapping.addScript(script);
      if (script.sourceMapURL && settings.jsSourceMapsEnabled.get()) this._addCompiledScript(script);
      snippetMapping.addScript(script);
    });
  }

  /** Until the code is there the script has the places that the other mappings give it, as it has without a map. */
  private _addCompiledScript(script: Script): void {
    compilerMappingPiece.use(({ CompilerScriptMapping }) => {
      // The page may have begun anew.
      if (Velsor.debuggerModel.scriptForId(script.scriptId) !== script) return;
      this._compilerMapping ??= new CompilerScriptMapping(this._workspace, this._networkWorkspaceProvider);
      this._compilerMapping.addScript(script);
    });
  }
}
