/*
 * Rows are driven by real keys, pointer moves and synthetic drags, and checked by the commands
 * that reach a recording backend and by what ends up selected. An edit has three steps that a test
 * plays by hand: a key sends a command, the page reports the change as a removal and an insertion,
 * and the backend answers. Their order is the point of many tests, since the selection must
 * survive whichever comes first. Calling the tree's _updateModifiedNodes applies reported changes
 * at once, and a mocked clock decides whether a key comes too soon after a change.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { longestWait } from '../../foundation/edit-queue.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import type { TreeElement } from '../../ui/tree/tree-element.ts';
import type { ElementsTreeOutline } from './elements-tree-outline.ts';
import { toggleHidden } from './page-functions.ts';
import { openTree, partOf } from './testing.ts';

/**
 * Only #a has a child, so it can be opened, and it offers a drop target inside itself.
 */
const list = '<ul><li id="a"><b></b></li><li id="b"></li><li id="c"></li></ul>';

test('one selection is one event, with the node whose row it is', () => {
  const { page, tree } = openTree('<!DOCTYPE html><p>short</p>');
  const names: (string | undefined)[] = [];
  tree.addEventListener('SelectedNodeChanged', event => names.push(event.data?.nodeName()));
  const text = page.node('p').firstChild;
  // The short text stands in the row of its paragraph, so text, text and P are one selection and
  // give a single 'P'. Clearing the selection is an event without a node, after which P counts as
  // new.
  for (const node of [tree.rootDOMNode, text, text, page.node('p'), undefined, page.node('p')]) {
    tree.selectDOMNode(node);
  }
  expect(names).toEqual(['html', 'P', undefined, 'P']);
});

test('the pointer finds a row from its indentation, and asks for a highlight when the row changes', async () => {
  const { backend, page, tree, row } = openTree(list);
  const item = row('#b').listItemElement!;
  // The position is relative to the tree, 8 pixels below the top of the row, while x = 3 lies in
  // the indentation to the left of its text.
  const y = item.getBoundingClientRect().top - tree.element.getBoundingClientRect().top + 8;
  await userEvent.click(tree.element, { position: { x: 3, y } });
  expect(tree.selectedDOMNode()).toBe(page.node('#b'));
  expect(backend.sent('DOM.highlightNode').at(-1)).toMatchObject({ params: { nodeId: page.id('#b') } });
  // The click has highlighted #b already. With the record emptied, hovering over the same row must
  // add nothing to it.
  backend.commands.length = 0;
  await userEvent.hover(item);
  expect([backend.commands, item.classList.contains('hovered')]).toEqual([[], true]);
  await userEvent.hover(tree.element.parentElement!, { position: { x: 100, y: 390 } });
  expect(backend.commands).toMatchObject([{ method: 'DOM.hideHighlight' }]);

  await userEvent.hover(item);
  backend.commands.length = 0;
  // Hiding the tree forgets the hovered row. Otherwise the next hover over the same row would
  // count as no change and ask for no highlight.
  tree.setVisible(false);
  tree.setVisible(true);
  expect(item.classList.contains('hovered')).toBe(false);
  await userEvent.hover(item, { position: { x: 30, y: 5 } });
  expect(backend.sent('DOM.highlightNode')).toHaveLength(1);
});

// A slash stands for the closing tag. A drop on an opening row puts the node before that one, in
// the same parent; a drop on a closing tag puts it at the end inside, so no insertBeforeNodeId is
// sent. A node cannot go into its own descendant, nor beside the root element.
test.for([
  ['#c', '#a', { targetNodeId: 'ul', insertBeforeNodeId: '#a' }],
  ['#c', '/#a', { targetNodeId: '#a' }],
  ['#a', 'b', undefined],
  ['#a', 'html', undefined],
  ['body', '/head', undefined],
] as const)('dragging %s onto %s', ([from, to, expected]) => {
  const { backend, page, row } = openTree(`<title>t</title>${list}`);
  // Called for their effect: finding a row lists the children above it, and #a and head have a
  // closing row only once their children are listed.
  row('b');
  row('title');
  // dispatchEvent returns false once a listener has prevented the default, which for a dragover
  // means that a drop is accepted here.
  const drag = (type: string, { listItemElement }: TreeElement, clientX = 0) =>
    listItemElement!.dispatchEvent(
      new DragEvent(type, { bubbles: true, cancelable: true, clientX, dataTransfer: new DataTransfer() }),
    );
  const target = to.startsWith('/') ? row(to.slice(1)).closingRow! : row(to);
  drag('dragstart', row(from));
  // A click that slips over the edge of its row.
  expect(drag('dragover', target, 7)).toBe(true);
  // The drag began at 0, so 7 pixels are still a slip and 8 are a drag. From then on it stays one,
  // even with the pointer back at 0 as in the next call.
  drag('dragover', target, 8);
  expect(drag('dragover', target)).toBe(!expected);
  expect(target.listItemElement!.classList.contains('elements-drag-over')).toBe(Boolean(expected));
  drag('drop', target);
  // Turns the selectors into node ids: '#c' onto '#a' gives the ids of #c, ul and #a under their
  // parameter names. An undefined expectation adds nothing, and the result is then not used.
  const ids = Object.entries({ nodeId: from, ...expected }).map(([name, selector]) => [
    name,
    page.id(selector),
  ]);
  expect(backend.sent('DOM.moveTo').map(({ params }) => params)).toEqual(
    expected ? [Object.fromEntries(ids)] : [],
  );
});

