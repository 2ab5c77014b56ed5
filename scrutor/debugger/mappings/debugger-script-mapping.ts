import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { CompilerScriptMapping } from './compiler-script-mapping.ts';
import { DefaultScriptMapping } from './default-script-mapping.ts';
import { ResourceScriptMapping } from './resource-script-mapping.ts';

/** Hands every new script to the mappings. The later one gets it, the earlier it is asked for a place. */
export class DebuggerScriptMapping {
  constructor(workspace: Workspace, networkWorkspaceProvider: SimpleWorkspaceProvider) {
    const defaultMapping = new DefaultScriptMapping(workspace);
    const resourceMapping = new ResourceScriptMapping(workspace);
    const compilerMapping = new CompilerScriptMapping(workspace, networkWorkspaceProvider);
    const snippetMapping = Velsor.scriptSnippetModel.scriptMapping;
    Velsor.debuggerModel.addEventListener('ParsedScriptSource', ({ data: script }) => {
      defaultMapping.addScript(script);
      resourceMapping.addScript(script);
      if (script.sourceMapURL && settings.jsSourceMapsEnabled.get()) compilerMapping.addScript(script);
      snippetMapping.addScript(script);
    });
  }
}
