import { AskedOnce, type Reply } from '../../foundation/asked-once.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { FolderHandle, GrantedFolder } from '../../host/folder-handle.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { mayLeaveFolder } from '../unsaved-edits.ts';
import { FileSystemMapping } from './file-system-mapping.ts';
import { IsolatedFileSystem } from './isolated-file-system.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    isolatedFileSystemManager: IsolatedFileSystemManager;
    isolatedFileSystemDispatcher: IsolatedFileSystemDispatcher;
  }
}

export interface IsolatedFileSystemManagerEvents {
  FileSystemAdded: IsolatedFileSystem;
  FileSystemRemoved: IsolatedFileSystem;
}

type HandleCallback = (handle: FolderHandle | null) => void;

/** The folders of the user's machine that an embedding host has granted. An ordinary browser grants none. */
export class IsolatedFileSystemManager extends VelsorObject<IsolatedFileSystemManagerEvents> {
  static readonly Events = {
    FileSystemAdded: 'FileSystemAdded',
    FileSystemRemoved: 'FileSystemRemoved',
  } as const;

  private readonly _mapping = new FileSystemMapping();
  private readonly _fileSystems = new Map<string, IsolatedFileSystem>();
  private readonly _listing = new AskedOnce<true>(reply => {
    this._listed = reply;
    ScrutorFrontendHost.requestFileSystems();
  });
  private _listed: Reply<true> | undefined;

  constructor() {
    super();
    this._listing.ask(() => {});
  }

  mapping(): FileSystemMapping {
    return this._mapping;
  }

  supportsFileSystems(): boolean {
    return ScrutorFrontendHost.supportsFileSystems();
  }

  /** The host lets the user pick one. */
  addFileSystem(): void {
    ScrutorFrontendHost.addFileSystem();
  }

  /** The folder goes when the host confirms. False when the user keeps it for what is unsaved in its files. */
  removeFileSystem(fileSystemPath: string): boolean {
    if (!mayLeaveFolder(fileSystemPath)) return false;
    ScrutorFrontendHost.removeFileSystem(fileSystemPath);
    return true;
  }

  /** Waits for the host's list of folders; from then on it answers at once. */
  requestDOMFileSystem(fileSystemPath: string, callback: HandleCallback): void {
    this._listing.ask(() => callback(this._handle(fileSystemPath)));
  }

  /** A folder that the host no longer lists loses its stored mappings. */
  _fileSystemsLoaded(folders: GrantedFolder[]): void {
    for (const folder of folders) this._add(folder);
    for (const path of this._mapping.fileSystemPaths()) {
      if (!this._fileSystems.has(path)) this._fileSystemRemoved(path);
    }
    this._listed?.(null, true);
  }

  _fileSystemAdded(errorMessage: string, folder?: GrantedFolder): void {
    if (errorMessage) Velsor.showErrorMessage(errorMessage);
    else if (folder) this._add(folder);
  }

  _fileSystemRemoved(fileSystemPath: string): void {
    this._mapping.removeFileSystem(fileSystemPath);
    const fileSystem = this._fileSystems.get(fileSystemPath);
    this._fileSystems.delete(fileSystemPath);
    if (fileSystem) this.dispatchEventToListeners('FileSystemRemoved', fileSystem);
  }

  /** A folder that is reported again is announced once, and reached under its newest name. */
  private _add({ fileSystemPath, fileSystemName, rootURL }: GrantedFolder): void {
    const isNew = !this._fileSystems.has(fileSystemPath);
    this._mapping.addFileSystem(fileSystemPath);
    const fileSystem = new IsolatedFileSystem(this, fileSystemPath, fileSystemName, rootURL);
    this._fileSystems.set(fileSystemPath, fileSystem);
    if (isNew) this.dispatchEventToListeners('FileSystemAdded', fileSystem);
  }

  private _handle(fileSystemPath: string): FolderHandle | null {
    const fileSystem = this._fileSystems.get(fileSystemPath);
    if (!fileSystem) return null;
    return ScrutorFrontendHost.isolatedFileSystem?.(fileSystem.name(), fileSystem.rootURL()) ?? null;
  }
}

/** Where the host's notices about folders come in. */
export class IsolatedFileSystemDispatcher {
  constructor(private readonly _manager: IsolatedFileSystemManager) {}

  fileSystemsLoaded(fileSystems: GrantedFolder[]): void {
    this._manager._fileSystemsLoaded(fileSystems);
  }

  fileSystemAdded(errorMessage: string, fileSystem?: GrantedFolder): void {
    this._manager._fileSystemAdded(errorMessage, fileSystem);
  }

  fileSystemRemoved(fileSystemPath: string): void {
    this._manager._fileSystemRemoved(fileSystemPath);
  }
}
