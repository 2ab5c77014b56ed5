import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { bodyText, bodyTextProvider } from '../../network/body/body-text.ts';
import { essenceOf } from '../../network/mime-types.ts';
import type { Resource } from '../../network/page/resource.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { nonSourceViewFor } from '../../source-view/content/content-views.ts';
import { ResourceSourceFrame } from '../../source-view/frame/resource-source-frame.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import type { View } from '../../ui/view/view.ts';
import type { ViewArea } from '../view-area.ts';
import { BaseStorageTreeElement } from './base-storage-tree-element.ts';
import { showThumbnailInView } from './thumbnails.ts';

/** A file of a frame, with the number of errors and warnings that name it. */
export class FrameResourceTreeElement extends BaseStorageTreeElement {
  private _sourceView: ResourceSourceFrame | undefined;
  private _bubbleElement: HTMLElement | undefined;

  constructor(
    private readonly _viewArea: ViewArea,
    private readonly _resource: Resource,
  ) {
    const iconClasses = ['resource-sidebar-tree-item', `resources-type-${_resource.type.name()}`];
    super(_resource.displayName, iconClasses, _resource);
    this.tooltip = _resource.url;
    _resource.addEventListener('message-added', ({ data: message }) => {
      this._sourceView?.addMessage(message);
      this._updateBubble();
    });
    _resource.addEventListener('messages-cleared', () => {
      this._sourceView?.clearMessages();
      this._updateBubble();
    });
  }

  get itemURL(): string {
    return this._resource.url;
  }

  /** Only a text has lines. */
  highlightPosition(line: number, column?: number): void {
    this._sourceView?.highlightPosition(line, column);
  }

  protected showView(): void {
    const view = nonSourceViewFor(this._resource) ?? this._textView();
    this._viewArea.showView(view, view instanceof ResourceSourceFrame ? [view.statusBarText()] : []);
  }

  protected override populateContextMenu(menu: ContextMenu): void {
    menu.appendApplicableItems(this._resource);
  }

  override onattach(): void {
    super.onattach();
    if (this._resource.type === resourceTypes.Image) showThumbnailInView(this.imageElement!, this._resource);
    const row = this.listItemElement!;
    row.draggable = true;
    row.addEventListener('dragstart', ({ dataTransfer }) => {
      if (!dataTransfer) return;
      dataTransfer.setData('text/plain', bodyText(this._resource) ?? '');
      dataTransfer.effectAllowed = 'copy';
    });
    this._updateBubble();
  }

  override ondblclick(): boolean {
    ScrutorFrontendHost.openInNewTab(this._resource.url);
    return false;
  }

  /** The same one for as long as the row lives. */
  sourceView(): ResourceSourceFrame {
    const resource = this._resource;
    if (!this._sourceView) {
      this._sourceView = new ResourceSourceFrame(bodyTextProvider(resource));
      this._sourceView.setHighlighterType(resource.canonicalMimeType());
      for (const message of resource.messages) this._sourceView.addMessage(message);
    }
    return this._sourceView;
  }

  /** Only its bytes tell whether a file is text. A film or a sound is not fetched for that, but an error in its place. */
  private _textView(): View {
    const { mimeType, request } = this._resource;
    const isFilm = /^(audio|video)\//.test(essenceOf(mimeType)) && !request?.hasErrorStatusCode;
    if (!isFilm) return this.sourceView();
    return new EmptyView(UIString('No preview for this kind of file.'));
  }

  private _updateBubble(): void {
    this._bubbleElement?.remove();
    const { warnings, errors } = this._resource;
    if (!this.listItemElement || !(warnings || errors)) return;
    this._bubbleElement = createChild(this.listItemElement, 'div', 'bubble');
    this._bubbleElement.textContent = String(warnings + errors);
    this._bubbleElement.classList.toggle('warning', warnings > 0);
    this._bubbleElement.classList.toggle('error', errors > 0);
  }
}
