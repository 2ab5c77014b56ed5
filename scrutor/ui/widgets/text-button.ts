/*
 * Builds a settings button with a plain-text label; the type `button` keeps a click from
 * submitting a surrounding form.
 */
import './text-button.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';

export function createTextButton(text: string, onClick: () => void): HTMLButtonElement {
  const button = createElementWithClass('button', 'settings-tab-text-button');
  button.type = 'button';
  button.textContent = text;
  button.addEventListener('click', onClick);
  return button;
}
