/*
 * Drives the model of the page's frames and resources through a fake backend: a test answers the
 * commands that the models have sent, reports protocol events, and then looks at the model or at
 * the events it announced. Every test starts with new models whose tree has been asked for but not
 * answered, so nothing is known of the page until the test answers that command. The order of the
 * recorded events is part of what is checked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import { hostile, mutationsOf, startModels, type TestBackend } from '../testing.ts';
import type { Resource } from './resource.ts';
import { ResourceTreeModel } from './resource-tree-model.ts';

let backend: TestBackend;
let events: string[];

beforeEach(() => {
  backend = startModels();
  events = [];
  // The listeners belong to the model of this moment. A test that calls `startModels` again gets a
  // new model, whose events are not recorded here.
  for (const type of Object.values(ResourceTreeModel.EventTypes)) {
    Velsor.resourceTreeModel.addEventListener(type, ({ data }) => {
      // An event about a frame or a resource is noted with its address, one that carries a plain
      // value with that value. A frame that was only attached has an empty address, and `trim`
      // then leaves just `FrameAdded`.
      events.push(`${type} ${typeof data === 'object' && 'url' in data ? data.url : (data ?? '')}`.trim());
    });
  }
});

const frame = (id: string, more: object = {}) => ({
  id,
  loaderId: 'l1',
  url: `http://h/${id}`,
  securityOrigin: 'http://h',
  mimeType: 'text/html',
  ...more,
});

function loadPage(): void {
  backend.answer('Page.getResourceTree', {
    frameTree: {
      frame: frame('main'),
      childFrames: ['a', 'b'].map(id => ({
        frame: frame(id),
        resources: [{ url: `http://h/${id}.js`, type: 'Script', mimeType: 'text/javascript' }],
      })),
      resources: [{ url: 'http://h/film', type: 'Media', mimeType: 'video/mp4' }],
    },
  });
}

/**
 * Takes a request through all three reports, as the model hears of it only when it has finished.
 * What is in `more` comes last and so replaces the frame or the loader given here.
 */
function finishRequest(requestId: string, url: string, more: object = {}): void {
  backend.report('Network.requestWillBeSent', {
    requestId,
    frameId: 'main',
    loaderId: 'l1',
    request: { url },
    ...more,
  });
  const response = { status: 200, mimeType: 'text/css' };
  backend.report('Network.responseReceived', { requestId, type: 'Stylesheet', response });
  backend.report('Network.loadingFinished', { requestId, timestamp: 1 });
}

function log(level: 'error' | 'warning', url: string, repeatCount = 1): void {
  Velsor.console.addMessage(ConsoleMessage.create('network', level, 'text', 'log', url, 1, 1, repeatCount));
}

// Neither reply holds a frame, so the model does not mark the tree as processed, and the parsed
// page makes it ask a second time. `loadPage` answers that second request.
test.for(['Busy', {}])(
  'a tree that is answered with %j is asked for again when the page has been parsed',
  reply => {
    backend.answer('Page.getResourceTree', reply);
    backend.report('Page.domContentEventFired', { timestamp: 1 });
    loadPage();
    expect(Velsor.resourceTreeModel.securityOrigins).toEqual(['http://h']);
  },
);

test('a backend without a page leaves an empty tree, and traffic goes on', () => {
  backend.answer('Page.getResourceTree', 'no page');
  finishRequest('1', 'http://h/x.css');
  // A navigation of the main frame makes the model ask for the tree once more, but that request
  // stays unanswered here. Until there is a tree, frames and finished requests leave no trace in
  // the model, while the network log still counts the request.
  backend.report('Page.frameNavigated', { frame: frame('main') });
  backend.report('Page.frameAttached', { frameId: 'x' });
  expect(events).toEqual([]);
  expect(Velsor.inspectedPageURL).toBeUndefined();
  expect(Velsor.resourceTreeModel.resourceForURL('http://h/x.css')).toBeUndefined();
  expect(Velsor.networkLog.requests).toHaveLength(1);
});