test('a dragged row is plain markup for whoever else it is dropped on', () => {
  const { row } = openTree('<a href="/b/c">d</a>');
  // Kept in a variable because the dragstart listener writes to it and the test reads it
  // afterwards.
  const dataTransfer = new DataTransfer();
  row('a').listItemElement!.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }));
  expect(dataTransfer.getData('text/plain')).toBe('<a href="/b/c">d</a>');
});

test('without word wrap the arrow keys leave the tree where it is sideways', async () => {
  // Both rows are far wider than the view. Revealing a row aims at its tag name where it has one,
  // so a long attribute alone gives no cause to scroll sideways.
  const { tree, select } = openTree(`<p title="${'x'.repeat(300)}"></p><b>${'x'.repeat(300)}</b><i></i>`);
  const scroller = tree.element.parentElement!;
  scroller.classList.add('nowrap');
  select('p');
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowDown', 'ArrowLeft']) {
    await userEvent.keyboard(`{${key}}`);
    // The inner callback runs one frame after the outer, so scrolling that a key has put off to
    // the next frame is done before the check.
    await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    // The key is part of the compared value so that a failure tells which one moved the view.
    expect([key, scroller.scrollLeft]).toEqual([key, 0]);
  }
});

test('Ctrl with an arrow moves the node, and what comes back is selected and open; a field keeps its keys', async () => {
  const { backend, page, tree, select } = openTree(list);
  const scroller = tree.element.parentElement!;
  // Captured, so that the shortcut is seen before the focused element handles the key. The input
  // lies in the same scroller, and its keys pass through here too.
  scroller.addEventListener('keydown', event => tree.handleShortcut(event), true);
  select('#a').expand();
  createChild(scroller, 'input').focus();
  await userEvent.keyboard('{Control>}{ArrowDown}{/Control}{F2}');
  tree.element.focus();
  // #a is the first item, so the way up sends nothing. The way down passes #b, which makes #c the
  // node to insert before.
  await userEvent.keyboard('{Control>}{ArrowUp}{ArrowDown}{/Control}');
  expect(backend.sent('DOM.getOuterHTML')).toEqual([]);
  expect(backend.sent('DOM.moveTo')).toMatchObject([{ params: { insertBeforeNodeId: page.id('#c') } }]);
  page.remove('#a');
  page.insert('ul', '<li id="a"><b></b></li>', '#b');
  backend.answer('DOM.moveTo', { nodeId: page.id('#a') });
  expect(tree.selectedDOMNode()).toBe(page.node('#a'));
  // The node that comes back is a new one with a new row. That it is open again comes from the
  // state noted before the edit.
  expect(tree.selectedTreeElement!.expanded).toBe(true);
});

test.for(['the user has chosen', 'a reload has left selected'])(
  'of a node that %s and a key has moved, keys that are pressed again leave the parent alone',
  async origin => {
    const { backend, page, tree, select } = openTree(list);
    tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
    select('#a');
    if (origin.includes('reload')) tree.selectedStandsIn();
    const now = performance.now();
    // The clock stands still from here on, a second later, so the first key is not taken for one
    // that comes too soon after the selection changed.
    vi.spyOn(performance, 'now').mockReturnValue(now + 1000);
    await userEvent.keyboard('{Control>}{ArrowDown}{/Control}');
    page.remove('#a');
    page.insert('ul', '<li id="a"></li>', '#c');
    // Applies the removal before the answer. The row of #a is gone and its successor not yet
    // known, so the selection falls to the parent, which the following keys must not touch.
    tree._updateModifiedNodes();
    expect(tree.selectedDOMNode()).toBe(page.node('ul'));
    const count = backend.commands.length;
    await userEvent.keyboard('{Control>}{ArrowDown}{/Control}{F2}h{ArrowDown}{Delete}');
    expect(backend.commands.slice(count)).toEqual([]);
    // The answer names the successor, which is selected at once; the next Delete is meant for it
    // and goes through although the clock has not moved.
    backend.answer('DOM.moveTo', { nodeId: page.id('#a') });
    await userEvent.keyboard('{Delete}');
    expect(backend.sent('DOM.removeNode')).toMatchObject([{ params: { nodeId: page.id('#a') } }]);
  },
);

