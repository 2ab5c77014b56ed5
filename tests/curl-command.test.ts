/*
 * Builds command lines from recorded requests and checks that they reproduce the request. Where a
 * shell is at hand, the command is really run against a small local server, and the bytes that
 * arrive are compared with those expected. Commands for Windows are not run; a parser splits them
 * into words, and the words are compared. The remaining tests pin the exact text of a command. In
 * the tests that send, listen must come first, because its port is part of the address in the
 * command.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { type AddressInfo, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { describe, expect, onTestFinished, test } from 'vitest';
import { NetworkRequest } from '../scrutor/network/request/network-request.ts';
import { curlCommand } from '../scrutor/network-view/export/curl-command.ts';
import { windowsCommands } from './windows-command-line.ts';

/**
 * A missing method means GET. A missing body stays undefined on the request, which differs from an
 * empty one, though expectSame expects no bytes on the wire for either.
 */
interface Exchange {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
}

/**
 * Pairs of a title and a body, used by the shell tests and the Windows test alike. The lone half
 * of an emoji has no UTF-8 form and is expected as the replacement character. In the last text a
 * NUL stands right before the digit 7, so an escape for it must not swallow the digit.
 */
const bodies = Object.entries({
  'no surprises': 'a=1&b=2',
  'quotation marks': `it's "quoted" ""`,
  'line breaks': 'a\nb\r\n\n\nrm -rf /\r',
  'characters of other languages': 'é ü \u0080 \u2028 漢',
  'an emoji and half of one': '😀1 \ud83d',
  'the name of a file': '@/etc/hostname',
  'signs for earlier commands': '!! and !e',
  'such signs after a quotation mark': "it's !! and !e",
  'what a shell replaces': '$HOME $(id) `id` * ~ %USER% 100% %%%USER%\\',
  'what ends a command': 'a" & b | c > d; e " && f',
  backslashes: '{"a":"\\n\\\\"}\\\\"\\',
  'control characters': '\t\x01\x1b0\x7f',
  'a character that ends texts': "-n\\a%s\x007\\'\0é",
});

/** Without these the tool would add its own. */
const usualHeaders = { 'User-Agent': 'Browser/1.0', Accept: '*/*', 'Accept-Encoding': 'gzip' };

/**
 * The headers come from an object, so a name with the same spelling cannot occur twice, and they
 * are handed over in the order in which they were written.
 */
function commandFor(url: string, exchange: Exchange, isWindows = false): string {
  const { method = 'GET', headers = {}, body } = exchange;
  const request = new NetworkRequest('1', url, '', '', '');
  request.requestMethod = method;
  request.setRequestHeaders(Object.entries(headers).map(([name, value]) => ({ name, value })));
  request.requestFormData = body;
  return curlCommand(request, isWindows);
}

/** A server that takes whatever comes for a request, and keeps its lines and its body as they were sent. */
async function listen(): Promise<{ host: string; received: { lines: string[]; body: string }[] }> {
  const received: { lines: string[]; body: string }[] = [];
  const server = createServer(socket => {
    let data = '';
    // In latin1 one character is one byte, so the length of the text can be compared with
    // Content-Length directly.
    socket.setEncoding('latin1').on('data', chunk => {
      // A request may arrive in several pieces; the whole text so far is examined again after
      // each.
      data += chunk;
      const end = data.indexOf('\r\n\r\n');
      const lines = data.slice(0, end).split('\r\n');
      const body = data.slice(end + 4);
      const length = Number(/^content-length: (\d+)$/im.exec(data)?.[1] ?? 0);
      // Waits until the blank line and the announced number of bytes are there. Without a
      // Content-Length that number is 0. Bytes beyond it that came along stay in the body, so a
      // surplus shows in the comparison.
      if (end < 0 || body.length < length) return;
      received.push({ lines, body });
      // The answer to HEAD announces two bytes but must not carry them. Ending the socket keeps it
      // to one request for a connection.
      socket.end(`HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\n${data.startsWith('HEAD ') ? '' : 'ok'}`);
    });
  }).listen(0, '127.0.0.1');
  // The port was chosen by the system and can be read only once the server listens.
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, received };
}

