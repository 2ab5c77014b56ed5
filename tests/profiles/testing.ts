import type { Locator, Page } from 'playwright';
import { type SavedFile, savedBy } from '../downloads.ts';

/** The Profiles panel of a built page, as a person works it. */
export class Profiles {
  readonly panel: Locator;
  readonly recordButton: Locator;
  /** The launcher's. */
  readonly button: Locator;

  /** Selects the tab, and waits for the panel. */
  static async show(page: Page): Promise<Profiles> {
    const profiles = new Profiles(page);
    await page.click('#tab-profiles');
    await profiles.recordButton.waitFor();
    return profiles;
  }

  constructor(readonly page: Page) {
    this.panel = page.locator('.panel.profiles');
    this.recordButton = this.find('.record-profile-status-bar-item');
    this.button = this.find('.control-profiling');
  }

  find(selector: string): Locator {
    return this.panel.locator(selector);
  }

  /** A row of the sidebar. */
  item(title: string): Locator {
    return this.find('.sidebar-tree-item').filter({ has: this.page.getByText(title, { exact: true }) });
  }

  /** The rows below "Profiles", as "title" or "title: subtitle"; a busy one ends in " *". */
  readonly items = () =>
    this.find('.sidebar-tree-item:not(.profile-launcher-view-tree-item)').evaluateAll(rows =>
      rows.map(row => {
        const texts = [...row.querySelectorAll('.titles > *')].map(part => part.textContent);
        return texts.filter(Boolean).join(': ') + (row.matches('.wait') ? ' *' : '');
      }),
    );

  /** The drawer opens by itself for them. */
  readonly errors = () => this.page.locator('.console-error-level .console-message-text').allTextContents();

  /** From the menu of a row of the sidebar. */
  async choose(title: string, entry: string): Promise<void> {
    await this.item(title).click({ button: 'right' });
    await this.page.locator('.soft-context-menu-item', { hasText: entry }).click();
  }

  save(title: string): Promise<SavedFile> {
    return savedBy(this.page, () => this.choose(title, 'Save…'));
  }

  /** Returns when the file has been picked. */
  async load(name: string, text: string): Promise<void> {
    const [picker] = await Promise.all([
      this.page.waitForEvent('filechooser'),
      this.choose('Profiles', 'Load…'),
    ]);
    await picker.setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(text) });
  }
}
