/*
 * Exercises whole grids in a browser page: which rows get elements, where the view stands after
 * rows come, go or are sorted, and how selections, keys and sortable columns behave. Many tests
 * fill a list of NumberNode rows with showNumbers, change or scroll it, let frames pass with
 * settle, and ask topRow what is really on the screen. Rows have a fixed height, so an expected
 * offset is the index times that height. The filter in NumberNode.hidden and the document's
 * selection outlive a test: showNumbers resets the first, and several tests that select text clear
 * the second.
 */
import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { selectedTable } from '../../ui/text/selected-table.ts';
import { selectedText } from '../../ui/text/selected-text.ts';
import { View } from '../../ui/view/view.ts';
import { DataGrid } from './data-grid.ts';
import { DataGridNode } from './data-grid-node.ts';
import { compareByKey } from './rows/row-order.ts';
import { nextFrame, pressKey, showGrid, textsOf } from './testing.ts';

/**
 * A row whose sort key and filter a test can change. It logs when its element comes and goes, and
 * writes 'too early' if a hook runs before the element is in the page, or while the row still has
 * one.
 */
class NumberNode extends DataGridNode {
  static hidden = (_number: number): boolean => false;
  readonly log: string[] = [];

  /**
   * The number is held twice: the field is the sort key, while the copy in data is what the cell
   * shows. Assigning the field moves a row at the next sort without changing its text.
   */
  constructor(public number: number) {
    super({ number });
  }

  override isFilteredOut(): boolean {
    return NumberNode.hidden(this.number);
  }

  override wasAttached(): void {
    this.log.push(this.element?.isConnected ? 'attached' : 'too early');
  }

  override wasDetached(): void {
    this.log.push(this.element ? 'too early' : 'detached');
  }
}

const byNumber = compareByKey<NumberNode>(node => node.number);

/** Ten rows of 20 px are in view. */
function showNumbers(numbers: number[]): { grid: DataGrid; nodes: NumberNode[] } {
  NumberNode.hidden = () => false;
  const grid = new DataGrid([{ id: 'number', title: 'Number', sortable: true }]);
  grid.rowHeight = 20;
  showGrid(grid);
  const nodes = numbers.map(number => new NumberNode(number));
  for (const node of nodes) grid.rootNode.appendChild(node);
  return { grid, nodes };
}

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index);

async function settle(): Promise<void> {
  // Scroll events arrive with a frame, and the drawing they cause may fall into a later one, so
  // several are waited for.
  for (let frame = 0; frame < 6; ++frame) await nextFrame();
}

/** The row at the upper edge of the view, as a person sees it. */
function topRow(grid: DataGrid): string | undefined {
  const { left, top } = grid.scrollContainer.getBoundingClientRect();
  return document.elementFromPoint(left + 5, top + 2)?.closest('td')?.textContent ?? undefined;
}

test('the page holds the rows near the view, and the scroll bar tells of all', async () => {
  const { grid, nodes } = showNumbers(upTo(5000));
  await settle();
  expect(grid.scrollContainer.scrollHeight).toBe(100_000);
  expect(grid.dataTableBody.rows.length).toBeLessThan(60);
  expect(nodes[4].element!.offsetHeight).toBe(20);
  expect(nodes[100].element).toBeUndefined();

  grid.scrollContainer.scrollTop = 50_000;
  await settle();
  expect(topRow(grid)).toBe('2500');
  expect(grid.dataTableBody.rows.length).toBeLessThan(60);
  expect(nodes[4].log).toEqual(['attached', 'detached']);
  expect(nodes[2500].log).toEqual(['attached']);

  nodes[4900].reveal();
  expect(nodes[4900].element!.getBoundingClientRect().bottom).toBeCloseTo(
    grid.scrollContainer.getBoundingClientRect().bottom,
    0,
  );
});

