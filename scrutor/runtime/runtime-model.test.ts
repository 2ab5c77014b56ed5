/*
 * Checks how the runtime model completes prompts, keeps contexts by frame and evaluates
 * expressions. The first test lets a TestRuntime run the commands and answer within the call, so a
 * completion list can be read straight from the return value. The others script a backend and hand
 * it each reply themselves, which lets them look at the state between two replies. Contexts can be
 * reported once the resource tree has been answered, since the model registers its dispatcher at
 * that point.
 */
import { beforeEach, expect, test } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import { hostile, startModels, type TestBackend } from '../network/testing.ts';
import { RuntimeModel } from './runtime-model.ts';
import { TestRuntime } from './testing.ts';

/** What a prompt offers for the text before its caret; the word ends at blanks, dots and brackets. */
function complete(model: RuntimeModel, text: string, force = false): string[] {
  const prompt = document.createElement('span');
  prompt.textContent = text;
  const word = document.createRange();
  word.selectNodeContents(prompt);
  // The word starts after the last stop: in `testPage.sh` the dot is at 8, so the range starts at
  // 9 and holds `sh`. Without a stop, -1 + 1 gives 0. An empty text leaves the span without a text
  // node to set a start in.
  if (text)
    word.setStart(prompt.firstChild!, Math.max(...[...' .['].map(stop => text.lastIndexOf(stop))) + 1);
  let completions: string[] | undefined;
  model.completionsForTextPrompt(prompt, word, force, list => {
    completions = list;
  });
  // Still undefined while the backend owes a reply, so the result counts just where TestRuntime
  // answers.
  return completions!;
}

test('prompts are offered the names of what stands before the caret', () => {
  startModels();
  const model = new RuntimeModel(Velsor.resourceTreeModel);
  const runtime = new TestRuntime();
  const page = { shown: 1, 'with blank': 2, 7: 3, _hidden: 4, "it's": 5, nothing: null };
  // TestRuntime evaluates in the global scope, so the object has to be a global to be found by its
  // name.
  Object.assign(window, { testPage: page });

  expect(complete(model, 'x = testPage.')).toEqual(
    expect.arrayContaining(['_hidden', 'hasOwnProperty', 'shown']),
  );
  expect(complete(model, 'testPage.')).not.toContain('with blank');
  expect(complete(model, 'testPage.sh')).toEqual(['shown']);
  expect(complete(model, 'testPage[')).toEqual(expect.arrayContaining(['7]', '"with blank"]', '"it\'s"]']));
  // The quote already typed is kept, so the apostrophe inside the name is escaped. Sorting puts
  // `isPrototypeOf` first, because s comes before t.
  expect(complete(model, "testPage['i")).toEqual(["'it\\'s']", "'isPrototypeOf']"].sort());
  expect(complete(model, '3.5.toF')).toEqual(['toFixed']);
  expect(complete(model, '"a".trimE')).toEqual(['trimEnd']);
  // Null, undefined and an expression that throws have no members to offer, and an empty text
  // offers nothing unless forced.
  for (const text of ['', '12.', '3.0.', 'testPage.nothing.', 'testPage.absent.', 'nowhere.at.']) {
    expect([text, complete(model, text)]).toEqual([text, []]);
  }
  const everything = complete(model, '', true);
  expect(everything).toEqual(expect.arrayContaining(['$x', 'testPage', 'while']));
  expect(everything).toEqual([...everything].sort());
  expect(runtime.commands).toContain('Runtime.releaseObjectGroup');
});

let backend: TestBackend;
let model: RuntimeModel;

// Runs before the first test as well, which then builds a model of its own.
beforeEach(() => {
  backend = startModels();
  model = new RuntimeModel(Velsor.resourceTreeModel);
});

