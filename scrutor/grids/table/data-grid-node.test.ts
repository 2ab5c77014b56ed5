/*
 * Exercises the tree side of a grid in a browser page: opening, moving, populating, walking,
 * selecting, keys, clicks and paging rows. Each test builds its tree with showTree from a short
 * text, and several compare the names on show after every step. The steps within a test build on
 * one another, so their order matters. The shown function writes the page first and checks that
 * the cells agree with the grid's own list of rows.
 */
import { expect, test } from 'vitest';
import { DataGrid } from './data-grid.ts';
import { DataGridNode } from './data-grid-node.ts';
import { ShowMoreDataGridNode } from './paging-node.ts';
import { nextFrame, pressKey, showGrid, textsOf } from './testing.ts';

/** Rows from texts such as "a(b c(d))". */
function addRows(parent: DataGridNode, description: string): Map<string, DataGridNode> {
  const rows = new Map<string, DataGridNode>();
  const parents = [parent];
  for (const [token] of description.matchAll(/\w+|[()]/g)) {
    // A bracket opens the row made last, which is the map's last entry. A name used twice would
    // keep its first place in the map, so the names in one description must differ.
    if (token === '(') parents.push([...rows.values()].at(-1)!);
    else if (token === ')') parents.pop();
    else {
      const row = new DataGridNode({ name: token });
      rows.set(token, row);
      parents.at(-1)!.appendChild(row);
    }
  }
  return rows;
}

function showTree(description: string) {
  const grid = new DataGrid([{ id: 'name', title: 'Name', disclosure: true }, { id: 'size' }]);
  showGrid(grid);
  const rows = addRows(grid.rootNode, description);
  const shown = () => {
    grid.writePage();
    const listed = [...grid.displayedNodes()].map(row => row.data['name']).join(' ');
    expect(textsOf(grid, 'name').join(' ')).toBe(listed);
    return listed;
  };
  return { grid, row: (name: string) => rows.get(name)!, shown };
}

test('rows open, close, move and go', () => {
  const { grid, row, shown } = showTree('a(b(c d) e) f(g)');
  expect(shown()).toBe('a f');
  row('a').expand();
  expect(shown()).toBe('a b e f');
  row('b').expand();
  expect(shown()).toBe('a b c d e f');
  expect(row('d').element!.cells[0].style.paddingLeft).toBe('30px');
  row('a').collapse();
  expect(shown()).toBe('a f');
  // One closed ancestor is enough to hide c. b itself stays expanded, which is why c and d return
  // as soon as a opens again.
  expect(row('c').revealed).toBe(false);
  expect(row('a').nodeHeight).toBe(16);
  row('a').expand();
  expect(shown()).toBe('a b c d e f');
  // Five rows of 16 px, from a to e. The root adds f but has no height of its own, hence 96.
  expect(row('a').nodeHeight).toBe(80);
  expect(grid.rootNode.nodeHeight).toBe(96);

  // The move takes b out of a first. f is closed, so b and its open subtree stay out of sight
  // until f expands.
  row('f').appendChild(row('b'));
  expect(shown()).toBe('a e f');
  row('f').expand();
  expect(shown()).toBe('a e f g b c d');
  grid.rootNode.insertChild(row('g'), 1);
  expect(shown()).toBe('a e g f b c d');
  row('a').removeChild(row('e'));
  expect(row('a').hasChildren).toBe(false);
  row('f').removeChildren();
  expect(shown()).toBe('a g f');
  expect(row('b').dataGrid).toBeUndefined();
});

test('children are made when they are needed, and again when that is asked for', () => {
  const { grid, shown } = showTree('a');
  let calls = 0;
  const parent = new DataGridNode({ name: 'p' }, true);
  // The first call adds the children while the row still counts as closed, and expand lists them
  // afterwards. Later calls add nothing, so a repeated call shows in the counter and not in the
  // rows.
  parent.populate = () => {
    calls++;
    if (calls === 1) addRows(parent, 'x y');
  };
  grid.rootNode.appendChild(parent);
  expect(calls).toBe(0);
  parent.expand();
  parent.collapse();
  parent.expand();
  expect(calls).toBe(1);
  expect(shown()).toBe('a p x y');

  parent.children.reverse();
  // Reversing the array leaves the sibling links as they were, so each position has to be linked
  // anew.
  for (const [index, child] of parent.children.entries()) child._recalculateSiblings(index);
  parent.shouldRefreshChildren = true;
  expect(calls).toBe(2);
  expect(shown()).toBe('a p y x');

  // A child that comes while the row is closed waits for the next refresh.
  parent.collapse();
  const late = new DataGridNode({ name: 'z' }, true);
  parent.appendChild(late);
  parent.expand();
  late.expand();
  // z is open but was never attached, so a row that comes below it stays out of sight too. The
  // refresh attaches both.
  late.appendChild(new DataGridNode({ name: 'below' }));
  expect(shown()).toBe('a p y x');
  parent.shouldRefreshChildren = true;
  expect(shown()).toBe('a p y x z below');
});