test('rows above the view come and go without moving it', async () => {
  const { grid, nodes } = showNumbers(upTo(1000).map(number => 10 * number));
  grid.sortNodes(byNumber);
  await settle();
  grid.scrollContainer.scrollTop = 4000;
  await settle();
  expect(topRow(grid)).toBe('2000');

  const added = [5, 15, 9995].map(number => new NumberNode(number));
  for (const node of added) grid.rootNode.appendChild(node);
  grid.sortNodes(byNumber, false, added);
  grid.rootNode.removeChild(nodes[3]);
  await settle();
  expect(topRow(grid)).toBe('2000');
  // 5 and 15 came in above the view and 30 went, which is one row more: 4000 + 20. 9995 lies below
  // the view and does not count.
  expect(grid.scrollContainer.scrollTop).toBe(4020);

  // So many at once that the whole list is sorted. The topmost row in view goes up with them, and the one below it stays.
  const burst = upTo(500).map(number => new NumberNode(number));
  for (const node of burst) grid.rootNode.appendChild(node);
  nodes[200].number = 5;
  grid.sortNodes(byNumber, false, [...burst, nodes[200]]);
  await settle();
  // 500 new rows above shift the offset by 500 × 20. Row 2010, now at index 702, stays second in
  // view, so index 701 is at the top, and with 2000 gone upwards that is 1990.
  expect(grid.scrollContainer.scrollTop).toBe(14_020);
  expect(topRow(grid)).toBe('1990');

  // Every row is new, as with a snapshot: the offset stays.
  grid.rootNode.removeChildren();
  for (const number of upTo(1000)) grid.rootNode.appendChild(new NumberNode(number));
  await settle();
  expect(grid.scrollContainer.scrollTop).toBe(14_020);
  expect(topRow(grid)).toBe('701');
});

test('following the end, and only when it was in view', async () => {
  const { grid } = showNumbers(upTo(100));
  await settle();
  expect(grid.isScrolledToLastRow()).toBe(false);
  grid.scrollToLastRow();
  expect(grid.isScrolledToLastRow()).toBe(true);
  const { style } = grid.element.parentElement!;
  style.height = '150px';
  grid.onResize();
  expect(grid.isScrolledToLastRow()).toBe(true);
  grid.rootNode.appendChild(new NumberNode(100));
  // The new last row lies below the view, so the grid no longer counts as being at its end, and
  // the resize that follows must not pull the view down.
  expect(grid.isScrolledToLastRow()).toBe(false);
  style.height = '100px';
  grid.onResize();
  expect(grid.isScrolledToLastRow()).toBe(false);
});

test('whoever scrolls away from the end is not pulled back by rows that came in the same frame', async () => {
  const { grid } = showNumbers(upTo(100));
  grid.scrollToLastRow();
  await settle();
  grid.rootNode.appendChild(new NumberNode(100));
  grid.scrollToLastRow();
  // This comes after the request to follow, within the same frame. The later scrolling wins, and
  // 1000 / 20 gives row 50.
  grid.scrollContainer.scrollTop = 1000;
  await settle();
  expect(topRow(grid)).toBe('50');
});

/**
 * Four cases: two ways to hide the grid, each with the view at the end and at the start. The
 * function in an entry hides the grid and returns another that shows it again.
 */
const hidden: [string, boolean, (grid: DataGrid) => () => void][] = [true, false].flatMap(isAtEnd => [
  [
    'detached',
    isAtEnd,
    grid => {
      const parent = grid.element.parentElement!;
      grid.detach();
      return () => grid.show(parent);
    },
  ],
  [
    'in something that is not displayed',
    isAtEnd,
    () => {
      document.body.style.display = 'none';
      return () => document.body.style.removeProperty('display');
    },
  ],
]);

