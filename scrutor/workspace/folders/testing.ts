/*
 * Keeps a folder as a flat map from path to text and answers the host's folder calls from it.
 * Directories are not stored: apart from the root, one is found only while a file lies below it.
 * Handles carry a path and look into the map when an operation runs, so changes to `files` show
 * through handles made earlier. The operations of `FolderOperation` pass through `later`, which
 * also plays the failures; the answers of the index pass through `answerFromIndex`.
 */
import type { FolderError, FolderFile, FolderHandle, GrantedFolder } from '../../host/folder-handle.ts';
import type { ScrutorFrontendAPI } from '../../host/frontend-api.ts';
import type { ScrutorFrontendHostAPI } from '../../host/frontend-host.ts';

export type FolderOperation =
  | 'getDirectory'
  | 'getFile'
  | 'readEntries'
  | 'readText'
  | 'write'
  | 'truncate'
  | 'getMetadata'
  | 'remove'
  | 'moveTo';

export interface TestFolder {
  /** The disk: texts by their path, without the leading "/". */
  files: Map<string, string>;
  /** An operation fails in that way for as long as it stands here. */
  failures: Partial<Record<FolderOperation, FolderError['kind']>>;
  /** While set, searches and indexing get no answer. */
  isIndexSilent: boolean;
  /** The request ids of `stopIndexing`. */
  stoppedIndexings: number[];
  /** The host's operations for folders, to be put into a host. */
  host: Partial<ScrutorFrontendHostAPI>;
}

/**
 * A host with one folder in memory, which its user picks whenever asked. Every answer comes in a task of its own.
 * Uses nothing outside itself, so that tests of the built page can send it there.
 */
export function createTestFolder(
  api: () => typeof ScrutorFrontendAPI,
  fileSystemPath: string,
  texts: Record<string, string>,
  isGrantedAtStart = false,
): TestFolder {
  const files = new Map(Object.entries(texts));
  const granted: GrantedFolder = { fileSystemPath, fileSystemName: 'test', rootURL: 'filesystem:test/' };
  // A leading "/" makes the path count from the root instead of `base`, and empty segments fall
  // away: 'a' with 'b//c' gives 'a/b/c', 'a' with '/' gives the empty path of the root.
  const join = (base: string, path: string) =>
    `${path.startsWith('/') ? '' : base}/${path}`.split('/').filter(Boolean).join('/');
  const entry = (path: string, isDirectory: boolean) => ({
    isDirectory,
    name: path.split('/').at(-1)!,
    fullPath: `/${path}`,
  });
  // The added "/" keeps 'ab/c' out of the folder 'a'.
  const below = (path: string) => [...files.keys()].filter(file => !path || file.startsWith(`${path}/`));
  const fail = (kind: FolderError['kind']): never => {
    throw { kind };
  };
  const later = async <Result>(operation: FolderOperation, perform: () => Result) => {
    await new Promise(resolve => setTimeout(resolve));
    // Looked up after the wait, so a failure set right after the call still strikes, and `perform`
    // then does not run.
    const failure = folder.failures[operation];
    return failure ? fail(failure) : perform();
  };
  const text = (path: string) => files.get(path) ?? fail('not-found');
  const bytes = (text: string) => [...new TextEncoder().encode(text)];
  // Lengths count UTF-8 bytes, so a cut inside a character leaves U+FFFD, as when 'é' is truncated
  // to 1 byte.
  const store = (path: string, content: number[]) => {
    files.set(path, new TextDecoder().decode(new Uint8Array(content)));
  };

  const directoryAt = (path: string): FolderHandle => ({
    ...entry(path, true),
    getDirectory: name =>
      later('getDirectory', () => {
        const child = join(path, name);
        return !child || below(child).length ? directoryAt(child) : fail('not-found');
      }),
    getFile: (name, { create, exclusive } = {}) =>
      later('getFile', () => {
        const child = join(path, name);
        if (create && exclusive && files.has(child)) fail('invalid-modification');
        // An existing file keeps its text even with `create`; without it, `text` throws for a
        // missing one before anything is set.
        files.set(child, create ? (files.get(child) ?? '') : text(child));
        return fileAt(child);
      }),
    createReader() {
      // Under 'a', the files 'a/b/c' and 'a/b/d' both give 'b', so the set below makes one entry
      // of them.
      const names = below(path).map(file => file.slice(path.length).split('/').find(Boolean)!);
      const entries = [...new Set(names)].map(name => entry(join(path, name), !files.has(join(path, name))));
      // Hands out two entries at a time from a list made with the reader; an empty array is the
      // end, so a caller has to read repeatedly.
      return { readEntries: () => later('readEntries', () => entries.splice(0, 2)) };
    },
  });

  const fileAt = (path: string): FolderFile => ({
    ...entry(path, false),
    readText: () => later('readText', () => text(path)),
    createWriter: async () => ({
      // Each write starts at byte 0 and keeps what lies beyond its end: 'ab' over 'wxyz' gives
      // 'abyz' until `truncate` cuts it to 2.
      write: content =>
        later('write', () =>
          store(path, [...bytes(content), ...bytes(text(path)).slice(bytes(content).length)]),
        ),
      truncate: length => later('truncate', () => store(path, bytes(text(path)).slice(0, length))),
    }),
    getMetadata: () =>
      later('getMetadata', () => ({ modificationTime: new Date(0), size: bytes(text(path)).length })),
    remove: () => later('remove', () => void files.delete(path)),
    getParent: async () => directoryAt(path.split('/').slice(0, -1).join('/')),
    moveTo: (directory, name) =>
      later('moveTo', () => {
        const target = join(directory.fullPath, name);
        files.set(target, text(path));
        files.delete(path);
        return fileAt(target);
      }),
  });

  const answerFromIndex = (answer: () => void) => {
    // Asked at the call, not at the answer: silence set later does not hold back an answer under
    // way.
    if (!folder.isIndexSilent) setTimeout(answer);
  };
  const folder: TestFolder = {
    files,
    failures: {},
    isIndexSilent: false,
    stoppedIndexings: [],
    host: {
      supportsFileSystems: () => true,
      requestFileSystems: () => setTimeout(() => api().fileSystemsLoaded(isGrantedAtStart ? [granted] : [])),
      addFileSystem: () => setTimeout(() => api().fileSystemAdded('', granted)),
      removeFileSystem: path => setTimeout(() => api().fileSystemRemoved(path)),
      isolatedFileSystem: () => directoryAt(''),
      indexPath: requestId =>
        answerFromIndex(() => {
          api().indexingTotalWorkCalculated(requestId, files.size);
          api().indexingWorked(requestId, files.size);
          api().indexingDone(requestId);
        }),
      stopIndexing: requestId => folder.stoppedIndexings.push(requestId),
      searchInPath: (requestId, _path, query) =>
        answerFromIndex(() => {
          const found = below('').filter(file => text(file).toLowerCase().includes(query.toLowerCase()));
          api().searchCompleted(
            requestId,
            found.map(file => `${fileSystemPath}/${file}`),
          );
        }),
    },
  };
  return folder;
}
