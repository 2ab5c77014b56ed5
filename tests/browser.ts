import { type Browser, chromium, type Page } from 'playwright';
import { test as base } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';
import { pretendLinux } from '../scrutor/host/testing.ts';
import { ScriptedPhone } from './scripted-phone.ts';

/**
 * The name under which tests ask for the pages. A browser trusts this machine's own names more than the address
 * of a phone, and offers pages there what users will not have.
 */
const hostName = 'phone.test';

/** Shows one of the phone's pages in a new window; without a path, *Realtime data*. */
export type Open = (path?: string) => Promise<Page>;

/** Tests of the built pages: `phone` is the backend, `open` shows one of its pages in a browser. */
export const test = base
  .extend('chromiumPath', { scope: 'worker' }, async () => findChromium())
  .extend('browser', { scope: 'worker' }, async ({ chromiumPath }, { onCleanup }): Promise<Browser> => {
    const browser = await chromium.launch({
      executablePath: chromiumPath,
      // A proxy that is set on this machine does not know the name; `--no-proxy-server` would still ask it.
      args: [`--host-resolver-rules=MAP ${hostName} 127.0.0.1`, '--proxy-server=direct://'],
    });
    onCleanup(() => browser.close());
    return browser;
  })
  /** How much later each of the phone's messages comes, in ms. */
  .extend('latency', 0)
  .extend('phone', async ({ latency }, { onCleanup }) => {
    const phone = new ScriptedPhone({ hostNames: [hostName], latency });
    await phone.start();
    onCleanup(() => phone.stop());
    return phone;
  })
  .extend('pixelRatio', 1)
  .extend('open', async ({ browser, phone, pixelRatio }, { onCleanup }) => {
    const context = await browser.newContext({
      viewport: { width: 1280, height: 800 },
      deviceScaleFactor: pixelRatio,
    });
    await context.addInitScript(pretendLinux);
    // On a busy machine a page may take half a minute.
    context.setDefaultTimeout(90_000);
    const errors: Error[] = [];
    context.on('weberror', error => errors.push(error.error()));
    onCleanup(async () => {
      await context.close();
      if (errors.length) throw new AggregateError(errors, `The page threw: ${errors.join('; ')}`);
    });
    return async (path = 'scrutor.html?page=1'): Promise<Page> => {
      const page = await context.newPage();
      await page.goto(`http://${hostName}:${phone.port}/${path}`);
      if (await page.evaluate(() => isSecureContext))
        throw new Error('The pages run with more rights than on a phone');
      return page;
    };
  });