/** Windows lacks the shells for which these commands are. */
const inShell = test.skipIf(process.platform === 'win32');

/** Types the command into a shell, as somebody does who has copied it, in a locale that knows ASCII only. */
async function run(shell: 'bash' | 'sh', command: string): Promise<{ status: number; errors: string }> {
  // The shell gets these variables and no others, so proxies set on the machine do not reach the
  // tool. HOME leads away from the user's directory, where curl would look for its settings.
  const env = { PATH: process.env.PATH, LC_ALL: 'C', HISTFILE: '', HOME: '/nowhere', NO_PROXY: '*' };
  // Bash expands signs such as !! only when it is interactive, hence -i. The other two options
  // skip its start files, which could define aliases.
  const typing = spawn(shell, shell === 'bash' ? ['--norc', '--noprofile', '-i'] : [], { env });
  typing.stdin.end(`${command}\n`);
  // Errors are read while the shell runs, as a full pipe would stall it. The status is that of the
  // last command, because the input ends right after it.
  const [errors, [status]] = await Promise.all([text(typing.stderr), once(typing, 'close')]);
  return { status, errors };
}

/** Sends the exchange from a command line and compares every byte; only the order of headers is free. */
async function expectSame(exchange: Exchange, path = '/'): Promise<void> {
  const { host, received } = await listen();
  const { method = 'GET', body = '' } = exchange;
  // Later entries win, so an exchange can replace the usual headers.
  const headers: Record<string, string> = { Host: host, ...usualHeaders, ...exchange.headers };
  // Counts bytes, not characters: 'é' makes 2. An exchange with an empty body has to bring its own
  // header if it wants one.
  if (body) headers['Content-Length'] = String(Buffer.byteLength(body));
  const command = commandFor(`http://${host}${path}`, { ...exchange, headers });

  // The plainest shells know no way to escape a character.
  const shells = / \$'| @</.test(command) ? (['bash'] as const) : (['bash', 'sh'] as const);
  for (const shell of shells) {
    const { status, errors } = await run(shell, command);
    expect(status, `${command}\n${errors}`).toBe(0);
  }
  // An empty value leaves 'X-Empty: ' with a space at its end, while 'X-Empty:' is what is
  // expected on the wire.
  const fields = Object.entries(headers).map(([name, value]) => `${name}: ${value}`.trimEnd());
  const sent = { lines: [`${method} ${path} HTTP/1.1`, ...fields].map(asBytes).sort(), body: asBytes(body) };
  // Each shell has sent the exchange once, so the same record is expected as many times as there
  // were shells.
  expect(received.map(({ lines, body }) => ({ lines: lines.sort(), body }))).toEqual(shells.map(() => sent));
}

/**
 * Gives UTF-8 bytes the form in which the server keeps them: 'é' becomes the two characters 'Ã©'.
 */
const asBytes = (text: string) => Buffer.from(text).toString('latin1');

describe('a request that was copied as a command line is sent as it was', () => {
  inShell.for(bodies)('with a body that holds %s', async ([, body]) => {
    await expectSame({ method: 'POST', headers: { 'Content-Type': 'text/plain' }, body });
  });

  // The third entry is the path, '/' when left out. Some cases counter curl's own habits: it
  // expands brackets and braces in addresses and resolves '..' unless told otherwise. With 4 KiB
  // pages Linux allows 131,072 bytes for one argument, which the 150,000 hyphens exceed.
  inShell.for<[string, Exchange, string?]>([
    [
      'a form',
      { method: 'POST', headers: { 'Content-Type': 'application/x-www-form-urlencoded' }, body: 'a=%20' },
    ],
    [
      'another method with a body',
      { method: 'PUT', headers: { 'Content-Type': 'application/json' }, body: '{}' },
    ],
    [
      'a text of another charset that has the same bytes',
      { method: 'POST', headers: { 'Content-Type': 'text/plain; charset=windows-1252' }, body: 'e' },
    ],
    [
      'a text that says its charset',
      { method: 'POST', headers: { 'Content-Type': 'text/plain; charset="utf-8"' }, body: '\ufeffé \ud83d' },
    ],
    [
      'a text that lost a character before',
      { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body: 'M\ufffdller' },
    ],
    ['a body of no type', { method: 'POST', body: '{}' }],
    [
      'a body longer than an argument can be',
      { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body: `é'\\\n${'-'.repeat(150_000)}` },
    ],
    ['a body that is empty', { method: 'POST', headers: { 'Content-Length': '0' } }],
    ['a method that asks for no body', { method: 'HEAD' }],
    ['a change without a body', { method: 'PATCH', headers: { 'Content-Type': 'application/json' } }],
    ['a method that would be a command', { method: '$(id>&2);`id`' }],
    ['odd headers', { headers: { 'X-Empty': '', 'X-Odd': `"it's" $HOME @ é \\`, 'x-colon': ':a: b' } }],
    ['patterns in the address', {}, '/a[1-3]/{b,c}?q=[]&it\'s={"%5B"}'],
    ['steps upwards in the address', {}, '/a/../b/./c/%2E%2e'],
  ])('%s', async ([, exchange, path]) => {
    await expectSame(exchange, path);
  });
});

