import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Frame, Page } from 'playwright';
import type { ScrutorFrontendAPI } from '../../scrutor/host/frontend-api.ts';

/** Runs in the front-end's page before its scripts: a host that has extensions, and can do nothing else. */
const installHost = `if (window === top) {
  window.scripts = {};
  window.ScrutorFrontendHost = {
    setInjectedScriptForOrigin(origin, script) { scripts[origin] = script; },
    sendMessageToEmbedder() {},
  };
}`;

/** From its next load on, the page lies in a host. */
export async function embed(page: Page): Promise<void> {
  await page.addInitScript(installHost);
}

/** An origin of its own with a few files. Its pages begin with the script that the host has been given for it. */
export class Site {
  private _lastInjection = 0;
  private readonly _server = createServer(async (request, response) => {
    const name = request.url!.slice(1);
    const text = this._files[name] ?? '';
    const isPage = name.endsWith('.html');
    response.setHeader('Content-Type', isPage ? 'text/html; charset=utf-8' : 'image/svg+xml');
    response.end(isPage ? `<!doctype html><script>${await this._injection()}</script>${text}` : text);
  });

  constructor(
    private readonly _page: Page,
    private readonly _files: Record<string, string>,
  ) {}

  get origin(): string {
    return `http://127.0.0.1:${(this._server.address() as AddressInfo).port}`;
  }

  async start(): Promise<this> {
    await once(this._server.listen(0, '127.0.0.1'), 'listening');
    this._page.on('close', () => this._server.close().closeAllConnections());
    return this;
  }

  /** Has the host add it as an extension, and answers with the frame of "start.html". */
  async register(name: string): Promise<Frame> {
    await this._page.evaluate(
      descriptor =>
        (Reflect.get(window, 'ScrutorFrontendAPI') as typeof ScrutorFrontendAPI).addExtensions([descriptor]),
      { startPage: `${this.origin}/start.html`, name },
    );
    return this.frame('start.html');
  }

  /** Waits until it has loaded. */
  async frame(name: string): Promise<Frame> {
    const url = `${this.origin}/${name}`;
    const frame =
      this._page.frame({ url }) ??
      (await this._page.waitForEvent('framenavigated', frame => frame.url() === url));
    await frame.waitForLoadState();
    return frame;
  }

  private async _injection(): Promise<string> {
    const script = await this._page.evaluate(origin => Reflect.get(window, 'scripts')[origin], this.origin);
    return script ? `${script}('${new URL(this.origin).port}.${++this._lastInjection}')` : '';
  }
}
