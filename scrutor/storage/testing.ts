import { Velsor } from '../foundation/velsor.ts';
import { nextFrame } from '../grids/table/testing.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import { showAlone } from '../network-view/detail/testing.ts';
import type { TreeElement } from '../ui/tree/tree-element.ts';
import { treeElementOf } from '../ui/tree/tree-node.ts';
import { DatabaseModel } from './model/database-model.ts';
import { DOMStorageModel } from './model/dom-storage-model.ts';
import { ResourcesPanel } from './resources-panel.ts';
import { type BaseStorageTreeElement, lastSelectedItemSetting } from './tree/base-storage-tree-element.ts';

export const origin = 'http://h';

export function framePayload(id: string, more: object = {}): object {
  return {
    id,
    loaderId: '1',
    url: `${origin}/${id}`,
    securityOrigin: origin,
    mimeType: 'text/html',
    ...more,
  };
}

/** The panel on a page whose frames are known, with a backend that answers when it is told to. */
export class TestPanel {
  readonly backend: TestBackend = startModels();
  /** What the user has been told. */
  readonly errorMessages: string[] = [];
  readonly panel: ResourcesPanel;

  constructor(frameTree: object = { frame: framePayload('main') }, lastSelectedItem = '') {
    Velsor.showErrorMessage = text => this.errorMessages.push(text);
    Velsor.databaseModel = new DatabaseModel();
    Velsor.domStorageModel = new DOMStorageModel();
    this.backend.answer('Page.getResourceTree', { frameTree });
    lastSelectedItemSetting().set(lastSelectedItem);
    this.panel = showAlone(new ResourcesPanel());
  }

  /** By the display names from its category down. */
  row(...path: string[]): BaseStorageTreeElement {
    let row: { children: TreeElement[] } = treeElementOf(this.panel.element.querySelector('li'))!
      .treeOutline!;
    for (const name of path) {
      const found = row.children.find(child => (child as BaseStorageTreeElement).displayName === name);
      if (!found) throw new Error(`No row "${name}"`);
      row = found;
    }
    return row as BaseStorageTreeElement;
  }

  namesBelow(...path: string[]): string[] {
    return this.row(...path).children.map(child => (child as BaseStorageTreeElement).displayName);
  }

  /** As a click does. */
  choose(...path: string[]): void {
    this.row(...path).reveal();
    this.row(...path).select(false, true);
  }

  get viewText(): string {
    return this.panel.element.querySelector('.resources-main')!.textContent;
  }

  /** The rows of the grid that shows, each with its cells between bars. */
  async gridRows(): Promise<string[]> {
    await nextFrame();
    const rows = this.panel.element.querySelectorAll<HTMLTableRowElement>('.data tr.revealed');
    return [...rows].map(row =>
      [...row.cells]
        .slice(0, -1)
        .map(cell => cell.textContent)
        .join('|'),
    );
  }

  button(title: string): HTMLButtonElement {
    return this.panel.element.querySelector(`button[title="${title}"]`)!;
  }

  /** The parameters of the commands of that name that wait for an answer. */
  asked(method: string): Record<string, unknown>[] {
    return this.backend.sent(method).map(({ params = {} }) => params);
  }

  /** Ahead of the older commands of that name. */
  answerNewest(method: string, result: object | string): void {
    this.backend.commands.reverse();
    this.backend.answer(method, result);
    this.backend.commands.reverse();
  }
}
