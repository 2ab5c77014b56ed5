import type { UISourceCode } from '../ui-source-code.ts';
import type { Workspace } from '../workspace.ts';
import { FileSystemProjectDelegate } from './file-system-project-delegate.ts';
import type { FolderIndex } from './folder-index.ts';
import type { IsolatedFileSystem } from './isolated-file-system.ts';
import type { IsolatedFileSystemManager } from './isolated-file-system-manager.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    fileSystemWorkspaceProvider: FileSystemWorkspaceProvider;
  }
}

/** Keeps one project in the workspace for each granted folder. */
export class FileSystemWorkspaceProvider {
  /** By project id. */
  private readonly _delegates = new Map<string, FileSystemProjectDelegate>();

  constructor(
    manager: IsolatedFileSystemManager,
    private readonly _workspace: Workspace,
  ) {
    manager.addEventListener('FileSystemAdded', ({ data }) => this._add(data));
    manager.addEventListener('FileSystemRemoved', ({ data }) => this._remove(data));
  }

  /** The folder of a file; empty when it lies in none, or no longer. */
  fileSystemPath(uiSourceCode: UISourceCode): string {
    return this._delegates.get(uiSourceCode.project().id())?.fileSystemPath() ?? '';
  }

  delegate(fileSystemPath: string): FileSystemProjectDelegate | undefined {
    return this._delegates.get(FileSystemProjectDelegate.projectId(fileSystemPath));
  }

  /** The host's answers name no folder: all indexes hear them, and the one that has asked takes it. */
  indexes(): FolderIndex[] {
    return [...this._delegates.values()].map(delegate => delegate.index);
  }

  private _add(fileSystem: IsolatedFileSystem): void {
    const delegate = new FileSystemProjectDelegate(fileSystem, this._workspace);
    this._delegates.set(delegate.id(), delegate);
    this._workspace.addProject(delegate);
    delegate.populate();
  }

  private _remove(fileSystem: IsolatedFileSystem): void {
    const projectId = FileSystemProjectDelegate.projectId(fileSystem.path());
    this._workspace.removeProject(projectId);
    this._delegates.delete(projectId);
  }
}
