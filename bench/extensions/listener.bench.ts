/*
 * Loads the front-end twice against a scripted phone, first alone and then with an extension that
 * counts finished requests, and compares how busy the page's thread was. Both runs go through
 * `measure`, which feeds the same traffic and reads the thread's work before and after the watched
 * time. They follow one another, so that neither takes the machine from the other.
 */
import type { Browser } from 'playwright';
import { embed, Site } from '../../tests/extensions/host.ts';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { taskTime } from '../page-meters.ts';
import type { Row, Stage } from '../scene.ts';
import { exchangeMessages } from '../traffic/traffic-load.ts';

const perSecond = 50;
/** How long the thread is watched, in milliseconds. */
const watched = 8000;

const listener = `<script>
  var heard = 0;
  velsor.network.onRequestFinished.addListener(() => heard++);
</script>`;

/** What an extension that hears of every exchange costs the front-end's thread. */
export default async function listeningExtension({ browser }: Stage): Promise<Row[]> {
  const alone = await measure(browser, false);
  const { busy, heard } = await measure(browser, true);
  // The count has to be above zero, since an extension that heard nothing would cost nothing and
  // keep the promise for free. The limit is in percentage points: 12 % alone allows 15 % with the
  // extension.
  return [
    {
      what: `An extension listens to ${perSecond} finished requests a second`,
      measured: `${busy.toFixed(1)} % busy, ${heard} heard`,
      baseline: `${alone.busy.toFixed(1)} % without it`,
      promise: 'at most 3 points more',
      kept: heard > 0 && busy - alone.busy <= 3,
    },
  ];
}

async function measure(browser: Browser, hasExtension: boolean): Promise<{ busy: number; heard: number }> {
  const phone = new ScriptedPhone();
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  let traffic: NodeJS.Timeout | undefined;
  try {
    await embed(page);
    await page.goto(`http://127.0.0.1:${phone.port}/scrutor.html?page=1`);
    await phone.command('Network.canClearBrowserCookies');
    const site = await new Site(page, { 'start.html': listener }).start();
    const frame = hasExtension ? await site.register('Listener') : undefined;
    const session = await page.context().newCDPSession(page);
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });

    let number = 0;
    traffic = setInterval(() => {
      for (const { text } of exchangeMessages(number++)) phone.push(text);
    }, 1000 / perSecond);
    // The first two seconds of traffic stay outside the two readings, so that start-up doesn't
    // count as load.
    await page.waitForTimeout(2000);
    const start = await taskTime(session);
    await page.waitForTimeout(watched);
    const end = await taskTime(session);
    // Read after the second reading, so that the question itself isn't measured. The count
    // includes the warm-up, so it may exceed the 400 requests due in eight seconds.
    const heard = (await frame?.evaluate<number>('heard')) ?? 0;
    return { busy: (100 * (end.task - start.task)) / (end.time - start.time), heard };
  } finally {
    // The timer is still undefined when a step before it failed, which `clearInterval` accepts.
    clearInterval(traffic);
    await page.close();
    await phone.stop();
  }
}