test.each(hidden)('%s, at the end: %s, also for what comes meanwhile', async (_how, isAtEnd, hide) => {
  const { grid } = showNumbers(upTo(100));
  if (isAtEnd) grid.scrollToLastRow();
  await settle();
  const showAgain = hide(grid);
  await settle();
  for (const number of upTo(50)) {
    // Asked before the row is added, because afterwards the end would be the new row, which is out
    // of view. The answer has to hold while the grid is hidden, too.
    const follows = grid.isScrolledToLastRow();
    grid.rootNode.appendChild(new NumberNode(number));
    if (follows) grid.scrollToLastRow();
    if (number === 20) await settle();
  }
  showAgain();
  await settle();
  expect(grid.isScrolledToLastRow()).toBe(isAtEnd);
  // Of 150 rows ten are in view, so index 140 is at the top. The first 100 are the old ones: 140 -
  // 100 = 40.
  expect(topRow(grid)).toBe(isAtEnd ? '40' : '0');
});

test('sorting places what changed, and equal rows stay in place', async () => {
  // 37 and 200 have no common factor, so each number from 0 to 199 occurs twice, 200 places apart.
  // That gives a shuffled list with equal pairs.
  const numbers = upTo(400).map(number => (number * 37) % 200);
  const { grid, nodes } = showNumbers(numbers);
  const order = () => [...grid.displayedNodes()].map(node => (node as NumberNode).number);
  const linked = () => {
    const found: number[] = [];
    for (let node = grid.rows.first; node; node = node.nextSibling) found.push((node as NumberNode).number);
    return found;
  };
  const sorted = (list: number[]) => [...list].sort((a, b) => a - b);

  grid.sortNodes(byNumber);
  expect(order()).toEqual(sorted(numbers));
  expect(linked()).toEqual(order());
  expect(grid.rootNode.children).toEqual(nodes);

  const added = [250, 3, 7].map(number => new NumberNode(number));
  for (const node of added) grid.rootNode.appendChild(node);
  expect(order().slice(-3)).toEqual([250, 3, 7]);
  nodes[5].number = 199;
  nodes[6].number = -1;
  const before = [...grid.rows].filter(node => (node as NumberNode).number === 50);
  // before[0] is named as changed though its number is still 50. It must land in front of its
  // equal again, which the comparison with before checks.
  grid.sortNodes(byNumber, false, [...added, nodes[5], nodes[6], before[0]]);
  expect(order()).toEqual(sorted(order()));
  expect(linked()).toEqual(order());
  expect([...grid.rows].filter(node => (node as NumberNode).number === 50)).toEqual(before);

  // Another direction sorts all, whatever is said to have changed.
  grid.sortNodes(byNumber, true, []);
  expect(order()).toEqual(sorted(order()).reverse());

  // The number field stays 133, which would put the row in the middle. The summaryRow entry in its
  // data sends it to the end.
  nodes[9].data = { summaryRow: true };
  grid.sortNodes(byNumber);
  expect(grid.rows.last).toBe(nodes[9]);
});

test('a filtered-out row has no element, no height, and no stop for the keys', async () => {
  const { grid, nodes } = showNumbers(upTo(100));
  NumberNode.hidden = number => number % 2 === 1;
  grid.updateFilter();
  await settle();
  expect(textsOf(grid, 'number').slice(0, 3)).toEqual(['0', '2', '4']);
  expect(grid.scrollContainer.scrollHeight).toBe(1000);

  grid.element.focus();
  nodes[0].select();
  // pressKey tells whether the key was left to the browser: true here, because no row lies above
  // the first.
  expect(pressKey('ArrowUp')).toBe(true);
  expect(pressKey('ArrowDown')).toBe(false);
  expect(grid.selectedNode).toBe(nodes[2]);
  nodes[98].revealAndSelect();
  expect(pressKey('ArrowDown')).toBe(true);
  expect(grid.selectedNode).toBe(nodes[98]);
});

