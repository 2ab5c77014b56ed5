/*
 * Compares the protocol client with bare `JSON.parse` on the same texts, and an event on objects
 * without listeners with a bare look-up. The events come from a recorded shop; the timing happens
 * in the page module, and here the results become rows.
 */
import { recordShop } from '../../phone/recording/shop.ts';
import type { Stage } from '../scene.ts';

const megabyte = 1_000_000;

/** What the way from the socket to a model costs beyond reading the JSON. */
export default async function protocol({ inPage }: Stage) {
  const page = inPage<typeof import('./protocol.page.ts')>('bench/ground/protocol.page.ts');
  const events = await page.dispatchEvents(recordedEvents(), 100_000);
  const reply = await page.dispatchReply(50 * megabyte);
  const idle = await page.dispatchWithoutListeners(100_000);
  const ratio = events.dispatch / events.parse;
  // Events per millisecond are thousands per second, which is why `,000` is appended: 100,000 in
  // 200 ms read as 500,000 a second. With 160 ms for parsing alone, the ratio would be 1.25 and
  // the promise kept.
  return [
    {
      what: '100,000 Network events through the client',
      measured: `${ms(events.dispatch)}, ${(100_000 / events.dispatch).toFixed()},000 a second, ${(events.retained / 1000).toFixed()} kB left over`,
      baseline: `${ms(events.parse)} JSON.parse`,
      promise: `${ratio.toFixed(2)} of at most 1.5 times`,
      kept: ratio <= 1.5,
    },
    {
      what: 'Body of 50 MB: longest block',
      measured: ms(reply.dispatch),
      baseline: `${ms(reply.parse)} JSON.parse`,
    },
    {
      what: 'Event on 100,000 objects without listeners',
      measured: `${ms(idle.dispatch)}, ${(idle.allocated / 100_000).toFixed(1)} bytes each`,
      baseline: `${ms(idle.lookup)} look-up alone`,
      promise: 'no allocation',
      kept: idle.allocated / 100_000 < 1,
    },
  ];
}

function recordedEvents(): string[] {
  // The other lines are bodies, which only travel on request.
  return recordShop().filter(line => !line.startsWith('{"method":"Network.getResponseBody"'));
}

function ms(time: number): string {
  return `${time.toFixed(1)} ms`;
}
