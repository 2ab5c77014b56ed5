/*
 * Plays the backend's part against CSSStyleModel: a test sends commands through the model, hands
 * in replies and reports, and looks at the events, callbacks and further commands that come of
 * them. The order of the lines is the order in which the model hears of things, so an edit can be
 * kept in flight while sheets change. A new backend with a loaded page is set up before each test;
 * tests about earlier moments start over with a backend of their own.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { TestPage } from '../dom/testing.ts';
import { Velsor } from '../foundation/velsor.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import { UILocation } from '../workspace/locations.ts';
import { addFile, loadPage, navigate } from '../workspace/testing.ts';
import { CSSMetadata } from './css-metadata.ts';
import { CSSStyleModel } from './css-style-model.ts';
import { CSSLocation } from './records/css-location.ts';
import type { CSSSourceMapping } from './records/css-style-sheet-header.ts';
import { addStyleSheet, computedPayload, rulePayload, sheetURL, startCSSModel } from './testing.ts';

let backend: TestBackend;
beforeEach(() => {
  backend = startCSSModel();
  loadPage(backend);
});

test('what is refused while a page loads is asked for again when it has been parsed; what is under way is not', () => {
  backend = startModels();
  // Made here, so that its CSS.enable is still unanswered when the page reports that it has been
  // parsed.
  const model = new CSSStyleModel();
  CSSMetadata.requestCSSShorthandData();
  const answers = { 'CSS.enable': {}, 'CSS.getSupportedCSSProperties': { cssProperties: ['top'] } };
  const waitingOnceParsed = () => {
    backend.report('Page.domContentEventFired', { timestamp: 1 });
    return Object.keys(answers).map(method => backend.sent(method).length);
  };
  // Nothing has been refused yet, only left unanswered, so the event must not send a second
  // command.
  expect(waitingOnceParsed()).toEqual([1, 1]);
  for (const method of Object.keys(answers)) backend.refuse(method, 'Busy');
  // Both refusals have been noted, so the event sends each command once more; the model stays off
  // until one of them succeeds.
  expect([model.isEnabled(), waitingOnceParsed()]).toEqual([false, [1, 1]]);
  for (const [method, answer] of Object.entries(answers)) backend.answer(method, answer);
  expect([model.isEnabled(), waitingOnceParsed()]).toEqual([true, [0, 0]]);
  expect([...CSSMetadata.cssPropertiesMetainfoKeySet()]).toEqual(['top']);
});

test('a reported sheet shows that styles are on, when the reply that says so is lost', () => {
  const model = new CSSStyleModel();
  const enabled = vi.fn();
  model.addEventListener('ModelWasEnabled', enabled);
  addStyleSheet(backend, { styleSheetId: 'new' });
  // The late reply tries to switch the model on again, which must not dispatch the event a second
  // time.
  backend.answer('CSS.enable');
  expect([model.isEnabled(), enabled.mock.calls.length]).toEqual([true, 1]);
});

test("a sheet that is told of before the page's tree stays until the next page", () => {
  backend = startCSSModel();
  addStyleSheet(backend);
  const listed = () => Velsor.cssModel.styleSheetHeaders().map(({ id }) => id);
  loadPage(backend);
  expect(listed()).toEqual(['main']);
  // Only a navigation of the main frame clears the sheets; the first load above must not.
  navigate(backend);
  expect(listed()).toEqual([]);
});

test('a change of a sheet is put down to the edit or the undo in flight, and else to the page', () => {
  const marks: (boolean | string)[] = [];
  Velsor.cssModel.addEventListener('StyleSheetChanged', ({ data }) => marks.push(data.majorChange));
  Velsor.cssModel.addEventListener('StyleSheetChangedByPage', () => marks.push('page'));
  const change = () => backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
  // Leaves a minor mark and one change to come. The report below uses up that change, but the mark
  // stays until the reply.
  Velsor.cssModel.setStyleSheetText('main', '', false);
  change();
  // Puts a major mark on top and lets any number of changes come.
  Velsor.domAgent.undo();
  change();
  // Even a refused undo takes its mark away, and min(Infinity, 1) leaves one change to the edit
  // still in flight. The next report uses that up; the one after it is told twice, as a minor
  // change and as the page's.
  backend.answer('DOM.undo', 'No');
  change();
  change();
  backend.answer('CSS.setStyleSheetText');
  change();
  expect(marks).toEqual([false, true, false, false, 'page', 'page']);
});

test('edits that follow each other before they are answered are steps of their own, and so is an undo', () => {
  const page = new TestPage(backend, '<p></p>');
  page.load();
  const node = page.node('p');
  node.setAttributeValue('id', 'a');
  Velsor.cssModel.setStyleSheetText('main', 'a{}', true);
  node.setAttributeValue('id', 'b');
  Velsor.domAgent.undo();
  const edits = ['DOM.setAttributeValue', 'CSS.setStyleSheetText', 'DOM.setAttributeValue'];
  const sent = () =>
    backend.commands
      .map(({ method }) => method)
      .filter(method => [...edits, 'DOM.markUndoableState', 'DOM.undo'].includes(method));
  // Each mark goes out before the next command, without waiting for the reply to its edit;
  // otherwise the undo would take back several edits at once.
  expect(sent()).toEqual([...edits.flatMap(edit => [edit, 'DOM.markUndoableState']), 'DOM.undo']);
  // A mark behind the undo would end the redo.
  for (const edit of edits) backend.answer(edit);
  // Answered edits leave the list, and their replies have added no marks of their own.
  expect(sent()).toEqual([...edits.map(() => 'DOM.markUndoableState'), 'DOM.undo']);
});

test('a new text of a sheet is one step of the undo, and no second one when it is saved', () => {
  const steps = ['a{}', 'b{}', 'b{}', 'a{}'].map((text, index) => {
    Velsor.cssModel.setStyleSheetText('main', text, index === 2);
    // The report comes before the reply, as the model needs it: a change forgets the last text
    // set, and the reply then notes it anew. The other way round, the repeated b{} would count as
    // a new step.
    backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    backend.answer('CSS.setStyleSheetText');
    return backend.sent('DOM.markUndoableState').length;
  });
  // A refused text ends no step, so the count stays at 3.
  Velsor.cssModel.setStyleSheetText('main', 'c{}', true);
  backend.answer('CSS.setStyleSheetText', 'No');
  expect([...steps, backend.sent('DOM.markUndoableState').length]).toEqual([1, 2, 2, 3, 3]);
});

test('one command serves all who want a computed style; after a reset they may ask again at once', () => {
  const answers: unknown[] = [];
  const ask = () =>
    Velsor.cssModel.getComputedStyleAsync(1, (style, wasReset) => {
      answers.push(wasReset ? 'reset' : style?.getPropertyValue('top'));
      // Asks from within the reset callback, so the loader must already take new requests while it
      // is telling of the reset.
      if (wasReset) ask();
    });
  ask();
  ask();
  expect(backend.sent('CSS.getComputedStyleForNode')).toHaveLength(1);
  // A new sheet makes computed styles stale, so both who wait are told of a reset.
  addStyleSheet(backend);
  // This reply serves both who asked again; the empty one after it adds no answer.
  backend.answer('CSS.getComputedStyleForNode', { computedStyle: computedPayload({ top: '1px' }) });
  backend.answer('CSS.getComputedStyleForNode', { computedStyle: [] });
  ask();
  backend.answer('CSS.getComputedStyleForNode');
  expect(answers).toEqual(['reset', 'reset', '1px', '1px', undefined]);
});

test('an edited rule knows which of its selectors match the node', () => {
  const page = new TestPage(backend, '<p></p>');
  page.load();
  const [done, failed] = [vi.fn(), vi.fn()];
  Velsor.cssModel.addRule(page.id('p'), 'a, p, *', rule => done(rule.matchingSelectors), failed);
  backend.answer('CSS.addRule', { rule: rulePayload('a, p, * {}') });
  // One reply for each selector, in order: a is refused and counts as no match, while p and * find
  // the node, which gives the indices 1 and 2.
  for (const reply of ['No', { nodeIds: [page.id('p')] }, { nodeIds: [1, page.id('p')] }]) {
    backend.answer('DOM.querySelectorAll', reply);
  }
  // No node has the id 0, so there is no document to ask. The edit still ends its step of the
  // undo, though the failure callback is called.
  Velsor.cssModel.setRuleSelector({ styleSheetId: 'main' }, 0, 'b', done, failed);
  backend.answer('CSS.setRuleSelector', { rule: rulePayload('b {}') });
  // A refusal and a rule without an id both fail without ending a step, which leaves three
  // failures and two marks.
  for (const reply of ['No', { rule: { ...rulePayload('p {}'), ruleId: undefined } }]) {
    Velsor.cssModel.addRule(page.id('p'), 'a[', done, failed);
    backend.answer('CSS.addRule', reply);
  }
  expect(done.mock.calls).toEqual([[[1, 2]]]);
  expect([failed.mock.calls.length, backend.sent('DOM.markUndoableState').length]).toEqual([3, 2]);
});

test('sheets are listed frame by frame; a known id replaces its sheet, and a navigation takes all in silence', () => {
  const removed = vi.fn();
  Velsor.cssModel.addEventListener('StyleSheetRemoved', removed);
  // Each string is taken apart into two letters, the sheet's id and its frame's.
  for (const [styleSheetId, frameId] of ['ax', 'by', 'cx']) addStyleSheet(backend, { styleSheetId, frameId });
  expect(Velsor.cssModel.styleSheetIdsForURL(sheetURL)).toEqual(['a', 'c', 'b']);
  // The old b is removed with an event before the new one is added, and that stays the only
  // removal told of.
  addStyleSheet(backend, { styleSheetId: 'b', sourceURL: 'http://shop.test/other.css' });
  expect([...Velsor.cssModel.styleSheetIdsByFrameIdForURL(sheetURL)]).toEqual([['x', ['a', 'c']]]);
  navigate(backend);
  expect([Velsor.cssModel.styleSheetHeaders(), removed.mock.calls.length]).toEqual([[], 1]);
});

test('flows are followed once they have been fetched, until the page navigates', () => {
  const seen = vi.fn();
  const create = (name: string) =>
    backend.report('CSS.namedFlowCreated', { namedFlow: { documentNodeId: 1, name } });
  const ask = (name: string) => Velsor.cssModel.getFlowByNameAsync(1, name, flow => seen(flow?.name));
  // The flow was created before the collection was fetched, so it was not kept, and the reply
  // below does not name it either.
  create('early');
  ask('early');
  backend.answer('CSS.getNamedFlowCollection', { namedFlows: [{ documentNodeId: 1, name: 'a' }] });
  create('b');
  backend.report('CSS.namedFlowRemoved', { documentNodeId: 1, flowName: 'a' });
  ask('a');
  ask('b');
  navigate(backend);
  // The navigation has dropped the collection, so this asks the backend again and gets no answer
  // here.
  ask('b');
  expect(seen.mock.calls.flat()).toEqual([undefined, undefined, 'b']);
});

test('a live location follows the sheets of its address and their latest mapping, until it ends', () => {
  const mappingTo = (name: string, isMute = false): CSSSourceMapping => {
    const file = addFile(`http://shop.test/${name}`);
    return {
      // A mute mapping has no place to offer, so the location falls back on the mapping pushed
      // before it.
      rawLocationToUILocation: ({ lineNumber }) => (isMute ? null : new UILocation(file, lineNumber, 0)),
    };
  };
  const links: string[] = [];
  const place = new CSSLocation(sheetURL, 3);
  const location = Velsor.cssModel.createLiveLocation(null, place, shown => links.push(shown.linkText()))!;
  // Returning true ends the location, so later mappings do not call it again.
  const once = vi.fn(() => true);
  Velsor.cssModel.createLiveLocation(null, place, once);

  const first = addStyleSheet(backend);
  first.pushSourceMapping(mappingTo('a.css'));
  first.pushSourceMapping(mappingTo('b.css'));
  first.pushSourceMapping(mappingTo('c.css', true));
  backend.report('CSS.styleSheetRemoved', { styleSheetId: 'main' });
  // The location has let go of the removed sheet, so this adds no link.
  first.updateLocations();
  const second = addStyleSheet(backend);
  second.pushSourceMapping(mappingTo('d.css'));
  location.dispose();
  second.updateLocations();
  expect(links).toEqual(['a.css:4', 'b.css:4', 'b.css:4', 'd.css:4']);
  expect(once).toHaveBeenCalledOnce();
  expect(Velsor.cssModel.hasEventListeners('StyleSheetRemoved')).toBe(false);
});
