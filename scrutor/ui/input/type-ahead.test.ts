/*
 * Checks where real key presses end up while a field is awaited. Each wait starts with
 * keepKeysForNextField, keys are pressed, and the returned function then types them into whatever
 * has the focus, or finds them dropped. The waits are shared by the whole module, so one left open
 * would reach into the next test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { startEditing } from './editing.ts';
import { keepKeysForNextField } from './type-ahead.ts';

function createField(text = ''): HTMLElement {
  const field = createChild(document.body, 'div');
  onTestFinished(() => field.remove());
  field.textContent = text;
  return field;
}

function open(field: HTMLElement): void {
  startEditing(field);
  window.getSelection()!.selectAllChildren(field);
}

test('what is typed ahead replaces what the next field has selected; a key may lead on to a third', async () => {
  const [second, third] = [createField('old'), createField()];
  const typeIntoSecond = keepKeysForNextField();
  let typeIntoThird = () => {};
  second.addEventListener('keydown', ({ key }) => {
    if (key === 'Tab') typeIntoThird = keepKeysForNextField();
  });
  // All nine keys are held. Typed into the second field they give "neww", then "new"; Tab starts
  // another wait there, which stops the typing and leaves "more" for the third.
  await userEvent.keyboard('neww{Backspace}{Tab}more');
  open(second);
  typeIntoSecond();
  expect([second.textContent, third.textContent]).toEqual(['new', '']);
  open(third);
  typeIntoThird();
  expect([second.textContent, third.textContent]).toEqual(['new', 'more']);
});

test('keys are dropped when no field opens, and when the user has turned elsewhere', async () => {
  const [field, elsewhere] = [createField(), createField('elsewhere')];
  keepKeysForNextField()();
  const typeIntoNone = keepKeysForNextField();
  await userEvent.keyboard('a');
  // Nothing editable has the focus, so the "a" is given up.
  typeIntoNone();

  const typeTooLate = keepKeysForNextField();
  await userEvent.keyboard('b');
  await userEvent.click(elsewhere);
  open(field);
  await userEvent.keyboard('c');
  // The click has already ended this wait, so the call does nothing; "c" went straight into the
  // field.
  typeTooLate();
  expect(field.textContent).toBe('c');
});

test('the second half of a double click does not give up what the first has asked for', async () => {
  const [field, opener] = [createField(), createField('opener')];
  let typeIntoField = () => {};
  // With a second wait from the second click, the first would never be closed and the "a" would
  // stay held.
  opener.addEventListener('click', () => (typeIntoField = keepKeysForNextField()), { once: true });
  await userEvent.dblClick(opener);
  await userEvent.keyboard('a');
  open(field);
  typeIntoField();
  expect(field.textContent).toBe('a');
});

test('keys are not typed into the field of a command that the user gives meanwhile', async () => {
  const dialog = createField();
  const giveUpField = vi.fn();
  const command = ({ key }: KeyboardEvent) => {
    if (key === 'F2') open(dialog);
  };
  window.addEventListener('keydown', command);
  onTestFinished(() => window.removeEventListener('keydown', command));
  const typeIntoNext = keepKeysForNextField(giveUpField);
  // The "a" is held, but F2 passes as a command. The dialog takes the focus during that key, which
  // ends the wait and drops the "a".
  await userEvent.keyboard('a{F2}');
  typeIntoNext();
  expect([dialog.textContent, giveUpField.mock.calls.length]).toEqual(['', 1]);
});

test('a backend that never answers does not keep the keys for ever, nor those of another field', async () => {
  const [former, other] = [createField(), createField()];
  open(former);
  keepKeysForNextField();
  await userEvent.keyboard('a');
  const now = performance.now();
  // The wait looks a minute old, so "b" ends it and reaches the field itself, while the held "a"
  // is lost.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(now + 60_000);
  await userEvent.keyboard('b');
  clock.mockRestore();
  await userEvent.keyboard('c');
  expect(former.textContent).toBe('bc');

  keepKeysForNextField();
  await userEvent.keyboard('d');
  open(other);
  // Pressed in a field other than the one that had the focus at the start, "e" is not held, and
  // "d" is dropped.
  await userEvent.keyboard('e');
  expect([former.textContent, other.textContent]).toEqual(['bc', 'e']);
});
