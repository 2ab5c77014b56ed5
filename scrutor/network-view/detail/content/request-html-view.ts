import './request-html-view.css';
import { createChild, removeChildren } from '../../../foundation/page/elements.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { RequestView } from '../request-view.ts';

/** The page that came as the response, in a frame of its own in which no script runs. */
export class RequestHTMLView extends RequestView {
  constructor(
    request: NetworkRequest,
    private readonly _dataURL: string,
  ) {
    super(request);
    this.element.classList.add('html', 'request-html-view');
  }

  /** A frame that leaves the page forgets its document, so each showing makes a new one. */
  override wasShown(): void {
    removeChildren(this.element);
    const frame = createChild(this.element, 'iframe');
    frame.setAttribute('sandbox', '');
    frame.src = this._dataURL;
  }

  override willHide(): void {
    removeChildren(this.element);
  }
}
