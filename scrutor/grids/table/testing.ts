import { View } from '../../ui/view/view.ts';
import type { DataGrid } from './data-grid.ts';

/** Shows the grid in a box of its own, in place of the one before. */
export function showGrid(grid: View, width = 600, height = 222): void {
  document.body.replaceChildren();
  const root = new View();
  root.markAsRoot();
  root.element.style.cssText = `display: flex; width: ${width}px; height: ${height}px`;
  root.show(document.body);
  grid.show(root.element);
}

/** Resolves when the next frame has been drawn. */
export function nextFrame(): Promise<void> {
  return new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
}

/** The texts of a column's cells in the page, from top to bottom. */
export function textsOf(grid: DataGrid, columnIdentifier: string): string[] {
  const cells = grid.dataTableBody.querySelectorAll(`.revealed .${CSS.escape(`${columnIdentifier}-column`)}`);
  return [...cells].map(cell => cell.textContent ?? '');
}

/** A press of a key at the element that has the focus; false when somebody took it. */
export function pressKey(key: string, init: KeyboardEventInit = {}): boolean {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init });
  return document.activeElement!.dispatchEvent(event);
}
