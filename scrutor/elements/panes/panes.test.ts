/*
 * Drives the side panes of the elements panel through a scripted backend: a test selects a node,
 * answers or refuses the waiting commands by name, and reads what the panes then show. Many
 * answers are sent late or out of order on purpose, since the panes have to drop what belongs to a
 * former selection or an older request. Each command has to be waiting before it is answered, so
 * the order of the steps matters. The last test needs no panel and runs the page function on a
 * real text node.
 */
import { afterEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { inheritanceChain } from '../page-functions.ts';
import { openPanel, textsOf } from '../testing.ts';

const markup = '<ul id="list"><li id="a">one</li><li id="b">two</li></ul>';

// The first test leaves this setting at 'selected', and settings outlive a panel, so later tests
// would start with a filtered list.
afterEach(() => settings.eventListenersFilter.set('all'));

test('listeners are listed by type, for the newest selection, and filtered also after a visit elsewhere', () => {
  const { backend, page, panel, select, refuseAll } = openPanel(markup);
  const { eventListeners, styles } = panel.sidebarPanes;
  const location = { scriptId: 'gone', lineNumber: 9 };
  const listeners = [
    { type: 'click', nodeId: page.id('#a'), handlerBody: 'function onClick(e) {}', useCapture: false },
    { type: 'click', nodeId: page.id(page.source), handlerBody: 'function (e) {}' },
    { type: 'Zoom', nodeId: page.id('#list'), location, sourceName: 'http://shop.test/app.js' },
    { type: 'blur', nodeId: page.id('#a'), handlerBody: 'function _scrutorCommandLineAPI_logEvent(e) {}' },
  ];
  // The texts come in document order, so a type stands ahead of its own listeners. 'Zoom' precedes
  // 'click' because capitals sort first, and 'blur' is missing because its handler is the logging
  // function of the console.
  const headers = () =>
    [...eventListeners.element.querySelectorAll('.header')].map(({ textContent }) => textContent);
  eventListeners.expand();
  select('#a');
  // This answers the request made before '#a' was selected. Its type 'stale' must not turn up
  // among the headers.
  backend.answer('DOM.getEventListenersForNode', { listeners: [{ type: 'stale' }] });
  backend.answer('DOM.getEventListenersForNode', { listeners });
  expect(headers()).toEqual([
    'Zoom',
    expect.stringMatching(/^ul#list.*app\.js:10$/),
    'click',
    'li#aonClick',
    'document(anonymous function)',
  ]);

  eventListeners.sections[1].expand();
  eventListeners.element.querySelector<HTMLElement>('.event-bar .header')!.click();
  refuseAll();
  expect(textsOf('.event-properties li')).toEqual([
    'lineNumber: 10',
    'sourceName: "http://shop.test/app.js"',
    'type: "Zoom"',
  ]);

  // Showing another pane and coming back must not detach the list from its filter. With
  // 'selected', only listeners whose node is the selection remain: one click for '#a', none for
  // '#b'.
  styles.expand();
  eventListeners.expand();
  eventListeners.settingsSelectElement.value = 'selected';
  eventListeners.settingsSelectElement.dispatchEvent(new Event('change'));
  backend.answer('DOM.getEventListenersForNode', { listeners });
  expect(headers()).toEqual(['click', 'li#aonClick']);
  select('#b');
  backend.answer('DOM.getEventListenersForNode', { listeners });
  expect(eventListeners.bodyElement.textContent).toBe('No Event Listeners');
});

test('listeners and properties that have not come are asked for when the pane is next shown', () => {
  const { backend, panel, select } = openPanel(markup);
  const { eventListeners, properties, styles } = panel.sidebarPanes;
  select('#a');
  for (const [pane, method] of [
    [eventListeners, 'DOM.getEventListenersForNode'],
    [properties, 'DOM.resolveNode'],
  ] as const) {
    // The first request is thrown away unanswered, so the pane still lacks its content when it is
    // hidden. Showing it again must send exactly one new request.
    pane.expand();
    backend.commands.length = 0;
    styles.expand();
    pane.expand();
    expect(backend.sent(method)).toHaveLength(1);
  }
});

test('fonts stand by their use, follow the text of their node, and go with it', async () => {
  const { backend, page, panel, select, sent, refuseAll } = openPanel(markup);
  const fonts = [3, 120, 1].map(glyphCount => ({ familyName: 'Sans', glyphCount }));
  const lines = () => textsOf('.font-stats-title, .font-stats-item');
  panel.sidebarPanes.computedStyle.onContentReady();
  refuseAll();
  select('#a');
  backend.answer('CSS.getPlatformFontsForNode', { fonts });
  expect(lines()).toEqual(['Rendered Fonts', 'Sans—120 glyphs', 'Sans—3 glyphs', 'Sans—1 glyph']);

  // Two changes in quick succession share one refresh, so a single command waits. The third change
  // comes after that command was sent and adds a second one.
  for (const text of ['x', 'xy']) page.setText(page.source.querySelector('#a')!.firstChild!, text);
  await expect.poll(() => sent('CSS.getPlatformFontsForNode')).toHaveLength(1);
  page.setText(page.source.querySelector('#a')!.firstChild!, 'xyz');
  await expect.poll(() => sent('CSS.getPlatformFontsForNode')).toHaveLength(2);
  // With the order reversed, the newer request gets the single font and the older one then gets
  // all three. The older answer must be ignored, which leaves only the line with 3 glyphs.
  backend.commands.reverse();
  for (const answer of [fonts.slice(0, 1), fonts])
    backend.answer('CSS.getPlatformFontsForNode', { fonts: answer });
  expect(lines()).toEqual(['Rendered Fonts', 'Sans—3 glyphs']);

  // Here the selection is dropped while a request waits. No newer request replaces it, so the pane
  // has to notice by itself that the node has changed.
  page.setText(page.source.querySelector('#a')!.firstChild!, 'x');
  await expect.poll(() => sent('CSS.getPlatformFontsForNode')).toHaveLength(1);
  panel.selectDOMNode(undefined);
  backend.answer('CSS.getPlatformFontsForNode', { fonts });
  expect(lines()).toEqual([]);
});

test('properties show the chain of inheritance, never that of a former node', () => {
  const { backend, panel, select, refuseAll } = openPanel(markup);
  const { properties } = panel.sidebarPanes;
  const object = (description: string) => ({ type: 'object', objectId: description, description });
  const answerFirstTwo = () => {
    backend.answer('DOM.resolveNode', { object: object('node') });
    backend.answer('Runtime.callFunctionOn', { result: object('chain') });
  };
  // Numbered names are levels of the chain, and 'length' must be left out. The ending 'Prototype'
  // is cut from a title, so 'HTMLElementPrototype' becomes 'HTMLElement'.
  const levels = { 1: 'li#a', 2: 'HTMLElementPrototype', length: 'other' };
  const result = Object.entries(levels).map(([name, text]) => ({ name, value: object(text) }));
  const titles = () => properties.sections.map(section => section.title);
  properties.expand();
  answerFirstTwo();
  backend.answer('Runtime.getProperties', { result });
  expect(titles()).toEqual(['li#a', 'HTMLElement']);

  // '#a' gets as far as its third command before '#b' is selected. The request for '#b' fails and
  // empties the pane, and the late answer for '#a' must not fill it again.
  select('#a');
  answerFirstTwo();
  select('#b');
  backend.refuse('DOM.resolveNode', 'No');
  backend.answer('Runtime.getProperties', { result });
  refuseAll();
  expect([titles(), properties.bodyElement.textContent]).toEqual([[], '']);
});

test('the function for the page walks a real chain to its end', () => {
  const text = document.createTextNode('');
  // The function is kept as source text, so it is evaluated here and called with the node as
  // `this`. Levels count from 1, and the properties pane skips a name that parses to 0.
  const chain = new Function(`return ${inheritanceChain}`)().call(text);
  expect([
    chain[1] === text,
    chain[2] === Text.prototype,
    Object.values(chain).at(-1) === Object.prototype,
  ]).toEqual([true, true, true]);
});
