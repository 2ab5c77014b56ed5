import type { Socket } from 'node:net';
import type { ConnectionEntry } from '../messages.ts';
import { type SocketOwners, socketOwners } from './processes.ts';
import { readTcpTable } from './tcp-table.ts';

const established = 1;

/** The machine's TCP connections; where the system does not tell, those of this process. */
export class Connections {
  readonly #own = new Set<Socket>();
  /** Address to the name under which this process looked it up. */
  readonly #hostNames = new Map<string, string>();
  #owners: SocketOwners = new Map();

  /** Remembers a connection of this process, and the host name it leads to. */
  add(socket: Socket): void {
    this.#own.add(socket);
    socket.on('close', () => this.#own.delete(socket));
    socket.on('lookup', (_error, address, _family, host) => this.#hostNames.set(address, host));
  }

  /** Ends the connections of this process. */
  end(): void {
    for (const socket of this.#own) socket.destroy();
  }

  async snapshot(): Promise<{ timestamp: number; connections: ConnectionEntry[] }> {
    const connections = (await this.#ofMachine()) ?? this.#ofProcess();
    return { timestamp: Date.now(), connections };
  }

  async #ofMachine(): Promise<ConnectionEntry[] | undefined> {
    const sockets = await readTcpTable();
    if (!sockets) return undefined;
    // Going through all processes is the dear part: only when there is a socket that we have not seen.
    if (sockets.some(({ inode }) => inode && !this.#owners.has(inode))) {
      const found = await socketOwners();
      this.#owners = new Map(sockets.map(({ inode }) => [inode, found.get(inode) ?? []]));
    }
    return sockets.map(({ type, state, local, remote, uid, inode }) => {
      const processes = this.#owners.get(inode) ?? [];
      return {
        type,
        statecode: state,
        laddress: local.address,
        lport: local.port,
        raddress: remote.address,
        rport: remote.port,
        rhost: this.#hostName(remote.address),
        uid,
        namespace: processes[0] ?? '',
        namespaces: processes.length > 1 ? processes : undefined,
      };
    });
  }

  #ofProcess(): ConnectionEntry[] {
    const open = [...this.#own].filter(socket => socket.remoteAddress);
    return open.map(socket => ({
      type: socket.remoteFamily === 'IPv6' ? 'tcp6' : 'tcp',
      statecode: established,
      laddress: socket.localAddress ?? '',
      lport: socket.localPort ?? 0,
      raddress: socket.remoteAddress ?? '',
      rport: socket.remotePort ?? 0,
      rhost: this.#hostName(socket.remoteAddress ?? ''),
      uid: process.getuid?.() ?? 0,
      namespace: 'phone',
    }));
  }

  #hostName(address: string): string {
    return this.#hostNames.get(address.replace(/^::ffff:/, '')) ?? '';
  }
}
