/*
 * Checks the focus tracking against the real focus and selection of a browser. The tests share one
 * box with two inputs, a row of selectable text and a span, and each starts with the focus on
 * `first`. They move the focus about, let an element give it up, and compare
 * `document.activeElement` with what the tracker reports. Since the box outlives the single test,
 * whatever a test adds or changes there it also takes back.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import {
  currentFocusElement,
  installFocusTracking,
  previousFocusElement,
  restoreFocusFromElement,
  setCurrentFocusElement,
} from './focus.ts';
import { GlassPane } from './glass-pane.ts';

installFocusTracking();
const box = createChild(document.body, 'div');
/**
 * `second` has a parent of its own, which can give up the focus without `first` being inside it.
 */
const [first, second] = [createChild(box, 'input'), createChild(createChild(box, 'div'), 'input')];
const row = createChild(box, 'div');
row.tabIndex = 0;
row.textContent = 'row';
row.style.userSelect = 'text';
createChild(box, 'span').tabIndex = 0;

beforeEach(() => setCurrentFocusElement(first));
afterAll(() => box.remove());

test('an element that goes away hands the focus back', () => {
  second.focus();
  expect([currentFocusElement(), previousFocusElement()]).toEqual([second, first]);
  // The focus is not inside the row, so this call must change nothing.
  restoreFocusFromElement(row);
  expect(document.activeElement).toBe(second);
  restoreFocusFromElement(second.parentElement!);
  expect(document.activeElement).toBe(first);

  // Also when the focus has moved about inside what goes away, and when something else went before.
  const drawer = createChild(box, 'div');
  const fields = [createChild(drawer, 'input'), createChild(drawer, 'input')];
  // The order of focus is `second`, `row` and then both fields of the drawer. Giving up the drawer
  // must skip its other field and lead to the row, and giving up the row then leads to `second`.
  for (const field of [second, row, ...fields]) field.focus();
  restoreFocusFromElement(row);
  restoreFocusFromElement(drawer);
  expect(document.activeElement).toBe(row);
  restoreFocusFromElement(row);
  expect(document.activeElement).toBe(second);
  drawer.remove();

  second.focus();
  // The box cannot take the focus, so neither the current nor the previous element may change.
  setCurrentFocusElement(box);
  expect([currentFocusElement(), previousFocusElement()]).toEqual([second, first]);

  setCurrentFocusElement(undefined);
  expect([document.activeElement, currentFocusElement()]).toEqual([document.body, undefined]);
});

test('who gives the focus back far from there leaves the view where it is', () => {
  const list = createChild(box, 'div');
  list.style.cssText = 'height: 50px; overflow: auto';
  const [top, bottom] = [createChild(list, 'input'), createChild(list, 'input')];
  bottom.style.marginTop = '500px';
  for (const field of [top, bottom]) field.focus();
  const { scrollTop } = list;
  // Without a view that has really scrolled, the comparison below would prove nothing.
  expect(scrollTop).toBeGreaterThan(0);
  restoreFocusFromElement(bottom);
  expect([document.activeElement, list.scrollTop]).toEqual([top, scrollTop]);
  list.remove();
});

test.for<[string, (field: HTMLInputElement) => void]>([
  ['hidden', field => field.classList.add('hidden')],
  ['disabled', field => (field.disabled = true)],
  ['removed', field => field.remove()],
])('nobody gets the focus in place of a field that is %s meanwhile', ([, close]) => {
  const field = createChild(box, 'input');
  const drawer = createChild(box, 'div');
  const prompt = createChild(drawer, 'input');
  for (const element of [row, field, prompt]) element.focus();
  close(field);
  // The row had the focus before the field, but it must not step in: the focus goes to the body
  // instead.
  restoreFocusFromElement(drawer);
  expect(document.activeElement).toBe(document.body);
  // The same for who comes from nowhere.
  prompt.focus();
  restoreFocusFromElement(drawer);
  expect(document.activeElement).toBe(document.body);
  for (const element of [field, drawer]) element.remove();
});

