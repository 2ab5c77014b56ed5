import './outdated.css';
import { keepKeysForNextField } from './type-ahead.ts';

/**
 * For what still belongs to the thing that was selected before, until the backend has answered for the next: it turns
 * pale. No field opens there. Whoever clicks it and types on may not have noticed, and elsewhere plain letters are
 * commands, so until the next press the keys go to nobody.
 */
export function markOutdated(element: HTMLElement, isOutdated: boolean): void {
  element.classList.toggle('outdated', isOutdated);
  if (isOutdated) element.addEventListener('click', holdKeys, true);
  else element.removeEventListener('click', holdKeys, true);
}

function holdKeys(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  keepKeysForNextField();
}