test('what the latest question needs is not released before its answer', () => {
  const type = 'object';
  for (const text of ['shop.', 'shop.cart.']) complete(model, text);
  for (const objectId of ['1', '2']) backend.answer('Runtime.evaluate', { result: { type, objectId } });
  // Counts the releases after each answer: the first belongs to an outdated question and must
  // leave the group alone, the second releases it once.
  const released = [1, 2].map(() => {
    backend.answer('Runtime.callFunctionOn', { result: { type, value: {} } });
    return backend.sent('Runtime.releaseObjectGroup').length;
  });
  expect(released).toEqual([0, 1]);
});

test('contexts are listed by frame, the page before its guests', () => {
  const frame = (id: string, url: string, more = {}) => ({ id, url, loaderId: id, ...more });
  backend.answer('Page.getResourceTree', {
    frameTree: {
      frame: frame('top', 'http://shop.test/'),
      childFrames: [
        { frame: frame('named', 'http://shop.test/ad.html', { name: 'ad', parentId: 'top' }) },
        { frame: frame('blank', '', { name: 'blank', parentId: 'top' }) },
      ],
    },
  });
  expect(backend.sent('Runtime.enable')).toHaveLength(1);
  const create = (id: unknown, name: string | undefined, isPageContext: boolean, frameId = 'top') =>
    backend.report('Runtime.executionContextCreated', { context: { id, name, isPageContext, frameId } });
  create(hostile, 'without an id', false);
  create(1, 'zoo', false);
  create(2, '', true);
  create(3, 'ant', false);
  create(4, 'lost', false, 'nowhere');
  create(5, undefined, false);
  create(3, 'ant', false);
  const [top, named, blank] = model.contextLists();
  // Four of the seven reports stay. The page context comes first and gets a name because it had
  // none; the rest follow by name, a missing one counting as empty. The bad id, the unknown frame
  // and the second 3 add no entry.
  expect(top.executionContexts().map(({ name }) => name)).toEqual(['<page context>', '', 'ant', 'zoo']);
  expect(top.contextBySecurityOrigin('ant')!.id).toBe(3);
  // The third frame has a name too, but with an empty address it is not used.
  expect([top, named, blank].map(list => list.displayName)).toEqual([
    '<top frame>',
    'ad( ad.html )',
    '<iframe>',
  ]);

  // Notes whether the model still has the list while the event is sent, as listeners may look it
  // up.
  const removed: boolean[] = [];
  model.addEventListener('FrameExecutionContextListRemoved', ({ data }) =>
    removed.push(model.contextLists().includes(data)),
  );
  backend.report('Page.frameDetached', { frameId: 'named' });
  expect([removed, model.contextLists()]).toEqual([[true], [top, blank]]);
  // Navigation empties the list that the frame already has, so `top` stays valid.
  backend.report('Page.frameNavigated', { frame: frame('top', 'http://shop.test/2') });
  expect(top.executionContexts()).toEqual([]);
});

test('expressions run in the chosen context', () => {
  const answers: unknown[] = [];
  const evaluate = (byValue: boolean) =>
    model.evaluate('', 'console', true, false, byValue, false, (object, wasThrown, result) =>
      answers.push([object?.description, wasThrown, result]),
    );
  model.setCurrentExecutionContext({ id: 7, name: '', isMainWorldContext: true });
  evaluate(false);
  expect(backend.sent('Runtime.evaluate')[0].params).toMatchObject({ expression: 'this', contextId: 7 });
  backend.answer('Runtime.evaluate', { result: { type: 'number', value: 1 }, wasThrown: true });
  evaluate(true);
  backend.answer('Runtime.evaluate', { result: { type: 'number', value: 1 } });
  evaluate(false);
  backend.answer('Runtime.evaluate', 'refused');
  evaluate(false);
  backend.answer('Runtime.evaluate', {});
  // A refusal and a reply without a result look alike here, since the callback's fourth argument,
  // which gives the reason, is not recorded.
  expect(answers).toEqual([
    ['1', true, undefined],
    [undefined, false, { type: 'number', value: 1 }],
    [undefined, false, undefined],
    [undefined, false, undefined],
  ]);
});
