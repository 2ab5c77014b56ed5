/*
 * Puts a small tool bar into the document and reads its computed styles back, so the generated
 * rules are checked as the browser applies them.
 */
import { expect, test } from 'vitest';
import { createChild } from '../foundation/page/elements.ts';
import { setToolbarColors } from './toolbar-colors.ts';

test('recolours the tool bar, and takes nothing but two colours', () => {
  const bar = createChild(document.body, 'div', 'toolbar-background');
  const button = createChild(bar, 'button', 'status-bar-item');
  const glyph = createChild(button, 'div', 'glyph');
  const shadow = createChild(button, 'div', 'glyph shadow');
  const colours = () => [bar, glyph, shadow].map(element => getComputedStyle(element).backgroundColor);

  setToolbarColors('#102030', 'white');
  // The shadow is the text colour inverted, at 0.33 alpha: white gives translucent black.
  expect(colours()).toEqual(['rgb(16, 32, 48)', 'rgb(255, 255, 255)', 'rgba(0, 0, 0, 0.33)']);
  expect(getComputedStyle(bar).color).toBe('rgb(255, 255, 255)');

  const clear = 'rgba(0, 0, 0, 0)';
  // Valid colours go in first, so transparent results show that one unreadable text empties the
  // sheet.
  for (const [background, text] of [
    ['red } body { display: none', 'red'],
    ['white', 'red; } * { display: none'],
  ]) {
    setToolbarColors('#102030', 'white');
    setToolbarColors(background, text);
    expect(colours()).toEqual([clear, clear, clear]);
  }
  bar.remove();
});
