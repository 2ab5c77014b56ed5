import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { expect, test, vi } from 'vitest';
import { knock } from '../phone/testing.ts';

test('a window of the development server reaches the stand-in, one of a stranger does not', async () => {
  const command = fileURLToPath(new URL('../scripts/dev.mjs', import.meta.url));
  // As from a shell: for tests it would prepare the packages anew, also for a server that somebody has open.
  const env = { ...process.env, NODE_ENV: '', PORT: '0', PROXY_PORT: '0' };
  const server = spawn(process.execPath, [command], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  try {
    let output = '';
    server.stdout.on('data', text => (output += text));
    const address = await vi.waitFor(() => /Start page +(\S+)/.exec(output)![1], 120_000);
    expect(await (await fetch(address)).text()).toContain('<button value="scrutor.html?page=2">');

    const { host, port, origin } = new URL(address);
    expect(await knock(Number(port), '/mirvash/page/2', host, origin)).toBe(101);
    expect(await knock(Number(port), '/mirvash/page/2', host, 'http://evil.example')).toBe(403);
  } finally {
    server.kill('SIGINT');
  }
});
