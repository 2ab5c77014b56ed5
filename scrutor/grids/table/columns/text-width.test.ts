/*
 * Compares the computed width of a text with the width of the same text laid out in an enlarged
 * page: it may fall short by less than a pixel and exceed by less than a tenth.
 */
import { expect, test } from 'vitest';
import { createChild } from '../../../foundation/page/elements.ts';
import { textWidth } from './text-width.ts';

test('a text is never drawn wider than was said, also where the browser enlarges it', () => {
  // As with a least size of 16 px, the style still says 12.
  document.body.style.font = '12px sans-serif';
  document.body.style.zoom = String(16 / 12);
  const text = "java script:document.title='hacked'";
  const line = createChild(document.body, 'span');
  line.textContent = text;
  const { width } = line.getBoundingClientRect();
  expect(textWidth(text)).toBeGreaterThan(width - 1);
  expect(textWidth(text)).toBeLessThan(1.1 * width);
});
