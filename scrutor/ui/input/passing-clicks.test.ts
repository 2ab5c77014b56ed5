/*
 * Checks in a real browser who has the keyboard after a press on a button, box or list of a bar.
 * One panel, built once, serves all the tests: a list, a text field and plain ground as places to
 * come from, and the controls to press. Each test first focuses an origin, then presses, then
 * compares `document.activeElement`. The tests share the panel and the focus records, so each sets
 * up the state it relies on.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { StatusBarButton } from '../bar/status-bar-button.ts';
import { StatusBarCheckbox, StatusBarComboBox } from '../bar/status-bar-item.ts';
import { EditingConfig, startEditing } from './editing.ts';
import { installFocusTracking } from './focus.ts';
import { focusChosen, leaveBarsAfterClicks } from './passing-clicks.ts';

// Comes before any focus call, since the way back is known only for places that the tracking has
// seen.
installFocusTracking();
leaveBarsAfterClicks(document);
// As in a panel, which takes the focus from a press beside its controls.
const panel = createChild(document.body, 'div');
panel.tabIndex = -1;
const list = createChild(panel, 'ol');
const prompt = createChild(panel, 'input');
const ground = createChild(panel, 'p');
for (const element of [list, ground]) element.textContent = 'text';
list.tabIndex = 0;

const [clear, record] = ['Clear', 'Record'].map(title => new StatusBarButton(title, ''));
const preserve = new StatusBarCheckbox('Preserve log');
const context = new StatusBarComboBox();
for (const label of ['a', 'b']) context.createOption(label);
panel.append(...[clear, record, preserve, context].map(({ element }) => element));
for (const { element } of [clear, record]) element.style.width = '20px';

// Takes the focus from the element but leaves the records of the tracking as they are, so a test
// has to focus its own origin.
afterEach(() => (document.activeElement as HTMLElement).blur());

test.for<[string, () => Promise<unknown>]>([
  ['a button', () => userEvent.click(clear.element)],
  ['a button, with the right key of the mouse', () => userEvent.click(clear.element, { button: 'right' })],
  ['a button from which it is dragged away', () => userEvent.dragAndDrop(clear.element, ground)],
  ['the text of a box', () => userEvent.click(preserve.element, { position: { x: 40, y: 5 } })],
  ['a list, in which something is then chosen', chooseNext],
])('the mouse leaves the keyboard where it was after a press on %s', async ([, press]) => {
  // Both kinds of origin count: a list that takes keys, and a field with text.
  for (const origin of [list, prompt]) {
    origin.focus();
    await press();
    expect(document.activeElement).toBe(origin);
  }
});

async function chooseNext(): Promise<void> {
  const { selectElement } = context;
  // Starts from the first entry, so that ArrowDown reaches index 1 and the choice is a change each
  // time.
  context.setSelectedIndex(0);
  await userEvent.click(selectElement);
  // While the user is still choosing, the list must keep the focus, or the arrow key would go
  // elsewhere.
  expect(document.activeElement).toBe(selectElement);
  // As Firefox does for an entry that is clicked.
  selectElement.options[1].dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => context.selectedIndex()).toBe(1);
}

test('a view that the mouse has chosen from a list has the keys, unless they belong to a text', async () => {
  const view = createChild(panel, 'div');
  view.tabIndex = 0;
  const { selectElement } = context;
  const show = () => focusChosen(view);
  selectElement.addEventListener('change', show);
  onTestFinished(() => selectElement.removeEventListener('change', show));
  // From the list the keys go on to the chosen view; from the prompt they return to the prompt,
  // though `show` has asked for the view.
  for (const [origin, goal] of [
    [list, view],
    [prompt, prompt],
  ]) {
    origin.focus();
    await chooseNext();
    // Of Firefox.
    selectElement.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
    expect(document.activeElement).toBe(goal);
  }
  // The last round left index 1, so ArrowUp changes it to 0 and calls `show` as well. Chosen by
  // key, the entry leaves the focus on the select element.
  selectElement.focus();
  await userEvent.keyboard('{ArrowUp}');
  expect([context.selectedIndex(), document.activeElement]).toEqual([0, selectElement]);
});

test('whoever has come to a button by key stays there; a click on another one leads back to the list', async () => {
  // Makes the list the latest place before the button, which is where the click on the other
  // button has to lead.
  list.focus();
  clear.element.focus();
  await userEvent.keyboard(' ');
  expect(document.activeElement).toBe(clear.element);
  await userEvent.click(record.element);
  expect(document.activeElement).toBe(list);
});

test('who presses the button or box that has the focus stays there: it may be a screen reader', () => {
  for (const control of [clear.element, preserve.inputElement]) {
    list.focus();
    control.focus();
    // Dispatched mouse events do not move the focus by themselves, so a change could only come
    // from the listeners.
    for (const type of ['mousedown', 'mouseup', 'click'])
      control.dispatchEvent(new MouseEvent(type, { bubbles: true, detail: 1 }));
    expect(document.activeElement).toBe(control);
  }
});

test('a field that the press closes has been left before the command runs, and then nobody has the keyboard', async () => {
  const done: string[] = [];
  const note = (_: unknown, text: string) => done.push(text);
  clear.addEventListener('click', () => done.push('cleared'));
  list.focus();
  startEditing(ground, new EditingConfig(note, () => {}));
  await userEvent.fill(ground, 'new');
  await userEvent.click(clear.element);
  // The order shows that the edit was committed before the click listener ran. The body is the
  // active element when nobody has the focus; the list does not get it back, though it had it
  // before the edit.
  expect([done, document.activeElement]).toEqual([['new', 'cleared'], document.body]);
});
