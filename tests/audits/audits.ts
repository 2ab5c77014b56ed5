import type { Locator, Page } from 'playwright';

/** The Audits panel of a built page, as a person reaches into it. */
export class Audits {
  readonly runButton: Locator;
  readonly runs: Locator;
  readonly report: Locator;

  constructor(readonly page: Page) {
    this.runButton = page.locator('.audit-run-button');
    this.runs = page.locator('.audit-result-sidebar-tree-item');
    this.report = page.locator('.audit-result-view');
  }

  static async open(page: Page): Promise<Audits> {
    await page.locator('#tab-audits').click();
    return new Audits(page);
  }

  showLauncher(): Promise<void> {
    return this.page.locator('.audits-sidebar-tree-item').click();
  }

  /** Ticks these boxes and choices, presses "Run", and waits for the report. */
  async run(...choices: string[]): Promise<void> {
    await this.showLauncher();
    for (const choice of choices) await this.page.getByLabel(choice).check();
    await this.runButton.click();
    await this.report.waitFor();
  }

  /** Opens the line of a rule, and gives the list below it. */
  async openRule(name: string): Promise<Locator> {
    const line = this.report.locator('.audit-result', { hasText: name });
    await line.click();
    return line.locator('+ ol');
  }

  /** For each category, the marks of its rules or its one quiet line. */
  panes(): Promise<string[][]> {
    return this.report
      .locator('.audit-result-tree')
      .evaluateAll(panes =>
        panes.map(pane =>
          [...pane.querySelectorAll('[class^="severity-"], .info')].map(
            element => element.textContent || element.className.replace('severity-', ''),
          ),
        ),
      );
  }
}
