import { createElementWithClass } from '../../foundation/page/elements.ts';

/** Unseen, but copied with what is around it: a copied rule is to be one that a style sheet can take. */
export function createClipboardText(text: string): HTMLElement {
  const element = createElementWithClass('span', 'styles-clipboard-only');
  element.textContent = text;
  return element;
}
