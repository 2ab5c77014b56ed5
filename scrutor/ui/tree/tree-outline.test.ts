/*
 * Exercises the tree in a real page, since visibility, focus and hit testing need layout. Rows
 * that generate their own children and count the calls they receive stand in for an application's
 * elements. Most tests drive the tree by method calls or dispatched events and then compare a
 * one-line picture of the visible rows, in which dashes give the depth and a star marks the
 * selection.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TreeElement } from './tree-element.ts';
import { TreeOutline } from './tree-outline.ts';

afterEach(() => document.body.replaceChildren());

/**
 * A row whose children come from a list of names. It counts how often it is populated and
 * expanded, and notes who selected it.
 */
class Row extends TreeElement {
  populated = 0;
  expansions = 0;
  selectedBy: (boolean | undefined)[] = [];

  constructor(
    title: string,
    private readonly _names: string[] = [],
    representedObject?: object,
  ) {
    super(title, representedObject, _names.length > 0);
  }

  override onpopulate(): void {
    this.populated++;
    // Walks populate rows again and again, so a row that has children adds no more.
    if (this.children.length) return;
    // Each short name gets one child with a 1 added: b, b1, b11, b111, b1111. Names of five or
    // more characters are leaves, so the chain ends.
    for (const name of this._names) this.appendChild(new Row(name, name.length < 5 ? [`${name}1`] : []));
  }

  override onexpand(): void {
    this.expansions++;
  }

  override onselect(selectedByUser?: boolean): boolean {
    this.selectedBy.push(selectedByUser);
    return true;
  }
}

function createTree(...rows: TreeElement[]): TreeOutline {
  const tree = new TreeOutline(document.body.appendChild(document.createElement('ol')));
  for (const row of rows) tree.appendChild(row);
  return tree;
}

/** The rows in view, with their depth in the page; the selected one has a star. */
function visibleRows(tree: TreeOutline): string {
  // Rows inside a closed list are still in the page but have no height.
  const rows = [...tree.element.querySelectorAll('li')].filter(row => row.offsetHeight > 0);
  return rows
    .map(row => {
      let depth = 0;
      // Counts the lists between the row and the tree: none for a top-level row, one for its
      // child.
      for (let list = row.parentElement!; list !== tree.element; list = list.parentElement!) depth++;
      return '-'.repeat(depth) + row.textContent + (row.classList.contains('selected') ? '*' : '');
    })
    .join(' ');
}

function press(tree: TreeOutline, key: string, init?: KeyboardEventInit): boolean {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init });
  // True when the key was consumed, because `dispatchEvent` answers false once the default is
  // prevented.
  return !tree.element.dispatchEvent(event);
}

test('rows are filled when they are opened, three levels at a time on request', () => {
  const row = new Row('a', ['b']);
  const tree = createTree(row, new Row('z'));
  expect([visibleRows(tree), row.populated]).toEqual(['a z', 0]);
  row.expandRecursively();
  expect(visibleRows(tree)).toBe('a -b --b1 ---b11 z');
  // b11 lies three levels below a, where the default depth ends, so it exists but was neither
  // opened nor populated.
  const last = row.children[0].children[0].children[0] as Row;
  expect([last.title, last.expanded, last.populated]).toEqual(['b11', false, 0]);
  row.collapseRecursively();
  // Opening just the top row again shows that b below it was closed as well.
  row.expand();
  expect(visibleRows(tree)).toBe('a -b z');

  const item = row.children[0].listItemElement;
  const { populated } = row;
  // The row is open, so the refresh happens at once. The child element stays the same, but its
  // list item is a new one.
  row.shouldRefreshChildren = true;
  expect(row.populated).toBe(populated + 1);
  expect(row.children[0].listItemElement).not.toBe(item);
  expect(visibleRows(tree)).toBe('a -b z');

  const leaf = tree.children[1] as Row;
  leaf.expand();
  expect([leaf.expanded, leaf.expansions]).toEqual([false, 0]);
});

test('children go where they are told, or where the comparator wants them', () => {
  const tree = createTree(new Row('a'), new Row('c'));
  tree.insertBeforeChild(new Row('b'), tree.children[1]);
  tree.insertChild(new Row('d'), 99);
  tree.children[1].appendChild(new Row('b1'));
  tree.children[1].expand();
  // The new row has to land before b in the page while the open list of b stays behind its own
  // row.
  tree.insertChild(new Row('a+'), 1);
  expect(visibleRows(tree)).toBe('a a+ b -b1 c d');
  expect(tree.children[2].previousSibling).toBe(tree.children[1]);

  const sorted = new TreeOutline(document.createElement('ol'));
  // Compares first letters alone, so "b" and "b second" are equal and the later one goes in front.
  sorted.comparator = (a, b) => String(a.title)[0].localeCompare(String(b.title)[0]);
  for (const title of ['b', 'c', 'a', 'b second']) sorted.appendChild(new Row(title));
  expect(sorted.children.map(({ title }) => title)).toEqual(['a', 'b second', 'b', 'c']);

  const stranger = new Row('x');
  for (const [misuse, message] of [
    [() => tree.removeChild(stranger), "child not found in this node's children"],
    [() => tree.insertBeforeChild(stranger, new Row('y')), "beforeChild not found in this node's children"],
    [() => tree.removeChildAtIndex(5), 'childIndex out of range'],
  ] as const) {
    expect(misuse).toThrow(message);
  }
  // Each misuse throws before anything is changed, so the five rows are still there.
  expect(tree.children).toHaveLength(5);
});

