/*
 * Checks who has the focus after something was offered it, with a text field, a button as the list
 * and a section as the panel. What was typed in last is remembered by the module, not the page, so
 * it outlives the clean-up between tests.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { keepFocusWhile, offerFocus, shelterFocus } from './typing.ts';

afterEach(() => document.body.replaceChildren());

function build() {
  const [field, list, panel] = [
    createChild(document.body, 'input'),
    createChild(document.body, 'button'),
    createChild(document.body, 'section'),
  ];
  // Lets a script or a click focus the section.
  panel.tabIndex = -1;
  panel.textContent = 'panel';
  return { field, list, panel };
}

test('what comes by itself gets the focus unless somebody is typing; what the user asks for always does', async () => {
  const { field, list } = build();
  offerFocus(list);
  expect(document.activeElement).toBe(list);
  await userEvent.click(field);
  offerFocus(list);
  expect(document.activeElement).toBe(field);
  // The offer is made while the key is being handled, so it counts as the user's wish even though
  // the field has the focus.
  window.addEventListener('keydown', () => offerFocus(list), { once: true });
  await userEvent.keyboard('{F2}');
  expect(document.activeElement).toBe(list);
});

test('what is only to be looked at leaves the focus to a list that is walked by keys', async () => {
  const { list, panel } = build();
  const show = () => keepFocusWhile(() => offerFocus(panel));
  list.focus();
  // The key pressed on the list also makes the module forget the field of the test before;
  // otherwise the offer after the blur would be refused.
  window.addEventListener('keydown', show, { once: true });
  await userEvent.keyboard('{F2}');
  expect(document.activeElement).toBe(list);
  list.blur();
  show();
  expect(document.activeElement).toBe(panel);
});

test('whoever types on when the field has gone types into nothing, until they turn to something else', async () => {
  const { field, list, panel } = build();
  await userEvent.click(field);
  await userEvent.keyboard('a');
  // The field is still there and visible, so nothing is sheltered yet.
  shelterFocus(panel);
  expect(document.activeElement).toBe(field);
  field.remove();
  offerFocus(list);
  shelterFocus(panel);
  // A key in the shelter does not count as turning elsewhere, so the next offer is refused too;
  // the click on the panel does count.
  await userEvent.keyboard('b');
  offerFocus(list);
  expect(document.activeElement).toBe(panel);
  await userEvent.click(panel);
  offerFocus(list);
  expect(document.activeElement).toBe(list);
});