test('a frame gets the focus back also from a browser that gives it none during a key', async () => {
  const frame = createChild(box, 'iframe');
  const giveFocus = HTMLElement.prototype.focus;
  frame.focus();
  let isKeyOver = false;
  // An own property hides the method of the prototype, so calls on this frame do nothing until the
  // flag is set.
  frame.focus = () => isKeyOver && giveFocus.call(frame);
  setCurrentFocusElement(second);
  expect(previousFocusElement()).toBe(frame);
  restoreFocusFromElement(second);
  expect(document.activeElement).toBe(second);
  isKeyOver = true;
  // Nothing here asks for the focus again; the frame can get it only from a later attempt by the
  // tracker.
  await expect.poll(() => document.activeElement).toBe(frame);
  frame.remove();
});

test('the caret follows the focus, except into fields', async () => {
  row.focus();
  expect(getSelection()!.anchorNode).toBe(row);
  getSelection()!.selectAllChildren(row);
  // The row has the focus already, and asking once more must not collapse the selection inside it.
  setCurrentFocusElement(row);
  expect(String(getSelection())).toBe('row');

  row.contentEditable = 'true';
  getSelection()!.collapse(row.firstChild, 2);
  // Lets the tracker hear of the caret at 2 before the focus moves away.
  await new Promise(resolve => document.addEventListener('selectionchange', resolve, { once: true }));
  const other = box.querySelector('span')!;
  const tabBack = () => userEvent.tab({ shift: true });
  // Three ways back: giving up `other`, asking for the row directly, and Shift+Tab from the span
  // that follows it. The argument matters to the first alone.
  for (const comeBack of [restoreFocusFromElement, () => setCurrentFocusElement(row), tabBack]) {
    setCurrentFocusElement(other);
    await comeBack(other);
    expect(document.activeElement).toBe(row);
    expect(getSelection()!.anchorOffset).toBe(2);
  }

  // The browser reports the move only after the focus has gone.
  getSelection()!.collapse(row.firstChild, 3);
  // No wait for `selectionchange` this time, so the position 3 has to be read as the focus leaves.
  setCurrentFocusElement(other);
  setCurrentFocusElement(row);
  expect(getSelection()!.anchorOffset).toBe(3);
  // Runs backwards, from 3 to 1, and so covers 'ow' of 'row'.
  getSelection()!.setBaseAndExtent(row.firstChild!, 3, row.firstChild!, 1);
  setCurrentFocusElement(other);
  setCurrentFocusElement(row);
  expect(String(getSelection())).toBe('ow');

  // In these cases the focus follows the selection.
  setCurrentFocusElement(other);
  // The new selection brings the focus along, and the remembered 'ow' must not overwrite it.
  getSelection()!.selectAllChildren(row);
  expect([document.activeElement, String(getSelection())]).toEqual([row, 'row']);
  setCurrentFocusElement(other);
  row.dispatchEvent(new DragEvent('drop', { bubbles: true }));
  // After a drop the caret set here counts, at 0, not the one remembered from before.
  getSelection()!.collapse(row.firstChild, 0);
  expect([document.activeElement, getSelection()!.anchorOffset]).toEqual([row, 0]);
  row.removeAttribute('contenteditable');
  getSelection()!.removeAllRanges();
});

test('under glass panes only the uppermost takes the focus', () => {
  const panes = [new GlassPane(), new GlassPane()];
  const fields = panes.map(pane => createChild(pane.element, 'input'));
  // Both lie below the upper pane, one in the page and one in the lower pane, so `first` keeps the
  // focus.
  for (const element of [second, fields[0]]) {
    setCurrentFocusElement(element);
    expect(currentFocusElement()).toBe(first);
  }
  setCurrentFocusElement(fields[1]);
  expect(document.activeElement).toBe(fields[1]);

  panes[1].dispose();
  // The lower pane still covers the page, so `second` stays out of reach while the field in that
  // pane can now be focused.
  setCurrentFocusElement(second);
  expect(currentFocusElement()).toBe(first);
  setCurrentFocusElement(fields[0]);
  expect(document.activeElement).toBe(fields[0]);
  panes[0].dispose();
  setCurrentFocusElement(second);
  expect(document.activeElement).toBe(second);
});
