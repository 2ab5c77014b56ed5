import { expect, test, vi } from 'vitest';
import { createChild } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { ScrutorView } from '../shell/scrutor-view.ts';
import { type FocusElement, setCurrentFocusElement } from '../ui/input/focus.ts';
import { addMainEventListeners } from './document-handlers.ts';

test('the element with the focus is offered a key before the panel, and keeps the one that it takes', () => {
  const handleShortcut = vi.fn();
  Velsor.scrutorView = {
    isCovered: () => false,
    currentPanel: () => ({ handleShortcut }),
  } as unknown as ScrutorView;
  addMainEventListeners(document);
  const element: FocusElement = createChild(document.body, 'button');
  element.handleKeyEvent = event => {
    if (event.key === 'a') consume(event);
  };
  setCurrentFocusElement(element);

  const isLeftToBrowser = (key: string) =>
    element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  expect(['a', 'b'].map(isLeftToBrowser)).toEqual([false, true]);
  expect(handleShortcut.mock.calls.map(([event]) => event.key)).toEqual(['b']);
});