test.for([
  ['F2', 'DOM.getOuterHTML'],
  ['Delete', 'DOM.removeNode'],
])(
  '%s before the children are there is for the child to which the arrow keys lead',
  async ([key, method]) => {
    // At this depth the list arrives without its items, so they must be asked for when it is
    // opened.
    const { backend, page, tree, select } = openTree(list, { depth: 3 });
    tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
    select('ul');
    // The first arrow opens the list, the second goes to #a and the third to #b. None of this can
    // happen before the children arrive, so the last key has to wait with them.
    await userEvent.keyboard(`{ArrowRight}{ArrowRight}{ArrowDown}{${key}}`);
    expect(backend.sent(method)).toEqual([]);
    page.answerChildRequests();
    expect(backend.sent(method)).toMatchObject([{ params: { nodeId: page.id('#b') } }]);
    // Ends the wait for an editor, which would take the keys of the next test.
    window.dispatchEvent(new MouseEvent('mousedown'));
  },
);

test('where a page draws a moved node anew before the reply, that one is selected, and the keys work on', async () => {
  const { backend, page, tree, select } = openTree(list);
  tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
  select('#a');
  await userEvent.keyboard('{Control>}{ArrowDown}{/Control}');
  page.remove('#a');
  // Held in a variable because the selector '#a' will soon find another node. The answer below
  // names this one, which is gone by then.
  const moved = page.insert('ul', '<li id="a"></li>', '#b');
  page.remove(moved);
  page.insert('ul', '<li id="a"></li>');
  backend.answer('DOM.moveTo', { nodeId: page.id(moved) });
  expect(tree.selectedDOMNode()).toBe(page.node('#a'));
  // The latest #a was inserted without a node to follow and so stands first; one step down leads
  // to #b.
  await userEvent.keyboard('{ArrowDown}');
  expect(tree.selectedDOMNode()).toBe(page.node('#b'));
});

test('a moved node stays selected when its moves are undone faster than the backend answers', () => {
  const { page, tree, select } = openTree(list);
  select('#c');
  // Returns the function to call when the undo is answered. The second undo begins before the
  // first is answered, so both are under way when the node is replaced again.
  const answerFirst = tree.followUndo();
  page.remove('#c');
  page.insert('ul', '<li id="c"></li>', '#a');
  expect(tree.selectedDOMNode()).toBe(page.node('#c'));
  const answerSecond = tree.followUndo();
  page.remove('#c');
  page.insert('ul', '<li id="c"></li>');
  answerFirst();
  answerSecond();
  expect(tree.selectedDOMNode()).toBe(page.node('#c'));
});

test('an undo keeps its node selected among others of the kind that the page inserts meanwhile', () => {
  const { page, tree, select } = openTree('<ul><li></li><li></li></ul>');
  select('li:last-child');
  const answer = tree.followUndo();
  // The items look alike, so likeness alone cannot tell the restored one from this one, which
  // arrives first and at another place.
  page.insert('ul', '<li></li>');
  page.remove('li:last-child');
  const restored = page.insert('ul', '<li></li>', 'li:last-child');
  answer();
  expect(tree.selectedDOMNode()).toBe(page.node(restored));
});

test('a node that an undo replaces stays selected, also when the phone was asleep before', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { page, tree, select } = openTree(list);
  select('#c');
  const answer = tree.followUndo();
  // Twice the longest wait passes before the page reports anything. The undo must still be
  // followed when the change comes at last.
  vi.advanceTimersByTime(2 * longestWait);
  vi.useRealTimers();
  page.remove('#c');
  page.insert('ul', '<li id="c"></li>', '#a');
  answer();
  expect(tree.selectedDOMNode()).toBe(page.node('#c'));
});

