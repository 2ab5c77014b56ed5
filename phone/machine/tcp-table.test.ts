/*
 * Feeds the parser hand-written tables in the kernel's layout, to pin down the byte order of
 * addresses and which lines count as the same connection.
 */
import { expect, test } from 'vitest';
import { parseTcpTable } from './tcp-table.ts';

/**
 * The parser drops the first line unread, so each table needs one.
 */
const heading =
  '  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode\n';

test.for([
  ['0100007F:1F90', '127.0.0.1', 8080],
  ['00000000000000000000000001000000:01BB', '::1', 443],
  ['B80D01200000000000000000010000FF:0050', '2001:db8::ff00:1', 80],
  ['0000000000000000FFFF00000200000A:0016', '::ffff:10.0.0.2', 22],
] as const)('reads the kernel’s address %s', ([written, address, port]) => {
  const line = `   0: ${written} 00000000:0000 0A 00000000:00000000 00:00000000 00000000  1000        0 4711 1 0 100\n`;
  expect(parseTcpTable('tcp', heading + line)).toEqual([
    expect.objectContaining({ local: { address, port }, state: 10, uid: 1000, inode: 4711 }),
  ]);
});

test('a connection that the kernel names twice is one, and those who share a port are several', () => {
  const line = (remote: string, state: string, inode: number) =>
    `   0: 0100007F:1F90 ${remote} ${state} 00000000:00000000 00:00000000 00000000  1000        0 ${inode} 1 0 100\n`;
  // Five lines make four sockets. Both listeners stay, being told apart by inode. The last line
  // has the same two addresses as the third and replaces it, but keeps its place in the map, so
  // state 6 comes third.
  const table = [
    line('00000000:0000', '0A', 1),
    line('00000000:0000', '0A', 2),
    line('0100007F:C001', '01', 3),
    line('0100007F:C002', '01', 4),
    line('0100007F:C001', '06', 0),
  ];
  const sockets = parseTcpTable('tcp', heading + table.join(''));
  expect(sockets.map(({ remote, state }) => [remote.port, state])).toEqual([
    [0, 10],
    [0, 10],
    [0xc001, 6],
    [0xc002, 1],
  ]);
});
