/*
 * Runs one snippet twice, first by the status bar button and then by Ctrl+Enter in the editor, and
 * compares the expressions that reach the backend.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDebugger } from '../../debugger/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { showFrame } from '../../sources/editor/testing.ts';
import { SnippetJavaScriptSourceFrame } from './snippet-javascript-source-frame.ts';

test('its button and its key run the text as it stands', async () => {
  const backend = startDebugger();
  const model = Velsor.scriptSnippetModel;
  const file = model.project().uiSourceCode(model.createScriptSnippet('1'))!;
  const panel = {
    addToWatch: vi.fn(),
    showUISourceCode: vi.fn(),
    continueToLocation: vi.fn(),
    doStepIntoSelection: vi.fn(),
  };
  // The button is taken by its position, so the test also relies on the run button being the first
  // status bar item.
  const frame = showFrame(new SnippetJavaScriptSourceFrame(panel, file), file);
  frame.statusBarItems()[0].dispatchEvent(new MouseEvent('click'));
  frame.textEditor.focus();
  // The 2 lands before the existing 1, so the second run has to send 21.
  await userEvent.keyboard('2{Control>}{Enter}{/Control}');
  expect(backend.sent('Debugger.compileScript').map(({ params }) => params!.expression)).toEqual(['1', '21']);
  expect(file.workingCopy()).toBe('21');
});
