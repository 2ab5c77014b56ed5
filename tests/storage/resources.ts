import type { Locator, Page } from 'playwright';

/** The Resources panel of a built page, as a person reaches into it. */
export class Resources {
  readonly view: Locator;
  readonly selectedRow: Locator;

  constructor(readonly page: Page) {
    this.view = page.locator('.resources-main');
    this.selectedRow = page.locator('.storage-tree li.selected').first();
  }

  static async open(page: Page): Promise<Resources> {
    await page.locator('#tab-resources').click();
    return new Resources(page);
  }

  /** Opens the rows on the way, by their texts, and selects the last. */
  async choose(...path: string[]): Promise<void> {
    let list = this.page.locator('.storage-tree').first();
    for (const [index, text] of path.entries()) {
      const row = list.locator('> li').filter({ hasText: text }).first();
      if (index === path.length - 1) return row.click();
      await row.and(this.page.locator('.parent')).dblclick();
      list = row.locator('+ ol');
    }
  }

  button(title: string): Locator {
    return this.page.locator('.panel.resources').getByTitle(title, { exact: true });
  }

  cell(text: string): Locator {
    return this.view.locator('td').getByText(text, { exact: true });
  }

  /** Of the grid, each with its cells between bars. */
  readonly rows = (): Promise<string[]> =>
    this.view.locator('.data tr.revealed').evaluateAll(rows =>
      rows.map(row =>
        [...row.children]
          .slice(0, -1)
          .map(cell => cell.textContent)
          .join('|'),
      ),
    );

  /** Over the text of a cell. */
  async edit(cell: Locator, text: string, key = 'Enter'): Promise<void> {
    await cell.dblclick();
    await this.page.keyboard.type(text);
    await this.page.keyboard.press(key);
  }
}