test('what a person holds stays: the focus, a selection, and rows that did not change', async () => {
  const { grid, nodes } = showNumbers(upTo(1000));
  grid.sortNodes(byNumber);
  await settle();
  const text = nodes[3].element!.cells[0];
  await userEvent.dblClick(page.getByText('3', { exact: true }), { position: { x: 3, y: 5 } });
  grid.scrollContainer.scrollTop = 10_000;
  await settle();
  expect(text.isConnected).toBe(true);
  expect(topRow(grid)).toBe('500');
  // The selection keeps row 3 in the page, 497 rows away from the top of the view. The rows before
  // it, those between it and the view, and those below the view make three gaps, each with a
  // spacer.
  expect(grid.dataTableBody.querySelectorAll('.spacer')).toHaveLength(3);

  grid.scrollContainer.scrollTop = 0;
  await settle();
  nodes[1].number = 7.5;
  nodes[6].number = 0.5;
  grid.sortNodes(byNumber, false, [nodes[1], nodes[6]]);
  await settle();
  // The keys 7.5 and 0.5 move the two rows, while their cells keep the old 1 and 6. The selection
  // in row 3, between them, has to outlast this.
  expect(textsOf(grid, 'number').slice(0, 9)).toEqual(['0', '6', '2', '3', '4', '5', '7', '1', '8']);
  expect(getSelection()!.toString()).toBe('3');
  getSelection()!.removeAllRanges();
});

test('a selection spans the rows between its ends, whichever of them come and go', async () => {
  const { grid, nodes } = showNumbers(upTo(1000));
  await settle();
  await userEvent.dblClick(page.getByText('3', { exact: true }), { position: { x: 3, y: 5 } });
  grid.scrollContainer.scrollTop = 10_000;
  await settle();
  const spanned = () => selectedText().split('\n').map(Number);
  // Offset 2 in the text 502 ends the selection after 50, hence the odd last number expected
  // below. Most rows in between have no element, so the copied text can't come from the page
  // alone.
  getSelection()!.extend(nodes[502].element!.cells[0].querySelector('div')!.firstChild!, 2);
  expect(spanned()).toEqual([...upTo(502).slice(3), 50]);
  expect(grid.dataTableBody.querySelectorAll('.revealed').length).toBeLessThan(100);

  // The oldest rows leave one by one, and the selection begins in the first one that stays.
  for (const node of nodes.slice(0, 100)) grid.rootNode.removeChild(node);
  await settle();
  expect(spanned()).toEqual([...upTo(502).slice(100), 50]);
  NumberNode.hidden = number => number % 10 !== 5;
  grid.updateFilter();
  await settle();
  // The rows at both ends, 100 and 502, are filtered out now, so the selection shrinks to whole
  // rows, from 105 to 495.
  expect(spanned()).toEqual(upTo(502).filter(number => number > 100 && number % 10 === 5));

  // All that was selected goes, though rows above and below stay.
  for (const node of nodes.slice(101, 510)) grid.rootNode.removeChild(node);
  await settle();
  expect(selectedText()).toBe('');
});

test('Shift and a click select from the latest click on, however far the list was scrolled', async () => {
  const { grid, nodes } = showNumbers(upTo(1000));
  await settle();
  // The click sets the place in front of the 3 from which the Shift click extends later, though
  // the row is far out of view by then.
  await userEvent.click(page.getByText('3', { exact: true }), { position: { x: 1, y: 5 } });
  grid.scrollContainer.scrollTop = 10_000;
  await settle();
  await userEvent.keyboard('{Shift>}');
  await userEvent.click(nodes[503].element!.cells[0], { position: { x: 60, y: 5 } });
  await userEvent.keyboard('{/Shift}');
  expect(selectedText().split('\n').map(Number)).toEqual(upTo(504).slice(3));
  getSelection()!.removeAllRanges();
});

