import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Windows keeps whole ranges of ports for itself, and refuses them as if a right were missing. */
const codesOfTakenPort = ['EADDRINUSE', 'EACCES'];

/** Listens on this machine only, on the port or the next free one after it. 0 takes any free port. */
export async function listen(server: Server, port: number): Promise<number> {
  for (;;) {
    try {
      await once(server.listen(port, '127.0.0.1'), 'listening');
      return (server.address() as AddressInfo).port;
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException;
      if (!codesOfTakenPort.includes(code) || port >= 65535) throw error;
      port++;
    }
  }
}
