import type { View } from '../ui/view/view.ts';

/** Puts a list on the page, with room for ten large rows. */
export function showList<List extends View & { statusBarItems: HTMLElement[] }>(list: List): List {
  document.body.replaceChildren(...list.statusBarItems);
  list.markAsRoot();
  list.element.style.height = `${30 + 10 * 41 + 23}px`;
  list.show(document.body);
  return list;
}

/** The rows in the page, each with the texts of its cells. */
export function rowTexts(): string[][] {
  const texts = (row: Element) => [...row.querySelectorAll('td > div')].map(cell => cell.textContent ?? '');
  return [...document.querySelectorAll('.network-item')].map(texts);
}

export function column(index: number): string[] {
  return rowTexts().map(row => row[index]);
}

export function summary(): string {
  return document.querySelector('.network-summary-bar')!.textContent;
}

export function scroller(): Element {
  return document.querySelector('.data-container')!;
}

/** Clicks on a chip, a header or a button that shows the text or has it as its title. */
export function click(text: string, init: MouseEventInit = {}): void {
  const elements = [...document.querySelectorAll<HTMLElement>('li, th > div, button')];
  const found = elements.find(element => element.textContent === text || element.title === text);
  found!.dispatchEvent(new MouseEvent('click', { bubbles: true, ...init }));
}

/** The grid writes the page before the next frame. */
export const nextFrame = () =>
  new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
