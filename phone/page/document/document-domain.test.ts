/*
 * Tests the DOM commands and events through a window opened on the shop page. The tests compare
 * two views: the markup that the page reports, and the node tree that follow rebuilds from the
 * last read root plus the events received since. Nodes get their ids as the window learns of them,
 * so a test finds a node first and then names its id in a command. Each test opens a document of
 * its own, so edits don't carry over.
 */
import { expect, test } from 'vitest';
import { toggleHidden } from '../../../scrutor/nodes/tree/page-functions.ts';
import type { RemoteObjectPayload } from '../../../scrutor/runtime/objects/remote-payload.ts';
import { type NodePayload, openDocument } from '../testing.ts';

type Shop = Awaited<ReturnType<typeof openDocument>>;

/**
 * The parameters of all handled events in one type. An event fills only some of them, so the
 * others are undefined at run time despite their types.
 */
interface Change {
  parentId: number;
  parentNodeId: number;
  previousNodeId: number;
  nodeId: number;
  node: NodePayload;
  nodes: NodePayload[];
  name: string;
  value: string;
  characterData: string;
  childNodeCount: number;
}

/** The nodes that a window has after all events so far. An event that names a node it lacks throws. */
function follow({ root, window }: Shop): Map<number, NodePayload> {
  // Built anew on each call, from the root through the whole event list, so a test may call this
  // after any step.
  const nodes = new Map<number, NodePayload>();
  const enter = (node: NodePayload): NodePayload => {
    // A node sent twice fails here. Removed nodes stay in the map, so an id that came back after a
    // removal would fail as well.
    expect(nodes.has(node.nodeId)).toBe(false);
    // The copy takes the changes below, which keeps the recorded payloads as they arrived for the
    // next call.
    const copy = { ...node, children: node.children?.map(enter) };
    nodes.set(node.nodeId, copy);
    return copy;
  };
  enter(root);
  for (const { method, params } of window.events) {
    const change = params as Change;
    const node = nodes.get(change.nodeId)!;
    // DOM.setChildNodes names its parent in parentId, insertions and removals in parentNodeId.
    const parent = nodes.get(change.parentId ?? change.parentNodeId)!;
    if (method === 'DOM.setChildNodes') parent.children = change.nodes.map(enter);
    if (method === 'DOM.childNodeCountUpdated') node.childNodeCount = change.childNodeCount;
    if (method === 'DOM.characterDataModified') node.nodeValue = change.characterData;
    if (method === 'DOM.childNodeRemoved') parent.children = parent.children!.filter(child => child !== node);
    if (method === 'DOM.childNodeInserted') {
      // With previousNodeId 0 no child matches, so -1 + 1 = 0 puts the node in front. After the
      // child at index 2 it goes to index 3.
      const index = parent.children!.findIndex(({ nodeId }) => nodeId === change.previousNodeId) + 1;
      parent.children!.splice(index, 0, enter(change.node));
    }
    if (method.startsWith('DOM.attribute')) {
      // The payload lists names and values in turn: ['id', 'cart', 'title', 'x'] becomes the pairs
      // id/cart and title/x. Odd indexes are values and yield nothing.
      const pairs = node.attributes!.flatMap((name, index, all) =>
        index % 2 ? [] : [[name, all[index + 1]] as const],
      );
      const attributes = new Map(pairs);
      // A Map keeps a changed name in its place and appends a new one, so the order of the
      // attributes can be compared afterwards.
      if (method === 'DOM.attributeModified') attributes.set(change.name, change.value);
      else attributes.delete(change.name);
      node.attributes = [...attributes].flat();
    }
  }
  return nodes;
}

/**
 * Leaves out the node ids, which may differ between two readings of the same document. Children
 * not yet loaded look like no children, so load them before comparing.
 */
function outline({ nodeName, nodeValue, attributes = [], children = [] }: NodePayload): string {
  return `${nodeName} ${nodeValue} ${attributes} (${children.map(outline).join('\n')})`;
}

async function wholeDocument(shop: Shop): Promise<string> {
  // Depth -1 asks for the whole subtree. The nodes arrive as events ahead of the reply, so follow
  // has to run after it.
  await shop.window.ask('DOM.requestChildNodes', { nodeId: shop.root.nodeId, depth: -1 });
  return outline(follow(shop).get(shop.root.nodeId)!);
}

