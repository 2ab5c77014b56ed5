/*
 * Tests that the rows below an element in the tree keep in step with the page: paging of long
 * lists, children fetched on opening, batches of changes, the selection, and trees that are hidden
 * meanwhile. Each test opens a tree on some markup, changes the page or plays the backend's part,
 * and compares the rows. Changes reach the rows in a later batch; calling _updateModifiedNodes
 * applies them at once, so that a test need not wait.
 */
import { expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { openTree, partOf, textOf } from './testing.ts';

const longList = `<ul>${'<li></li>'.repeat(1200)}</ul>`;
const item = (position: number) => `li:nth-child(${position})`;

test('a long list is paged, and its rows follow the page without pushing one out', () => {
  const { page, tree, listed, row } = openTree(longList);
  const state = () => {
    tree._updateModifiedNodes();
    const rows = listed('ul');
    // Two of the rows stand for no child: the button and the closing tag.
    return [rows.length - 2, ...rows.slice(-2)];
  };
  expect(state()).toEqual([500, 'Show All Nodes (700 More)', '</ul>']);
  // A removed row is not replaced from behind the button: 1199 children now, of which 500 would
  // fill the limit, leave 699.
  page.remove(item(3));
  expect(state()).toEqual([500, 'Show All Nodes (699 More)', '</ul>']);
  // The new item goes in behind item 10 and so has index 10. It raises the limit to 501 instead of
  // pushing the last row behind the button.
  page.insert('ul', '<li id="new"></li>', item(10));
  expect(state()).toEqual([501, 'Show All Nodes (699 More)', '</ul>']);
  expect(listed('ul')[10]).toBe('<li id="new"></li>');
  // Asking for the row of item 800 raises the limit to 800 and makes the rows before it as well.
  expect(row(item(800)).node).toBe(page.node(item(800)));
  expect(state()).toEqual([800, 'Show All Nodes (400 More)', '</ul>']);
});

test('"Show All Nodes" keeps the rows that are there, whatever the page does meanwhile', async () => {
  const { page, tree, row } = openTree(`<ul>${'<li></li>'.repeat(3000)}</ul>`);
  const [list, first] = [row('ul'), row('li')];
  // Index 500 is the button, right after the first 500 items. The rest is added in slices, so the
  // two changes below fall into the middle of that work.
  partOf(list.children[500], 'button').click();
  page.remove(item(2));
  page.insert('ul', '<li id="new"></li>', item(2500));
  await expect.poll(() => tree.element.querySelector('button')).toBeNull();
  tree._updateModifiedNodes();
  expect(list.children[0]).toBe(first);
  // The list itself comes last because the closing tag's row represents it too. Comparing the
  // positions with 0, 1, 2 and so on finds missing, doubled and misplaced rows alike.
  const nodes = [...page.node('ul').children()!, page.node('ul')];
  expect(list.children.map(child => nodes.indexOf(child.representedObject as never))).toEqual([
    ...nodes.keys(),
  ]);
});

test('children are asked for once, when their row is opened', () => {
  // At this depth the list arrives without its item, so opening its row has to ask for it.
  const { backend, page, listed } = openTree('<ul><li></li></ul>', { depth: 3 });
  expect(listed('ul')).toEqual([]);
  expect(backend.sent('DOM.requestChildNodes')).toHaveLength(1);
  page.answerChildRequests();
  expect(listed('ul')).toEqual(['<li></li>', '</ul>']);
});

test('a row whose children are refused closes, and asks when it is opened the next time', () => {
  const { backend, page, listed, row } = openTree('<ol><li></li></ol>', { depth: 3 });
  const textsBelow = (selector: string) => row(selector).children.map(textOf);
  listed('ol');
  backend.refuse('DOM.requestChildNodes', 'No');
  // The refusal closes the row without asking again by itself; a new request waits for the next
  // opening.
  expect(backend.sent('DOM.requestChildNodes')).toEqual([]);
  expect([row('ol').expanded, textOf(row('ol'))]).toEqual([false, '<ol>…</ol>']);
  listed('ol');
  page.answerChildRequests();
  expect(textsBelow('ol')).toEqual(['<li></li>', '</ol>']);
});

test('the rows come with the nodes, also when the reply behind them is lost', () => {
  const { backend, page, row, listed } = openTree('<ul><li></li></ul>', { depth: 3 });
  expect(listed('ul')).toEqual([]);
  // Only the event that carries the nodes is sent. The request for them stays without its reply.
  backend.report('DOM.setChildNodes', { parentId: page.id('ul'), nodes: page.payload('ul', 1).children });
  expect(row('ul').children.map(textOf)).toEqual(['<li></li>', '</ul>']);
});

test('a branch is opened to its leaves with one command', async () => {
  const { backend, page, tree, row } = openTree('<div><p><b><i><u>deep</u></i></b></p></div>', { depth: 3 });
  row('div').expandRecursively();
  // A depth of -1 asks for the whole subtree, which saves a request for each level.
  expect(backend.sent('DOM.requestChildNodes')).toMatchObject([{ params: { depth: -1 } }]);
  page.answerChildRequests();
  await expect.poll(() => tree.getCachedTreeElement(page.node('u'))?.revealed()).toBe(true);
});

test('a burst of changes is one batch, which comes by itself', async () => {
  const { page, tree, row } = openTree('<p></p>');
  const paragraph = row('p');
  const updated = vi.fn();
  tree.addEventListener('ElementsTreeUpdated', event => updated(event.data));
  for (const value of ['a', 'b', 'c']) page.setAttribute('p', 'id', value);
  // Still the old text, as the batch is yet to come. The three changes concern one node, so the
  // update lists it once.
  expect(textOf(paragraph)).toBe('<p></p>');
  await expect.poll(() => textOf(paragraph)).toBe('<p id="c"></p>');
  expect(updated.mock.calls.map(([nodes]) => nodes.length)).toEqual([1]);
});

test('a text moves between its element’s row and one of its own as it comes, grows and shrinks', () => {
  const { page, tree, row, listed, select } = openTree('<p></p>');
  const paragraph = row('p');
  const state = () => {
    tree._updateModifiedNodes();
    return [textOf(paragraph), paragraph.hasChildren];
  };
  const text = page.insert('p', 'one');
  expect(state()).toEqual(['<p>one</p>', false]);
  page.setText(text, 'two');
  expect(state()).toEqual(['<p>two</p>', false]);
  // A long text gets a row of its own, and the element's row shows an ellipsis and can be opened.
  page.setText(text, 'x'.repeat(100));
  expect(state()).toEqual(['<p>…</p>', true]);
  // The text's row is selected when the shorter text moves back into the element's row. The
  // selection has to pass to the paragraph, or it would stay on a row that is gone.
  select(text);
  page.setText(text, 'three');
  expect(state()).toEqual(['<p>three</p>', false]);
  expect([tree.selectedTreeElement === paragraph, paragraph.children]).toEqual([true, []]);
  // Beside a second child even a short text is listed in a row of its own.
  page.insert('p', '<b></b>', text);
  state();
  expect(listed('p')).toEqual(['"three"', '<b></b>', '</p>']);
});

test('a new child count brings the triangle at once', () => {
  const { backend, page, row } = openTree('<p></p>', { depth: 3 });
  const paragraph = row('p');
  backend.report('DOM.childNodeCountUpdated', { nodeId: page.id('p'), childNodeCount: 3 });
  // No batch is run here: the count alone changes the row, before any of the three children is
  // known.
  expect([textOf(paragraph), paragraph.hasChildren]).toEqual(['<p>…</p>', true]);
});

// Covers two kinds of closed branch: the ul is open inside a closed div, and the ol was never
// opened. Neither gets new rows, yet a row made earlier still takes its new attribute.
test('changes in a closed branch make no rows until it is opened', () => {
  const { page, tree, row } = openTree('<div><ul><li></li></ul></div><ol><li></li></ol>');
  const hiddenRow = row('ul li');
  row('div').collapse();
  page.setAttribute('ul li', 'class', 'old');
  const count = tree.element.querySelectorAll('li').length;
  page.insert('ul', '<li id="a"></li>');
  page.insert('ol', '<li id="b"></li>');
  page.setAttribute('#b', 'class', 'c');
  tree._updateModifiedNodes();
  expect(tree.element.querySelectorAll('li')).toHaveLength(count);
  row('div').expand();
  expect(tree.getCachedTreeElement(page.node('#a'))?.revealed()).toBe(true);
  expect(textOf(hiddenRow)).toBe('<li class="old"></li>');
});

test('when the page removes the selected node, its parent is selected and the focus stays', () => {
  const { page, tree, select } = openTree('<ul><li><b></b></li><li></li></ul>');
  // The field lies outside the tree, so selecting the parent must not draw the focus to it. The
  // selection goes to the list, not to the second item.
  select('b');
  const field = createChild(tree.element.parentElement!, 'input');
  field.focus();
  page.remove('li');
  tree._updateModifiedNodes();
  expect(tree.selectedDOMNode()?.nodeName()).toBe('UL');
  expect(document.activeElement).toBe(field);
});

test.for([
  ['a few', 1],
  ['more than are recorded', 1100],
] as const)('a hidden tree catches up on changes when it is shown: %s', ([, count]) => {
  const { backend, page, tree, select, listed } = openTree('<ul><li><b></b></li></ul>');
  select('b');
  tree.setVisible(false);
  // Each round adds an item and removes it again, which leaves the list as it was but adds to the
  // changes the tree has to catch up on.
  for (let index = 0; index < count; index++) page.remove(page.insert('ul', '<li></li>'));
  page.remove('li');
  page.insert('ul', '<li id="new"></li>');
  backend.commands.length = 0;
  tree.setVisible(true);
  expect(tree.selectedDOMNode()?.nodeName()).toBe('UL');
  expect(listed('ul')).toEqual(['<li id="new"></li>', '</ul>']);
});

test('rows that were made anew while the tree was hidden are filled when it is shown', () => {
  const { page, tree, row } = openTree('<ul><li></li></ul>');
  row('li');
  tree.setVisible(false);
  // New rows ask for no children while the tree is hidden, so showing it has to make up for that.
  tree.update();
  tree.setVisible(true);
  expect(tree.getCachedTreeElement(page.node('li'))?.revealed()).toBe(true);
});

test('a new document empties the selection first; an updater that is disposed of follows nothing', () => {
  const { backend, page, tree, updater, select } = openTree('<p></p>');
  select('p');
  const changed = vi.fn();
  tree.addEventListener('SelectedNodeChanged', event => changed(event.data));
  backend.report('DOM.documentUpdated');
  // Listeners hear of the loss exactly once, with undefined as the selected node.
  expect([tree.children, changed.mock.calls]).toEqual([[], [[undefined]]]);
  updater.dispose();
  // The updater is disposed of by now, so the newly loaded document brings no rows.
  page.load();
  expect(tree.children).toEqual([]);
});
