/*
 * Drives the DOM model against a fake backend that keeps the commands sent to it until a test
 * answers them. A test calls the model or reports an event, answers commands in a chosen order,
 * and then checks what listeners heard and which commands still wait. Much of it concerns timing:
 * late replies, bursts of events, and requests overtaken by newer ones. Every test gets a new
 * backend and page, while fake timers are switched on just where waiting matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { longestWait } from '../foundation/edit-queue.ts';
import { Velsor } from '../foundation/velsor.ts';
import { mutationsOf, type TestBackend } from '../network/testing.ts';
import { touchHandlersScript } from './page-functions.ts';
import { startDOMModel, TestPage } from './testing.ts';

let backend: TestBackend;
let page: TestPage;
beforeEach(() => {
  backend = startDOMModel();
  page = new TestPage(backend, '<p style="top:0"></p><b></b>');
  // Commands from the setup are dropped, so the lists compared below hold what the test itself has
  // caused.
  backend.commands.length = 0;
});
// Runs after a failed test too, so fake timers do not leak into the next one.
afterEach(() => vi.useRealTimers());

const navigate = () =>
  Velsor.resourceTreeModel.dispatchEventToListeners(
    'MainFrameNavigated',
    Velsor.resourceTreeModel.mainFrame!,
  );
/**
 * An answered command leaves the list, so this shows those still waiting, oldest first.
 */
const methods = () => backend.commands.map(command => command.method);

test('the document is asked for once, announced before its callers hear of it, and dies with a reset', () => {
  const order: string[] = [];
  Velsor.domAgent.addEventListener('DocumentUpdated', ({ data }) => order.push(data ? 'loaded' : 'reset'));
  Velsor.domAgent.requestDocument(() => order.push('first'));
  Velsor.domAgent.pushNodeByPathToFrontend('0,HTML', nodeId => order.push(`pushed ${nodeId}`));
  // The path cannot be resolved before there is a document, so its command is held back, and both
  // callers share one request.
  expect(methods()).toEqual(['DOM.getDocument']);
  page.load();
  backend.answer('DOM.pushNodeByPathToFrontend', { nodeId: 2 });
  backend.report('DOM.documentUpdated');
  expect(order).toEqual(['loaded', 'first', 'pushed 2', 'reset']);
  expect(Velsor.domAgent.nodeForId(2)).toBeUndefined();
});

test.each([
  ['a reset', () => backend.report('DOM.documentUpdated')],
  ['a navigation of a page that has not sent it', navigate],
])('after %s the document is asked for anew by those who wait; the first reply is late', (_what, renew) => {
  const heard: unknown[] = [];
  Velsor.domAgent.addEventListener('DocumentUpdated', ({ data }) => data && heard.push(data.id));
  Velsor.domAgent.requestDocument(document => heard.push(document?.id));
  renew();
  const root = { nodeType: 9, nodeName: '#document', localName: '', nodeValue: '' };
  // Two requests wait by now, and the answers go to the oldest first. Document 70 therefore
  // answers the request made before the renewal and is dropped. Number 80 is heard twice, once
  // from the event and once by the waiting callback.
  for (const nodeId of [70, 80]) backend.answer('DOM.getDocument', { root: { ...root, nodeId } });
  expect(heard).toEqual([80, 80]);
  // Nobody is waiting any more, so this navigation sends no new request.
  navigate();
  expect(methods()).toEqual([]);
});

test('a document that has not come for long is asked for once more by the next who wants it', () => {
  vi.useFakeTimers();
  const heard = vi.fn();
  // The first call sends the request. The second comes exactly when the longest wait has passed
  // and still joins it. One millisecond later the limit is exceeded, so the third call below asks
  // again.
  for (const wait of [longestWait, 1]) {
    Velsor.domAgent.requestDocument(heard);
    vi.advanceTimersByTime(wait);
  }
  expect(methods()).toEqual(['DOM.getDocument']);
  Velsor.domAgent.requestDocument(heard);
  expect(methods()).toEqual(['DOM.getDocument', 'DOM.getDocument']);
  // This answers the abandoned request, so nobody hears of it. The next load answers the second
  // one and serves all three callers, including the two who came before it was sent.
  page.load();
  expect(heard).not.toHaveBeenCalled();
  page.load();
  expect(heard).toHaveBeenCalledTimes(3);
});

// A refusal, a reply without a root, and a root without any members.
test.each([['No'], [{}], [{ root: {} }]])(
  'the reply %j is no document, and no reason to ask again',
  reply => {
    const heard = vi.fn();
    Velsor.domAgent.addEventListener('DocumentUpdated', heard);
    Velsor.domAgent.pushNodeByBackendIdToFrontend(4, heard);
    backend.answer('DOM.getDocument', reply);
    // The same mock listens to the event and serves as the callback. A single call with undefined
    // shows that the caller was told and that no document was announced.
    expect(heard.mock.calls).toEqual([[undefined]]);
    expect(methods()).toEqual([]);
  },
);

