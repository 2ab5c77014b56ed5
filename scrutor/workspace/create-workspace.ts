import { Velsor } from '../foundation/velsor.ts';
import { FileSystemMapping } from './folders/file-system-mapping.ts';
import { projectTypes } from './project-delegate.ts';
import { NetworkUISourceCodeProvider } from './providers/network-ui-source-code-provider.ts';
import { SimpleWorkspaceProvider } from './providers/simple-workspace-provider.ts';
import { Workspace } from './workspace.ts';
import { WorkspaceController } from './workspace-controller.ts';

export function createWorkspace(): void {
  Velsor.workspace = new Workspace(new FileSystemMapping());
}

/**
 * Makes what fills the workspace. Comes after the models whose sources become files, and before the script
 * mappings, which count on finding the file of a new script in place.
 */
export function createWorkspaceProviders(): void {
  const { workspace } = Velsor;
  new WorkspaceController(workspace);
  Velsor.networkWorkspaceProvider = new SimpleWorkspaceProvider(workspace, projectTypes.Network);
  new NetworkUISourceCodeProvider(Velsor.networkWorkspaceProvider, workspace);
}
