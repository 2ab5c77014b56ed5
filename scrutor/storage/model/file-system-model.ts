import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { FileSystemAgent } from '../../protocol/agents.ts';
import { isRecord } from '../../protocol/foreign.ts';
import { codeOf, DirectoryEntry } from './file-system-entries.ts';

const fileSystemTypes = ['persistent', 'temporary'] as const;
export type FileSystemType = (typeof fileSystemTypes)[number];

export interface FileSystem {
  origin: string;
  type: FileSystemType;
  /** Unique among the file systems. */
  name: string;
  root: DirectoryEntry;
}

export interface FileSystemModelEvents {
  FileSystemAdded: FileSystem;
  FileSystemRemoved: FileSystem;
}

/** The sandboxed file systems of the inspected page: at most two for each origin. */
export class FileSystemModel extends VelsorObject<FileSystemModelEvents> {
  static readonly EventTypes = {
    FileSystemAdded: 'FileSystemAdded',
    FileSystemRemoved: 'FileSystemRemoved',
  } as const;

  /** An origin that is added again gets a new set: replies that were meant for the old one are told by that. */
  private readonly _fileSystemsForOrigin = new Map<string, Set<FileSystem>>();

  /** The origins that are in use already come with the first `refreshFileSystemList`. */
  constructor() {
    super();
    FileSystemAgent.enable();
    Velsor.resourceTreeModel.addEventListener('SecurityOriginAdded', ({ data }) => this._addOrigin(data));
    Velsor.resourceTreeModel.addEventListener('SecurityOriginRemoved', ({ data }) =>
      this._removeOrigin(data),
    );
  }

  refreshFileSystemList(): void {
    for (const origin of [...this._fileSystemsForOrigin.keys()]) this._removeOrigin(origin);
    for (const origin of Velsor.resourceTreeModel.securityOrigins) this._addOrigin(origin);
  }

  private _addOrigin(origin: string): void {
    const fileSystems = new Set<FileSystem>();
    this._fileSystemsForOrigin.set(origin, fileSystems);
    for (const type of fileSystemTypes) {
      FileSystemAgent.requestFileSystemRoot(origin, type, (error, errorCode: unknown, payload: unknown) => {
        if (codeOf(error, errorCode) || !isRecord(payload)) return;
        if (this._fileSystemsForOrigin.get(origin) !== fileSystems) return;
        const root = new RootDirectory(payload, () => this._removeFileSystems(origin, type));
        const fileSystem = { origin, type, name: `filesystem:${origin}/${type}`, root };
        fileSystems.add(fileSystem);
        this.dispatchEventToListeners('FileSystemAdded', fileSystem);
      });
    }
  }

  private _removeOrigin(origin: string): void {
    this._removeFileSystems(origin);
    this._fileSystemsForOrigin.delete(origin);
  }

  /** That of one type, or both. */
  private _removeFileSystems(origin: string, type?: FileSystemType): void {
    const fileSystems = this._fileSystemsForOrigin.get(origin) ?? new Set();
    for (const fileSystem of fileSystems) {
      if (type && fileSystem.type !== type) continue;
      fileSystems.delete(fileSystem);
      this.dispatchEventToListeners('FileSystemRemoved', fileSystem);
    }
  }
}

/** Its file system goes with it. */
class RootDirectory extends DirectoryEntry {
  constructor(
    payload: Record<string, unknown>,
    private readonly _deleted: () => void,
  ) {
    super(payload);
  }

  override deleteEntry(callback: (errorCode: number) => void): void {
    super.deleteEntry(errorCode => {
      callback(errorCode);
      if (!errorCode) this._deleted();
    });
  }
}
