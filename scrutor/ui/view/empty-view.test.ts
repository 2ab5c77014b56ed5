/*
 * Measures an EmptyView in the page: the contrast of its text, and whether the text fits a low
 * box.
 */
import { expect, test } from 'vitest';
import { EmptyView } from './empty-view.ts';

/** As the rules for accessible pages reckon it. */
function contrastOnWhite(color: string): number {
  // Undoes the sRGB curve for each channel; rgb(118, 118, 118) comes to about 4.54, just over the
  // limit.
  const [red, green, blue] = color.match(/\d+/g)!.map(part => ((Number(part) / 255 + 0.055) / 1.055) ** 2.4);
  return 1.05 / (0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05);
}

test('its text can be read, also in a view that is low and wide', () => {
  const { element } = new EmptyView('Nothing here.');
  element.style.cssText = 'width: 1400px; height: 100px';
  document.body.replaceChildren(element);
  expect(contrastOnWhite(getComputedStyle(element).color)).toBeGreaterThan(4.5);
  const text = document.createRange();
  text.selectNodeContents(element);
  expect(text.getBoundingClientRect().bottom).toBeLessThan(element.getBoundingClientRect().top + 100);
});
