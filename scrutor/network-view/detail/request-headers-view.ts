/*
 * Shows what is known of a request besides its response body as one tree: plain rows for URL,
 * method and status, and sections for headers, parameters and the sent body. Showing the view
 * fills every row, and afterwards the request's events refresh the parts they concern. A refresh
 * first compares what it would show with what is shown, so that selected text and opened parts
 * survive news that does not concern them. Toggles in the titles flip a flag and run the same
 * refresh again.
 */
import './request-headers-view.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NameValue } from '../../network/request/name-value.ts';
import { type NetworkRequest, sortedByName } from '../../network/request/network-request.ts';
import { parseExactJSON } from '../../runtime/objects/exact-json.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { HeadersSection, nameValueRow, setLongText } from './headers-section.ts';
import { RequestView } from './request-view.ts';
import { rowOfTree, type SearchedRow } from './search/searched-rows.ts';

/** The request line, the headers of both sides, the parameters and the body that was sent. */
export class RequestHeadersView extends RequestView {
  /**
   * Field initializers run from top to bottom, and those below append to this outline. It has to
   * come first, and their order is the order of the rows on the page.
   */
  private readonly _treeOutline = new TreeOutline(createChild(this.element, 'ol', 'request-headers-tree'));
  private readonly _urlTreeElement = this._append(new TreeElement());
  private readonly _requestMethodTreeElement = this._append(new TreeElement());
  private readonly _statusCodeTreeElement = this._append(new TreeElement());
  private readonly _requestHeadersTreeElement = this._appendSection(UIString('Request Headers'));
  private readonly _queryStringTreeElement = this._appendSection(UIString('Query String Parameters'));
  private readonly _formDataTreeElement = this._appendSection(UIString('Form Data'));
  private readonly _requestPayloadTreeElement = this._appendSection(UIString('Request Payload'));
  private readonly _responseHeadersTreeElement = this._appendSection(UIString('Response Headers'));

  /** What the rows of a section were made of. */
  private readonly _shownHeaders = new Map<HeadersSection, readonly NameValue[] | string>();
  /** What the rows of method and status were made of. */
  private _shownState?: string;
  /**
   * This and the pending mark belong to the current status row and are replaced whenever that row
   * is made again.
   */
  private _statusImage?: HTMLElement;
  private _pendingMark?: HTMLElement;
  /**
   * One flag for each side, so that the source of one can be read beside the parsed headers of the
   * other.
   */
  private _showRequestHeadersText = false;
  private _showResponseHeadersText = false;
  /** For the query string and the form together. */
  private _decodeRequestParameters = true;
  /** With which the body that was sent is shown: they tell a form from a text. */
  private _headersOfBody?: readonly NameValue[];

  constructor(request: NetworkRequest) {
    super(request);
    this.element.classList.add('request-headers-view');
    this._treeOutline.setFocusable(false);
  }

  private _appendSection(name: string): HeadersSection {
    return this._append(new HeadersSection(name));
  }

  private _append<Element extends TreeElement>(element: Element): Element {
    element.selectable = false;
    this._treeOutline.appendChild(element);
    return element;
  }

  /**
   * The request may have changed before the view was shown, so everything is read again. The body
   * has no call of its own here: `_refreshRequestHeaders` sees to it, the first time in any case,
   * as no headers are noted for it yet.
   */
  override wasShown(): void {
    this._follow('RequestHeadersChanged', this._refreshRequestHeaders);
    this._follow('ResponseHeadersChanged', this._refreshResponse);
    this._follow('FinishedLoading', this._refreshHTTPInformation);
    this._refreshURL();
    this._refreshQueryString();
    this._refreshRequestHeaders();
    this._refreshResponse();
  }

  /**
   * Hidden rows are skipped, so a search finds no match that cannot be seen.
   */
  override *searchedRows(): Generator<SearchedRow> {
    for (const row of this._treeOutline.children) {
      if (row.hidden) continue;
      if (row instanceof HeadersSection) yield* row.searchedRows();
      else yield rowOfTree(row);
    }
  }

  private _refreshURL(): void {
    this._urlTreeElement.title = nameValueRow(UIString('Request URL'), this.request.url);
  }

  /** Status and headers come together, and long before the end of a stream. */
  private _refreshResponse(): void {
    this._refreshResponseHeaders();
    this._refreshHTTPInformation();
  }