test('Delete selects a neighbour, also when the page tells of it long before it answers; the root element stays', async () => {
  const { backend, page, tree, row, select } = openTree(list);
  select('#b');
  await userEvent.keyboard('{Delete}');
  page.remove('#b');
  backend.answer('DOM.removeNode');
  expect(tree.selectedDOMNode()).toBe(page.node('#a'));

  await userEvent.keyboard('{Backspace}');
  page.remove('#a');
  // Here the row is taken before the answer comes. The answer must then find no row to remove, and
  // leave the two children of the list: #c and its closing tag.
  tree._updateModifiedNodes();
  expect(tree.selectedDOMNode()).toBe(page.node('#c'));
  backend.answer('DOM.removeNode');
  expect([tree.selectedDOMNode(), row('ul').children.length]).toEqual([page.node('#c'), 2]);

  // The parent of the root element is the document, and for such a node no command is sent.
  select('html');
  await userEvent.keyboard('{Delete}');
  expect(backend.sent('DOM.removeNode')).toEqual([]);
});

test.for([
  ['{Delete}', 'DOM.removeNode'],
  ['{Enter}x{Enter}', 'DOM.setAttributesAsText'],
  ['h', 'DOM.resolveNode'],
  ['{F2}', 'DOM.getOuterHTML'],
  ['{Control>}{ArrowUp}{/Control}', 'DOM.moveTo'],
])('%s right after the page has drawn a list anew leaves what is around it alone', async ([keys, method]) => {
  const { backend, page, tree, select } = openTree(`<p></p>${list}`);
  // With the clock at 0, the keys come in the same instant as the redrawing and must do nothing.
  // At 1000 the same keys are meant for the list, which has been selected in place of its item.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  tree.element.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
  select('#a');
  page.remove('#a');
  page.insert('ul', '<li id="a"></li>');
  tree._updateModifiedNodes();
  await userEvent.keyboard(keys);
  expect([tree.selectedDOMNode(), backend.sent(method)]).toEqual([page.node('ul'), []]);
  now.mockReturnValue(1000);
  await userEvent.keyboard(keys);
  expect(backend.sent(method)).toMatchObject([{ params: { nodeId: page.id('ul') } }]);
  window.dispatchEvent(new MouseEvent('mousedown'));
});

test('a list is deleted in place of a removed item only once it has come into view', async () => {
  const { backend, page, tree, select } = openTree(`<ul>${'<li></li>'.repeat(60)}</ul>`);
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  select('li:last-child');
  page.remove('li:last-child');
  tree._updateModifiedNodes();
  // Enough time has passed since the removal, but the list's own row lies far above the view. The
  // first press only brings it there, and half a second later is still too soon; the press at 6000
  // deletes.
  for (const time of [5000, 5500]) {
    now.mockReturnValue(time);
    await userEvent.keyboard('{Delete}');
    expect(backend.sent('DOM.removeNode')).toEqual([]);
  }
  expect(tree.element.parentElement!.scrollTop).toBeLessThan(100);
  now.mockReturnValue(6000);
  await userEvent.keyboard('{Delete}');
  expect(backend.sent('DOM.removeNode')).toHaveLength(1);
});

test('what Delete selects comes into view, also the start of a long list', async () => {
  const { backend, page, tree, row, select } = openTree(`<ul>${'<li></li>'.repeat(60)}</ul><p></p>`);
  // Opened so that sixty items lie between the list's first row, which is selected next, and the
  // deleted paragraph.
  row('ul').expand();
  select('p');
  await userEvent.keyboard('{Delete}');
  page.remove('p');
  backend.answer('DOM.removeNode');
  const [item, view] = [tree.selectedTreeElement!.listItemElement!, tree.element.parentElement!].map(
    element => element.getBoundingClientRect(),
  );
  expect(tree.selectedDOMNode()).toBe(page.node('ul'));
  expect(item.top).toBeGreaterThanOrEqual(view.top);
});

