/*
 * Runs the controller against a test backend whose replies are released one at a time, so that the
 * button can be examined between a request and its answer.
 */
import { expect, test } from 'vitest';
import { startDOMModel, TestPage } from '../dom/testing.ts';
import { InspectElementModeController } from './inspect-element-mode-controller.ts';

test('the mode changes only when the backend has agreed', () => {
  const backend = startDOMModel();
  const controller = new InspectElementModeController();
  const press = (shiftKey: boolean) =>
    controller.handleShortcut(
      new KeyboardEvent('keydown', { key: 'C', code: 'KeyC', shiftKey, ctrlKey: true }),
    );
  // Without Shift the key is not the controller's. The second full press asks for "on" again,
  // since enabled() stays false until an answer arrives.
  expect([press(false), press(true), press(true)]).toEqual([false, true, true]);
  new TestPage(backend, '').load();
  expect(backend.sent('DOM.setInspectModeEnabled').map(({ params }) => params!.enabled)).toEqual([
    true,
    true,
  ]);
  backend.answer('DOM.setInspectModeEnabled', 'No');
  expect(controller.enabled()).toBe(false);
  backend.answer('DOM.setInspectModeEnabled');
  expect(controller.enabled()).toBe(true);

  controller.disable();
  backend.answer('DOM.setInspectModeEnabled');
  expect(controller.disable()).toBe(false);
  // With the mode off and nothing starting, the second disable sends no request.
  expect([controller.enabled(), backend.sent('DOM.setInspectModeEnabled')]).toEqual([false, []]);

  // The user has picked a node before the backend has said that it is on.
  controller.toggleSearch();
  // True although the button is still off: a pending request to switch on counts as "may be on",
  // so a request to switch off follows it.
  expect(controller.disable()).toBe(true);
  for (let reply = 0; reply < 2; reply++) backend.answer('DOM.setInspectModeEnabled');
  expect(controller.enabled()).toBe(false);
});

test('under a backend that answers everything with nothing the button stays off, until there is a page', () => {
  const backend = startDOMModel();
  const controller = new InspectElementModeController();
  const { element } = controller.toggleSearchButton;
  element.click();
  backend.answer('DOM.getDocument');
  backend.answer('DOM.setInspectModeEnabled');
  // An answer without an error is not enough: the button is toggled on only if a document exists.
  expect([controller.enabled(), element.disabled]).toEqual([false, true]);
  new TestPage(backend, '').load();
  expect(element.disabled).toBe(false);
});
