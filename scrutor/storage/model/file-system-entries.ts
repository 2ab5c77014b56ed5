import { compareTo } from '../../foundation/text/text.ts';
import { type ResourceType, resourceTypeForProtocolName } from '../../network/resource-type.ts';
import { FileSystemAgent } from '../../protocol/agents.ts';
import { isRecord, numberOf, optionalTextOf, textOf } from '../../protocol/foreign.ts';

/** Those of the file errors that have a meaning here. Every callback gets such a code first; 0 is success. */
export const FileErrorCode = { NotFound: 1, Security: 2 } as const;

export interface Metadata {
  /** Milliseconds since 1970. */
  modificationTime: number;
  size: number;
}

type EntryPayload = Record<string, unknown>;

/** A file or a directory. Each listing makes new ones. */
export class Entry {
  /** Names the entry in every command. */
  readonly url: string;
  readonly name: string;

  constructor(
    payload: EntryPayload,
    readonly isDirectory: boolean,
  ) {
    this.url = textOf(payload.url);
    this.name = textOf(payload.name);
  }

  /** Directories first, then by the character codes of the names. */
  static compare(x: Entry, y: Entry): number {
    return Number(y.isDirectory) - Number(x.isDirectory) || compareTo(x.name, y.name);
  }

  requestMetadata(callback: (errorCode: number, metadata?: Metadata) => void): void {
    FileSystemAgent.requestMetadata(this.url, (error, errorCode: unknown, payload: unknown) => {
      const code = codeOf(error, errorCode);
      if (code || !isRecord(payload)) callback(code);
      else
        callback(0, {
          modificationTime: numberOf(payload.modificationTime, 0),
          size: numberOf(payload.size, 0),
        });
    });
  }

  deleteEntry(callback: (errorCode: number) => void): void {
    FileSystemAgent.deleteEntry(this.url, (error, errorCode: unknown) => callback(codeOf(error, errorCode)));
  }
}

export class DirectoryEntry extends Entry {
  constructor(payload: EntryPayload) {
    super(payload, true);
  }

  /** In the backend's order. */
  requestDirectoryContent(callback: (errorCode: number, entries?: Entry[]) => void): void {
    FileSystemAgent.requestDirectoryContent(this.url, (error, errorCode: unknown, payloads: unknown) => {
      const code = codeOf(error, errorCode);
      if (code || !Array.isArray(payloads)) callback(code);
      else callback(0, payloads.filter(isRecord).map(entryOf));
    });
  }
}

export class FileEntry extends Entry {
  readonly mimeType: string;
  readonly resourceType: ResourceType;
  readonly isTextFile: boolean;

  constructor(payload: EntryPayload) {
    super(payload, false);
    this.mimeType = textOf(payload.mimeType);
    this.resourceType = resourceTypeForProtocolName(payload.resourceType);
    this.isTextFile = payload.isTextFile === true;
  }

  /** `start` and `end` count bytes. The callback hears which character set the backend has used. */
  requestFileContent(
    readAsText: boolean,
    start: number,
    end: number,
    charset: string,
    callback: (errorCode: number, content?: string, charset?: string) => void,
  ): void {
    const answer = (error: string | null, errorCode: unknown, content: unknown, used: unknown) =>
      callback(codeOf(error, errorCode), optionalTextOf(content), optionalTextOf(used));
    FileSystemAgent.requestFileContent(this.url, readAsText, start, end, charset, answer);
  }
}

function entryOf(payload: EntryPayload): Entry {
  return payload.isDirectory === true ? new DirectoryEntry(payload) : new FileEntry(payload);
}

/** A refusal counts as a lack of rights. */
export function codeOf(error: string | null, errorCode: unknown): number {
  return error ? FileErrorCode.Security : numberOf(errorCode, FileErrorCode.Security);
}
