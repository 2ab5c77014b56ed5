import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { WebSocket } from 'ws';
import { findChromium } from '../scripts/chromium.mjs';

/**
 * A browser with one page, and nobody who listens in. Playwright has every message of a socket reported to it,
 * which costs several times what the message itself does; and the pixel ratio that it offers is only acted.
 */
export class BareBrowser {
  readonly #replies = new Map<number, (reply: Reply) => void>();
  #lastId = 0;

  /** Opens the address in a window of 1280 by 800, and ends the browser when the function is done with it. */
  static async use<Result>(
    address: string,
    measure: (browser: BareBrowser) => Promise<Result>,
    pixelRatio = 1,
  ): Promise<Result> {
    const profile = mkdtempSync(join(tmpdir(), 'scrutor-bench-'));
    const child = spawn(findChromium()!, [
      ...flags,
      `--user-data-dir=${profile}`,
      `--force-device-scale-factor=${pixelRatio}`,
      'about:blank',
    ]);
    let browser: BareBrowser | undefined;
    try {
      const socket = new WebSocket(await addressOfPage(child));
      await once(socket, 'open');
      browser = new BareBrowser(socket);
      await browser.#open(address);
      return await measure(browser);
    } finally {
      // The child may be a script that has started the browser, and would not pass a signal on.
      if (browser) browser.send('Browser.close');
      else child.kill();
      await once(child, 'close');
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    }
  }

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', data => {
      const reply: Reply = JSON.parse(String(data));
      this.#replies.get(reply.id)?.(reply);
    });
  }

  /** Resolves when the page has been loaded. */
  async #open(url: string): Promise<void> {
    await this.send('Page.navigate', { url });
    await this.evaluate(
      () => document.readyState === 'complete' || new Promise(resolve => addEventListener('load', resolve)),
    );
  }

  /** A command of the browser's own remote control. */
  async send<Result>(method: string, params: object = {}): Promise<Result> {
    const id = ++this.#lastId;
    this.socket.send(JSON.stringify({ id, method, params }));
    const { result, error } = await new Promise<Reply>(resolve => this.#replies.set(id, resolve));
    if (error) throw new Error(`${method}: ${error.message}`);
    return result as Result;
  }

  /** Runs the function in the page; it takes nothing along but the value. */
  async evaluate<Value, Result>(inPage: (value: Value) => Result, value?: Value): Promise<Awaited<Result>> {
    const { result, exceptionDetails } = await this.send<{
      result: { value: Awaited<Result>; description?: string };
      exceptionDetails?: object;
    }>('Runtime.evaluate', {
      expression: `(${inPage})(${JSON.stringify(value)})`,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(result.description);
    return result.value;
  }
}

interface Reply {
  id: number;
  result?: unknown;
  error?: { message: string };
}

const flags = [
  '--headless',
  '--remote-debugging-port=0',
  '--window-size=1280,800',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

async function addressOfPage(child: ChildProcess): Promise<string> {
  const host = await new Promise<string>((resolve, reject) => {
    let log = '';
    child.stderr!.on('data', text => {
      log += text;
      const host = /listening on ws:\/\/([^/]+)\//.exec(log)?.[1];
      if (host) resolve(host);
    });
    child.on('exit', () => reject(new Error(log)));
  });
  const page = await fetch(`http://${host}/json/new`, { method: 'PUT' });
  return ((await page.json()) as { webSocketDebuggerUrl: string }).webSocketDebuggerUrl;
}
