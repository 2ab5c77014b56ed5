import { Color } from '../foundation/page/color.ts';
import { createChild } from '../foundation/page/elements.ts';
import { isMac } from '../host/platform.ts';

let styleElement: HTMLStyleElement | undefined;

/**
 * Recolours the tool bar. The texts come from the page's address, so only what reads as a colour is taken,
 * in a form of our own. One without the other could leave white on white.
 */
export function setToolbarColors(backgroundColor: string, color: string): void {
  const background = Color.parse(backgroundColor);
  const text = Color.parse(color);
  if (!background || !text) {
    resetToolbarColors();
    return;
  }
  const { RGBA } = Color.Format;
  const ink = text.toString(RGBA);
  const shadow = text.invert().setAlpha(0.33).toString(RGBA);
  const prefix = isMac() ? 'body:not(.undocked) ' : '';
  const bar = `${prefix}.toolbar-background`;
  const item = `${bar} button.status-bar-item`;

  styleElement ??= createChild(document.head, 'style');
  styleElement.textContent = `
    ${bar} {
      background-image: none !important;
      background-color: ${background.toString(RGBA)} !important;
      color: ${ink} !important;
      --ink: ${ink};
      --ink-soft: ${ink};
    }
    ${item} .glyph, ${item} .long-click-glyph { background-color: ${ink}; }
    ${item} .glyph.shadow, ${item} .long-click-glyph.shadow { background-color: ${shadow}; }`;
}

export function resetToolbarColors(): void {
  if (styleElement) styleElement.textContent = '';
}
