/*
 * Weighs a listed file and times three waits in the navigator, then returns both as rows. Memory
 * is taken in new pages that load the frame tree without and with a workspace. The times come from
 * the built page, connected to a scripted phone that answers with the same tree. There the steps
 * build on each other: the panel has to be open before the folder is, and each letter narrows the
 * list that the one before it left.
 */
import type { Browser } from 'playwright';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { type Row, type Stage, timeRow } from '../scene.ts';
import { timeUntilPainted } from '../time-until-painted.ts';
import { fileCount, frameTree, largeFolder } from './many-files.ts';

/** Every file matches its first letters, so all of them are scored. */
const query = 'module';

/** A page of 20,000 files on 200 hosts: what they weigh, and how soon the built panel shows them. */
export default async function navigator({ browser, inPage }: Stage): Promise<Row[]> {
  const newPage = () => inPage<typeof import('./navigator.page.ts')>('bench/sources/navigator.page.ts');
  // Heap growth divided by the number of files. Growth of 10,000,000 bytes without files and
  // 30,000,000 with them would give 500 and 1,500 - 500 = 1,000 bytes for a file.
  const baseline = (await newPage().resourcesAlone()) / fileCount;
  const size = (await newPage().resourcesAsFiles()) / fileCount - baseline;
  const { panel, folder, letter } = await timesInBuiltPage(browser);
  return [
    {
      what: '20,000 files on 200 hosts: memory for each, with its node in the navigator',
      measured: `${size.toFixed()} bytes`,
      baseline: `on top of ${baseline.toFixed()} for its resource`,
      promise: 'at most 1.5 KB',
      kept: size <= 1536,
    },
    timeRow('Click on "Sources" until the panel is painted', panel, 500),
    timeRow('A folder of 2,000 files until it is painted', folder, 250),
    timeRow('Ctrl+P: slowest letter until its matches are painted', letter, 100),
  ];
}

async function timesInBuiltPage(browser: Browser) {
  const phone = new ScriptedPhone();
  phone.reply('Page.getResourceTree', { result: frameTree() });
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  try {
    await page.goto(`${phone.address}scrutor.html?page=1`);
    // Sent once the frame tree has been read. The panel's code comes in the background after that.
    await phone.command('Runtime.enable');
    await page.waitForTimeout(3000);

    const tab = page.locator('#tab-sources');
    const panel = await timeUntilPainted(page, '.navigator-domain-tree-item', () => tab.click());
    const row = (title: string) => page.locator('.navigator li').getByText(title, { exact: true });
    await row(largeFolder.host).dblclick();
    await row(largeFolder.name).click();
    // The click has only selected the folder. The arrow key opens it, so the time is that of its
    // 2,000 items.
    const folder = await timeUntilPainted(page, '.navigator-script-tree-item', () =>
      page.keyboard.press('ArrowRight'),
    );

    await page.keyboard.press('ControlOrMeta+p');
    // The first list is waited for here, so that opening the dialog does not count towards the
    // first letter.
    await page.waitForSelector('.filtered-item-list-dialog-item');
    let letter = 0;
    for (const key of query) {
      const time = await timeUntilPainted(page, '.filtered-item-list-dialog-item', () =>
        page.keyboard.press(key),
      );
      // Keeps the slowest of the six: 30, 80 and 40 ms leave 80.
      letter = Math.max(letter, time);
    }
    return { panel, folder, letter };
  } finally {
    await page.close();
    await phone.stop();
  }
}
