/*
 * Checks how the node tree follows a simulated backend. Before each test the model is started with
 * a new backend, and `load` fills it from markup. The tests then change the page through
 * `TestPage`, or report raw events whose made-up nodes have ids from 900 on, and read the outcome
 * from the nodes and the agent's events. The edit test answers the commands itself, so that it can
 * take its readings at the moment of the reply.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import type { DOMNode } from './dom-node.ts';
import { startDOMModel, TestPage } from './testing.ts';

let backend: TestBackend;
beforeEach(() => {
  backend = startDOMModel();
});

function load(markup: string, depth?: number): TestPage {
  const page = new TestPage(backend, markup);
  page.load(depth);
  return page;
}

/** The ids of the children, once the links between them have proved right. */
function childIds(parent: DOMNode): string {
  const children = parent.children()!;
  expect(parent.childNodeCount()).toBe(children.length);
  children.forEach((child, index) => {
    expect(child.index).toBe(index);
    expect(child.parentNode).toBe(parent);
    expect(child.previousSibling).toBe(children[index - 1]);
    expect(child.nextSibling).toBe(children[index + 1]);
  });
  return children.map(child => child.getAttribute('id')).join('');
}

test('insertions and removals anywhere in a list keep numbers and links', () => {
  const page = load('<p><i id=b></i></p><hr id=stranger>');
  const list = page.node('p');
  page.insert('p', '<i id=d>', '#b');
  page.insert('p', '<i id=c>', '#b');
  expect(childIds(list)).toBe('bcd');
  const node = { nodeId: 900, attributes: ['id', 'a'] };
  // The previous node belongs to another parent, so `_insertChild` falls back to the first place,
  // and "a" lands before "b".
  backend.report('DOM.childNodeInserted', { parentNodeId: list.id, previousNodeId: page.id('hr'), node });
  expect(childIds(list)).toBe('abcd');

  const removed = page.node('#c');
  page.remove('#c');
  // After index 2 is cut out, renumbering starts one place earlier, at "b", whose next link has to
  // change from "c" to "d".
  expect(childIds(list)).toBe('abd');
  page.remove('#d');
  expect(childIds(list)).toBe('ab');
  const { parentNode, previousSibling, nextSibling, index } = removed;
  expect([parentNode, previousSibling, nextSibling, index].filter(link => link !== undefined)).toEqual([]);
  expect(Velsor.domAgent.nodeForId(removed.id)).toBeUndefined();
});

test('what is told twice happens once, and later changes still reach the nodes that are there', () => {
  const page = load('<p><i id=a></i><i id=b></i></p>');
  const [list, first] = [page.node('p'), page.node('#a')];
  const node = { nodeId: 900, attributes: ['id', 'c'] };
  const inserted = vi.fn();
  Velsor.domAgent.addEventListener('NodeInserted', inserted);
  for (let time = 0; time < 2; time++) {
    backend.report('DOM.childNodeInserted', { parentNodeId: list.id, previousNodeId: page.id('#b'), node });
    backend.report('DOM.pseudoElementAdded', {
      parentId: list.id,
      pseudoElement: { nodeId: 901, pseudoType: 'before' },
    });
    backend.report('DOM.shadowRootPushed', { hostId: list.id, root: { nodeId: 902 } });
  }
  // The same three ids in the same order make this a repetition, so the nodes stay and only the
  // children below them are added.
  const nodes = list.children()!.map(({ id }) => ({ nodeId: id, children: [{ nodeId: 1000 + id }] }));
  backend.report('DOM.setChildNodes', { parentId: list.id, nodes });
  backend.report('DOM.attributeModified', { nodeId: first.id, name: 'class', value: 'new' });
  // Six reports in two rounds give three insertions. The node held since the start still gets the
  // class, which shows that the list has not replaced it.
  expect([childIds(list), inserted.mock.calls.length, list.shadowRoots().length]).toEqual(['abc', 3, 1]);
  expect([first.getAttribute('class'), first.children()?.length]).toEqual(['new', 1]);
});

test('an insertion among children that were never loaded only counts, unless it is the only one', () => {
  const page = load('<ul><li></li><li></li></ul><ol></ol>', 3);
  const counted = vi.fn();
  Velsor.domAgent.addEventListener('ChildNodeCountUpdated', counted);
  // At depth 3 the two children of `ul` are counted but not loaded, so its count becomes 3 with
  // one event. `ol` counts none, so its new child is put in directly and no count is announced.
  page.insert('ul', '<li>');
  page.insert('ol', '<li id=a>');
  expect([page.node('ul').children(), page.node('ul').childNodeCount()]).toEqual([undefined, 3]);
  expect(counted).toHaveBeenCalledOnce();
  expect(childIds(page.node('ol'))).toBe('a');

  const loaded = vi.fn();
  page.node('ul').getChildNodes(children => loaded(children?.length));
  page.answerChildRequests();
  expect(loaded).toHaveBeenCalledWith(3);
});

