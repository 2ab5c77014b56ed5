import type { Locator, Page } from 'playwright';

export const storedData = 'scrutor.html?page=2';

/** The Sources panel of a window, with what a person does there. Lines count from 1, as they are shown. */
export class SourcesDesk {
  readonly editor: Locator;
  readonly executionLine: Locator;
  readonly callStack: Locator;

  constructor(readonly page: Page) {
    this.editor = page.locator('.panel.sources .cm-content');
    this.executionLine = this.editor.locator('.cm-execution-line');
    this.callStack = page.locator('.call-stack');
  }

  /** By Ctrl+P; the name may end in a line's number. */
  async openFile(query: string): Promise<void> {
    const { page } = this;
    const [name] = query.split(':');
    await page.locator('.panel.visible').waitFor();
    await page.keyboard.press('Control+P');
    await page.locator('.filtered-item-list-dialog input').fill(query);
    await page.locator('.filtered-item-list-dialog-item.selected', { hasText: name }).waitFor();
    await page.keyboard.press('Enter');
    await this.#tabs.and(page.locator('.selected', { hasText: name })).waitFor();
    await this.editor.getByText(/\S/).first().waitFor();
  }

  /** The selected one stands in brackets. */
  tabTitles(): Promise<string[]> {
    return this.#tabs.evaluateAll(tabs =>
      tabs.map(tab => (tab.matches('.selected') ? `[${tab.textContent}]` : tab.textContent)),
    );
  }

  lineNumber(line: number): Locator {
    return this.page
      .locator('.panel.sources .cm-gutterElement:visible')
      .getByText(String(line), { exact: true });
  }

  /** The lines with a breakpoint's mark; a pale one stands in parentheses. */
  marks(): Promise<string[]> {
    return this.page
      .locator('.cm-gutterElement.cm-breakpoint')
      .evaluateAll(cells =>
        cells.map(cell =>
          cell.matches('.cm-breakpoint-disabled') ? `(${cell.textContent})` : cell.textContent,
        ),
      );
  }

  async goToLine(line: number): Promise<void> {
    await this.page.keyboard.press('Control+G');
    await this.page.keyboard.insertText(String(line));
    await this.page.keyboard.press('Enter');
  }

  /** Moves the pointer onto the word, which need not have an element of its own. */
  async restOn(line: Locator, word: string): Promise<void> {
    const { x, y } = await line.evaluate((element, word) => {
      const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      while (texts.nextNode() && !texts.currentNode.textContent!.includes(word));
      const range = new Range();
      const start = texts.currentNode.textContent!.indexOf(word);
      range.setStart(texts.currentNode, start);
      range.setEnd(texts.currentNode, start + word.length);
      const { x, y, width, height } = range.getBoundingClientRect();
      return { x: x + width / 2, y: y + height / 2 };
    }, word);
    await this.page.mouse.move(x, y);
  }

  async choose(target: Locator, item: string): Promise<void> {
    await target.click({ button: 'right' });
    await this.page.locator('.soft-context-menu-item', { hasText: item }).click();
  }

  get #tabs(): Locator {
    return this.page.locator('#sources-editor-container-tabbed-pane .tabbed-pane-header-tab');
  }
}