test('when the selected row goes, or one below it, a neighbour is selected', () => {
  const [a, b, c] = [new Row('a'), new Row('b', ['b-inner']), new Row('c')];
  const tree = createTree(a, b, c);
  b.expand();
  // Selecting also focuses the list, which is why the focus is expected to stay there after the
  // removal.
  b.children[0].select();
  tree.removeChild(b);
  expect(visibleRows(tree)).toBe('a* c');
  expect(document.activeElement).toBe(tree.element);
  tree.element.blur();
  // There is no row before a, so c is selected; the list had lost the focus and must not take it
  // back.
  tree.removeChild(a);
  expect(visibleRows(tree)).toBe('c*');
  expect(document.activeElement).toBe(document.body);
  expect(tree.getCachedTreeElement(a.representedObject)).toBeUndefined();
  // The removed b keeps its child, but the outline has to forget that one too.
  expect(tree.getCachedTreeElement(b.children[0].representedObject)).toBeUndefined();
  tree.removeChildren();
  expect(tree.selectedTreeElement).toBeUndefined();
});

test('a new row for an object comes back as the old one was left', () => {
  const [open, closed] = [{}, {}];
  const tree = createTree(new Row('a', ['inner'], open), new Row('b', ['inner'], closed));
  tree.children[0].expand();
  tree.children[1].expand();
  tree.children[1].collapse();
  tree.removeChildren();
  const again = new Row('b', ['inner'], closed);
  // The remembered closed state has to win over this mark.
  again.expanded = true;
  tree.appendChild(new Row('a', ['inner'], open));
  tree.appendChild(again);
  expect(visibleRows(tree)).toBe('a -inner b');
});

test('an object is found by filling in the rows above it', () => {
  interface Thing {
    name: string;
    parent?: Thing;
  }
  const root: Thing = { name: 'root' };
  const folder: Thing = { name: 'folder', parent: root };
  const file: Thing = { name: 'file', parent: folder };
  class ThingRow extends TreeElement<Thing> {
    override onpopulate(): void {
      if (this.children.length) return;
      for (const thing of [folder, file]) {
        if (thing.parent === this.representedObject) this.appendChild(new ThingRow(thing.name, thing, true));
      }
    }
  }
  const tree = createTree(new ThingRow('root', root, true));
  const find = (thing: Thing) => tree.findTreeElement(thing, undefined, ({ parent }) => parent);
  // The chain of parents ends without reaching a known row, so the search gives up before it
  // populates anything, as the next check shows.
  expect(find({ name: 'stray', parent: { name: 'unknown' } })).toBeUndefined();
  expect(tree.children[0].children).toHaveLength(0);
  // Climbs from file over folder to root, which has a row, then populates root and folder in that
  // order.
  const found = find(file)!;
  expect(found.title).toBe('file');
  found.revealAndSelect();
  expect(visibleRows(tree)).toBe('root -folder --file*');
});

test('keys', () => {
  const header = new Row('header', ['inner']);
  header.selectable = false;
  const hidden = new Row('hidden');
  hidden.hidden = true;
  const tree = createTree(new Row('a', ['b']), hidden, header, new Row('z'));
  // Each step starts from the state the last one left. An undefined expectation means that the key
  // is not consumed and the view stays the same.
  for (const [key, expected, init] of [
    ['ArrowRight', undefined],
    ['ArrowDown', 'a* header z'],
    ['ArrowUp', undefined],
    ['ArrowRight', 'a* -b header z'],
    ['ArrowRight', 'a -b* header z'],
    ['ArrowRight', 'a -b* --b1 header z'],
    ['ArrowDown', 'a -b --b1* header z'],
    ['ArrowDown', 'a -b --b1 header z*'],
    ['ArrowDown', undefined],
    ['ArrowLeft', undefined],
    ['ArrowUp', undefined, { shiftKey: true }],
    ['ArrowUp', undefined, { altKey: true }],
    ['ArrowUp', 'a -b --b1* header z'],
    ['ArrowLeft', 'a -b* --b1 header z'],
    ['ArrowLeft', 'a -b* header z'],
    ['ArrowLeft', 'a* -b header z'],
    ['ArrowLeft', 'a* header z', { altKey: true }],
    ['Enter', undefined],
  ] as [string, string | undefined, KeyboardEventInit?][]) {
    const before = visibleRows(tree);
    expect(press(tree, key, init), `${key} at ${before}`).toBe(expected !== undefined);
    expect(visibleRows(tree), `${key} at ${before}`).toBe(expected ?? before);
  }
  // The last row was selected once, by an arrow key, which counts as the user's doing.
  expect((tree.children[3] as Row).selectedBy).toEqual([true]);

  const field = tree.children[0].listItemElement!.appendChild(document.createElement('input'));
  // The event bubbles up from a field inside the row, so its target is not the list and the
  // selection must not move.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
  expect(tree.selectedTreeElement).toBe(tree.children[0]);
});