test('invalidated styles are fetched once for each node, and announced only when they differ', () => {
  vi.useFakeTimers();
  page.load();
  const [p, b] = [page.id('p'), page.id('b')];
  const modified = vi.fn();
  Velsor.domAgent.addEventListener('AttrModified', ({ data }) => modified(data.node.id, data.name));
  backend.report('DOM.inlineStyleInvalidated', { nodeIds: [b, p] });
  // The first report starts a wait of 20 ms. The second, at 15 ms, joins that batch without
  // prolonging it, so both nodes are asked about at 20 ms, in order of their ids and not of the
  // report.
  vi.advanceTimersByTime(15);
  backend.report('DOM.inlineStyleInvalidated', { nodeIds: [b] });
  vi.advanceTimersByTime(5);
  expect(backend.commands.map(command => command.params)).toEqual([{ nodeId: p }, { nodeId: b }]);
  // This equals the style that the paragraph has had from the start, so it raises no event. The
  // next answer changes the other node and does.
  backend.answer('DOM.getAttributes', { attributes: ['style', 'top:0'] });
  backend.answer('DOM.getAttributes', { attributes: ['style', 'top:1px'] });
  expect(modified.mock.calls).toEqual([[b, 'style']]);
  expect(page.node('b').getAttribute('style')).toBe('top:1px');
});

test('a late answer about attributes takes back neither a later one nor what has been reported since', () => {
  vi.useFakeTimers();
  page.load();
  const [node, nodeId] = [page.node('p'), page.id('p')];
  const invalidate = () => {
    backend.report('DOM.inlineStyleInvalidated', { nodeIds: [nodeId] });
    vi.advanceTimersByTime(20);
  };
  const shown = () => node.attributes().map(({ name, value }) => `${name}=${value}`);
  invalidate();
  // Reported after the first question was asked, so the first answer, which lacks the class, must
  // not remove it.
  backend.report('DOM.attributeModified', { nodeId, name: 'class', value: 'open' });
  invalidate();
  backend.answer('DOM.getAttributes', { attributes: ['style', 'top:1px', 'id', 'a'] });
  expect(shown()).toEqual(['style=top:1px', 'id=a', 'class=open']);
  backend.report('DOM.attributeRemoved', { nodeId, name: 'id' });
  invalidate();
  // Questions 2 and 3 are waiting. Turning the list round answers 3 first, and the answer to 2 is
  // then out of date: it would bring back top:2px and the id that has been removed meanwhile.
  backend.commands.reverse();
  backend.answer('DOM.getAttributes', { attributes: ['style', 'top:3px', 'class', 'open'] });
  backend.answer('DOM.getAttributes', { attributes: ['style', 'top:2px', 'class', 'open', 'id', 'a'] });
  expect(shown()).toEqual(['style=top:3px', 'class=open']);
});

test('a search answers every request for a result, and nothing once it is cancelled', () => {
  page.load();
  const heard = vi.fn();
  Velsor.domAgent.performSearch('late', heard);
  Velsor.domAgent.performSearch('p', heard);
  // The second search has replaced this one before its reply, so the count of 9 reaches nobody,
  // yet its results still have to be discarded in the backend.
  backend.answer('DOM.performSearch', { searchId: 'late', resultCount: 9 });
  backend.answer('DOM.performSearch', { searchId: 'p', resultCount: 1 });
  // One id is a result. An empty list or two ids for a single index are none, but the caller is
  // still answered, with undefined.
  for (const nodeIds of [[page.id('p')], [], [1, 2]]) {
    Velsor.domAgent.searchResult(0, node => heard(node?.nodeName()));
    backend.answer('DOM.getSearchResults', { nodeIds });
  }
  Velsor.domAgent.cancelSearch();
  expect(heard.mock.calls.flat()).toEqual([1, 'P', undefined, undefined]);
  expect(backend.sent('DOM.discardSearchResults').map(({ params }) => params!.searchId)).toEqual([
    'late',
    'p',
  ]);
});

test('a brief highlight ends by itself, unless another has followed', () => {
  vi.useFakeTimers();
  Velsor.domAgent.highlightDOMNodeForTwoSeconds(1);
  vi.advanceTimersByTime(2000);
  Velsor.domAgent.highlightDOMNodeForTwoSeconds(1);
  // Comes within the two seconds of the highlight before it and cancels its end, so the list below
  // has one hide command and not two.
  Velsor.domAgent.highlightDOMNode(2, 'margin', 'object');
  vi.advanceTimersByTime(2000);
  expect(methods()).toEqual([
    'DOM.highlightNode',
    'DOM.hideHighlight',
    'DOM.highlightNode',
    'DOM.highlightNode',
  ]);
  // With an object id given, node id 2 is not sent. Of the colours, the margin's alone is
  // included, as that was the mode asked for.
  expect(backend.commands.at(-1)!.params).toEqual({
    highlightConfig: { showInfo: false, showRulers: false, marginColor: { r: 246, g: 178, b: 107, a: 0.66 } },
    objectId: 'object',
  });
});

