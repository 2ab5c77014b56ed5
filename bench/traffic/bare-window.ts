import { setTimeout as pause, setImmediate } from 'node:timers/promises';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { BareBrowser } from '../bare-browser.ts';

/** Sends as fast as the socket takes it, and returns when it began, in milliseconds since 1970. */
export type Sender = (messages: string[]) => Promise<number>;

type Measure<Result> = (browser: BareBrowser, send: Sender, phone: ScriptedPhone) => Promise<Result>;

/** A browser that has just started is busy with itself for a while, in milliseconds. */
const restAfterStart = 2000;

/** The built window, when it is ready for traffic. */
export function withList<Result>(measure: Measure<Result>, pixelRatio?: number): Promise<Result> {
  const whenReady: Measure<Result> = async (browser, send, phone) => {
    await phone.command('Network.canClearBrowserCookies');
    return measure(browser, send, phone);
  };
  return withPage('scrutor.html?page=1', whenReady, pixelRatio);
}

/** A page of a phone of its own, in a browser of its own. */
export async function withPage<Result>(
  path: string,
  measure: Measure<Result>,
  pixelRatio?: number,
): Promise<Result> {
  const phone = new ScriptedPhone();
  await phone.start();
  const send: Sender = async messages => {
    const start = Date.now();
    for (const [index, message] of messages.entries()) {
      phone.push(message);
      // What the socket has not taken at once leaves only between two turns of the event loop.
      if (index % 100 === 0) await setImmediate();
    }
    return start;
  };
  const afterRest = async (browser: BareBrowser) => {
    await pause(restAfterStart);
    return measure(browser, send, phone);
  };
  try {
    return await BareBrowser.use(`http://127.0.0.1:${phone.port}/${path}`, afterRest, pixelRatio);
  } finally {
    await phone.stop();
  }
}

/** When the line under the list holds the text and its frame is done, in milliseconds since 1970. */
export function summaryPainted(browser: BareBrowser, text: string): Promise<number> {
  return browser.evaluate(async text => {
    const bar = document.querySelector('.panel.network .network-summary-bar')!;
    while (!bar.textContent.includes(text)) await new Promise(resolve => setTimeout(resolve, 10));
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    return Date.now();
  }, text);
}
