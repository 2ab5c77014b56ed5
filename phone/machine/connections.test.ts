/*
 * Opens a real connection to a local server and expects its host name in both kinds of snapshot,
 * from the machine's table and from this process's own sockets.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Connections } from './connections.ts';
import { readTcpTable } from './tcp-table.ts';

vi.mock('./tcp-table.ts', { spy: true });

test('names the host behind an address, with the machine’s table and without', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const connections = new Connections();
  const socket = connect({ host: 'localhost', port, family: 4 });
  onTestFinished(() => {
    connections.end();
    server.close();
  });
  // Added before the lookup has answered; a later listener would miss the name.
  connections.add(socket);
  await once(socket, 'connect');

  const expected = {
    statecode: 1,
    lport: socket.localPort,
    raddress: '127.0.0.1',
    rport: port,
    rhost: 'localhost',
  };
  expect((await connections.snapshot()).connections).toContainEqual(expect.objectContaining(expected));
  // Without a table the snapshot falls back to added sockets, so the list must now match exactly.
  vi.mocked(readTcpTable).mockResolvedValue(undefined);
  expect((await connections.snapshot()).connections).toEqual([expect.objectContaining(expected)]);
});
