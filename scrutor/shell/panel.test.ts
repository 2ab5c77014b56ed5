/*
 * Exercises the keyboard and focus rules of a panel through a minimal TreePanel with a real find
 * bar. The recurring question is who gets a key: the panel's own table, the find bar, a field
 * being edited or the browser. Some tests hand the event straight to handleShortcut, others
 * dispatch it in the document, because the outcome can also depend on the event's target.
 */
import { expect, test, vi } from 'vitest';
import { createChild } from '../foundation/page/elements.ts';
import { isHandled } from '../foundation/page/events.ts';
import { SearchableView } from '../grids/find/searchable-view.ts';
import { EditingConfig, startEditing } from '../ui/input/editing.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { TreePanel } from './tree-panel.ts';

class ListPanel extends TreePanel {
  readonly bar = new SearchableView(this);

  constructor() {
    super('list');
    this.markAsRoot();
    this.bar.show(this.element);
  }

  /**
   * Panel itself returns undefined here, and _handleFindKey then declines every key.
   */
  override searchableView(): SearchableView {
    return this.bar;
  }
  performSearch(): void {}
  searchCanceled(): void {}
  jumpToNextSearchResult(): void {}
  jumpToPreviousSearchResult(): void {}
}

test('keys go to the panel’s own table first, then to its find bar, and else stay free', () => {
  const panel = new ListPanel();
  panel.show(document.body);
  const { makeDescriptor, Modifiers, Keys } = KeyboardShortcut;
  const press = (key: string, ctrlKey = false) => {
    const event = new KeyboardEvent('keydown', { key, ctrlKey });
    // The event is not dispatched, so its target is null and the key alone decides.
    panel.handleShortcut(event);
    return isHandled(event);
  };
  const barIsOpen = () => panel.element.querySelector('.search-replace')?.checkVisibility() ?? false;

  const declines = vi.fn(() => false);
  panel.registerShortcuts([makeDescriptor('f', Modifiers.CtrlOrMeta)], vi.fn());
  panel.registerShortcuts([makeDescriptor('f', Modifiers.CtrlOrMeta)], declines);
  expect([press('Escape'), barIsOpen()]).toEqual([false, false]);
  // The handler's false declines the key, so it goes on to the find bar, which opens.
  expect([press('f', true), barIsOpen(), declines.mock.calls.length]).toEqual([true, true, 1]);
  expect([press('Escape'), barIsOpen()]).toEqual([true, false]);

  panel.registerShortcuts([makeDescriptor(Keys.F3)], () => true);
  expect([press('F3'), barIsOpen(), press('x')]).toEqual([true, false, false]);
});

test('a shortcut with Ctrl is not the browser’s, also when there is nothing to do or something covers the panel', () => {
  const panel = new ListPanel();
  const field = createChild(document.body, 'input');
  const { makeDescriptor, Modifiers, Keys } = KeyboardShortcut;
  const idle = [makeDescriptor('s', Modifiers.CtrlOrMeta), makeDescriptor('z', Modifiers.CtrlOrMeta)];
  // False means that the handler had nothing to do. The combinations with Ctrl must be claimed all
  // the same, while plain F8 stays free.
  panel.registerShortcuts([...idle, makeDescriptor(Keys.F8)], () => false);
  const isLeftToBrowser = (key: string, ctrlKey: boolean, target: Element) =>
    (['handleShortcut', 'keepShortcutFromBrowser'] as const).map(operation => {
      // Each operation gets an event and a one-time listener of its own, so the pair of results
      // reads: handleShortcut first, keepShortcutFromBrowser second.
      const handle = (event: KeyboardEvent) => panel[operation](event);
      document.addEventListener('keydown', handle, { once: true });
      const event = new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true });
      // False once a listener has called preventDefault, which has an effect only because the
      // event is cancelable.
      const isLeft = target.dispatchEvent(event);
      return isLeft && !isHandled(event);
    });
  expect(isLeftToBrowser('s', true, field)).toEqual([false, false]);
  expect(isLeftToBrowser('z', true, document.body)).toEqual([false, false]);
  // Undo in a text, copying, and keys that type.
  expect(isLeftToBrowser('z', true, field)).toEqual([true, true]);
  expect(isLeftToBrowser('c', true, field)).toEqual([true, true]);
  expect(isLeftToBrowser('s', false, field)).toEqual([true, true]);
  expect(isLeftToBrowser('F8', false, field)).toEqual([true, true]);
  field.remove();
});

test('after a click on the tab, which gives the panel itself the focus, the search goes on', () => {
  const panel = new ListPanel();
  panel.show(document.body);
  // Listens while capturing, so the panel sees a key before any listener further inside it does.
  panel.element.addEventListener('keydown', event => panel.handleShortcut(event), true);
  const next = vi.spyOn(panel, 'jumpToNextSearchResult');
  panel.bar.handleFindShortcut();
  // The first target encloses the find bar, the second is the bar's own element. One jump is
  // expected from each, so a key must be neither missed nor handled twice.
  for (const focused of [panel.element, panel.bar.element]) {
    focused.dispatchEvent(new KeyboardEvent('keydown', { key: 'g', ctrlKey: true, bubbles: true }));
    expect(next).toHaveBeenCalledOnce();
    next.mockClear();
  }
  panel.detach();
});

test('Esc cancels a field before it closes the find bar', () => {
  const panel = new ListPanel();
  panel.show(document.body);
  panel.element.addEventListener('keydown', event => panel.handleShortcut(event), true);
  panel.bar.handleFindShortcut();
  const field = createChild(panel.bar.element, 'span');
  const cancelled = vi.fn();
  startEditing(field, new EditingConfig(() => {}, cancelled));
  const press = () => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    return [cancelled.mock.calls.length, panel.element.querySelector('.search-replace')!.checkVisibility()];
  };
  // At the first Esc the panel leaves the key to the edited field, whose cancel callback runs
  // while the bar stays open. By the second the edit is over, so the count stays at 1 and the bar
  // closes.
  expect([press(), press()]).toEqual([
    [1, true],
    [1, false],
  ]);
});

test('the focus begins in the sidebar’s tree, and stays wherever else in the panel it is', () => {
  const panel = new ListPanel();
  panel.createSidebarViewWithTree();
  panel.show(document.body);
  panel.focus();
  // The focus was outside the panel before, so defaultFocusedElement chose the sidebar's tree.
  expect(document.activeElement).toBe(panel.sidebarTreeElement);
  const field = createChild(panel.splitView!.mainElement, 'input');
  field.focus();
  // Now the focus is already inside the panel, and a second call must not pull it back to the
  // tree.
  panel.focus();
  expect(document.activeElement).toBe(field);
  panel.detach();
});