test('H hides a pseudo element through its element, and shows it again', async () => {
  const { backend, page, tree } = openTree('<p></p>');
  const pseudoElement = { nodeId: 90, nodeType: 1, pseudoType: 'before' };
  backend.report('DOM.pseudoElementAdded', { parentId: page.id('p'), pseudoElement });
  tree.selectDOMNode(Velsor.domAgent.nodeForId(90), true);
  // With Shift the key is no shortcut, so a single request is sent for the two presses.
  await userEvent.keyboard('{Shift>}h{/Shift}h');
  expect(backend.sent('DOM.resolveNode')).toMatchObject([{ params: { nodeId: page.id('p') } }]);
  backend.answer('DOM.resolveNode', { object: { type: 'object', subtype: 'node', objectId: 'p' } });
  expect(backend.commands.slice(-2)).toMatchObject([
    { method: 'Runtime.callFunctionOn', params: { arguments: [{ value: 'before' }] } },
    { method: 'Runtime.releaseObject' },
  ]);

  const paragraph = page.source.querySelector('p')!;
  // The function travels to the page as text. Building it anew from its text shows that it needs
  // nothing from the module around it.
  const toggle = new Function(`return ${toggleHidden}`)();
  // The first call hides the pseudo element, the second the paragraph itself, and the third shows
  // the pseudo element again. Only the paragraph's own class is left, and the three calls share
  // one style element.
  toggle.call(paragraph, 'before');
  toggle.call(paragraph);
  toggle.call(paragraph, 'before');
  expect(paragraph.className).toBe('__velsor-hide-shortcut__');
  expect(page.source.querySelectorAll('style')).toHaveLength(1);
});

test('each part of a row has its menu', () => {
  // One item more than is listed at first: child 500, counted from 0, is a row with a button
  // instead of an item, and has no menu.
  const markup = `<p id="x">text</p><!--note--><ul>${'<li></li>'.repeat(501)}</ul>`;
  const { page, tree, row } = openTree(markup, {
    contextMenuCallback: menu => menu.appendItem('Own'),
    setPseudoClassCallback: () => {},
  });
  offerMenus(tree);
  const labelsAt = (at: TreeElement, selector: string) => openMenu(partOf(at, selector)).labels.join(', ');
  const nodeItems =
    'Edit as HTML, Copy as HTML, Copy CSS Path, Copy XPath, Delete Node, Inspect DOM Properties';
  const tagItems = `-, Force Element State, -, ${nodeItems}, Own, -, Scroll into View`;

  expect(labelsAt(row('p'), '.gravik-html-attribute-value')).toBe(
    `Add Attribute, Edit Attribute, ${tagItems}`,
  );
  expect(labelsAt(row('p'), '.gravik-html-text-node')).toBe(`Edit Text, ${nodeItems}`);
  expect(labelsAt(row('ul'), '.bogus')).toBe(`Add Attribute, ${tagItems}`);
  const comment = row(page.node('p').nextSibling!);
  expect(labelsAt(comment, '.highlight')).toBe(nodeItems.replace('Copy CSS Path, ', ''));
  expect(labelsAt(row('li').parent!.children[500], 'button')).toBe('');

  const copyText = vi.spyOn(ScrutorFrontendHost, 'copyText').mockReturnValue();
  openMenu(partOf(row('p'), '.gravik-html-text-node')).choose('Copy XPath');
  expect(copyText).toHaveBeenCalledWith('//*[@id="x"]');
  // Attributes are edited in the opening row, so the choice made on the closing tag opens the
  // editor there.
  openMenu(partOf(row('ul').closingRow!, '.close')).choose('Add Attribute');
  expect(row('ul').isBeingEdited).toBe(true);
});

test('"Inspect DOM Properties" lists the node in the console', () => {
  const { backend, tree, row } = openTree('<p></p>');
  offerMenus(tree);
  Velsor.showConsole = vi.fn();
  openMenu(row('p').listItemElement!).choose('Inspect DOM Properties');
  expect(backend.sent('DOM.resolveNode')).toMatchObject([{ params: { objectGroup: 'console' } }]);
  backend.answer('DOM.resolveNode', { object: { type: 'object', subtype: 'node', objectId: 'p' } });
  expect(Velsor.console.messages).toMatchObject([{ type: 'dir' }]);
  expect(Velsor.showConsole).toHaveBeenCalledOnce();
});

test('a node is found by filling in the rows above it, a short text as its element', () => {
  const { page, tree } = openTree('<ul><li>short</li></ul>');
  // Nothing has been opened, so the row of the item does not exist before the search. The text has
  // no row of its own and is found as its element.
  expect(tree.findTreeElement(page.node('li').firstChild)?.node.nodeName()).toBe('LI');
});

/** As the panel does. */
function offerMenus(tree: ElementsTreeOutline): void {
  const showMenu = (event: MouseEvent) => {
    const menu = new ContextMenu(event);
    tree.populateContextMenu(menu, event);
    menu.show();
  };
  // Captured on the parent of the tree, so the menu is filled before a listener further down can
  // stop the event.
  tree.element.parentElement!.addEventListener('contextmenu', showMenu, true);
}
