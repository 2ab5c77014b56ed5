import { readFile } from 'node:fs/promises';

/** One line of the kernel's TCP table. */
export interface TcpSocket {
  type: 'tcp' | 'tcp6';
  state: number;
  local: Endpoint;
  remote: Endpoint;
  uid: number;
  /** The socket's number in the file system; 0 when no process holds it any more. */
  inode: number;
}

interface Endpoint {
  address: string;
  port: number;
}

/** The machine's TCP sockets, or undefined where the system has no such table. */
export async function readTcpTable(): Promise<TcpSocket[] | undefined> {
  const [tcp, tcp6] = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map(path => readFile(path, 'utf8').catch(() => undefined)),
  );
  if (tcp === undefined) return undefined;
  return [...parseTcpTable('tcp', tcp), ...parseTcpTable('tcp6', tcp6 ?? '')];
}

/** The kernel hands the table out in pieces. One that changes meanwhile may name a connection twice: the later holds. */
export function parseTcpTable(type: TcpSocket['type'], text: string): TcpSocket[] {
  const [, ...lines] = text.trimEnd().split('\n');
  const sockets = new Map<string, TcpSocket>();
  for (const line of lines) {
    const [, local, remote, state, , , , uid, , inode] = line.trim().split(/\s+/);
    // Only sockets that wait for connections may share their two addresses.
    const isListening = state === '0A';
    sockets.set(isListening ? inode : `${local} ${remote}`, {
      type,
      local: parseEndpoint(local),
      remote: parseEndpoint(remote),
      state: Number.parseInt(state, 16),
      uid: Number(uid),
      inode: Number(inode),
    });
  }
  return [...sockets.values()];
}

/** "0100007F:1F90" is 127.0.0.1, port 8080: words of four bytes, each the wrong way round. */
function parseEndpoint(text: string): Endpoint {
  const [words, port] = text.split(':');
  const bytes = Buffer.from(words, 'hex').swap32();
  return { address: formatAddress(bytes), port: Number.parseInt(port, 16) };
}

function formatAddress(bytes: Buffer): string {
  if (bytes.length === 4) return bytes.join('.');
  const hex = bytes.toString('hex');
  if (hex.startsWith('00000000000000000000ffff')) return `::ffff:${bytes.subarray(12).join('.')}`;
  // A parsed URL has the address in its shortest form.
  return new URL(`http://[${hex.match(/..../g)!.join(':')}]`).hostname.slice(1, -1);
}