test('a tree that was lost on the way is asked for again when the page navigates', () => {
  // Forgets the request for the tree that was sent at the start, so the later answer can only
  // belong to the one that the navigation causes.
  backend.commands.length = 0;
  backend.report('Page.frameNavigated', { frame: frame('main') });
  loadPage();
  expect(Velsor.resourceTreeModel.mainFrame?.id).toBe('main');
});

test('a refused reload is told of where there is a page', () => {
  Velsor.showErrorMessage = vi.fn();
  const refused = vi.fn();
  Velsor.resourceTreeModel.addEventListener('ReloadRefused', refused);
  const reload = () => {
    Velsor.resourceTreeModel.reloadPage();
    backend.refuse('Page.reload', 'Busy');
  };
  reload();
  // Without a main frame the refusal ends before the event and the message.
  expect([refused, Velsor.showErrorMessage].map(mock => vi.mocked(mock).mock.calls.length)).toEqual([0, 0]);
  loadPage();
  reload();
  expect(refused).toHaveBeenCalledOnce();
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith('The page could not be loaded again: Busy');
});

test('the tree is announced from the top, each frame with its document first', () => {
  loadPage();
  // The origin is announced once for three frames. The film comes after both child frames, because
  // a frame's document is added first, then its children, and its other resources last.
  expect(events).toEqual([
    'WillLoadCachedResources',
    'FrameAdded http://h/main',
    'SecurityOriginAdded http://h',
    'MainFrameCreatedOrNavigated http://h/main',
    'ResourceAdded http://h/main',
    'FrameAdded http://h/a',
    'ResourceAdded http://h/a',
    'ResourceAdded http://h/a.js',
    'FrameAdded http://h/b',
    'ResourceAdded http://h/b',
    'ResourceAdded http://h/b.js',
    'ResourceAdded http://h/film',
    'InspectedURLChanged http://h/main',
    'CachedResourcesLoaded',
  ]);
  expect([Velsor.inspectedPageURL, Velsor.inspectedPageDomain]).toEqual(['http://h/main', 'h']);
  const visited: string[] = [];
  // The walk goes another way than the announcements: all of a frame's own resources come before
  // its children, which puts the film second. Returning true at `a.js` ends it before frame `b`.
  const stopped = Velsor.resourceTreeModel.forAllResources(({ url }) => {
    visited.push(url);
    return url.endsWith('a.js');
  });
  expect(stopped).toBe(true);
  expect(visited).toEqual(['http://h/main', 'http://h/film', 'http://h/a', 'http://h/a.js']);
  expect(Velsor.resourceTreeModel.resourceForURL('http://h/film')?.type.name()).toBe('other');
});

test('navigation drops the old document and what hung below it', () => {
  loadPage();
  // The new document finishes loading before the navigation is reported. Its loader `l2` equals
  // that of the navigation, which is why it outlives the clearing of the frame's resources.
  finishRequest('1', 'http://h/next', { loaderId: 'l2' });
  events = [];
  backend.report('Page.frameNavigated', {
    frame: frame('main', { loaderId: 'l2', url: 'http://h/next', securityOrigin: 'http://i' }),
  });
  expect(events).toEqual([
    'FrameDetached http://h/a',
    'SecurityOriginRemoved http://h',
    'FrameDetached http://h/b',
    'ResourceAdded http://h/next',
    'FrameNavigated http://h/next',
    'MainFrameNavigated http://h/next',
    'MainFrameCreatedOrNavigated http://h/next',
    'SecurityOriginAdded http://i',
    'ResourceAdded http://h/next',
    'InspectedURLChanged http://h/next',
  ]);

  events = [];
  // No parent is named, so the new frame becomes the main frame and the old one is detached first.
  // It has neither an address nor an origin until it navigates.
  backend.report('Page.frameAttached', { frameId: 'other' });
  backend.report('Page.frameNavigated', { frame: frame('other') });
  expect(events.slice(0, 3)).toEqual([
    'SecurityOriginRemoved http://i',
    'FrameDetached http://h/next',
    'FrameAdded',
  ]);
  expect(Velsor.resourceTreeModel.frames.map(({ id }) => id)).toEqual(['other']);
  expect(Velsor.inspectedPageURL).toBe('http://h/other');

  // A payload that is no record and an attachment without an id are both ignored. An address that
  // is a number is turned into text, hence `7` below.
  backend.report('Page.frameNavigated', { frame: 'none' });
  backend.report('Page.frameAttached');
  backend.report('Page.frameNavigated', { frame: frame('other', { url: 7 }) });
  expect([Velsor.inspectedPageURL, Velsor.resourceTreeModel.frames.length]).toEqual(['7', 1]);
});

