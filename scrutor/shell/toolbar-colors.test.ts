import { expect, test } from 'vitest';
import { createChild } from '../foundation/page/elements.ts';
import { resetToolbarColors, setToolbarColors } from './toolbar-colors.ts';

test('recolours the tool bar, and takes nothing but colours', () => {
  const bar = createChild(document.body, 'div', 'toolbar-background');
  const button = createChild(bar, 'button', 'status-bar-item');
  const glyph = createChild(button, 'div', 'glyph');
  const shadow = createChild(button, 'div', 'glyph shadow');
  const colours = () => [bar, glyph, shadow].map(element => getComputedStyle(element).backgroundColor);

  setToolbarColors('#102030', 'white');
  expect(colours()).toEqual(['rgb(16, 32, 48)', 'rgb(255, 255, 255)', 'rgba(0, 0, 0, 0.33)']);
  expect(getComputedStyle(bar).color).toBe('rgb(255, 255, 255)');

  const { display } = getComputedStyle(document.body);
  setToolbarColors('red } body { display: none', 'red; } * { display: none');
  expect(getComputedStyle(document.body).display).toBe(display);
  expect(colours()[2]).toBe('rgb(255, 255, 255)');

  resetToolbarColors();
  expect(colours()[0]).toBe('rgba(0, 0, 0, 0)');
  bar.remove();
});
