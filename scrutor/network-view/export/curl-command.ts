import type { NetworkRequest } from '../../network/request/network-request.ts';

/** What a command line needs to know of a request. */
export type RepeatableRequest = Pick<
  NetworkRequest,
  'url' | 'requestMethod' | 'requestHeaders' | 'requestFormData' | 'requestContentType'
>;

type Quote = (text: string) => string;

/** The tool derives these from the address and the body, or sends its own. */
const derivedHeaders = ['host', 'method', 'path', 'scheme', 'version', 'content-length'];

/**
 * A command line for the cURL tool that sends the request again. It is made to be pasted: into cmd.exe on
 * Windows, otherwise into bash or zsh.
 */
export function curlCommand(request: RepeatableRequest, isWindows: boolean): string {
  const { url, requestMethod: method, requestFormData: body } = request;
  const quoteForShell = isWindows ? quoteForWindows : quoteForPosix;
  // A word would end at this character, and so would the clipboard's text.
  const quote: Quote = text => quoteForShell(text.replaceAll('\0', '\ufffd'));
  // What was captured as an address must not become an option.
  const words = url.startsWith('-') ? ['curl', '--url'] : ['curl'];
  // In an address the tool takes brackets and braces for patterns.
  words.push(quote(url.replace(/[[\]{}]/g, '\\$&')));
  if (method === 'HEAD' && !body) {
    // With the method alone the tool would wait for a body that never comes.
    words.push('--head');
  } else if (method && method !== (body ? 'POST' : 'GET')) {
    words.push('-X', /^[a-z-]+$/i.test(method) ? method : quote(method));
  }
  for (const { name: rawName, value } of request.requestHeaders) {
    const name = rawName.replace(/^:/, '');
    const key = name.toLowerCase();
    if (derivedHeaders.includes(key)) continue;
    // The server would wait for a body that never comes.
    if (!body && key === 'transfer-encoding') continue;
    // The tool would take it for a file of headers, and send what is in there.
    if (name.startsWith('@')) continue;
    // Without a value, a colon would tell the tool to leave the header out.
    words.push('-H', quote(value ? `${name}: ${value}` : `${name};`));
  }
  if (body) words.push(...bodyWords(body, request.requestContentType(), isWindows, quote));
  words.push('--compressed');
  return words.join(' ');
}

function bodyWords(body: string, contentType = '', isWindows: boolean, quote: Quote): string[] {
  if (body.includes('\0') && !isWindows) {
    // No argument can hold this character, but a file can: here the output of a command.
    const escaped = body.replaceAll('\\', '\\\\').replaceAll('\0', '\\0000');
    return ['--data-binary', `@<(printf %b ${quote(escaped)})`];
  }
  // The other two options would send the file of that name.
  if (body.startsWith('@')) return ['--data-raw', quote(body)];
  const isForm = contentType.startsWith('application/x-www-form-urlencoded');
  return [isForm ? '--data' : '--data-binary', quote(body)];
}

function quoteForPosix(text: string): string {
  if (/^[ -&(-~]*$/.test(text)) return `'${text}'`;
  return `$'${text.replace(/[^ -&(-[\]-~]/gu, escapeForPosix)}'`;
}

function escapeForPosix(character: string): string {
  if (character === '\\' || character === "'") return `\\${character}`;
  if (character === '\n') return '\\n';
  if (character === '\r') return '\\r';
  const code = character.codePointAt(0)!;
  const hex = (digits: number) => code.toString(16).padStart(digits, '0');
  if (code < 0x80) return `\\x${hex(2)}`;
  // Half a pair is no character; browsers send this one in its place.
  if (code >= 0xd800 && code < 0xe000) return '\\ufffd';
  return code < 0x10000 ? `\\u${hex(4)}` : `\\U${hex(8)}`;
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