test('a ring shows the keyboard in a tree without a selected row', async () => {
  const tree = createTree(new Row('a'));
  await userEvent.tab();
  expect([document.activeElement, getComputedStyle(tree.element).outlineStyle]).toEqual([
    tree.element,
    'solid',
  ]);
  press(tree, 'ArrowDown');
  expect([visibleRows(tree), getComputedStyle(tree.element).outlineStyle]).toEqual(['a*', 'none']);
});

test('a key that edits or deletes only shows a selected row that was out of sight', () => {
  const done: string[] = [];
  class Item extends Row {
    override onenter(): boolean {
      // `push` returns the new length, which is at least 1, so this reports the key as handled.
      return Boolean(done.push('edited'));
    }
    override ondelete(): boolean {
      return Boolean(done.push('deleted'));
    }
  }
  const parent = new Row('parent', ['other']);
  const item = new Item('item');
  const tree = createTree(parent);
  // Has to come before the append: a row that already has a child does not fill in its own, and
  // "other" would be missing.
  parent.expand();
  parent.appendChild(item);
  item.select();
  for (const [key, action] of [
    ['Delete', 'deleted'],
    ['Enter', 'edited'],
  ]) {
    // Collapsing leaves the item selected but out of sight, so the first key merely reveals it and
    // the second one acts.
    parent.collapse();
    expect(press(tree, key)).toBe(true);
    expect(visibleRows(tree)).toBe('parent -other -item*');
    expect(done).toEqual([]);
    press(tree, key);
    expect(done.splice(0)).toEqual([action]);
  }
  // On a Mac it takes a word back.
  expect(press(tree, 'Backspace', { altKey: true })).toBe(false);
  expect(done).toEqual([]);
});

test('no key acts by the neighbour of a row that went by itself until it was seen or chosen', () => {
  const done: string[] = [];
  class Item extends Row {
    override ondelete(): boolean {
      this.parent!.removeChild(this);
      return Boolean(done.push(this.title as string));
    }
  }
  let now = 0;
  // The test moves the clock by hand, so the waiting time does not depend on how fast it runs.
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  const items = [...'abcdefg'].map(name => new Item(name));
  const tree = createTree(...items);
  // Removes the selected row without any user action, presses the keys and returns the titles of
  // the rows they deleted.
  const pressAfterRemoval = (...keys: string[]) => {
    tree.removeChild(tree.selectedTreeElement!);
    for (const key of keys) press(tree, key);
    return done.splice(0);
  };
  items[3].select();
  expect(pressAfterRemoval('Delete', 'Backspace')).toEqual([]);
  now += 999;
  press(tree, 'Delete');
  now += 1;
  // The user comes back from another page, and has not seen it either.
  document.dispatchEvent(new Event('visibilitychange'));
  press(tree, 'Delete');
  expect(done).toEqual([]);
  // A full 1000 ms after the return to the page the key works: c goes, then b, which took its
  // place by the user's own key.
  now += 1000;
  press(tree, 'Delete');
  // What a key removes makes room for a neighbour that the next key may take.
  press(tree, 'Delete');
  expect(done.splice(0)).toEqual(['c', 'b']);

  // With a gone, e stands in; the arrow key moves on to f, and that choice lets Delete act at
  // once.
  expect(pressAfterRemoval('ArrowDown', 'Delete')).toEqual(['f']);
  tree.removeChild(items[4]);
  items[6].listItemElement!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  press(tree, 'Delete');
  expect(done).toEqual(['g']);
});

test('the triangle opens and closes, the rest of the row selects', () => {
  const tree = createTree(new Row('a', ['inner']), new Row('b'));
  const item = tree.children[0].listItemElement!;
  const left = item.getBoundingClientRect().left + Number.parseFloat(getComputedStyle(item).paddingLeft);
  const clickAt = (offset: number, init?: MouseEventInit) => {
    // Selection happens on the press and toggling on the click, so both are sent in the order a
    // browser uses.
    for (const type of ['mousedown', 'click']) {
      item.dispatchEvent(new MouseEvent(type, { clientX: left + offset, bubbles: true, ...init }));
    }
  };
  // An offset of 10 is the last one that hits the triangle; 11 already selects the row without
  // toggling it.
  clickAt(10);
  expect(visibleRows(tree)).toBe('a -inner b');
  clickAt(11);
  expect(visibleRows(tree)).toBe('a* -inner b');
  clickAt(0);
  expect(visibleRows(tree)).toBe('a* b');
  item.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  expect(visibleRows(tree)).toBe('a* -inner b');

  const box = tree.children[0].children[0].listItemElement!.getBoundingClientRect();
  expect(tree.treeElementFromPoint(box.left + 1, box.top + 1)).toBe(tree.children[0].children[0]);
  // A point outside the viewport hits no node, so there is no element either.
  expect(tree.treeElementFromPoint(-5, -5)).toBeUndefined();
});
