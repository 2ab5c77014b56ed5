/*
 * Checks rows of a sidebar with real clicks, keys and measured heights. Each test starts with a
 * new tree that holds one section, and `add` appends rows to that section or to another row. What
 * a row shows is applied when it is attached, so some tests set it before and some after.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { SidebarSectionTreeElement, SidebarTreeElement } from './sidebar-tree-element.ts';
import { TreeOutline } from './tree-outline.ts';

let tree: TreeOutline;
let section: SidebarSectionTreeElement;

beforeEach(() => {
  tree = new TreeOutline(createChild(document.body, 'ol', 'sidebar-tree'));
  section = new SidebarSectionTreeElement('Section', undefined, true);
  tree.appendChild(section);
});

afterEach(() => document.body.replaceChildren());

function add(parent: SidebarSectionTreeElement | SidebarTreeElement, hasChildren?: boolean) {
  // `hasChildren` decides here, once, whether the row gets a button; a child appended later does
  // not bring one.
  const row = new SidebarTreeElement('', 'Title', 'Subtitle', undefined, hasChildren);
  parent.appendChild(row);
  return row;
}

test('a row opens by its button alone, and the keys stay with the tree', async () => {
  const row = add(section, true);
  add(row);
  await userEvent.click(row.titleElement);
  expect([row.selected, row.expanded]).toEqual([true, false]);
  await userEvent.click(row.disclosureButton!);
  expect(row.expanded).toBe(true);
  // Reaches the tree only because pressing the button did not take the focus. The second press
  // finds the row closed and the section above it neither selectable nor able to close.
  await userEvent.keyboard('{ArrowLeft}');
  expect(row.expanded).toBe(false);
  await userEvent.keyboard('{ArrowLeft}');
  expect([row.selected, section.expanded]).toEqual([true, true]);
  expect(add(section).disclosureButton).toBeUndefined();
});

test('rows are 36 px high, small ones 20 px, however they were made small', () => {
  const row = add(section);
  const early = new SidebarTreeElement('', 'Early', 'Subtitle');
  // There is no list item yet: the value is kept and becomes a class in `onattach`.
  early.small = true;
  section.appendChild(early);
  const heights = () => [row, early].map(({ listItemElement }) => listItemElement!.offsetHeight);
  expect(heights()).toEqual([36, 20]);
  // Sets a class on the list alone, so `row` shrinks while its own `small` stays false.
  section.smallChildren = true;
  expect(heights()).toEqual([20, 20]);
  expect(row.subtitleElement.offsetHeight).toBe(0);
});

test('titles follow their accessors, also those of subclasses', () => {
  class Computed extends SidebarTreeElement {
    /**
     * Assigned only after the constructor of the base class has returned. A title read in there
     * would call `join` on undefined, so this fails if titles are filled before the row is
     * attached.
     */
    private readonly _names = ['computed'];
    override get mainTitle() {
      return this._names.join();
    }
  }
  const row = new Computed('', '');
  section.appendChild(row);
  expect(row.listItemElement!.textContent).toBe('computed');
  expect(row.titlesElement.matches('.no-subtitle')).toBe(true);
  row.subtitle = 'second line';
  expect(row.listItemElement!.textContent).toBe('computedsecond line');
  expect(row.titlesElement.matches('.no-subtitle')).toBe(false);
});