test('nodes come on demand, ahead of the reply that names them, and once', async () => {
  const shop = await openDocument();
  const { window, root, find } = shop;
  const [doctype, html] = root.children!;
  expect(doctype).toMatchObject({ nodeType: 10, nodeName: 'html' });
  // BODY comes with a count alone. Its undefined children mean that they have not been sent, not
  // that there are none.
  expect(html.children).toMatchObject([{ nodeName: 'HEAD' }, { nodeName: 'BODY', childNodeCount: 4 }]);
  expect(html.children![1].children).toBeUndefined();

  // Pairs of a child's index and its name, from the document down: index 1 is HTML because the
  // doctype has index 0.
  const path = '1,HTML,1,BODY,1,MAIN,1,UL,0,LI';
  const { nodeId } = await window.ask<NodePayload>('DOM.pushNodeByPathToFrontend', { path });
  expect(follow(shop).get(nodeId)?.attributes).toEqual(['class', 'card sale']);
  expect(await find('.card')).toBe(nodeId);
  // The child at index 1 of HTML is BODY, so the name DIV does not fit and the path is refused.
  await expect(window.ask('DOM.pushNodeByPathToFrontend', { path: '1,HTML,1,DIV' })).rejects.toThrow();
  // A selector without a match gives id 0, whereas one that does not parse rejects.
  expect(await find('blink')).toBe(0);
  await expect(find('a[')).rejects.toThrow('does not parse');

  const list = await find('#stockists');
  await window.ask('DOM.requestChildNodes', { nodeId: list });
  const items = follow(shop).get(list)!.children!;
  expect(items).toHaveLength(1200);
  expect(items[1199].children).toMatchObject([{ nodeValue: 'Stockist 1200' }]);
});

// The first query ignores case and finds both "Stockist 120" and "Stockist 1200". The others match
// by selector, start of a tag, attribute text and comment text.
test.for<[query: string, count: number, first: string]>([
  ['STOCKIST 120', 2, '#text'],
  ['header > nav a', 1, 'A'],
  ['<h2', 1, 'H2'],
  ['class="column', 2, 'DIV'],
  ['newest first', 1, '#comment'],
])('a search for %s', async ([query, count, first]) => {
  const shop = await openDocument();
  const { searchId, resultCount } = await shop.window.ask<Record<string, unknown>>('DOM.performSearch', {
    query,
  });
  expect(resultCount).toBe(count);
  // A function, because the same request is made twice: it must succeed before the search is
  // discarded and fail after it. The end index is exclusive, so 0 to 1 gives one node.
  const results = () =>
    shop.window.ask<{ nodeIds: number[] }>('DOM.getSearchResults', { searchId, fromIndex: 0, toIndex: 1 });
  const { nodeIds } = await results();
  expect(nodeIds.map(id => follow(shop).get(id)?.nodeName)).toEqual([first]);
  await shop.window.ask('DOM.discardSearchResults', { searchId });
  await expect(results()).rejects.toThrow();
});

test('edits apply, and their events bring a window to the same document as a new reading', async () => {
  const shop = await openDocument();
  const { window, find, markupOf } = shop;
  // Looks the selector up anew for each edit, since an edit such as a renaming replaces the node
  // and its id.
  const edit = async (command: string, selector: string, params: object) =>
    window.ask<NodePayload>(`DOM.${command}`, { nodeId: await find(selector), ...params });

  // The text replaces the named attribute with however many it holds. The id is gone afterwards,
  // so `#cart` no longer finds this element.
  await edit('setAttributesAsText', '#cart', { name: 'id', text: `class=basket data-n='"1" &amp; 2'` });
  await edit('setAttributeValue', 'h1', { name: 'title', value: '<b>' });
  await edit('removeAttribute', '.logo', { name: 'src' });
  const oldId = await find('nav');
  const renamed = await edit('setNodeName', 'nav', { name: 'Menu' });
  expect(renamed.nodeId).not.toBe(oldId);
  expect(await find('menu')).toBe(renamed.nodeId);
  await edit('moveTo', 'h2', { targetNodeId: await find('header'), insertBeforeNodeId: await find('h1') });
  await edit('setOuterHTML', 'menu > a', { outerHTML: '<i>a</i> b <!--c-->' });
  // The text node has no selector, so its id comes from the events that the window has received.
  const [text] = follow(shop).get(await find('h1'))!.children!;
  await window.ask('DOM.setNodeValue', { nodeId: text.nodeId, value: 'Sale & more' });
  // Line breaks and indentation are dropped to compare on one line. Values set as plain text, such
  // as `Sale & more`, come back escaped.
  expect((await markupOf('header')).replace(/\n */g, '')).toBe(
    '<header><img class="logo" alt=""><h2>Where to find us</h2><h1 title="&lt;b&gt;">Sale &amp; more</h1>' +
      '<menu><i>a</i> b <!--c--> <span class="basket" data-n="&quot;1&quot; &amp; 2">Your cart is empty</span></menu></header>',
  );

  // Into a parent whose children the window has never seen.
  const { nodeId } = await edit('moveTo', '.logo', { targetNodeId: await find('#story') });
  expect(await find('#story > :last-child')).toBe(nodeId);
  await edit('removeNode', '#stockists', {});
  await edit('setOuterHTML', 'head', { outerHTML: '<head><title>New</title></head>' });
  await edit('setOuterHTML', 'iframe', { outerHTML: '<template><p>Later</p></template>' });
  const followed = await wholeDocument(shop);
  // The followed tree must be taken before this. Old events left in the list would be replayed on
  // the newly read root, whose ids they do not fit.
  window.events.length = 0;
  await shop.readDocument();
  expect(followed).toBe(await wholeDocument(shop));
  expect(shop.root.children![1].children!.map(({ nodeName }) => nodeName)).toEqual(['HEAD', 'BODY']);
});

