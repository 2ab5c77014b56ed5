import { Velsor } from '../foundation/velsor.ts';
import { FileSystemWorkspaceProvider } from './folders/file-system-workspace-provider.ts';
import {
  IsolatedFileSystemDispatcher,
  IsolatedFileSystemManager,
} from './folders/isolated-file-system-manager.ts';
import { projectTypes } from './project-delegate.ts';
import { NetworkUISourceCodeProvider } from './providers/network-ui-source-code-provider.ts';
import { SimpleWorkspaceProvider } from './providers/simple-workspace-provider.ts';
import { Workspace } from './workspace.ts';
import { WorkspaceController } from './workspace-controller.ts';

export function createWorkspace(): void {
  const manager = new IsolatedFileSystemManager();
  Velsor.isolatedFileSystemManager = manager;
  Velsor.isolatedFileSystemDispatcher = new IsolatedFileSystemDispatcher(manager);
  Velsor.workspace = new Workspace(manager.mapping());
}

/**
 * Makes what fills the workspace. Comes after the models whose sources become files, and before the script
 * mappings, which count on finding the file of a new script in place.
 */
export function createWorkspaceProviders(): void {
  const { workspace, isolatedFileSystemManager } = Velsor;
  new WorkspaceController(workspace);
  Velsor.fileSystemWorkspaceProvider = new FileSystemWorkspaceProvider(isolatedFileSystemManager, workspace);
  Velsor.networkWorkspaceProvider = new SimpleWorkspaceProvider(workspace, projectTypes.Network);
  new NetworkUISourceCodeProvider(Velsor.networkWorkspaceProvider, workspace);
}