  /**
   * Runs at each change of the response and at its end, and makes the rows again only if their
   * content differs.
   */
  private _refreshHTTPInformation(): void {
    const { statusCode, statusText, requestMethod = '', cached, failure, finished } = this.request;
    // For example, a request that ended with status 0 and no failure has neither row. An
    // unfinished one has both, with Pending as its status.
    const hasNoState = finished && !statusCode && !failure;
    this._requestMethodTreeElement.hidden = hasNoState;
    this._statusCodeTreeElement.hidden = hasNoState;
    // `finished` is left out on purpose: the end alone must not make the rows again. The mark and
    // the ball, which depend on it, are adjusted below.
    const state = JSON.stringify([requestMethod, statusCode, statusText, cached, failure]);
    if (!hasNoState && state !== this._shownState) {
      this._shownState = state;
      this._showHTTPInformation();
    }
    // At the end the row stays, with what is selected in it.
    if (finished) this._pendingMark?.remove();
    // Set at each refresh, since the end turns gray into another colour without a new row.
    if (this._statusImage) this._statusImage.className = `resource-status-image ${ballClass(this.request)}`;
  }

  private _showHTTPInformation(): void {
    const { statusCode, statusText, requestMethod = '', cached, failure } = this.request;

    this._requestMethodTreeElement.title = nameValueRow(UIString('Request Method'), requestMethod);
    const status = statusCode ? `${statusCode} ${statusText ?? ''}` : '';
    const row = nameValueRow(UIString('Status Code'), status);
    // The value's element, to which the notes are added as spans of their own.
    const value = row.lastElementChild!;
    if (cached) createChild(value, 'span', 'status-from-cache').textContent = UIString(' (from cache)');
    // The blank separates it from a status such as `200 OK`; without one the failure is the whole
    // value.
    if (failure) createChild(value, 'span', 'status-failure').textContent = status ? ` ${failure}` : failure;
    this._statusImage = document.createElement('div');
    // Read before the pending mark is added, so the tooltip of a failure holds status, cache note
    // and reason, but never Pending.
    this._statusImage.title = failure ? value.textContent! : status;
    value.before(this._statusImage);
    // Made even for a finished request; `_refreshHTTPInformation` then removes it right away.
    this._pendingMark = createChild(value, 'span', 'status-pending');
    this._pendingMark.textContent = status ? UIString(' Pending') : UIString('Pending');
    this._statusCodeTreeElement.title = row;
  }

  private _refreshRequestHeaders(): void {
    const { requestHeaders, requestHeadersText: text } = this.request;
    const section = this._requestHeadersTreeElement;
    // With the source chosen but no text known, this passes undefined, and the parsed headers are
    // shown.
    this._refreshHeaders(section, requestHeaders, this._showRequestHeadersText ? text : '');
    // Only undefined means provisional. An empty text gets neither the caution nor a toggle. Both
    // are added after `_refreshHeaders`, which starts the title over.
    if (text === undefined)
      section.appendToTitle(cautionElement(UIString(' CAUTION: Provisional headers are shown.')));
    if (text) {
      section.appendToggle(sourceToggleText(this._showRequestHeadersText), () => {
        this._showRequestHeadersText = !this._showRequestHeadersText;
        this._refreshRequestHeaders();
      });
    }
    // Somebody may have opened parts of it, or selected text there.
    if (requestHeaders === this._headersOfBody) return;
    // Noted so that a later call with the same list, as from the toggle above, leaves the body
    // alone.
    this._headersOfBody = requestHeaders;
    this._refreshFormData();
  }

  /**
   * The counterpart for the response. Without a text there is no toggle, and no caution either.
   */
  private _refreshResponseHeaders(): void {
    const { responseHeaders, responseHeadersText: text } = this.request;
    const section = this._responseHeadersTreeElement;
    this._refreshHeaders(section, responseHeaders, this._showResponseHeadersText ? text : '');
    if (!text) return;
    section.appendToggle(sourceToggleText(this._showResponseHeadersText), () => {
      this._showResponseHeadersText = !this._showResponseHeadersText;
      this._refreshResponseHeaders();
    });
  }

  /** Shows the text, if there is one, in place of the headers. What is shown already stays, and what is selected in it. */
  private _refreshHeaders(
    section: HeadersSection,
    headers: readonly NameValue[],
    text: string | undefined,
  ): void {
    // The title is made anew even if the rows stay, so callers have to append their toggles after
    // each call.
    section.showTitle(headers.length);
    section.hidden = !text && !headers.length;
    const content = text || headers;
    // A list is compared by identity, a text by its value. A toggle swaps one for the other, so it
    // always gets past this line.
    if (this._shownHeaders.get(section) === content) return;
    this._shownHeaders.set(section, content);
    // It ends with the empty line that separates it from the body.
    if (text) section.showSourceText(text.trimEnd());
    else section.showRows(sortedByName(headers), ({ name, value }) => nameValueRow(name, value));
  }

  /**
   * A URL without parameters hides the section. Its rows are made when the view is shown and when
   * decoding is toggled; no event leads here.
   */
  private _refreshQueryString(): void {
    const { queryParameters, queryString = '' } = this.request;
    this._queryStringTreeElement.hidden = !queryParameters;
    if (queryParameters) this._refreshParams(this._queryStringTreeElement, queryParameters, queryString);
  }