test('a row that changes stays selected, with its new text', async () => {
  const rows = ['a', 'b', 'c'].map(key => new DataGridNode({ key, value: '1' }));
  const grid = new DataGrid([{ id: 'key' }, { id: 'value' }]);
  for (const row of rows) grid.rootNode.appendChild(row);
  showGrid(grid);
  grid.writePage();
  const textIn = (row: DataGridNode, column: number) =>
    row.element!.cells[column].querySelector('div')!.firstChild!;
  const [first, , last] = rows;
  // Upwards, as a person may drag.
  getSelection()!.setBaseAndExtent(textIn(last, 1), 1, textIn(first, 0), 0);
  // A drag would send this event by itself; a selection set by script does not.
  first.element!.dispatchEvent(new Event('selectstart', { bubbles: true }));
  last.data = { key: 'c', value: '1234' };
  first.data = { key: 'a', value: '5' };
  // The selection ended behind the last character of 1 and now ends behind that of 1234. Redrawing
  // replaces the text nodes, so it must be set on the new ones, and still run upwards.
  expect(selectedText()).toBe('a\t5\nb\t1\nc\t1234');
  expect(getSelection()!.focusNode).toBe(textIn(first, 0));

  // A selection inside the key cell must not spread to the value that changes beside it.
  getSelection()!.setBaseAndExtent(textIn(last, 0), 0, textIn(last, 0), 1);
  last.data = { key: 'c', value: '5678' };
  expect(selectedText()).toBe('c');
  getSelection()!.removeAllRanges();
});

test('a spreadsheet gets cells with line breaks or tabs as a table, and all others as text', () => {
  const copiedTable = (...values: string[]) => {
    const grid = DataGrid.createSortableDataGrid(['id', 'note'], values)!;
    showGrid(grid);
    grid.writePage();
    getSelection()!.selectAllChildren(grid.dataTableBody);
    return selectedTable();
  };
  const withoutStyles = (markup?: string) => markup?.replace(/ style="[^"]*"/g, '');
  expect(withoutStyles(copiedTable('1', 'a\r\nb\tc', '2', '<d>'))).toBe(
    '<table><tbody><tr><td>1</td><td>a<br>b\tc</td></tr><tr><td>2</td><td>&lt;d&gt;</td></tr></tbody></table>',
  );
  expect(copiedTable('1', 'a b')).toBeUndefined();

  const pasted = document.createElement('div');
  pasted.innerHTML = copiedTable('1', '{\n  "a": "b   c"\n}')!;
  document.body.appendChild(pasted);
  const cell = pasted.querySelectorAll('td')[1];
  // The line breaks have become br elements, which textContent does not show. The run of spaces is
  // still there, and pre-wrap keeps it visible where the table is pasted.
  expect([cell.textContent, getComputedStyle(cell).whiteSpace]).toEqual(['{  "a": "b   c"}', 'pre-wrap']);
  getSelection()!.removeAllRanges();
});

test('keys scroll the list as soon as the grid has the focus, be there a selected row or not', async () => {
  const { grid, nodes } = showNumbers(upTo(1000));
  await settle();
  for (const select of [() => {}, () => nodes[0].select()]) {
    select();
    grid.element.focus();
    await userEvent.keyboard('{End}');
    // The driver sends real keys, and the scrolling they start may take some frames, so the result
    // is polled for.
    await expect.poll(() => grid.isScrolledToLastRow()).toBe(true);
    await userEvent.keyboard('{Home}');
    await expect.poll(() => grid.scrollContainer.scrollTop).toBe(0);
  }
});

test('the keys for the end lead to the last row at once, also to one that came with them', async () => {
  const { grid } = showNumbers(upTo(100));
  await settle();
  grid.element.focus();
  for (const init of [{}, { ctrlKey: true }]) {
    grid.scrollContainer.scrollTop = 0;
    await settle();
    const last = new NumberNode(1000);
    grid.rootNode.appendChild(last);
    // The new row has not been drawn when the key comes. Its lower edge must still meet that of
    // the view as soon as asking for its element writes the page.
    expect(pressKey('End', init)).toBe(false);
    const { bottom } = grid.scrollContainer.getBoundingClientRect();
    expect(last.element!.getBoundingClientRect().bottom).toBeCloseTo(bottom, 0);
  }
  expect(pressKey('End', { shiftKey: true })).toBe(true);
  grid.rootNode.removeChildren();
  grid.writePage();
  // What lies around a short list may scroll.
  expect(pressKey('End')).toBe(true);
});

