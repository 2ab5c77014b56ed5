/*
 * Works the Elements panel's tree in a browser with mouse and keyboard and judges it by the text
 * of its rows. The tests but the last begin with Tree.open, which leaves `main` selected and open;
 * they then find rows by how their text begins, send keys and read the text back. Keys go to
 * whatever has the focus, so a click on a row or the end of an edit has to come before them. The
 * panel follows the phone with a delay, so results are mostly polled.
 */
import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from '../browser.ts';

/** The tree of the Elements panel, as a person reads and works it. */
class Tree {
  /**
   * A locator is looked up anew at each use, so it can be made before the tab is open. The child
   * combinator keeps out trees that hang elsewhere, such as nodes printed in the console.
   */
  private readonly _list: Locator;

  constructor(private readonly _window: Page) {
    this._list = _window.locator('#elements-content > .elements-tree');
  }

  /** With the shop's `main` element open. */
  static async open(window: Page): Promise<Tree> {
    const tree = new Tree(window);
    await window.locator('#tab-elements').click();
    await tree.select('<main>');
    await window.keyboard.press('ArrowRight');
    // The row of a child shows that the children have arrived and `main` is open; keys sent
    // earlier would meet a tree still being filled.
    await tree.row('<section').waitFor();
    return tree;
  }

  /** The first that begins so. */
  row(start: string): Locator {
    const pattern = [...start]
      .map(character => character.replace(/[\\^$.*+?()[\]{}|]/, '\\$&'))
      .join('\u200b?');
    // A start without its closing bracket, such as '<section', leaves the attributes open;
    // '<main>' demands that there are none. Several rows may fit, and the topmost visible one is
    // taken.
    return this._list.locator('li:visible', { hasText: new RegExp(`^${pattern}`) }).first();
  }

  /** At the bracket, where no link is. */
  select(start: string, button: 'left' | 'right' = 'left'): Promise<void> {
    return this.row(start).click({ button, position: { x: 18, y: 8 } });
  }

  /**
   * The label may be part of an entry's text, in any case of letters, but has to fit a single
   * entry: Playwright refuses to click when several match.
   */
  async choose(start: string, label: string): Promise<void> {
    await this.select(start, 'right');
    await this._window.locator('.soft-context-menu').getByText(label).click();
  }

  /**
   * Reads at once, without waiting, and gives an empty string when nothing matches, so callers
   * poll it while the tree may still change. Rows are parted by line breaks, which the patterns of
   * the tests rely on.
   */
  async read(selector: string): Promise<string> {
    return (await this._list.locator(selector).allTextContents()).join('\n').replaceAll('\u200b', '');
  }

  /** Replaces the text of the selected node's editor, and commits. */
  async editAsHTML(markup: string): Promise<void> {
    await this._window.keyboard.press('F2');
    await this._list.locator('.elements-tree-editor').getByRole('textbox').fill(markup);
    await this._window.keyboard.press('F2');
  }
}

const shop = 'scrutor.html?page=2';

