/*
 * Checks how nodes and arrays logged by a page are drawn while, after and without an answer from
 * the backend. Messages are built directly from payloads, and the test backend answers, refuses or
 * stays silent.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startDOMModel, TestPage } from '../../dom/testing.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { selectedText } from '../../ui/text/selected-text.ts';
import { ConsoleMessageImpl } from './console-message-impl.ts';
import { treesPiece } from './trees-piece.ts';

// The code for object trees is loaded first, because the first test looks for an object's section
// without waiting.
beforeAll(() => new Promise<void>(resolve => treesPiece.use(() => resolve())));

test('a node is shown as markup once the backend has named it, and as an object if it does not', async () => {
  const backend = startDOMModel();
  const page = new TestPage(backend, '<p id="a">text</p>');
  const node = { type: 'object', subtype: 'node', objectId: 'p', description: 'p#a' };
  // The same payload twice makes two values, each with a request of its own; the first is answered
  // with an id, the second with an error.
  const message = new ConsoleMessageImpl('console-api', 'log', '', 'log', undefined, 0, 0, 1, [node, node]);
  const [known, unknown] = message.toMessageElement().querySelectorAll('.console-formatted-node');
  page.load();
  backend.answer('DOM.requestNode', { nodeId: page.id('p') });
  backend.answer('DOM.requestNode', 'No such node');
  expect(unknown.querySelector('.section .title')?.textContent).toBe('p#a');
  await expect
    .poll(() => known.querySelector('.single-node')?.textContent?.replaceAll('\u200b', ''))
    .toBe('<p id="a">text</p>');

  // The browser leaves out what it takes for something to be dragged.
  document.body.append(message.toMessageElement());
  getSelection()!.selectAllChildren(message.toMessageElement());
  expect(String(getSelection())).toContain('id=');
  // The space between the two is the one `formatParameters` puts between values.
  expect(selectedText()).toBe('<p id="a">text</p> p#a');
  message.toMessageElement().remove();
});

test('values whose content never comes do not leave the message empty', () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  startDOMModel();
  const node = { type: 'object', subtype: 'node', objectId: 'p', description: 'p#a' };
  const array = { type: 'object', subtype: 'array', objectId: 'list', description: 'Array[5]' };
  const message = new ConsoleMessageImpl('console-api', 'log', '', 'log', undefined, 0, 0, 1, [node, array]);
  const element = message.toMessageElement();
  // Just the space between the values is there so far, hence `trim`.
  expect(element.textContent.trim()).toBe('');
  // Neither value is ever answered; after the longest wait both appear by their descriptions.
  vi.advanceTimersByTime(longestWait);
  expect(element.textContent).toBe('p#a Array[5]');
});