test('the key for the start leads to the first row at once, also to one that comes right after it', async () => {
  const { grid } = showNumbers(upTo(100));
  await settle();
  grid.element.focus();
  grid.scrollContainer.scrollTop = 1000;
  await settle();
  expect(pressKey('Home')).toBe(false);
  // A row added above the view would otherwise push the offset on by 20 to keep the view still.
  // Right after Home the start is what counts, so the offset stays 0.
  grid.rootNode.insertChild(new NumberNode(1000), 0);
  await settle();
  expect(grid.scrollContainer.scrollTop).toBe(0);
});

test('where nothing is selected, the down key begins at the first row in view that can be', async () => {
  const { grid, nodes } = showNumbers(upTo(1000));
  nodes[500].selectable = false;
  await settle();
  grid.element.focus();
  grid.scrollContainer.scrollTop = 10_000;
  await settle();
  await userEvent.keyboard('{ArrowDown}');
  // 10,000 / 20 makes row 500 the first in view. It can't be selected, so the key goes on to 501.
  expect(grid.selectedNode).toBe(nodes[501]);
});

test('the arrow keys go on from where the selected row was removed', async () => {
  const { grid, nodes } = showNumbers(upTo(10));
  await settle();
  grid.element.focus();
  // Selects the first of the given rows, then removes them in turn. The remembered gap has to
  // widen as its neighbours go, though nothing is selected any more by then.
  const press = (key: string, removed: number[]) => {
    nodes[removed[0]].select();
    for (const number of removed) grid.rootNode.removeChild(nodes[number]);
    pressKey(key);
    return nodes.indexOf(grid.selectedNode as NumberNode);
  };
  expect(press('ArrowDown', [4, 5])).toBe(6);
  expect(press('ArrowUp', [6, 7])).toBe(3);
  // With no row left on the key's side of the gap, the nearest on the other side is taken: 1 after
  // the loss of 0, and at the end 3, because 4 to 7 have gone before 8.
  expect(press('ArrowUp', [0])).toBe(1);
  expect(press('ArrowUp', [9])).toBe(8);
  expect(press('ArrowDown', [8])).toBe(3);
});

test('a row that fails to draw itself does not keep the others from it', async () => {
  const { grid, nodes } = showNumbers(upTo(3));
  nodes[1].createCells = () => {
    throw new Error('no cells');
  };
  // Keeps the report from failing the run, and counts it: one within six frames, so the broken row
  // is not reported anew with each of them.
  const report = vi.spyOn(globalThis, 'reportError').mockImplementation(() => {});
  await settle();
  expect(report).toHaveBeenCalledExactlyOnceWith(new Error('no cells'));
  report.mockRestore();
  expect(textsOf(grid, 'number')).toEqual(['0', '2']);
});

test('a hidden grid draws nothing, and comes back at its place', async () => {
  const { grid, nodes } = showNumbers(upTo(500));
  await settle();
  grid.scrollContainer.scrollTop = 4000;
  await settle();
  const parent = grid.element.parentElement!;
  grid.detach();
  const late = new NumberNode(500);
  grid.rootNode.appendChild(late);
  // Asking for the element writes the page, but a detached grid gives its rows none. Showing it
  // draws at once, without waiting for a frame, at 4000 / 20 = 200.
  expect(nodes[200].element).toBeUndefined();
  grid.show(parent);
  expect(nodes[200].element?.isConnected).toBe(true);
  expect(topRow(grid)).toBe('200');
  late.reveal();
  expect(late.element?.isConnected).toBe(true);
});

