/*
 * Answers questions about a small tree of files and deletes from it. The tree is a flat map from
 * path to entry, and the commands go through #at, which turns an address into a path and wraps the
 * answer with an error code.
 */
import { basename, dirname } from 'node:path/posix';
import { gif } from '../../recording/images.ts';
import type { Commands, Domain } from '../domain.ts';
import { shopOrigin } from './origins.ts';

/** A directory has no content. */
interface Entry {
  /**
   * Undefined marks a directory, while an empty text would still be a file. A string is a text
   * file, a Buffer a binary one.
   */
  content?: string | Buffer;
  mimeType?: string;
  resourceType?: string;
}

/**
 * Without a slash at the end, so that what remains of an address is a path that begins with one.
 */
const rootURL = `filesystem:${shopOrigin}/persistent`;
const modificationTime = Date.UTC(2026, 4, 11, 18, 4);
const notFound = { errorCode: 1 };

const receipt = 'Order 118\n\n1 × Olive Tote\n1 × Cognac Satchel\n\nThank you!\n';

/** The shop's one file system, in memory. */
export class FileSystemDomain implements Domain {
  /** By their paths. */
  readonly #entries = new Map<string, Entry>([
    ['/', {}],
    ['/pictures', {}],
    ['/pictures/waiting.gif', { content: gif(48), mimeType: 'image/gif', resourceType: 'Image' }],
    ['/receipts', {}],
    ['/receipts/order-118.txt', { content: receipt, mimeType: 'text/plain', resourceType: 'Other' }],
  ]);

  /**
   * Sizes, start and end count bytes, not characters: each "×" of the receipt takes two.
   */
  readonly commands: Commands = {
    'FileSystem.requestFileSystemRoot': ({ origin, type }) =>
      this.#at(`filesystem:${origin}/${type}/`, (entry, path) => ({ root: payloadOf([path, entry]) })),
    'FileSystem.requestDirectoryContent': ({ url }) =>
      this.#at(url, (_, directory) => ({
        entries: [...this.#entries]
          .filter(([path]) => path !== '/' && dirname(path) === directory)
          .map(payloadOf),
      })),
    'FileSystem.requestMetadata': ({ url }) =>
      this.#at(url, ({ content = '' }) => ({
        metadata: { modificationTime, size: Buffer.byteLength(content) },
      })),
    'FileSystem.requestFileContent': ({ url, readAsText, start, end }) =>
      this.#at(url, ({ content = '' }) => ({
        content: Buffer.from(content).toString(readAsText ? 'utf8' : 'base64', start, end),
        charset: 'utf-8',
      })),
    'FileSystem.deleteEntry': ({ url }) =>
      this.#at(url, (_, deleted) => {
        // A Map may lose entries while its keys are being walked.
        for (const path of this.#entries.keys()) {
          // With the slashes, "/receipts" takes "/receipts/order-118.txt" along but would spare
          // "/receipts-old". The root is a case of its own, since "//" begins no path.
          if (deleted === '/' || `${path}/`.startsWith(`${deleted}/`)) this.#entries.delete(path);
        }
        return {};
      }),
  };

  /** Failures come as a code in the reply, not as a refusal. */
  #at(url: string, answer: (entry: Entry, path: string) => object): object {
    // An address outside the root gives an empty path, which no entry has, so it ends as not
    // found.
    const path = url.startsWith(rootURL) ? url.slice(rootURL.length) : '';
    const entry = this.#entries.get(path);
    return entry ? { errorCode: 0, ...answer(entry, path) } : notFound;
  }
}

/**
 * The root has no base name and is shown as "/".
 */
function payloadOf([path, { content, mimeType, resourceType }]: [string, Entry]): object {
  return {
    url: rootURL + path,
    name: basename(path) || '/',
    isDirectory: content === undefined,
    mimeType,
    resourceType,
    isTextFile: typeof content === 'string',
  };
}
