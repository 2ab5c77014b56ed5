import type { Locator, Page } from 'playwright';
import { expect } from 'vitest';
import { type SavedFile, savedBy } from '../downloads.ts';

/** The Timeline panel of a built page, as a person works it. */
export class Timeline {
  readonly panel: Locator;
  readonly recordButton: Locator;
  readonly rows: Locator;

  /** Selects the tab, and waits for the panel. */
  static async show(page: Page): Promise<Timeline> {
    const timeline = new Timeline(page);
    await page.click('#tab-timeline');
    await timeline.recordButton.waitFor();
    return timeline;
  }

  private constructor(readonly page: Page) {
    this.panel = page.locator('.panel.timeline');
    this.recordButton = this.find('.record-profile-status-bar-item');
    this.rows = this.find('.timeline-tree-item');
  }

  find(selector: string): Locator {
    return this.panel.locator(selector);
  }

  readonly counter = () => this.find('.timeline-records-counter').textContent();
  readonly buttonTitle = () => this.recordButton.getAttribute('title');
  readonly detailsTitle = () => this.find('.timeline-details-view-title').textContent();
  readonly details = () => this.find('.timeline-details-view-body').textContent();

  /** Records the shop's page until its visitor has gone on for so many records. */
  async record(count: number): Promise<void> {
    await this.recordButton.click();
    await expect
      .poll(async () => Number(/of (\d+)/.exec((await this.counter())!)![1]))
      .toBeGreaterThan(count);
    await this.recordButton.click();
    await expect.poll(this.buttonTitle).toBe('Record');
  }

  selectMode(mode: 'Events' | 'Frames' | 'Memory'): Promise<void> {
    return this.find(`.timeline-overview-sidebar-${mode.toLowerCase()}`).click();
  }

  /** Opens the window to the whole recording. */
  showAll(): Promise<void> {
    return this.find('.overview-grid').dblclick();
  }

  save(): Promise<SavedFile> {
    return savedBy(this.page, () => this.page.keyboard.press('Control+s'));
  }

  /** Returns when the file has been picked. */
  async load(text: string): Promise<void> {
    const picker = this.page.waitForEvent('filechooser');
    // A click first: the browser has been told by then that the picker is ours.
    await this.find('.timeline-details-view-body').click({ position: { x: 2, y: 2 } });
    await this.page.keyboard.press('Control+o');
    await (await picker).setFiles({ name: 'picked.json', mimeType: 'text/plain', buffer: Buffer.from(text) });
  }

  /** The drawer opens by itself for them. */
  readonly errors = () => this.page.locator('#console-messages .console-error-level').allTextContents();
}