describe("the tree of the shop's page", () => {
  test('is renamed, given attributes, dragged, rewritten and deleted, and Ctrl+Z undoes that', async ({
    open,
  }) => {
    const window = await open(shop);
    const { keyboard } = window;
    const tree = await Tree.open(window);
    // Every call starts a new poll, so the matcher behind it is tried again until the tree has
    // caught up.
    const selected = () => expect.poll(() => tree.read('li.selected'));
    const field = () => expect.poll(() => tree.read('.editing'));

    await tree.row('<section').locator('.gravik-html-tag-name').dblclick();
    await keyboard.type('aside');
    await keyboard.press('Tab');
    for (const text of ['id="story"', 'style="padding: 16px; color: #3e7080"']) {
      // Tab goes from the name through the attributes in their order. Without the wait the next
      // Tab could come before the field has moved on.
      await field().toBe(text);
      await keyboard.press('Tab');
    }
    // Behind the last attribute comes a field with a single space, where a new attribute is typed.
    await field().toBe(' ');
    await keyboard.type('lang="en"');
    await keyboard.press('Enter');
    await selected().toMatch(/^<aside id="story" style=".*" lang="en">/);

    await tree.row('<aside').dragTo(tree.row('<header'), { sourcePosition: { x: 18, y: 8 } });
    // A dot does not match a line break, so `aside` has to be the very next row after `body`;
    // [\s\S]* then spans the rows down to `header`.
    await expect.poll(() => tree.read('li')).toMatch(/<body.*\n<aside[\s\S]*<header/);
    await selected().toMatch(/^<aside/);

    await tree.editAsHTML('<p id="short">Since 1974</p>');
    await selected().toBe('<p id="short">Since 1974</p>');
    await keyboard.press('Delete');
    // Unless the row is seen to go, the wait after Ctrl+Z could be met by the row that was there
    // before the deletion.
    await tree.row('<p id="short">').waitFor({ state: 'detached' });
    await keyboard.press('Control+z');
    await tree.row('<p id="short">').waitFor();
  });

  test('stays open around a deleted element that Ctrl+Z brings back', async ({ open }) => {
    const window = await open(shop);
    const tree = await Tree.open(window);
    await tree.select('<section');
    await window.keyboard.press('ArrowRight');
    await tree.select('<article>');
    // The rows are compared as one text, so after the undo the same rows have to stand in the same
    // order, those inside the restored element's neighbours included.
    const before = await tree.read('li');
    await window.keyboard.press('Delete');
    await expect.poll(() => tree.read('li.selected')).toMatch(/^<div class="column">/);
    await window.keyboard.press('Control+z');
    await expect.poll(() => tree.read('li')).toBe(before);
    expect(await tree.read('li.selected')).toMatch(/^<div class="column">/);
  });

  test('keeps an element selected and open whose new name is taken back, and given again', async ({
    open,
  }) => {
    const window = await open(shop);
    const { keyboard } = window;
    const tree = await Tree.open(window);
    await tree.select('<section');
    await keyboard.press('ArrowRight');
    await tree.row('<article').waitFor();
    await tree.row('<section').locator('.gravik-html-tag-name').first().dblclick();
    await keyboard.type('aside');
    await keyboard.press('Enter');
    await expect.poll(() => tree.read('.editing')).toBe(' ');
    // Enter has led on to the blank attribute field; Escape leaves it before the undo keys are
    // sent to the tree.
    await keyboard.press('Escape');

    for (const [key, start] of [
      ['z', '<section'],
      ['y', '<aside'],
    ]) {
      await keyboard.press(`Control+${key}`);
      await tree.row(start).waitFor();
      await expect.poll(() => tree.read('li.selected')).toMatch(new RegExp(`^${start}`));
      // The child's row is visible only while its parent is open, so this checks that the renamed
      // element has not closed.
      await tree.row('<article').waitFor();
    }

    // The selection is moved to a child first, to show that undoing the name selects the element
    // it changes.
    await tree.select('<article');
    await keyboard.press('Control+z');
    await tree.row('<section').waitFor();
    await expect.poll(() => tree.read('li.selected')).toMatch(/^<section/);
  });

  test('copies paths that find exactly their element, whatever its id', async ({ open }) => {
    const window = await open(shop);
    const tree = await Tree.open(window);
    // Each id breaks a naive path: `#1foo` is no valid selector, a quote ends a quoted value
    // early, and a space reads as a descendant step.
    const markup = '<p id="1foo">1</p><p id="a&quot;b">2</p><p id="x y">3</p>';
    await tree.select('<section');
    await tree.editAsHTML(markup);
    await tree.row('<p id="x y">').waitFor();
    // A field outside the front-end's own elements takes the paste, which is how the clipboard is
    // read.
    await window.evaluate(() => document.body.append(document.createElement('textarea')));
    const field = window.locator('body > textarea');
    const copy = async (id: string, label: string) => {
      await tree.choose(`<p id="${id}">`, label);
      await field.clear();
      await window.keyboard.press('ControlOrMeta+V');
      return field.inputValue();
    };

    for (const id of ['1foo', 'a"b', 'x y']) {
      // The copies are awaited one after the other, as both go through the same clipboard and
      // field.
      const paths = [await copy(id, 'Copy CSS Path'), await copy(id, 'Copy XPath')];
      const found = await window.evaluate(
        ([html, selector, xPath]) => {
          // The paths are tried on a document parsed from the markup alone. One hit by selector
          // and one by XPath give [id, id]; a path that also found a neighbour would make the list
          // longer.
          const page = new DOMParser().parseFromString(html, 'text/html');
          const hits = page.evaluate(xPath, page, null, XPathResult.ORDERED_NODE_SNAPSHOT_TYPE);
          const byXPath = Array.from(
            { length: hits.snapshotLength },
            (_, i) => hits.snapshotItem(i) as Element,
          );
          return [...page.querySelectorAll(selector), ...byXPath].map(element => element.id);
        },
        [markup, ...paths],
      );
      expect(found).toEqual([id, id]);
    }
  });

  test('says in the console why markup was refused, and has it again at the next F2', async ({ open }) => {
    const window = await open(shop);
    const tree = await Tree.open(window);
    await tree.select('<section');
    await tree.editAsHTML('<p class="open');
    await window.locator('.console-error-level:visible', { hasText: /markup/i }).waitFor();
    // The tree has kept the keyboard.
    await window.keyboard.press('F2');
    const editor = window.locator('.elements-tree-editor').getByRole('textbox');
    // The editor may be a text area or an element with editable content, and these keep their text
    // in different places.
    const text = () =>
      editor.evaluate(box => (box instanceof HTMLTextAreaElement ? box.value : box.textContent));
    await expect.poll(text).toBe('<p class="open');
  });

  test('hides an element at H, and shows it again', async ({ open }) => {
    const window = await open(shop);
    const tree = await Tree.open(window);
    await tree.select('<section');
    await window.keyboard.press('h');
    await expect.poll(() => tree.read('li.selected')).toContain('class="__velsor-hide-shortcut__"');
    await window.keyboard.press('h');
    // The attribute has to be gone altogether; an empty `class` left behind would fail here.
    await expect.poll(() => tree.read('li.selected')).not.toContain('class');
  });

  test('takes keys after a reload, and where a parent stands in for an element that the page took away', async ({
    open,
    phone,
  }) => {
    const { answer } = phone;
    phone.answer = async (session, command) => {
      await setTimeout(100);
      // The method was taken off its object, so `phone` is passed as `this`. The delay runs in
      // Node, where the page's installed clock has no hold on it.
      return answer.call(phone, session, command);
    };
    const window = await open(shop);
    await window.clock.install();
    const tree = await Tree.open(window);
    const hide = async (tag: string) => {
      // The lookahead refuses a row that has a class. After the reload this waits out the old row,
      // still marked as hidden, until the new document's row is selected.
      await expect.poll(() => tree.read('li.selected')).toMatch(new RegExp(`^<${tag}(?!.*class)`));
      // Nobody has chosen a row that stands in, so its keys wait until the user has had time to see it.
      await window.clock.fastForward(1000);
      await window.keyboard.press('h');
      await expect.poll(() => tree.read('li.selected')).toContain('class="__velsor-hide-shortcut__"');
    };

    await tree.select('<section');
    await hide('section');
    await window.keyboard.press('F5');
    await hide('section');

    // The node resolved last is the section just hidden, so the same params name it for the
    // removal. The unwrapped `answer` is called, without the delay, and `main` is then expected to
    // stand in.
    const { params } = phone.received.findLast(({ method }) => method === 'DOM.resolveNode')!;
    const [session] = phone.sessions;
    answer.call(phone, session, { id: 0, method: 'DOM.removeNode', params });
    await hide('main');
  });

  test('has a piece in the console, which opens and leads to its place in the panel', async ({ open }) => {
    const window = await open(shop);
    await window.locator('#tab-console').click();
    const rows = window.locator('.console-formatted-node li');
    await rows.first().click({ position: { x: 8, y: 8 } });
    await expect.poll(() => rows.count()).toBeGreaterThan(2);
    await rows.first().click({ button: 'right' });
    await window.locator('.soft-context-menu').getByText('Reveal in Elements Panel').click();
    await expect.poll(() => new Tree(window).read('li.selected')).toMatch(/^<li class="card sale">/);
  });
});
