import type { Progress } from '../foundation/progress.ts';
import type { VelsorObject } from '../foundation/velsor-object.ts';
import type { ContentCallback, SearchCallback } from '../network/content-provider.ts';
import type { ResourceType } from '../network/resource-type.ts';

export const projectTypes = {
  /** One file for each script that has no better home. */
  Debugger: 'debugger',
  /** Editable copies of scripts. */
  LiveEdit: 'liveedit',
  /** Documents, scripts and style sheets by URL, one project for each origin. */
  Network: 'network',
  Snippets: 'snippets',
  /** A folder of the user's machine. */
  FileSystem: 'filesystem',
} as const;

export type ProjectType = (typeof projectTypes)[keyof typeof projectTypes];

export interface FileDescriptor {
  /** Without a leading "/"; empty at the root. */
  parentPath: string;
  /** That of a network file ends in its query. */
  name: string;
  /** Where the content comes from. */
  originURL: string;
  /** What the inspected page knows the file by; empty when it does not. */
  url: string;
  contentType: ResourceType;
  isEditable: boolean;
  isContentScript: boolean;
}

export interface ProjectDelegateEvents {
  FileAdded: FileDescriptor;
  /** Carries the path. */
  FileRemoved: string;
  Reset: undefined;
}

export type MetadataCallback = (modificationTime: Date | null, size: number | null) => void;

/** Receives the error text of a write that failed, else null or the empty text. */
export type WriteCallback = (error: string | null) => void;

/** What the answer leaves out stays as it was. */
export type RenameCallback = (
  success: boolean,
  newName?: string,
  newURL?: string,
  newOriginURL?: string,
  newContentType?: ResourceType,
) => void;

/**
 * Knows where the files of a project come from. The path of a file has no leading "/", that of a folder has.
 * Callbacks may run before the call returns, or later.
 */
export interface ProjectDelegate extends VelsorObject<ProjectDelegateEvents> {
  id(): string;
  type(): ProjectType;
  displayName(): string;
  requestMetadata(path: string, callback: MetadataCallback): void;
  requestFileContent(path: string, callback: ContentCallback): void;
  /** Whether `setFileContent` really stores. */
  canSetFileContent(): boolean;
  setFileContent(path: string, newContent: string, callback: WriteCallback): void;
  canRename(): boolean;
  rename(path: string, newName: string, callback: RenameCallback): void;
  /** Reads the folder again; new files arrive as `FileAdded`. */
  refresh(folderPath: string): void;
  excludeFolder(folderPath: string): void;
  createFile(
    folderPath: string,
    name: string | null,
    content: string,
    callback: (path: string | null) => void,
  ): void;
  /** The file leaves with `FileRemoved`. */
  deleteFile(path: string): void;
  /** Asks for the whole project to leave the workspace. */
  remove(): void;
  searchInFileContent(
    path: string,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
    callback: SearchCallback,
  ): void;
  /** Answers the paths of the files that match every query. File queries are sources of regular expressions. */
  findFilesMatchingSearchRequest(
    queries: readonly string[],
    fileQueries: readonly string[],
    caseSensitive: boolean,
    isRegex: boolean,
    progress: Progress,
    callback: (paths: string[]) => void,
  ): void;
  indexContent(progress: Progress, callback: () => void): void;
  /** Forgets all files and fires `Reset`. */
  reset(): void;
}

export const ProjectDelegate = {
  Events: { FileAdded: 'FileAdded', FileRemoved: 'FileRemoved', Reset: 'Reset' },
} as const;