// Only ':authority' survives, without its colon. The other four are dropped.
test('names that begin with a colon lose it, and what the address says is left out', () => {
  const headers = { ':authority': 'h', ':method': 'GET', ':path': '/', ':scheme': 'http', ':version': '2' };
  expect(commandFor('http://h/', { headers })).toBe("curl 'http://h/' -H 'authority: h' --compressed");
});

// The first four encodings are dropped from the headers because the body at hand is plain text
// already. An encoding outside that list stays, as it still describes the body.
test('a body that was unpacked is not announced as packed', () => {
  const command = (encoding: string) => {
    const headers = { 'Content-Type': 'text/plain', 'Content-Encoding': encoding };
    return commandFor('http://h/', { method: 'POST', headers, body: 'a' });
  };
  for (const encoding of ['gzip', 'deflate', 'br', 'zstd'])
    expect(command(encoding)).toBe(
      "curl 'http://h/' -H 'Content-Type: text/plain' --data-binary 'a' --compressed",
    );
  expect(command('aes128gcm')).toContain("-H 'Content-Encoding: aes128gcm'");
});

// After -H, curl takes a word that begins with @ for the name of a file, so both such headers are
// dropped. A NUL would end an argument; it becomes the three bytes of U+FFFD. The letter b after
// \xbd stays a letter, since bash reads two hex digits at most.
test('no header names a file, and no word ends early', () => {
  const headers = { '@/etc/hostname\0': 'a', ':@/etc/hostname': '', 'X-Cut': 'a\0b' };
  const command = String.raw`curl $'http://h/\xef\xbf\xbd' -H $'X-Cut: a\xef\xbf\xbdb' --compressed`;
  expect(commandFor('http://h/\0', { headers })).toBe(command);
});

// Either no body was recorded, or its bytes cannot be told from the text: 'é' is one byte in
// windows-1252 and two in UTF-8. The command then names the message as the file to read, so the
// shell fails to open it and repeats it in its error.
inShell.for<[what: string, headers: Record<string, string>, body?: string]>([
  ['that was announced and not reported', { 'Content-Length': '2000000' }],
  ['of unknown length that was not reported', { 'Transfer-Encoding': 'chunked' }],
  ['that need not say its length', { 'Content-Type': 'image/png' }],
  ['in another charset', { 'Content-Type': 'text/plain; charset=windows-1252' }, 'é'],
  ['whose every letter has other bytes', { 'Content-Type': 'text/plain; charset="UTF-16"' }, 'e'],
  ['that is no text', { 'Content-Type': 'image/png', 'Content-Length': '4' }, '\ufffdPNG'],
  ['that is no text, of unknown length', { 'Content-Type': 'multipart/form-data' }, '--a\r\n\r\n\ufffd'],
  ['in a charset that no browser knows', { 'Content-Type': 'text/plain;charset=cp437' }, 'é'],
])('instead of a body %s, nothing is sent and the shell says why', async ([, headers, body]) => {
  const { host, received } = await listen();
  const command = commandFor(`http://${host}/`, { method: 'POST', headers, body });
  const { status, errors } = await run('sh', command);
  expect(status).not.toBe(0);
  expect(errors).toContain('The request body was not captured.');
  expect(received).toEqual([]);
});