test('a backend may count its frames', () => {
  backend.answer('Page.getResourceTree', { frameTree: { frame: { id: 0, url: 'http://h/' } } });
  finishRequest('1', 'http://h/a.css', { frameId: 0 });
  // Ids become text on arrival. The parent `'0'` counts as given where the number 0 would not;
  // otherwise frame 1 would push out the main frame instead of becoming its child.
  backend.report('Page.frameAttached', { frameId: 1, parentFrameId: 0 });
  backend.report('Page.frameNavigated', { frame: { id: 1, parentId: 0, url: 'http://h/inner' } });
  const { frames, mainFrame } = Velsor.resourceTreeModel;
  expect(frames.map(({ id, url }) => [id, url])).toEqual([
    ['0', 'http://h/'],
    ['1', 'http://h/inner'],
  ]);
  expect(mainFrame?.resources.map(({ url }) => url)).toEqual(['http://h/', 'http://h/a.css']);
  expect(mainFrame?.childFrames).toEqual([frames[1]]);
});

test('an origin goes with its last frame', () => {
  loadPage();
  backend.report('Page.frameDetached', { frameId: 'a' });
  backend.report('Page.frameNavigated', { frame: frame('b', { securityOrigin: 'http://i' }) });
  expect(Velsor.resourceTreeModel.securityOrigins).toEqual(['http://h', 'http://i']);
  backend.report('Page.frameDetached', { frameId: 'main' });
  expect(Velsor.resourceTreeModel.securityOrigins).toEqual([]);
});

test('finished requests become resources, with what the console said about them', () => {
  loadPage();
  // No resource has this address yet, so the warning waits for the first request that finishes
  // with it. The error after it finds the main document and is counted at once.
  log('warning', 'http://h/x.css', 3);
  log('error', 'http://h/main', 2);
  finishRequest('1', 'http://h/x.css');
  finishRequest('2', 'http://h/x.css');
  finishRequest('3', 'http://h/y.css', { frameId: 'nowhere' });
  const { resourceTreeModel } = Velsor;
  const resource = resourceTreeModel.resourceForURL('http://h/x.css')!;
  // A second request for the same address gets a resource of its own, which replaces the first.
  expect(resource.request?.requestId).toBe('2');
  expect(resourceTreeModel.resourceForURL('http://h/y.css')).toBeUndefined();
  expect(resourceTreeModel.mainFrame!.mainResource).toMatchObject({ errors: 2, warnings: 0 });

  log('warning', 'http://h/z.css', 3);
  finishRequest('4', 'http://h/z.css');
  const z = resourceTreeModel.resourceForURL('http://h/z.css')!;
  // One message that was repeated three times counts as three warnings but is kept once.
  expect([z.warnings, z.messages.length]).toEqual([3, 1]);
  log('error', 'http://h/later.css');
  // Clearing the console also drops messages that still wait for a resource, so the one for
  // `later.css` never reaches it.
  Velsor.console.clearMessages();
  finishRequest('5', 'http://h/later.css');
  expect([z.warnings, z.messages.length]).toEqual([0, 0]);
  expect(resourceTreeModel.resourceForURL('http://h/later.css')?.errors).toBe(0);
});

test('what the console said before the tree came belongs to its resources', () => {
  log('error', 'http://h/a.js', 2);
  loadPage();
  const counts = () => {
    const { errors, messages } = Velsor.resourceTreeModel.resourceForURL('http://h/a.js')!;
    return [errors, messages.length];
  };
  expect(counts()).toEqual([2, 1]);
  // The finished request replaces the tree's resource with a new one. The counts stay the same
  // because the waiting messages were not used up when the tree took them; they are handed over a
  // second time here.
  finishRequest('1', 'http://h/a.js', { frameId: 'a' });
  expect(counts()).toEqual([2, 1]);
});

