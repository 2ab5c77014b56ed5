import { UIString } from '../../foundation/text/ui-string.ts';
import type { NameValue } from '../../network/request/name-value.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';

/** What a command line needs to know of a request. */
export type RepeatableRequest = Pick<
  NetworkRequest,
  'url' | 'requestMethod' | 'requestHeaders' | 'requestFormData' | 'requestContentType' | 'missingBodySize'
>;

type Quote = (text: string) => string;

/** In bytes. Linux takes arguments up to 128 KB, and all of them together have a limit, too. */
const longestArgument = 100_000;

/** The tool derives these from the address, or sends its own. */
const derivedHeaders = ['host', 'method', 'path', 'scheme', 'version'];

/**
 * A command line for the cURL tool that sends the request again. It is made to be pasted: into cmd.exe on
 * Windows, otherwise into bash or zsh.
 */
export function curlCommand(request: RepeatableRequest, isWindows: boolean): string {
  const { url, requestMethod: method } = request;
  const isBodyMissing = request.missingBodySize !== 0;
  const body = isBodyMissing ? undefined : request.requestFormData;
  const sendsBody = Boolean(body) || isBodyMissing;
  // What the tool chooses by itself.
  const impliedMethod = sendsBody ? 'POST' : 'GET';
  const quoteForShell = isWindows ? quoteForWindows : quoteForPosix;
  // A word would end at this character, and so would the clipboard's text.
  const quote: Quote = text => quoteForShell(text.replaceAll('\0', '\ufffd'));
  // What was captured as an address must not become an option.
  const words = url.startsWith('-') ? ['curl', '--url'] : ['curl'];
  // In an address the tool takes brackets and braces for patterns.
  words.push(quote(url.replace(/[[\]{}]/g, '\\$&')));
  // It would also resolve "." and "..".
  if (/^[^?#]*\/(\.|%2e){1,2}([/?#]|$)/i.test(url)) words.push('--path-as-is');
  if (method === 'HEAD' && !sendsBody) {
    // With the method alone the tool would wait for a body that never comes.
    words.push('--head');
  } else if (method && method !== impliedMethod) {
    words.push('-X', /^[a-z-]+$/i.test(method) ? method : quote(method));
  }
  words.push(...headerWords(request.requestHeaders, body, quote));
  const contentType = request.requestContentType();
  // The tool would call it a form.
  if (sendsBody && contentType === undefined) words.push('-H', quote('Content-Type:'));
  if (body) words.push(...bodyWords(body, contentType, isWindows, quote));
  else if (isBodyMissing) words.push(...uploadWords(quote));
  words.push('--compressed');
  return words.join(' ');
}

function headerWords(headers: readonly NameValue[], body: string | undefined, quote: Quote): string[] {
  return headers.flatMap(({ name: rawName, value }) => {
    const name = rawName.replace(/^:/, '');
    const key = name.toLowerCase();
    if (derivedHeaders.includes(key)) return [];
    // The tool announces each body that it sends, but not that there is none.
    if (key === 'content-length' && (body || value !== '0')) return [];
    // The server would wait for a body that never comes.
    if (key === 'transfer-encoding' && !body) return [];
    // What is here as text has been unpacked.
    if (key === 'content-encoding' && body && /^(gzip|deflate|br|zstd)$/i.test(value)) return [];
    // The tool would take it for a file of headers, and send what is in there.
    if (name.startsWith('@')) return [];
    // Without a value, a colon would tell the tool to leave the header out.
    return ['-H', quote(value ? `${name}: ${value}` : `${name};`)];
  });
}

function bodyWords(
  body: string,
  contentType: string | undefined,
  isWindows: boolean,
  quote: Quote,
): string[] {
  if (!isWindows && (body.includes('\0') || new TextEncoder().encode(body).length > longestArgument)) {
    // No argument can hold this body, but a file can: here the output of a command.
    const escaped = body.replaceAll('\\', '\\\\').replaceAll('\0', '\\0000');
    return ['--data-binary', `@<(printf %b ${quote(escaped)})`];
  }
  // The other two options would send the file of that name.
  if (body.startsWith('@')) return ['--data-raw', quote(body)];
  const isForm = contentType?.startsWith('application/x-www-form-urlencoded');
  return [isForm ? '--data' : '--data-binary', quote(body)];
}

/** There is no such file, so that the shell says this and nothing is sent, until its user names the right one. */
function uploadWords(quote: Quote): string[] {
  return ['--data-binary', '@-', '<', quote(UIString('The request body was not captured.'))];
}

function quoteForPosix(text: string): string {
  if (/^[ -&(-~]*$/.test(text)) return `'${text}'`;
  return `$'${text.replace(/[^ -&(-[\]-~]/gu, escapeForPosix)}'`;
}

function escapeForPosix(character: string): string {
  if (character === '\\' || character === "'") return `\\${character}`;
  if (character === '\n') return '\\n';
  if (character === '\r') return '\\r';
  // By their bytes, which mean the same in every locale. Half a pair becomes the character that browsers send for it.
  const bytes = Array.from(new TextEncoder().encode(character), byte => byte.toString(16).padStart(2, '0'));
  return bytes.map(byte => `\\x${byte}`).join('');
}

/**
 * Two programs read this: cmd.exe, for which each quotation mark begins or ends a stretch without special
 * characters, and then the tool, for which two of them inside such a stretch are one that is meant.
 */
function quoteForWindows(text: string): string {
  const inner = text
    .replaceAll('"', '""')
    // Variables are replaced inside quotation marks too, but none has a mark in its name.
    .replaceAll('%', '"%"')
    // A caret takes away the line's end, and the empty line after it stands for the break itself.
    .replace(/\r\n|\r|\n/g, '"^\r\n\r\n"');
  // Backslashes mean themselves except before a quotation mark.
  return `"${inner}"`.replace(/(?<!\\)(\\+)"/g, '$1$1"');
}