// Puts a real file where the message stands, as a user would. Three of the paths end in a slash,
// where curl's -T adds the name of an uploaded file; the expected lines show the path unchanged.
inShell.for(['/', '/a/[1]/', '/a/?b=/', '/a'])('a file that is named instead is sent to %s', async path => {
  const { host, received } = await listen();
  const command = commandFor(`http://${host}${path}`, { method: 'POST', headers: { 'Content-Length': '9' } });
  const file = fileURLToPath(import.meta.url);
  const named = command.replace('The request body was not captured.', file);
  // The second run uses the same server as a proxy, which puts the full address into the request
  // line. Its --noproxy takes precedence over the NO_PROXY that run sets.
  for (const options of ['', `--proxy http://${host} --noproxy ''`]) await run('sh', `${named} ${options}`);
  const body = await readFile(file, 'latin1');
  expect(received.map(({ lines, body }) => ({ line: lines[0], body }))).toEqual([
    { line: `POST ${path} HTTP/1.1`, body },
    { line: `POST http://${host}${path} HTTP/1.1`, body },
  ]);
  // No type was recorded, so none may be sent, although curl adds one of its own to data by
  // default.
  expect(received.flatMap(({ lines }) => lines).filter(line => /^content-type/i.test(line))).toEqual([]);
});

test('Windows, too, reads the file that is missing', () => {
  const exchange = { method: 'PUT', headers: { 'Content-Type': '"%', 'Content-Length': '9' } };
  // The sign for the input parts them. What stands behind the file's name is for the tool again.
  expect(windowsCommands(commandFor('http://h/', exchange, true))).toEqual([
    ['curl', 'http://h/', '-X', 'PUT', '-H', 'Content-Type: "%', '--data-binary', '@-'],
    ['The request body was not captured.', '--compressed'],
  ]);
});

// As a word of its own, curl would read this as its option -K with a file of settings. After --url
// it can only be a value.
test('an address cannot pass for an option', () => {
  expect(commandFor('-K/etc/hostname', {})).toBe("curl --url '-K/etc/hostname' --compressed");
});

// Inside $'…' the shell turns two backslashes into one, so curl receives \[1\] and takes the
// brackets literally.
test('an address keeps its backslashes in shells that drop those they do not know, as zsh does', () => {
  const command = String.raw`curl $'http://h/it\'s\\[1\\]' --compressed`;
  expect(commandFor("http://h/it's[1]", {})).toBe(command);
});

// An unprotected %USER% would turn into 'me', and a bare & would start a second command; the
// expected list holds one command with both signs intact. Line ends become \n: 'b\r\n' is read as
// 'b\n', and a lone '\r' also as '\n'.
test.for(bodies)('Windows reads one command when a text holds %s', ([, body]) => {
  const url = 'http://h/?q=%USER%"[1]\\';
  const method = 'A&B';
  const command = commandFor(url, { method, headers: { 'X-Text': body, 'Content-Type': 'a b' }, body }, true);
  // Neither a command line nor the clipboard has a way to hold the others.
  const readable = body.replace(/\r\n?/g, '\n').replaceAll('\0', '\ufffd');
  // With --data-binary a leading @ would name a file; --data-raw takes it as text.
  const option = body.startsWith('@') ? '--data-raw' : '--data-binary';
  expect(windowsCommands(command, { USER: 'me' })).toEqual([
    [
      ...['curl', 'http://h/?q=%USER%"\\[1\\]\\', '-X', method],
      ...['-H', `X-Text: ${readable}`, '-H', 'Content-Type: a b', option, readable, '--compressed'],
    ],
  ]);
});

// These backslashes stand before an x, not before a quotation mark, so none is doubled. A search
// that began anew at each of the million would take about 500 billion steps.
test('for Windows, backslashes without end are read once', () => {
  const url = `http://h/${'\\'.repeat(1_000_000)}x`;
  expect(commandFor(url, {}, true)).toBe(`curl "${url}" --compressed`);
});