test('a row that is revealed while the view around the grid is being shown comes into view', async () => {
  const { grid, nodes } = showNumbers(upTo(500));
  grid.scrollToLastRow();
  await settle();
  const panel = new View();
  panel.element.style.cssText = 'display: flex; flex: 1';
  grid.show(panel.element);
  // The hook runs in the midst of showing, when the grid still has its end to return to. The
  // reveal must win, and coming from below it puts row 300 at the upper edge.
  panel.wasShown = () => nodes[300].revealAndSelect();
  showGrid(panel);
  await settle();
  expect(grid.selectedNode).toBe(nodes[300]);
  expect(topRow(grid)).toBe('300');
});

test.each(['old', 'new'])('a row moves to another grid within a frame; the %s one writes first', first => {
  const { grid, nodes } = showNumbers(upTo(3));
  const other = new DataGrid([{ id: 'number' }, { id: 'more' }]);
  other.show(grid.element.parentElement!);
  grid.writePage();
  other.rootNode.appendChild(nodes[1]);
  // When the new grid writes first, the old one has not yet cleared the row away. Either order
  // must end with a single element that has the new grid's two columns.
  for (const each of first === 'old' ? [grid, other] : [other, grid]) each.writePage();
  expect([textsOf(grid, 'number'), textsOf(other, 'number')]).toEqual([['0', '2'], ['1']]);
  expect(textsOf(other, 'more')).toEqual(['']);
  // Attached twice, detached once.
  expect(nodes[1].log).toHaveLength(3);
});

test('the root populates again, and shows its children in their own order until the next sort', () => {
  const { grid } = showNumbers([3, 1, 2, ...upTo(20).map(number => 10 + number)]);
  const root = grid.rootNode;
  grid.sortNodes(byNumber);
  root.populate = () => root.insertChild(new NumberNode(7), 1);
  root.shouldRefreshChildren = true;
  grid.writePage();
  expect(textsOf(grid, 'number').slice(0, 5)).toEqual(['3', '7', '1', '2', '10']);
  expect(root.children.map(node => node.nextSibling)).toEqual([...root.children.slice(1), undefined]);
  // Nothing is named as changed, yet the whole list is sorted, because the refresh has undone the
  // earlier order.
  grid.sortNodes(byNumber, false, []);
  grid.writePage();
  expect(textsOf(grid, 'number').slice(0, 5)).toEqual(['1', '2', '3', '7', '10']);
});