test('a resource asks for its content once, unless it is refused, and searches it', () => {
  loadPage();
  const film = Velsor.resourceTreeModel.resourceForURL('http://h/film') as Resource;
  const answers: unknown[] = [];
  film.requestContent(content => answers.push(content));
  film.requestContent((content, refusal) => answers.push([content, refusal]));
  // The second call joins the request that is under way, and the one refusal answers both. The
  // call after that asks anew, as a refusal is not kept.
  expect(backend.sent('Page.getResourceContent')).toHaveLength(1);
  expect(backend.commands.at(-1)!.params).toEqual({ frameId: 'main', url: 'http://h/film' });
  backend.answer('Page.getResourceContent', 'gone');
  film.requestContent(content => answers.push(content));
  backend.answer('Page.getResourceContent', { content: 'AA\r\n AA\n', base64Encoded: true });
  // The line breaks and the space are gone from the encoded content, which otherwise stays
  // encoded.
  expect(answers).toEqual([null, [null, 'gone'], 'AAAA']);

  const page = Velsor.resourceTreeModel.mainFrame!.mainResource!;
  // The document is searched in its own content, which has to be fetched first; the film is
  // searched by the backend, and a refusal there gives null.
  page.searchInContent('B', false, false, matches =>
    answers.push(matches?.map(({ lineNumber }) => lineNumber)),
  );
  backend.answer('Page.getResourceContent', { content: 'a\nb', base64Encoded: false });
  film.searchInContent('x', false, false, matches => answers.push(matches));
  backend.answer('Page.searchInResource', 'no');
  expect(answers.slice(3)).toEqual([[1], null]);
});

test('a malformed tree throws nowhere, and what is sound in it is kept', () => {
  const resources = [{ url: 'http://h/a.js', type: 'Script', mimeType: 'text/javascript', resourceId: 'r' }];
  const sound = { frame: frame('main'), childFrames: [{ frame: frame('a'), resources }], resources };
  for (const frameTree of mutationsOf(sound)) {
    startModels().answer('Page.getResourceTree', { frameTree });
    const { mainFrame, cachedResourcesLoaded } = Velsor.resourceTreeModel;
    // The mark is set as the last step of processing. If a malformed part threw midway, there
    // would be a main frame without the mark, and the two sides would differ.
    expect(cachedResourcesLoaded, JSON.stringify(frameTree)).toBe(Boolean(mainFrame));
  }

  // Children without a usable id are passed over one by one, and the sound one after them is still
  // added.
  const childFrames = [null, {}, { frame: { id: hostile } }, ...sound.childFrames];
  startModels().answer('Page.getResourceTree', { frameTree: { ...sound, childFrames } });
  expect(Velsor.resourceTreeModel.frames.map(({ id }) => id)).toEqual(['main', 'a']);
});

test('the matches of the backend reach the caller as lines and texts', () => {
  loadPage();
  const script = Velsor.resourceTreeModel.resourceForURL('http://h/a.js')!;
  const answers: unknown[] = [];
  for (const result of [1, [null, {}, { lineNumber: 3, lineContent: 7 }]]) {
    script.searchInContent('7', false, false, matches => answers.push(matches));
    backend.answer('Page.searchInResource', { result });
  }
  expect(answers).toEqual([
    null,
    [
      { lineNumber: 0, lineContent: '' },
      { lineNumber: 3, lineContent: '7' },
    ],
  ]);
});

test('the switch for scripts comes to rest', () => {
  const changes: boolean[] = [];
  settings.javaScriptDisabled.addChangeListener(({ data }) => changes.push(data));
  // The setting starts as false. Each report changes it only when it says something new: the first
  // true and the second false find it right already, so four reports make two changes.
  for (const isEnabled of [true, false, false, true]) backend.report('Page.scriptsEnabled', { isEnabled });
  expect(changes).toEqual([true, false]);
});
