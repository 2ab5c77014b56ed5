import './request-html-view.css';
import { createChild, removeChildren } from '../../../foundation/page/elements.ts';
import { bodyText } from '../../../network/body/body-text.ts';
import { essenceOf } from '../../../network/mime-types.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { setCurrentFocusElement } from '../../../ui/input/focus.ts';
import { RequestView } from '../request-view.ts';
import { blocksIn, type SearchedRow } from '../search/searched-rows.ts';

/** The page may use what it contains itself, and nothing from the network. */
const policy = `<meta http-equiv="Content-Security-Policy" content="default-src data:; style-src data: 'unsafe-inline'; object-src 'none'">`;

/** What the find bar has found. The page does not have the styles of this window. */
const searchMark = '.highlighted-search-result { color: MarkText; background: Mark }';

/**
 * What asks servers without regard to the policy, sends links elsewhere, or would keep keys and clicks to itself. Scripts
 * would only be found by who searches the text around them.
 */
const unwanted = 'script, base, frame, iframe, link:not([href^="data:" i]), meta[http-equiv]';

/** The page that came as the response, in a frame of its own in which nothing runs, loads or navigates. */
export class RequestHTMLView extends RequestView {
  constructor(request: NetworkRequest) {
    super(request);
    this.element.classList.add('html', 'request-html-view');
  }

  /** Not if the body is no text, or too long. */
  static canShow(request: NetworkRequest): boolean {
    return bodyText(request) !== undefined && Boolean(request.asDataURL());
  }

  hasContent(): boolean {
    return true;
  }

  /** A frame that leaves the page forgets its document, so each showing makes a new one. */
  override wasShown(): void {
    removeChildren(this.element);
    const frame = document.createElement('iframe');
    // No scripts, forms or windows; but this window may listen to what happens in there. A frame that is in the page
    // already would keep its rights.
    frame.setAttribute('sandbox', 'allow-same-origin');
    this.element.append(frame);
    const captured = readPage(this.request);
    const { doctype } = captured;
    const page = frame.contentDocument!;
    page.open();
    // Only a parser reads a policy, and the doctype that says how a page is laid out.
    page.write(doctype ? new XMLSerializer().serializeToString(doctype) : '', policy);
    page.close();
    page.replaceChild(captured.documentElement, page.documentElement);
    createChild(page.head, 'style').textContent = searchMark;
    ignoreLinks(page);
    forwardKeys(page, frame);
    page.defaultView!.addEventListener('focus', () => setCurrentFocusElement(frame));
  }

  override willHide(): void {
    removeChildren(this.element);
  }

  override searchedRows(): Iterable<SearchedRow> | undefined {
    const page = this.element.querySelector('iframe')?.contentDocument;
    return page ? blocksIn(page.body) : undefined;
  }
}

/** Other markup than HTML is shown as plain text. */
function readPage(request: NetworkRequest): Document {
  const text = bodyText(request) ?? '';
  const isPage = ['text/html', 'application/xhtml+xml'].includes(essenceOf(request.mimeType));
  const page = new DOMParser().parseFromString(isPage ? text : '', 'text/html');
  if (!isPage) createChild(page.body, 'pre').textContent = text;
  for (const element of page.querySelectorAll(unwanted)) element.remove();
  // Links keep their looks. Browsers look up the hosts of all that they see, long before a click.
  for (const link of page.querySelectorAll('a, area')) {
    link.removeAttribute('ping');
    for (const name of ['href', 'xlink:href']) if (link.hasAttribute(name)) link.setAttribute(name, '#');
  }
  return page;
}

function ignoreLinks(page: Document): void {
  const ignore = (event: MouseEvent) => {
    if ((event.target as Element).closest('a, area')) event.preventDefault();
  };
  page.addEventListener('click', ignore);
  page.addEventListener('auxclick', ignore);
  // The buttons at the thumb would lead to the page before or after this window, which hears nothing from in here.
  page.addEventListener('mouseup', event => {
    if (event.button > 2) event.preventDefault();
  });
}

/** Keys mean in the page what they mean around it; so nothing can be typed into its fields. */
function forwardKeys(page: Document, frame: HTMLIFrameElement): void {
  page.addEventListener('beforeinput', event => event.preventDefault());
  page.addEventListener('keydown', event => {
    const modifierAltGraph = event.getModifierState('AltGraph');
    const copy = new KeyboardEvent(event.type, Object.assign(event, { modifierAltGraph }));
    if (!frame.dispatchEvent(copy)) event.preventDefault();
  });
}