test('edits that make no sense are refused and change nothing', async () => {
  const { window, find, markupOf } = await openDocument();
  const before = await markupOf('html');
  const [html, main, list, title] = await Promise.all(['html', 'main', '#products', 'h1'].map(find));
  // Covers markup and attribute text left open, text that would end the tag, impossible names, a
  // value for an element, the root's removal and an unknown id. The moves would put `main` inside
  // its own descendant, or place a node before one that is not a child of the target.
  const refused: [command: string, params: object][] = [
    ['setOuterHTML', { nodeId: list, outerHTML: '<p>a</p><ul class="open>' }],
    ['setOuterHTML', { nodeId: html, outerHTML: '<html><!-- open' }],
    ['setAttributesAsText', { nodeId: list, name: 'id', text: 'a="open' }],
    ['setAttributesAsText', { nodeId: list, name: 'id', text: 'a><b' }],
    ['setAttributeValue', { nodeId: list, name: 'a b', value: '' }],
    ['setNodeName', { nodeId: list, name: '1 x' }],
    ['setNodeName', { nodeId: list, name: 'template' }],
    ['setNodeValue', { nodeId: list, value: 'x' }],
    ['removeNode', { nodeId: html }],
    ['removeNode', { nodeId: 99_999 }],
    ['moveTo', { nodeId: main, targetNodeId: list }],
    ['moveTo', { nodeId: title, targetNodeId: list, insertBeforeNodeId: main }],
  ];
  // Uses send, which returns the error for its code to be checked, where ask would reject. The
  // parameters label the case that fails.
  for (const [command, params] of refused)
    expect((await window.send(`DOM.${command}`, params)).error?.code, JSON.stringify(params)).toBe(-32000);
  expect(await markupOf('html')).toBe(before);
});

test('undo and redo go from mark to mark, and a reload back to the start', async () => {
  const shop = await openDocument();
  const { window, find, markupOf } = shop;
  // Index 0 is the untouched page and index n the page after edit n, so a position in the history
  // can be told by its index.
  const states = [await markupOf('html')];
  // Parameters are functions so that a lookup like that of the footer runs when its turn comes,
  // after the edits before it.
  const edits: [command: string, selector: string, params?: () => Promise<object> | object][] = [
    ['setNodeName', 'header', () => ({ name: 'div' })],
    ['moveTo', 'h1', async () => ({ targetNodeId: await find('footer') })],
    ['removeAttribute', '#story', () => ({ name: 'id' })],
    ['removeNode', '#products'],
  ];
  for (const [command, selector, params] of edits) {
    await window.ask(`DOM.${command}`, { nodeId: await find(selector), ...(await params?.()) });
    await window.ask('DOM.markUndoableState');
    states.push(await markupOf('html'));
  }
  // Reads the document again after the command, so that later lookups work on current nodes. Gives
  // -1 for a page that matches no recorded state.
  const go = async (command: string) => {
    await window.ask(command);
    await shop.readDocument();
    return states.indexOf(await markupOf('html'));
  };
  const walk = ['undo', 'undo', 'undo', 'undo', 'undo', 'redo', 'redo'];
  const visited = [];
  for (const command of walk) visited.push(await go(`DOM.${command}`));
  // From state 4, four undos reach 0 and the fifth finds nothing more to take back. The two redos
  // then lead to 2.
  expect(visited).toEqual([3, 2, 1, 0, 0, 1, 2]);

  // An edit without a mark ends what could be redone, and is undone by itself.
  await window.ask('DOM.setOuterHTML', { nodeId: await find('html'), outerHTML: '<html><p>Closed' });
  // The redo has nothing left and stays at the unmarked edit, which is no recorded state, hence
  // -1. The undo then returns to 2.
  expect([await go('DOM.redo'), await go('DOM.undo')]).toEqual([-1, 2]);

  await window.ask('Page.reload');
  await window.hear('DOM.documentUpdated', 3);
  // Ids from before the reload no longer count, and lookups fail until the document is read again,
  // which go does.
  await expect(find('html')).rejects.toThrow('No node');
  expect(await go('DOM.undo')).toBe(0);
});

