import type { Page } from 'playwright';

/** Ticks an experiment in the settings, and loads the window again. Its address has to offer them. */
export async function switchOn(page: Page, experiment: string): Promise<void> {
  await page.getByTitle('Settings').click();
  await page.click('#tab-experiments');
  await page.getByLabel(experiment).check();
  await page.reload();
}
