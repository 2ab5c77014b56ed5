/*
 * Plays one whole press with made-up events and records the order in which waiting steps run.
 */
import { expect, test } from 'vitest';
import { afterPress } from './user-input.ts';

test('what waits for the end of a press comes after who follows the press, also while Shift is held', () => {
  const order: string[] = [];
  // It listens on document, which a bubbling mouseup reaches before the window listener that
  // afterPress adds.
  document.addEventListener('mouseup', () => order.push('selected'), { once: true });
  const send = (event: Event) => document.body.dispatchEvent(event);
  send(new MouseEvent('mousedown', { bubbles: true }));
  afterPress(() => order.push('moved'));
  send(new KeyboardEvent('keydown', { key: 'Shift', repeat: true, bubbles: true }));
  send(new MouseEvent('mouseup', { bubbles: true }));
  afterPress(() => order.push('at once'));
  expect(order).toEqual(['selected', 'moved', 'at once']);
});