test('the window follows an undo as it follows the edits', async () => {
  const { window, find } = await openDocument();
  const [list, card] = [await find('#products'), await find('.card')];
  await window.ask('DOM.removeNode', { nodeId: card });
  await window.ask('DOM.removeAttribute', { nodeId: list, name: 'id' });
  // Marks where the events of the undo begin. No mark was set between the two edits, so a single
  // undo takes back both.
  const count = window.events.length;
  await window.ask('DOM.undo');
  expect(window.events.slice(count)).toMatchObject([
    { method: 'DOM.childNodeInserted', params: { parentNodeId: list, previousNodeId: 0 } },
    { method: 'DOM.attributeModified', params: { nodeId: list, name: 'id', value: 'products' } },
  ]);
});

test('the undo of an edit leaves an element hidden that was hidden before', async () => {
  const shop = await openDocument();
  const { window, find, markupOf } = shop;
  const nodeId = await find('h1');
  const { object } = await window.ask<{ object: RemoteObjectPayload }>('DOM.resolveNode', { nodeId });
  const { objectId } = object;
  // Changes the element by a function run in the page, not by a DOM edit, so the undo below must
  // not take it back.
  await window.ask('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: toggleHidden,
    arguments: [{}],
  });
  const hidden = await markupOf('h1');
  // Without this check the test would also pass if the function had changed nothing.
  expect(hidden).toContain('class=');
  await window.ask('DOM.setAttributeValue', { nodeId, name: 'title', value: 'New' });
  await window.ask('DOM.markUndoableState');
  await window.ask('DOM.undo');
  await shop.readDocument();
  expect(await markupOf('h1')).toBe(hidden);
});

test('a node is an object too: in the console, resolved, with listeners, and picked', async () => {
  const shop = await openDocument();
  const { window, find, root } = shop;
  await window.ask('Console.enable');
  const [, { message }] = window.heard<{ message: { parameters: RemoteObjectPayload[] } }>(
    'Console.messageAdded',
  );
  expect(message.parameters[1]).toMatchObject({ subtype: 'node', description: 'li.card.sale' });
  // The object from the console leads to the same id as a selector does, so a node has one id
  // however it is reached.
  const { nodeId } = await window.ask<NodePayload>('DOM.requestNode', message.parameters[1]);
  expect(nodeId).toBe(await find('.card'));

  const { object } = await window.ask<{ object: RemoteObjectPayload }>('DOM.resolveNode', { nodeId });
  const { result } = await window.ask<{ result: { name: string; value: RemoteObjectPayload }[] }>(
    'Runtime.getProperties',
    { ...object, ownProperties: true },
  );
  expect(
    Object.fromEntries(result.map(({ name, value }) => [name, value.description ?? value.value])),
  ).toMatchObject({
    className: 'card sale',
    tagName: 'LI',
  });
  expect(result.at(-1)).toMatchObject({
    name: '__proto__',
    value: { description: 'HTMLLIElementPrototype' },
  });

  const listenersOf = async (nodeId: number) =>
    (await window.ask<{ listeners: object[] }>('DOM.getEventListenersForNode', { nodeId })).listeners;
  // The click listener sits on the list, not on the card: listeners of ancestors are reported too,
  // each with the id of the node that holds it.
  expect(await listenersOf(nodeId)).toContainEqual(
    expect.objectContaining({
      type: 'click',
      nodeId: await find('#products'),
      handlerBody: expect.stringMatching(/^function onClick/),
    }),
  );
  expect(await listenersOf(await find('title'))).toMatchObject([{ nodeId: root.nodeId, useCapture: true }]);

  await window.ask('DOM.setInspectModeEnabled', { enabled: true });
  expect(await window.hear('DOM.inspectNodeRequested')).toEqual([{ nodeId }]);
  // The object outlives the removal, but it can no longer be turned into a node id.
  await window.ask('DOM.removeNode', { nodeId });
  await expect(window.ask('DOM.requestNode', object)).rejects.toThrow('not in the document');
});
