import type { TestBackend } from '../../network/testing.ts';
import { type SidebarPane, SidebarPaneStack } from '../../ui/view/sidebar/sidebar-pane.ts';
import { showInBox } from '../navigator/testing.ts';

/** Shows the pane in a sidebar of its own, collapsed unless it has asked to be expanded. */
export function showPane<Pane extends SidebarPane>(pane: Pane): Pane {
  const stack = new SidebarPaneStack();
  stack.addPane(pane);
  showInBox(stack, 300, 600);
  return pane;
}

/** The texts of the elements that can be seen. */
export function textsOf(selector: string): string[] {
  return visible(selector).map(element => element.textContent);
}

export function elementWith(text: string, selector = 'li'): HTMLElement {
  return visible(selector).find(element => element.textContent.startsWith(text))!;
}

export function checkboxOf(text: string): HTMLInputElement {
  return elementWith(text).querySelector('input')!;
}

/** The commands since the last call, each as its name without the domain and its first parameter. */
export function takeCommands(backend: TestBackend): string[] {
  return backend.commands
    .splice(0)
    .map(({ method, params = {} }) => `${method.split('.')[1]} ${Object.values(params)[0]}`);
}

function visible(selector: string): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(selector)].filter(element => element.checkVisibility());
}
