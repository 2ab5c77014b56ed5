import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { BreakpointManager } from './breakpoints/breakpoint-manager.ts';
import { DebuggerScriptMapping } from './mappings/debugger-script-mapping.ts';
import { LiveEditSupport } from './mappings/live-edit-support.ts';
import { PresentationConsoleMessageHelper } from './presentation-console-messages.ts';
import { ScriptSnippetModel } from './snippets/script-snippet-model.ts';

/**
 * Makes what ties the debugger's scripts to the files of the workspace. Each hears of a new script or file in
 * the order in which they are made here, and after the workspace's providers.
 */
export function createScriptModels(): void {
  const { debuggerModel, workspace } = Velsor;
  Velsor.breakpointManager = new BreakpointManager(settings.breakpoints, debuggerModel, workspace);
  Velsor.scriptSnippetModel = new ScriptSnippetModel(workspace);
  new DebuggerScriptMapping(workspace, Velsor.networkWorkspaceProvider);
  Velsor.liveEditSupport = new LiveEditSupport(workspace);
  new PresentationConsoleMessageHelper(workspace);
}
