import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Listens on this machine only, on the port or the next free one after it. 0 takes any free port. */
export async function listen(server: Server, port: number): Promise<number> {
  for (;;) {
    try {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(port, '127.0.0.1', () => {
          server.off('error', reject);
          resolve();
        });
      });
      return (server.address() as AddressInfo).port;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE' || port >= 65535) throw error;
      port++;
    }
  }
}
