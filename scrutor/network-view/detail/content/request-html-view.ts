import './request-html-view.css';
import { createChild, removeChildren } from '../../../foundation/page/elements.ts';
import { bodyText } from '../../../network/body/body-text.ts';
import { dataURLOf } from '../../../network/body/data-url.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { essenceOf, hasTextContent } from '../../../network/text-content.ts';
import { RequestView } from '../request-view.ts';

/** The page may use what it contains itself, and nothing from the network. */
const policy = `<meta http-equiv="Content-Security-Policy" content="default-src data:; style-src data: 'unsafe-inline'">`;

/** Characters at the start of a page in which its doctype is sought; comments may stand before it. */
const doctypeReach = 1024;

/** The page that came as the response, in a frame of its own in which nothing runs, loads or navigates. */
export class RequestHTMLView extends RequestView {
  constructor(
    request: NetworkRequest,
    private readonly _dataURL: string,
  ) {
    super(request);
    this.element.classList.add('html', 'request-html-view');
  }

  /**
   * The body as an address that is safe to frame; none when it is no text, or too long. Only HTML can be given a
   * policy, so other markup, which might load things too, is shown as plain text.
   */
  static dataURLFor(request: NetworkRequest): string | undefined {
    if (!hasTextContent(request) || !request.asDataURL()) return undefined;
    const text = bodyText(request);
    const isPage = ['text/html', 'application/xhtml+xml'].includes(essenceOf(request.mimeType));
    if (!isPage) return dataURLOf(text, 'text/plain');
    // After the policy a doctype would count for nothing, and the page be laid out in quirks mode.
    const doctype = /<!doctype[^<>]*>/i.exec(text.slice(0, doctypeReach))?.[0] ?? '';
    return dataURLOf(doctype + policy + text.replace(/^\ufeff/, ''), 'text/html');
  }

  hasContent(): boolean {
    return true;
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
