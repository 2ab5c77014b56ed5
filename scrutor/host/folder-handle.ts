/** How a host names a folder of the user's machine that it has granted. */
export interface GrantedFolder {
  fileSystemName: string;
  rootURL: string;
  /** As the host writes it; the folder's key everywhere. */
  fileSystemPath: string;
}

/**
 * A granted folder, or a directory in it. Paths are separated by "/"; one that begins with it starts at the
 * folder's root. Every operation rejects with a `FolderError`.
 */
export interface FolderHandle extends FolderEntry {
  getDirectory(path: string): Promise<FolderHandle>;
  /** With both flags, a file that exists fails as "invalid-modification". */
  getFile(path: string, flags?: { create?: boolean; exclusive?: boolean }): Promise<FolderFile>;
  /** Each call of `readEntries` gives the next batch; an empty one is the last. */
  createReader(): { readEntries(): Promise<FolderEntry[]> };
}

export interface FolderFile extends FolderEntry {
  /** Decoded as UTF-8. */
  readText(): Promise<string>;
  createWriter(): Promise<FolderFileWriter>;
  getMetadata(): Promise<{ modificationTime: Date; size: number }>;
  remove(): Promise<void>;
  getParent(): Promise<FolderHandle>;
  moveTo(directory: FolderHandle, name: string): Promise<FolderFile>;
}

export interface FolderEntry {
  readonly isDirectory: boolean;
  readonly name: string;
  /** From the root, with its "/". */
  readonly fullPath: string;
}

export interface FolderFileWriter {
  /** As UTF-8, over the file's beginning; what lies beyond the text stays. */
  write(text: string): Promise<void>;
  /** The length is in bytes. */
  truncate(length: number): Promise<void>;
}

export interface FolderError {
  kind: 'quota-exceeded' | 'not-found' | 'security' | 'invalid-modification' | 'invalid-state' | 'other';
}
