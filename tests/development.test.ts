/*
 * Runs the development server as a child process on port 0, reads the address of its start page
 * from what it prints, and tries two WebSocket handshakes, one with the page's own origin and one
 * with a foreign one. At the end the server has to close after SIGINT with nothing on stderr.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { knock } from '../phone/testing.ts';

test('a window of the development server reaches the stand-in, one of a stranger does not', async () => {
  const command = fileURLToPath(new URL('../scripts/dev.mjs', import.meta.url));
  const env = { ...process.env, PORT: '0', PROXY_PORT: '0' };
  const server = spawn(process.execPath, [command], { env, stdio: ['ignore', 'pipe', 'pipe'] });
  try {
    let output = '';
    let errors = '';
    server.stdout.on('data', text => (output += text));
    server.stderr.on('data', text => (errors += text)).pipe(process.stderr);
    // Until the line is printed, exec gives null and the index throws, which makes waitFor try
    // again.
    const address = await vi.waitFor(() => /Start page +(\S+)/.exec(output)![1], 120_000);
    expect(await (await fetch(address)).text()).toContain('<button value="scrutor.html?page=2">');

    const { host, port, origin } = new URL(address);
    const window = new WebSocket(`ws://${host}/mirvash/page/2`, { origin });
    const [{ socket }] = await once(window, 'upgrade');
    // Cuts the connection with a TCP reset, without a closing handshake.
    socket.resetAndDestroy();
    expect(await knock(Number(port), '/mirvash/page/2', host, 'http://evil.example')).toBe(403);
    // The window that was closed before is no error.
    server.kill('SIGINT');
    await once(server, 'close');
    expect(errors).toBe('');
  } finally {
    server.kill('SIGINT');
  }
});
