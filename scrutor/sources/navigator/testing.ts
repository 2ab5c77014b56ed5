import '../../ui/icons.css';
import { showRoot } from '../../source-view/testing.ts';
import type { View } from '../../ui/view/view.ts';

/** Shows the view in place of whatever the page held, in a box of that size. */
export function showInBox(view: View, width = 225, height = 300): void {
  document.body.replaceChildren();
  view.show(showRoot(width, height).element);
}

/** The titles of the rows that can be seen, each indented by a blank for each folder above it. */
export function visibleRows(): string[] {
  return [...document.querySelectorAll('.navigator li')]
    .filter(row => row.checkVisibility())
    .map(row => ' '.repeat(depthOf(row)) + row.textContent);
}

export function rowTitled(title: string): HTMLElement {
  const rows = [...document.querySelectorAll<HTMLElement>('.navigator li')];
  return rows.find(row => row.textContent === title)!;
}

function depthOf(element: Element): number {
  const list = element.parentElement!.closest('ol.children');
  return list ? 1 + depthOf(list) : 0;
}