test('a frame holds its own document, with its own base address and body', () => {
  const page = load('<!doctype html><head></head><body><p></p><div></div>');
  const element = (nodeId: number, nodeName: string, children: object[] = []) => ({
    nodeId,
    nodeType: 1,
    nodeName,
    children,
  });
  const contentDocument = {
    ...element(901, '#document', [element(902, 'HTML', [element(903, 'BODY')])]),
    nodeType: 9,
    baseURL: 'http://other.test/a/',
  };
  const node = { ...element(900, 'IFRAME'), contentDocument };
  backend.report('DOM.childNodeInserted', { parentNodeId: page.id('body'), node });
  // Neither this list nor the insertion after it may displace the frame's document, which stays
  // the only child.
  backend.report('DOM.setChildNodes', { parentId: 900, nodes: [element(904, 'P')] });
  backend.report('DOM.childNodeInserted', { parentNodeId: 900, node: element(905, 'P') });

  const inner = Velsor.domAgent.nodeForId(903)!;
  expect(Velsor.domAgent.nodeForId(900)!.children()).toEqual([inner.ownerDocument]);
  // The doctype takes index 0, which makes HTML 1. The path crosses the frame by parent links and
  // ends at the outer document, which has no index.
  expect(inner.path()).toBe('1,HTML,1,BODY,0,IFRAME,0,#document,0,HTML,0,BODY');
  expect(inner.resolveURL('b.png')).toBe('http://other.test/a/b.png');
  expect(inner.ownerDocument!.body).toBe(inner);
  expect(page.node('div').resolveURL('b.png')).toBe('http://shop.test/pages/b.png');
  expect(Velsor.domAgent.existingDocument()!.body).toBe(page.node('body'));
});

test('shadow roots and pseudo elements come and go beside the children', () => {
  const page = load('<p><i id=a></i></p><template><b></b></template>');
  const host = page.node('p');
  const root = { nodeId: 900, nodeName: '#shadow-root', children: [{ nodeId: 901, nodeName: 'B' }] };
  backend.report('DOM.shadowRootPushed', { hostId: host.id, root });
  backend.report('DOM.pseudoElementAdded', {
    parentId: host.id,
    pseudoElement: { nodeId: 902, pseudoType: 'before' },
  });
  const inner = Velsor.domAgent.nodeForId(901)!;
  // A shadow root has no index, so the path stops below it, while the parent links still lead up
  // to the host.
  expect([inner.isInShadowTree(), inner.path(), inner.isDescendant(host)]).toEqual([true, '0,B', true]);
  expect(host.pseudoElements().get('before')?.id).toBe(902);
  expect(page.node('template').templateContent()!.firstChild!.isInShadowTree()).toBe(false);

  backend.report('DOM.shadowRootPopped', { hostId: host.id, rootId: 900 });
  backend.report('DOM.pseudoElementRemoved', { parentId: host.id, pseudoElementId: 902 });
  expect([host.hasShadowRoots(), host.hasPseudoElements(), childIds(host)]).toEqual([false, false, 'a']);
  expect(Velsor.domAgent.nodeForId(901)).toBeUndefined();
});

test('ancestors count the carriers of a user property, also through removals and new lists', () => {
  const page = load('<ul><li id=a><b></b></li><li id=c></li></ul>');
  const count = () => page.node('body').descendantUserPropertyCount('pseudoState');
  // Setting the property on `b` a second time does not count again, so there are three carriers.
  // Removing `#a` takes away its own mark and that of `b` below it, which leaves 1.
  for (const selector of ['b', 'b', '#a', '#c'])
    page.node(selector).setUserProperty('pseudoState', ['hover']);
  expect(count()).toBe(3);
  page.remove('#a');
  expect(count()).toBe(1);

  const former = page.node('#c');
  // The additional node keeps the list from passing as a repetition, so `#c` is built anew without
  // the property. The former node has no parent any more, so clearing its property leaves the
  // count at 0 instead of lowering it further.
  backend.report('DOM.setChildNodes', {
    parentId: page.id('ul'),
    nodes: [page.payload('#c'), { nodeId: 900 }],
  });
  expect(count()).toBe(0);
  expect(page.node('#c')).not.toBe(former);
  former.setUserProperty('pseudoState', null);
  expect(count()).toBe(0);
});

test('an edit is one step of the undo when it succeeds, and nothing when it is refused', () => {
  const node = load('<p a=1 b=2>').node('p');
  const seen: unknown[] = [];
  // Adds to the reply the number of attributes and of undo marks at that moment. The mark is sent
  // before the callback runs, so a successful edit already shows its own.
  const note = (...reply: unknown[]) =>
    seen.push([...reply, node.attributes().length, backend.sent('DOM.markUndoableState').length]);
  node.removeAttribute('a', note);
  backend.answer('DOM.removeAttribute', 'No');
  node.removeAttribute('a', note);
  backend.answer('DOM.removeAttribute');
  node.moveTo(node.parentNode!, undefined, note);
  expect(backend.sent('DOM.moveTo')[0].params).toEqual({
    nodeId: node.id,
    targetNodeId: node.parentNode!.id,
  });
  backend.answer('DOM.moveTo', { nodeId: 77 });
  // Reading markup is no edit: the marks stay at 2, and a reply without markup becomes an error.
  node.getOuterHTML(note);
  backend.answer('DOM.getOuterHTML');
  expect(seen).toEqual([
    ['No', 2, 0],
    [null, 1, 1],
    [null, 77, 1, 2],
    [expect.any(String), 1, 2],
  ]);
});
