import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { CodeView } from '../../source-view/code-view.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import type { View } from '../../ui/view/view.ts';
import { bodyText } from './content/body-text.ts';
import { nonSourceViewFor } from './content/content-views.ts';
import { RequestHTMLView } from './content/request-html-view.ts';
import { RequestJSONView } from './content/request-json-view.ts';
import { RequestContentView } from './request-content-view.ts';
import type { RequestResponseView } from './request-response-view.ts';

/** The response's body in the form that tells most about it. */
export class RequestPreviewView extends RequestContentView {
  private _previewView: View | undefined;
  private _emptyView: EmptyView | undefined;

  constructor(
    request: NetworkRequest,
    private readonly _responseView: RequestResponseView,
  ) {
    super(request);
  }

  override contentLoaded(codeView: CodeView): void {
    if (this.request.content) {
      this._previewView ??= this._createPreviewView(codeView);
      this.innerView = this._previewView;
    } else {
      this._emptyView ??= this._createEmptyView();
      this.innerView = this._emptyView;
    }
  }

  private _createPreviewView(codeView: CodeView): View {
    const { type, mimeType = '', hasErrorStatusCode } = this.request;
    const isXHR = type === resourceTypes.XHR;
    return (
      (/^application\/(json$|[^;]+\+json)/.test(mimeType) && this._jsonView()) ||
      // What comes with an error is mostly the server's page about it.
      (hasErrorStatusCode && this._htmlView()) ||
      (isXHR && this._jsonView()) ||
      (isXHR && mimeType === 'text/html' && this._htmlView()) ||
      // A drawing is a picture here, and text in the other tab.
      (mimeType.startsWith('image/') && nonSourceViewFor(this.request)) ||
      this._responseView.sourceView(codeView) ||
      nonSourceViewFor(this.request) ||
      this._createEmptyView()
    );
  }

  private _jsonView(): View | undefined {
    const parsedJSON = RequestJSONView.parseJSON(bodyText(this.request));
    return parsedJSON && new RequestJSONView(this.request, parsedJSON);
  }

  private _htmlView(): View | undefined {
    const dataURL = this.request.asDataURL();
    return dataURL === undefined ? undefined : new RequestHTMLView(this.request, dataURL);
  }

  private _createEmptyView(): EmptyView {
    return new EmptyView(UIString('This request has no preview available.'));
  }
}