describe('a list that is higher than a browser can scroll', () => {
  const count = 500_000;

  /** Two rows are in view, of 50 million pixels. */
  async function showHighList() {
    const shown = showNumbers(upTo(count));
    shown.grid.rowHeight = 100;
    await settle();
    return { ...shown, scroller: shown.grid.scrollContainer };
  }

  test('the scroll bar spans it, its end is followed, and it comes back at its place', async () => {
    const { grid, scroller } = await showHighList();
    await userEvent.dblClick(page.getByText('1', { exact: true }), { position: { x: 3, y: 5 } });
    scroller.scrollTop = scroller.scrollHeight / 2;
    await settle();
    const middle = topRow(grid);
    // Three digits allow a deviation of 0.0005, which is 250 of the 500,000 rows, so the middle
    // need not be met to the row.
    expect(Number(middle) / count).toBeCloseTo(0.5, 3);
    expect(getSelection()!.toString()).toBe('1');
    getSelection()!.removeAllRanges();

    const parent = grid.element.parentElement!;
    grid.detach();
    grid.show(parent);
    for (const number of upTo(50_000)) grid.rootNode.appendChild(new NumberNode(count + number));
    await settle();
    expect(topRow(grid)).toBe(middle);

    scroller.scrollTop = scroller.scrollHeight;
    await settle();
    expect(topRow(grid)).toBe('549998');
    for (const number of [550_000, 550_001, 550_002]) {
      expect(grid.isScrolledToLastRow()).toBe(true);
      grid.rootNode.appendChild(new NumberNode(number));
      expect(grid.isScrolledToLastRow()).toBe(false);
      grid.scrollToLastRow();
      grid.writePage();
      expect(topRow(grid)).toBe(String(number - 1));
    }

    grid.rowHeight = 15;
    await settle();
    // The height is the plain product at 15 px a row; 550,003 counts the 50,000 rows added at once
    // and the three that came singly.
    expect(scroller.scrollHeight).toBe(15 * 550_003);
    expect(grid.rows.last!.element?.isConnected).toBe(true);
  });

  test('wheel and keys move by rows, also across the places where the scroller is set right', async () => {
    const { grid, nodes, scroller } = await showHighList();
    nodes[400_001].revealAndSelect();
    // Revealed from above, row 400,001 sits at the lower edge with one row over it. 300 steps down
    // then move the top by 300 rows.
    expect(topRow(grid)).toBe('400000');
    grid.element.focus();
    for (const _ of upTo(300)) pressKey('ArrowDown');
    expect(topRow(grid)).toBe('400300');

    nodes[900].reveal();
    // Else the driver looks for it by its text, which changes as rows are filled in.
    scroller.dataset.testid = 'scroller';
    const target = page.getByTestId('scroller');
    await userEvent.hover(target);
    // 10,000 px are 100 rows of 100 px, so nine turns of the wheel lead from 900 to the first row,
    // where the scroller's own offset has to be 0 as well.
    for (let row = 800; row >= 0; row -= 100) {
      await userEvent.wheel(target, { delta: { y: -10_000 } });
      await expect.poll(() => topRow(grid)).toBe(String(row));
    }
    expect(scroller.scrollTop).toBe(0);
  });
});

test('header clicks mark the order and leave the sorting to the owner', () => {
  const grid = new DataGrid([{ title: 'a', sortable: true }, { title: 'b', sortable: true }, { title: 'c' }]);
  showGrid(grid);
  const fired: string[] = [];
  grid.addEventListener('SortingChanged', () => fired.push(`${grid.sortColumnIdentifier} ${grid.sortOrder}`));
  expect(grid.isSortOrderAscending()).toBe(true);
  // Columns without an id are known by their index. A third click on the first column returns to
  // ascending, the second column starts ascending, and the last is not sortable, so five clicks
  // give four events.
  for (const column of ['0', '0', '0', '1', '2']) grid.headerTableHeader(column)!.click();
  expect(fired).toEqual(['0 ascending', '0 descending', '0 ascending', '1 ascending']);
});

test('a grid that sorts itself', () => {
  expect(DataGrid.createSortableDataGrid([], [1])).toBeUndefined();
  const grid = DataGrid.createSortableDataGrid(['a', 'bb'], ['10', 'x', '9', 'y', '100'])!;
  grid.renderInline();
  showGrid(grid);
  const element = document.createElement('b');
  element.textContent = ' 30 ';
  expect(textsOf(grid, '1')).toEqual(['x', 'y', '']);
  grid.headerTableHeader('0')!.click();
  grid.writePage();
  expect(textsOf(grid, '0')).toEqual(['9', '10', '100']);
  // The first child is the row of 9 by now, so this grid's sort has reordered children as well.
  // The element's text counts as 30 despite its spaces.
  grid.rootNode.children[0].data = { 0: element };
  grid.headerTableHeader('0')!.click();
  grid.writePage();
  expect(textsOf(grid, '0')).toEqual(['100', ' 30 ', '10']);
  // No number, which its last character tells; that must be seen in one pass.
  const dump = `${'1'.repeat(300_000)}x`;
  grid.rootNode.children[0].data = { 0: dump };
  grid.headerTableHeader('0')!.click();
  grid.writePage();
  // One value that is no number has the column compared as text: the space comes before 1, and 10
  // before 11.
  expect(textsOf(grid, '0')).toEqual([' 30 ', '10', dump]);
});