  private _refreshFormData(): void {
    const { requestFormData: text, formParameters, missingBodySize } = this.request;
    this._formDataTreeElement.hidden = !formParameters;
    // The two sections exclude each other. A body with fields goes to the form, any other to the
    // payload, which also appears without a text if a body is known to be missing.
    this._requestPayloadTreeElement.hidden = (!text && !missingBodySize) || formParameters !== undefined;
    if (text && formParameters) this._refreshParams(this._formDataTreeElement, formParameters, text);
    else if (text) this._refreshPayload(text);
    else if (missingBodySize) this._showBodyIsMissing();
  }

  private _showBodyIsMissing(): void {
    this._requestPayloadTreeElement.showTitle();
    this._requestPayloadTreeElement.appendToTitle(
      cautionElement(UIString(' The request body was not captured.')),
    );
  }

  /**
   * The source toggle calls this again with the same arguments, so parameters and source text stay
   * a pair.
   */
  private _refreshParams(section: HeadersSection, params: NameValue[], sourceText: string): void {
    section.showTitle(params.length);
    this._appendSourceToggle(section, () => this._refreshParams(section, params, sourceText));
    // Returns before the decoding toggle is added, as that would change nothing in a source text.
    if (section.viewSource) {
      section.showSourceText(sourceText);
      return;
    }
    const decode = this._decodeRequestParameters;
    section.appendToggle(decode ? UIString('view URL encoded') : UIString('view decoded'), () =>
      this._toggleURLDecoding(),
    );
    // The colon is part of the name when it is decoded. A name that cannot be decoded loses it
    // too: `+%zz:` becomes just the message.
    section.showRows(params, ({ name, value }) =>
      nameValueRow(
        formatParameter(`${name}:`, 'header-name', decode),
        formatParameter(value, 'header-value source-code', decode),
      ),
    );
  }

  /**
   * Both sections are made again because they share the flag. The form is refreshed directly,
   * since its headers have not changed and `_refreshRequestHeaders` would leave it out.
   */
  private _toggleURLDecoding(): void {
    this._decodeRequestParameters = !this._decodeRequestParameters;
    this._refreshQueryString();
    this._refreshFormData();
  }

  /**
   * A text that does not parse is its own source, so it is shown without a toggle.
   */
  private _refreshPayload(text: string): void {
    let parsed: unknown;
    try {
      parsed = parseExactJSON(text);
    } catch {
      this._requestPayloadTreeElement.showTitle();
      this._requestPayloadTreeElement.showSourceText(text);
      return;
    }
    this._refreshRequestJSONPayload(parsed, text);
  }

  /**
   * Takes the parsed value along, so that switching between tree and source does not parse a large
   * body again.
   */
  private _refreshRequestJSONPayload(parsed: unknown, sourceText: string): void {
    const section = this._requestPayloadTreeElement;
    section.showTitle();
    this._appendSourceToggle(section, () => this._refreshRequestJSONPayload(parsed, sourceText));
    if (section.viewSource) {
      section.showSourceText(sourceText);
      return;
    }
    section.showJSON(parsed);
  }

  /**
   * The flag is kept on the section, so each has its own. It is flipped before `refresh`, which
   * reads it both for the content and for the label of the next toggle.
   */
  private _appendSourceToggle(section: HeadersSection, refresh: () => void): void {
    section.appendToggle(sourceToggleText(section.viewSource), () => {
      section.viewSource = !section.viewSource;
      refresh();
    });
  }
}

function cautionElement(text: string): HTMLElement {
  const caution = createElementWithClass('span', 'caution');
  caution.textContent = text;
  return caution;
}

/**
 * The label names what a click leads to, not what is shown now.
 */
function sourceToggleText(isSourceShown: boolean): string {
  return isSourceShown ? UIString('view parsed') : UIString('view source');
}

/**
 * The order decides: a failure is red even before the end, and a good status stays gray until
 * then. After it, 200 and 304 are green and 302 is orange.
 */
function ballClass({ failed, hasErrorStatusCode, finished, statusCode = 0 }: NetworkRequest): string {
  if (failed || hasErrorStatusCode) return 'red-ball';
  if (!finished) return 'gray-ball';
  return statusCode < 300 || statusCode === 304 ? 'green-ball' : 'orange-ball';
}

/**
 * Plus signs become blanks before the decoding, so that an encoded plus stays one: `a+b%20c` gives
 * `a b c`, and `%2B` gives `+`.
 */
function formatParameter(value: string, className: string, decode: boolean): HTMLElement {
  const element = createElementWithClass('div', className);
  try {
    setLongText(element, decode ? decodeURIComponent(value.replaceAll('+', ' ')) : value);
  } catch {
    // Decoding throws before any text is set, so the message stands alone in the element.
    createChild(element, 'span', 'error-message').textContent = UIString('(unable to decode value)');
  }
  return element;
}