test('an installed highlighter takes the place of the backend until it is taken away', () => {
  const highlighter = { highlightDOMNode: vi.fn(), setInspectModeEnabled: vi.fn() };
  Velsor.domAgent.setHighlighter(highlighter);
  Velsor.domAgent.hideDOMNodeHighlight();
  Velsor.domAgent.setInspectModeEnabled(true, false);
  // Turning on inspection has asked for the document. A refusal does not keep the highlighter from
  // being told.
  backend.answer('DOM.getDocument', 'No');
  // Hiding is passed on as a highlight of node 0.
  expect(highlighter.highlightDOMNode).toHaveBeenCalledWith(0, expect.anything(), undefined);
  expect(highlighter.setInspectModeEnabled).toHaveBeenCalledOnce();
  Velsor.domAgent.setHighlighter();
  Velsor.domAgent.hideDOMNodeHighlight();
  expect(methods()).toEqual(['DOM.hideHighlight']);
});

// Each row has the calls before the script's identifier is known, those after it, and the number
// of removals expected. In the first, emulation is off again before the reply, so the script can
// be removed only once its identifier arrives. In the third it is back on by then, and the script
// stays.
test.each([
  [[true, false], [], 1],
  [[true, true], [true], 0],
  [[true, false, true], [], 0],
  [[true], [false, false], 1],
])(
  'touch emulation %j before the reply and %j after it leaves no script behind',
  (before, after, removed) => {
    for (const enabled of before) Velsor.domAgent.emulateTouchEventObjects(enabled);
    backend.answer('Page.addScriptToEvaluateOnLoad', { identifier: 's' });
    for (const enabled of after) Velsor.domAgent.emulateTouchEventObjects(enabled);
    // One reply was given, so an empty list means that repeated calls added the script just once.
    expect(backend.sent('Page.addScriptToEvaluateOnLoad')).toEqual([]);
    expect(backend.sent('Page.removeScriptToEvaluateOnLoad')).toHaveLength(removed);
    expect(backend.sent('Page.setTouchEmulationEnabled')).toHaveLength(before.length + after.length);
  },
);

test('the touch script adds the handlers that a page lacks, and only those', () => {
  // The existing handler is inherited and not the object's own, and must still count as present.
  const [pageWindow, pageDocument] = [Object.create({ ontouchend: 'own' }), Object.create({})];
  new Function('window', 'document', touchHandlersScript)(pageWindow, pageDocument);
  // Null and not undefined shows that the missing handlers were really added.
  expect([pageWindow.ontouchend, pageWindow.ontouchstart, pageDocument.ontouchcancel]).toEqual([
    'own',
    null,
    null,
  ]);
});

test('malformed events and replies throw nowhere', () => {
  // The same leaf, with the same id, is used below as child, shadow root, pseudo element and
  // template content, so repeated ids are tried as well.
  const leaf = { nodeId: 901, nodeType: 10, nodeName: 'a', attributes: ['a', 'b'], pseudoType: 'after' };
  const node = { ...leaf, nodeId: 900, children: [leaf], shadowRoots: [leaf], pseudoElements: [leaf] };
  const sound = { ...node, templateContent: leaf, contentDocument: { nodeId: 902, baseURL: 'http://h/' } };
  page.load();
  const parentId = page.id('p');
  for (const mutated of mutationsOf(sound)) {
    backend.report('DOM.childNodeInserted', { parentNodeId: parentId, node: mutated });
    backend.report('DOM.setChildNodes', { parentId, nodes: [mutated] });
    backend.report('DOM.attributeModified', { nodeId: parentId, name: 'a', value: mutated });
    // Names a parent other than the one the node was inserted under, so removal is tried with a
    // wrong parent too.
    backend.report('DOM.childNodeRemoved', { parentNodeId: page.id('b'), nodeId: 900 });
  }
  for (const listeners of mutationsOf([{ type: 'click', location: { scriptId: '1' }, handler: {} }])) {
    page.node('p').eventListeners('group');
    backend.answer('DOM.getEventListenersForNode', { listeners });
  }
  // After all the malformed input a sound insertion still works, and the count of 1 shows that
  // nothing was left under this node.
  page.insert('b', '<i>');
  expect(page.node('b').childNodeCount()).toBe(1);
});
