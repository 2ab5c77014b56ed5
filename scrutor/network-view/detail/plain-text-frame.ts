import './plain-text-frame.css';
import type { ContentProvider } from '../../network/content-provider.ts';
import { View } from '../../ui/view/view.ts';

/** A provider's text as it is, asked for when it is first shown. */
export class PlainTextFrame extends View {
  private _isRequested = false;

  constructor(private readonly _contentProvider: ContentProvider) {
    super();
    this.element.classList.add('fill', 'source-code', 'plain-text-frame');
  }

  override wasShown(): void {
    if (this._isRequested) return;
    this._isRequested = true;
    this._contentProvider.requestContent(content => {
      this.element.textContent = content;
    });
  }

  /** The text has one colour. */
  setHighlighterType(_mimeType: string): void {}
}
