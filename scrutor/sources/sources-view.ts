import { createChild } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { View } from '../ui/view/view.ts';

/** The area of the editors. A folder that is dropped on it is handed to the host, which may add it to the workspace. */
export class SourcesView extends View {
  /** There while files are dragged over the view; it keeps the editor from taking them for text. */
  private _dragMaskElement: HTMLElement | undefined;

  constructor() {
    super();
    this.element.id = 'sources-panel-sources-view';
    this.element.classList.add('vbox', 'fill');
    this.element.addEventListener('dragenter', event => hasFiles(event) && consume(event, true), true);
    this.element.addEventListener('dragover', event => this._onDragOver(event), true);
  }

  private _onDragOver(event: DragEvent): void {
    if (!hasFiles(event)) return;
    consume(event, true);
    if (this._dragMaskElement) return;
    this._dragMaskElement = createChild(this.element, 'div', 'fill drag-mask');
    this._dragMaskElement.addEventListener('dragleave', event => this._removeMask(event), true);
    this._dragMaskElement.addEventListener('drop', event => this._onDrop(event), true);
  }

  private _onDrop(event: DragEvent): void {
    this._removeMask(event);
    const entry = event.dataTransfer?.items[0]?.webkitGetAsEntry();
    if (entry?.isDirectory) ScrutorFrontendHost.upgradeDraggedFileSystemPermissions(entry.filesystem);
  }

  private _removeMask(event: DragEvent): void {
    consume(event, true);
    this._dragMaskElement?.remove();
    this._dragMaskElement = undefined;
  }
}

/** Holds the editors while they are lent to the drawer. */
export class DrawerEditorView extends View {
  constructor() {
    super();
    this.element.id = 'drawer-editor-view';
    this.element.classList.add('vbox', 'fill');
  }
}

function hasFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes('Files') ?? false;
}
