import { UIString } from '../../foundation/text/ui-string.ts';
import { bodyText } from '../../network/body/body-text.ts';
import { essenceOf } from '../../network/mime-types.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { CodeView } from '../../source-view/code-view.ts';
import { nonSourceViewFor } from '../../source-view/content/content-views.ts';
import { ImageView } from '../../source-view/content/image-view.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import type { View } from '../../ui/view/view.ts';
import { RequestHTMLView } from './content/request-html-view.ts';
import { RequestJSONView } from './content/request-json-view.ts';
import { RequestContentView } from './request-content-view.ts';
import type { RequestResponseView } from './request-response-view.ts';

/** The response's body in the form that tells most about it. */
export class RequestPreviewView extends RequestContentView {
  private _previewView: View | undefined;

  constructor(
    request: NetworkRequest,
    private readonly _responseView: RequestResponseView,
  ) {
    super(request);
  }

  override contentLoaded(codeView: CodeView): void {
    const { content, type, parsedURL } = this.request;
    if (content || (type === resourceTypes.Image && parsedURL.isDataURL())) {
      this._previewView ??= this._createPreviewView(codeView);
      this.innerView = this._previewView;
    } else {
      this.innerView = this._createEmptyView(noPreview());
    }
  }

  private _createPreviewView(codeView: CodeView): View {
    const { type, hasErrorStatusCode } = this.request;
    const mimeType = essenceOf(this.request.mimeType);
    const isXHR = type === resourceTypes.XHR;
    // Where a picture, a film or a font was asked for, an error may come under its name.
    const mayBeJSON = /^application\/(json$|.+\+json)|^(image|audio|video|font)\//.test(mimeType);
    // A drawing is a picture here, and text in the other tab.
    const isPicture = mimeType === 'image/svg+xml' || !bodyText(this.request);
    return (
      (mayBeJSON && this._jsonView()) ||
      (mimeType.startsWith('image/') && isPicture && nonSourceViewFor(this.request)) ||
      // What comes with an error is mostly the server's page about it.
      (hasErrorStatusCode && this._htmlView()) ||
      (isXHR && this._jsonView()) ||
      (isXHR && mimeType === 'text/html' && this._htmlView()) ||
      this._responseView.sourceView(codeView) ||
      nonSourceViewFor(this.request) ||
      // Also one that a script or the address bar has asked for.
      (type !== resourceTypes.Other && mimeType.startsWith('image/') && new ImageView(this.request)) ||
      new EmptyView(noPreview())
    );
  }

  private _jsonView(): View | undefined {
    const parsedJSON = RequestJSONView.parseJSON(bodyText(this.request) ?? '');
    return parsedJSON && new RequestJSONView(this.request, parsedJSON);
  }

  private _htmlView(): View | undefined {
    return RequestHTMLView.canShow(this.request) ? new RequestHTMLView(this.request) : undefined;
  }
}

function noPreview(): string {
  return UIString('This request has no preview available.');
}
