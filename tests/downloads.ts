import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';

export interface SavedFile {
  name: string;
  text: string;
}

/** The file that the page hands to the browser when the user does this. */
export async function savedBy(page: Page, act: () => Promise<void>): Promise<SavedFile> {
  const [download] = await Promise.all([page.waitForEvent('download'), act()]);
  return { name: download.suggestedFilename(), text: await readFile(await download.path(), 'utf8') };
}
