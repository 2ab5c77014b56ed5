import { UIString } from '../../foundation/text/ui-string.ts';
import { binaryNotice, bodyText, bodyTextProvider } from '../../network/body/body-text.ts';
import type { CodeView } from '../../source-view/code-view.ts';
import type { ResourceSourceFrame } from '../../source-view/frame/resource-source-frame.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { RequestContentView } from './request-content-view.ts';

/** The response's body as text. */
export class RequestResponseView extends RequestContentView {
  private _sourceView: ResourceSourceFrame | undefined;

  /** The text, once it was looked at. */
  get textView(): ResourceSourceFrame | undefined {
    return this._sourceView;
  }

  /** None for a body that is no text. The preview shows the same view, one tab at a time. */
  sourceView({ ResourceSourceFrame }: CodeView): ResourceSourceFrame | undefined {
    const { request } = this;
    if (!this._sourceView && bodyText(request) !== undefined) {
      this._sourceView = new ResourceSourceFrame(bodyTextProvider(request));
      this._sourceView.setHighlighterType(request.type.canonicalMimeType() || (request.mimeType ?? ''));
    }
    return this._sourceView;
  }

  override contentLoaded(codeView: CodeView): void {
    const { request } = this;
    this.innerView = request.content
      ? (this.sourceView(codeView) ?? new EmptyView(binaryNotice(request)))
      : this._createEmptyView(UIString('This request has no response data available.'));
  }
}
