import { bodyText, bodyTextProvider } from '../../network/body/body-text.ts';
import type { Resource } from '../../network/page/resource.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { codeViewPiece } from '../code-view.ts';

/** Shows the content of a captured request, or of a file that a frame of the page has loaded. */
export class ResourceView extends View {
  constructor(readonly resource: NetworkRequest | Resource) {
    super();
    this.element.classList.add('fill');
  }

  /** For content that cannot be drawn: an error may have come under the file's name, and can be read. */
  protected _showText(otherwise: string): void {
    const showMessage = () => new EmptyView(otherwise).show(this.element);
    if (!bodyText(this.resource)) showMessage();
    else
      codeViewPiece.use(
        ({ ResourceSourceFrame }) =>
          new ResourceSourceFrame(bodyTextProvider(this.resource)).show(this.element),
        showMessage,
      );
  }
}
