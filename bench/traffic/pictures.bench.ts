import { png } from '../../phone/recording/images.ts';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import type { Row, Stage } from '../scene.ts';

const images = 1000;

/** What the icons of the traffic list cost the phone's link: each is the body of its image. */
export default async function pictures({ browser }: Stage): Promise<Row[]> {
  const phone = new ScriptedPhone();
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  try {
    await page.goto(`http://127.0.0.1:${phone.port}/scrutor.html?page=1`);
    const image = { contentType: 'image/png', body: png(8, 8, () => [200, 80, 40]) };
    await phone.show(
      ...Array.from({ length: images }, (_, index) => ({ url: `http://h/${index}.png`, ...image })),
    );
    await page.getByText(`${images} requests`).waitFor();
    // Rows beyond the view follow when the list has come to rest, and their pictures after them.
    await page.waitForTimeout(3000);
    const fetched = phone.received.filter(({ method }) => method === 'Network.getResponseBody').length;
    const rows = await page.locator('.network-item').count();
    return [
      {
        what: 'Bodies fetched for the icons of 1,000 images',
        measured: String(fetched),
        baseline: `${rows} rows in the page`,
        promise: 'only those near the view',
        kept: fetched > 0 && fetched <= rows,
      },
    ];
  } finally {
    await page.close();
    await phone.stop();
  }
}
