import { Phone } from '../../phone/phone.ts';
import type { Row, Stage } from '../scene.ts';

/** A phone on a crowded wireless network: 8 Mbit/s, and 20 ms until an answer begins. */
const link = { bytesPerSecond: 1_000_000, latency: 20 };

/** What a user waits for who opens the window for the first time: the first panel in the built page. */
export default async function coldStart({ browser }: Stage): Promise<Row[]> {
  const phone = new Phone();
  await phone.start();
  const page = await browser.newPage();
  try {
    const network = await page.context().newCDPSession(page);
    let bytes = 0;
    let requests = 0;
    network.on('Network.requestWillBeSent', ({ request }) => {
      if (request.url.startsWith('http')) requests++;
    });
    network.on('Network.dataReceived', ({ dataLength }) => {
      bytes += dataLength;
    });
    await network.send('Network.enable');
    await network.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: link.latency,
      downloadThroughput: link.bytesPerSecond,
      uploadThroughput: link.bytesPerSecond,
    });

    const start = performance.now();
    await page.goto(`http://127.0.0.1:${phone.port}/scrutor.html?page=1`, { waitUntil: 'commit' });
    await page.waitForSelector('.panel.visible');
    const time = performance.now() - start;
    return [
      {
        what: 'Cold start over 8 Mbit/s, until the first panel shows',
        measured: `${time.toFixed(0)} ms, ${requests} requests, ${(bytes / 1024).toFixed(0)} KB`,
        baseline: `${((bytes / link.bytesPerSecond) * 1000).toFixed(0)} ms for the bytes alone`,
      },
    ];
  } finally {
    await page.close();
    await phone.stop();
  }
}
