/*
 * Times the Resources panel of the built page with 50 and with 5,000 files, the small page being
 * the baseline. A scripted phone supplies the frame tree and records what the page asks for. From
 * that record the scene tells whether pictures are fetched before their folder is opened, and
 * whether opening it fetches many more than the rows in view.
 */
import type { Browser } from 'playwright';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { type Row, type Stage, timeRow } from '../scene.ts';
import { timeUntilPainted } from '../time-until-painted.ts';

/** Beyond the rows in view. */
const sparePictures = 20;

/** A page of 5,000 files, 2,000 of them pictures, in the built Resources panel. */
export default async function frames({ browser }: Stage): Promise<Row[]> {
  const few = await measure(browser, 50);
  const many = await measure(browser, 5000);
  const baseline = (time: number) => `${time.toFixed()} ms with 50 files`;
  return [
    timeRow(
      '5,000 files: click on "Resources" until the tree is painted',
      many.tree,
      200,
      baseline(few.tree),
    ),
    timeRow('The folder of 2,000 pictures until it is painted', many.folder, 200, baseline(few.folder)),
    {
      what: 'Pictures fetched before and after it is opened',
      measured: `${many.fetchedBefore}, ${many.fetched}`,
      baseline: `${many.inView} rows in view`,
      promise: `none, at most ${sparePictures} more`,
      kept: !many.fetchedBefore && many.fetched <= many.inView + sparePictures,
    },
  ];
}

async function measure(browser: Browser, fileCount: number) {
  const phone = new ScriptedPhone();
  phone.reply('Page.getResourceTree', { result: { frameTree: frameTree(fileCount) } });
  // Refused ones would be asked for again.
  phone.reply('Page.getResourceContent', { result: { content: '', base64Encoded: true } });
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // Counts everything received so far, so the second reading includes the first.
  const fetches = () => phone.received.filter(({ method }) => method === 'Page.getResourceContent').length;
  try {
    await page.goto(`${phone.address}scrutor.html?page=1`);
    // Sent once the frame tree has been read. The panel's code comes in the background after that.
    await phone.command('Runtime.enable');
    await page.waitForTimeout(3000);
    const tree = await timeUntilPainted(page, '.storage-tree li', () =>
      page.locator('#tab-resources').click(),
    );

    // Matches any row that contains the text. Playwright refuses to click when several do, so each
    // text used here must fit one row.
    const row = (text: string) => page.locator('.storage-tree li', { hasText: text });
    // From the outside in: the row of the host has to be there before it can be opened.
    for (const text of ['Frames', 'shop.test']) await row(text).dblclick();
    // Only selects the folder. The arrow key below opens it, inside the timed step.
    await row('Images').click();
    // Gives fetches that the selection might cause time to arrive. A single one breaks the promise
    // of none.
    await page.waitForTimeout(500);
    const fetchedBefore = fetches();
    const folder = await timeUntilPainted(page, '.resources-type-image', () =>
      page.keyboard.press('ArrowRight'),
    );
    // Late fetches have to be counted too. With 30 rows in view, up to 50 are allowed.
    await page.waitForTimeout(1000);
    // Rows that start below the bottom edge of the window are left out.
    const inView = await page
      .locator('.resources-type-image')
      .evaluateAll(rows => rows.filter(row => row.getBoundingClientRect().top < innerHeight).length);
    return { tree, folder, fetchedBefore, fetched: fetches(), inView };
  } finally {
    await page.close();
    await phone.stop();
  }
}

/**
 * Builds a tree in which two of every five files are pictures: 20 of 50, 2,000 of 5,000. The
 * numbers in the names run 0, 7919, 5831 and so on, and do not repeat below 10,007 files.
 */
function frameTree(fileCount: number): object {
  const types = ['Image', 'Script', 'Image', 'Script', 'Stylesheet'];
  const securityOrigin = 'https://shop.test';
  return {
    frame: { id: 'main', loaderId: '1', url: `${securityOrigin}/`, securityOrigin },
    // Their names come in no order.
    resources: Array.from({ length: fileCount }, (_, index) => ({
      url: `${securityOrigin}/assets/file-${((index * 7919) % 10_007).toString(36)}`,
      type: types[index % types.length],
    })),
  };
}