test('walking through the tree', () => {
  const { row } = showTree('a(b(c d) e) f(g)');
  row('a').expand();
  const walk = (from: string, step: (row: DataGridNode) => DataGridNode | undefined) => {
    const names: unknown[] = [];
    for (let at = step(row(from)); at; at = step(at)) names.push(at.data['name']);
    return names.join(' ');
  };
  expect(walk('a', at => at.traverseNextNode())).toBe('b c d e f g');
  expect(walk('a', at => at.traverseNextNode(true))).toBe('b e f');
  expect(walk('a', at => at.traverseNextNode(false, row('b')))).toBe('b c d');
  expect(walk('g', at => at.traversePreviousNode())).toBe('f e d c b a');
  expect(walk('f', at => at.traversePreviousNode(true))).toBe('e b a');
  const info = { depthChange: 5 };
  // The old 5 is reset to 0. d has neither a child nor a next sibling, so one step up to b, whose
  // sibling e follows, makes -1.
  row('d').traverseNextNode(false, undefined, true, info);
  expect(info.depthChange).toBe(-1);

  row('f').collapseRecursively();
  row('a').expandRecursively();
  expect([row('b').expanded, row('f').expanded]).toEqual([true, false]);
});

test('the selection, and what removes it', () => {
  const { grid, row } = showTree('a b(c)');
  const events: string[] = [];
  for (const type of ['SelectedNode', 'DeselectedNode'] as const) {
    grid.addEventListener(type, () => events.push(`${type} ${grid.selectedNode?.data['name']}`));
  }
  row('a').select();
  row('a').select();
  row('b').selectable = false;
  row('b').select();
  row('c').revealAndSelect();
  row('b').removeChild(row('c'));
  // The second select of a and the one of the unselectable b send nothing. Selecting c first
  // deselects a, and selectedNode is already cleared when DeselectedNode goes out, hence
  // undefined.
  expect(events).toEqual([
    'SelectedNode a',
    'DeselectedNode undefined',
    'SelectedNode c',
    'DeselectedNode undefined',
  ]);
});

test('keys and the triangle', () => {
  const { grid, row, shown } = showTree('a(b(c)) d');
  grid.element.focus();
  row('a').select();
  const press = (key: string, init?: KeyboardEventInit) => {
    const wasLeft = pressKey(key, init);
    return `${grid.selectedNode!.data['name']}${wasLeft ? ' not handled' : ''}: ${shown()}`;
  };
  expect(press('ArrowRight')).toBe('a: a b d');
  // On an open row the right key moves to the first child, on a closed one it opens the row. The
  // left key undoes this: it closes b, then goes up to a.
  expect(press('ArrowRight')).toBe('b: a b d');
  expect(press('ArrowRight')).toBe('b: a b c d');
  expect(press('ArrowLeft')).toBe('b: a b d');
  expect(press('ArrowLeft')).toBe('a: a b d');
  expect(press('ArrowLeft', { altKey: true })).toBe('a: a d');
  expect(press('ArrowLeft')).toBe('a not handled: a d');
  expect(press('ArrowRight', { altKey: true })).toBe('a: a b c d');
  expect(press('ArrowUp')).toBe('a not handled: a b c d');
  expect(press('Delete')).toBe('a not handled: a b c d');
  expect(press('ArrowDown', { shiftKey: true })).toBe('a not handled: a b c d');

  const click = (name: string, x: number) => {
    const cell = row(name).element!.cells[0];
    const { left, top } = cell.getBoundingClientRect();
    const at = { clientX: left + x, clientY: top + 8, bubbles: true };
    for (const type of ['mousedown', 'click']) cell.dispatchEvent(new MouseEvent(type, at));
    return `${grid.selectedNode?.data['name']}: ${shown()}`;
  };
  // b is indented by 15 px and its triangle takes the next 10, so 20 falls between 15 and 25 and
  // closes b without selecting it. 40 lies beyond and selects.
  expect(click('b', 20)).toBe('a: a b d');
  expect(click('b', 40)).toBe('b: a b d');
});

test('errors leave everything as it was', () => {
  const { grid, row } = showTree('a b');
  const root = grid.rootNode;
  expect(() => root.insertChild(row('a'), 0)).toThrow('insertChild: Node is already a child of this node.');
  expect(() => row('a').removeChild(row('b'))).toThrow('removeChild: Node is not a child of this node.');
  expect(() => new DataGridNode().savePosition()).toThrow('savePosition: Node must have a parent.');
  row('a').savePosition();
  row('b').appendChild(row('a'));
  row('a').restorePosition();
  expect(root.children).toEqual([row('a'), row('b')]);
});

test('a paging row asks for the ranges of its buttons', async () => {
  const { grid, row } = showTree('a');
  const asked: string[] = [];
  const paging = new ShowMoreDataGridNode((from, to) => asked.push(`${from}-${to}`), 100, 350, 100);
  row('a').appendChild(paging);
  row('a').expand();
  await nextFrame();
  const buttons = [paging.showNext, paging.showAll, paging.showLast];
  for (const button of buttons) button.click();
  // The last button counts back from the end: 350 - 100 = 250. A click does not move the start, so
  // the second range begins at 100 too.
  expect(asked).toEqual(['100-200', '100-350', '250-350']);
  expect(paging.element!.offsetHeight).toBe(32);
  expect(grid.rootNode.nodeHeight).toBe(48);
  expect(paging.element!.cells).toHaveLength(3);

  paging.setStartPosition(250);
  // Just one portion of 100 is left before 350, so the buttons for the next and the last portion
  // would ask for the same range as the one for all.
  expect(buttons.map(button => button.offsetWidth > 0)).toEqual([false, true, false]);
  expect(paging.showAll.textContent).toBe('Show all 100');
});
