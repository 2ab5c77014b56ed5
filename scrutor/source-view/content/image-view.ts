/*
 * Shows a captured picture above a list of facts about it, and offers a context menu to copy or
 * open it. Nothing is built before the view is first shown; then the resource is asked to fill the
 * image element, and the element's own events decide the rest. On load the facts are read from the
 * decoded picture. On error the whole content gives way to a refusal, or to the body as text.
 */
import './image-view.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isWebAddress } from '../../host/links.ts';
import { menuTitle } from '../../host/platform.ts';
import { contentSize } from '../../network/body/body.ts';
import { dataURLOf } from '../../network/body/data-url.ts';
import { linkifyURLAsNode } from '../../ui/link/links.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { awaitedView, refusalView } from '../../ui/view/empty-view.ts';
import { ResourceView } from './resource-view.ts';

/** A picture and what is known about it. */
export class ImageView extends ResourceView {
  /**
   * Also tells whether the content has been built. A refusal clears it, so that the next
   * `wasShown` starts over; a body that is no picture leaves it set, and is not asked for again.
   */
  private _container: HTMLElement | undefined;
  private _imagePreviewElement!: HTMLImageElement;

  hasContent(): boolean {
    return true;
  }

  override wasShown(): void {
    this._createContentIfNeeded();
  }

  /**
   * Does nothing once the content stands. After a refusal it runs again, and first detaches the
   * child view that told of it.
   */
  private _createContentIfNeeded(): void {
    if (this._container) return;
    this.detachChildViews();
    this.element.classList.add('image-view');
    const image = createElementWithClass('img', 'resource-image-view');
    this._imagePreviewElement = image;
    createChild(this.element, 'div', 'image').append(image);
    image.addEventListener('contextmenu', event => this._contextMenu(event), true);

    const container = createChild(this.element, 'div', 'info');
    this._container = container;
    createChild(container, 'h1', 'title').textContent = this.resource.displayName;
    const list = createElementWithClass('dl', 'infoList');
    // The natural size is known only now. Replacing the entries keeps the list from doubling if
    // the image loads more than once.
    image.addEventListener('load', () => {
      // An SVG without a size of its own would be as narrow as it can get.
      image.width = image.naturalWidth;
      list.replaceChildren(...this._facts());
      container.append(list);
    });
    // Set by the callback below and read by the error listener, so the reason has to be there
    // before the image's error event is handled.
    let refusal: string | null | undefined;
    image.addEventListener('error', () => {
      this.element.replaceChildren();
      // The next look asks again.
      if (refusal) this._container = undefined;
      // A reason means that there was no content to draw. Without one the content came but could
      // not be decoded, and its text may still be readable.
      if (refusal) refusalView(refusal).show(this.element);
      else this._showText(UIString('This request has no preview available.'));
    });
    const awaited = awaitedView();
    awaited.show(this.element);
    this.resource.populateImageSource(image, reason => {
      awaited.detach();
      refusal = reason;
    });
  }

  private _facts(): HTMLElement[] {
    const { naturalWidth, naturalHeight } = this._imagePreviewElement;
    const size = this._fileSize();
    const facts: [string, string | Node][] = [
      [UIString('Dimensions'), UIString('%d × %d', naturalWidth, naturalHeight)],
      ...(size === undefined ? [] : [[UIString('File size'), bytesToString(size)] as [string, string]]),
      [UIString('MIME type'), this.resource.mimeType ?? ''],
      [UIString('URL'), linkifyURLAsNode(this.resource.url, undefined, undefined, true)],
    ];
    // Flattened, because each `dt` and its `dd` are siblings in the list: four pairs become eight
    // elements.
    return facts.flatMap(([term, description]) => {
      const title = createElementWithClass('dt');
      const value = createElementWithClass('dd');
      title.append(term);
      value.append(description);
      return [title, value];
    });
  }

  /** In bytes; nothing for a page's file whose content could not be had. */
  private _fileSize(): number | undefined {
    const { resource } = this;
    // Compared with undefined, so an empty body counts as loaded and its size is taken from the
    // content.
    if (resource.content !== undefined) return contentSize(resource);
    return 'resourceSize' in resource ? resource.resourceSize : undefined;
  }

  private _contextMenu(event: MouseEvent): void {
    const menu = new ContextMenu(event);
    menu.appendItem(menuTitle('Copy Image URL', 'Copy image URL'), () => this._copyImageURL());
    // Before the image has been given an address there is no picture to copy, and the item is left
    // out.
    if (this._imagePreviewElement.src) {
      menu.appendItem(menuTitle('Copy Image As Data URL', 'Copy image as Data URL'), () =>
        this._copyImageAsDataURL(),
      );
    }
    if (isWebAddress(this.resource.url))
      menu.appendItem(menuTitle('Open Image in New Tab', 'Open image in new tab'), () =>
        this._openInNewTab(),
      );
    menu.show();
  }

  private _copyImageURL(): void {
    ScrutorFrontendHost.copyText(this.resource.url);
  }

  /** A picture that is shown without content has it in its address. */
  private _copyImageAsDataURL(): void {
    const { content, mimeType, contentEncoded, url } = this.resource;
    // An empty string counts as no content here, unlike in `_fileSize`, and the address is copied
    // instead.
    ScrutorFrontendHost.copyText(content ? dataURLOf(content, mimeType, contentEncoded) : url);
  }

  private _openInNewTab(): void {
    ScrutorFrontendHost.openInNewTab(this.resource.url);
  }
}
