import { textContent } from 'domutils';
import { home } from '../../recording/home-page/addresses.ts';
import type { ElementNode } from '../document/markup.ts';
import { refuse } from '../domain.ts';
import { textAt } from '../frames/resources.ts';
import type { Snapshot } from '../history-domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { type StateTest, selectAll } from './selectors.ts';
import { Sheet, type SheetSource } from './sheet.ts';

export interface SheetListener {
  added(sheet: Sheet): void;
  changed(sheet: Sheet): void;
  removed(sheet: Sheet): void;
}

const browserStyles = `
html, body, header, nav, main, section, article, footer, div, p, h1, h2, ul, ol { display: block }
head, title, link, style, script { display: none }
body { margin: 8px }
h1 { margin: 21px 0; font-size: 32px; font-weight: bold }
h2 { margin: 20px 0; font-size: 24px; font-weight: bold }
p, ul, ol { margin: 16px 0 }
ul, ol { padding-left: 40px }
li { display: list-item }
b { font-weight: bold }
em { font-style: italic }
a:any-link { color: #0000ee; text-decoration: underline; cursor: pointer }
button { display: inline-block; box-sizing: border-box; padding: 1px 6px; border: 2px outset gray }
:focus { outline: 1px auto #005fcc }
`;

/** The key of the sheet for new rules among the edited texts: no file has this address. */
const ownSheetKey = '';

/** The style sheets of the document: one for each `style` and `link` element that it now has, and one for new rules. */
export class Sheets {
  readonly #ofBrowser: Sheet;
  #ofElements = new Map<ElementNode, Sheet>();
  #own: Sheet | undefined;
  /** By address. The text of a `style` element is kept in the document. */
  #editedTexts = new Map<string, string>();
  #count = 0;

  constructor(
    private readonly page: ShopPage,
    private readonly isInState: StateTest,
    private readonly listener: SheetListener,
  ) {
    this.#ofBrowser = this.#create({
      origin: 'user-agent',
      url: '',
      read: () => browserStyles,
      write: () => {},
    });
  }

  /** In the order of the cascade, without the browser's. */
  get all(): Sheet[] {
    return [...this.#ofElements.values(), ...(this.#own ? [this.#own] : [])];
  }

  get withBrowsers(): Sheet[] {
    return [this.#ofBrowser, ...this.all];
  }

  /** The sheet for new rules is made when the first one comes. */
  get own(): Sheet {
    if (!this.#own) {
      this.#own = this.#create({ origin: 'scrutor', url: '', ...this.#keptAt(ownSheetKey) });
      this.listener.added(this.#own);
    }
    return this.#own;
  }

  withId(styleSheetId: string): Sheet {
    return this.all.find(({ id }) => id === styleSheetId) ?? refuse('No style sheet with this id');
  }

  setText(sheet: Sheet, text: string): void {
    sheet.source.write(text);
    this.update();
  }

  /** Catches up with the document and the texts. */
  update(): void {
    const old = this.#ofElements;
    this.#ofElements = new Map();
    for (const element of selectAll('style, link[rel~=stylesheet i]', this.page.document.tree.root)) {
      const source = this.#sourceOf(element);
      const known = old.get(element);
      if (source)
        this.#ofElements.set(element, known?.source.url === source.url ? known : this.#create(source));
    }
    const [before, now] = [new Set(old.values()), new Set(this.#ofElements.values())];
    for (const sheet of before) if (!now.has(sheet)) this.listener.removed(sheet);
    for (const sheet of now) if (!before.has(sheet)) this.listener.added(sheet);
    for (const sheet of this.all) if (sheet.refresh()) this.listener.changed(sheet);
  }

  /** The sheets have gone with their document, which needs no word. */
  forget(): void {
    this.#ofElements.clear();
    this.#own = undefined;
    this.#editedTexts.clear();
  }

  snapshot(): Snapshot {
    const texts = [...this.#editedTexts].filter(([url, text]) => text !== (textAt(url) ?? ''));
    const restore = () => {
      this.#editedTexts = new Map(texts);
      this.update();
    };
    return { text: JSON.stringify(texts), restore };
  }

  #sourceOf(element: ElementNode): SheetSource | undefined {
    const { tree } = this.page.document;
    const common = { origin: 'regular' as const, media: () => element.attribs.media };
    if (element.name === 'style') {
      const start = tree.startOf(element);
      const write = (text: string) => tree.setText(element, text);
      return { ...common, url: start ? home : '', start, read: () => textContent(element), write };
    }
    const { href = '' } = element.attribs;
    const url = href && URL.canParse(href, home) ? new URL(href, home).href : '';
    return textAt(url) === undefined ? undefined : { ...common, url, ...this.#keptAt(url) };
  }

  #keptAt(url: string): Pick<SheetSource, 'read' | 'write'> {
    return {
      read: () => this.#editedTexts.get(url) ?? textAt(url) ?? '',
      write: text => this.#editedTexts.set(url, text),
    };
  }

  #create(source: SheetSource): Sheet {
    return new Sheet(`sheet:${++this.#count}`, source, this.isInState);
  }
}
