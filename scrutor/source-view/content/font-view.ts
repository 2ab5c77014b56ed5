/*
 * Shows a font resource as sample text. The first showing requests the body, loads it as a
 * `FontFace` under a family name of its own, and builds two copies of the sample: one on display,
 * one used only for measuring. Each resize then scales the font from that measurement. The face is
 * registered with the document only while the view is showing.
 */
import './font-view.css';
import { createElementWithClass, Size } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { encodedBytes } from '../../network/body/body.ts';
import { awaitedView, refusalView } from '../../ui/view/empty-view.ts';
import { ResourceView } from './resource-view.ts';

/** Room for the view's padding and a scroll bar, in px. */
const horizontalRoom = 50;
const verticalRoom = 30;

/** Sample letters in a downloaded font, as large as the view allows. */
export class FontView extends ResourceView {
  private static readonly _fontPreviewLines = [
    'ABCDEFGHIJKLM',
    'NOPQRSTUVWXYZ',
    'abcdefghijklm',
    'nopqrstuvwxyz',
    '1234567890',
  ];
  /** Makes the names of the families unique. */
  private static _fontId = 0;
  /** The size at which the sample is measured, in px. */
  private static readonly _measureFontSize = 50;

  fontPreviewElement: HTMLElement | undefined;
  /** Hidden, and as large as its text. */
  private _dummyElement: HTMLElement | undefined;
  private _fontFace: FontFace | undefined;
  /**
   * Stays true after a font that failed to load, so that body is not tried again; only a refused
   * request resets it.
   */
  private _isRequested = false;

  hasContent(): boolean {
    return true;
  }

  override wasShown(): void {
    // Must come before the content is sized, since the family name means nothing until the face is
    // registered. On the first showing there is no face yet.
    if (this._fontFace) document.fonts.add(this._fontFace);
    this._createContentIfNeeded();
  }

  /** The page keeps no font that nobody looks at. */
  override willHide(): void {
    if (this._fontFace) document.fonts.delete(this._fontFace);
  }

  override onResize(): void {
    this.updateFontPreviewSize();
  }

  private _createContentIfNeeded(): void {
    if (this._isRequested) return;
    this._isRequested = true;
    this.detachChildViews();
    this.element.classList.add('font-view');
    const awaited = awaitedView();
    awaited.show(this.element);
    this.resource.requestContent(async (_content, refusal) => {
      awaited.detach();
      if (refusal) {
        // The next look asks again.
        this._isRequested = false;
        refusalView(refusal).show(this.element);
        return;
      }
      try {
        // Without bytes an empty array is loaded, which is rejected like any other data that is no
        // font and so ends in the message below.
        const bytes = encodedBytes(this.resource) ?? new Uint8Array();
        const face = new FontFace(`VelsorFontPreview${++FontView._fontId}`, bytes);
        this._showSample(await face.load());
      } catch {
        this._showText(UIString('This font cannot be shown.'));
      }
    });
  }

  private _showSample(face: FontFace): void {
    this._fontFace = face;
    // The load may finish after the view was hidden; `wasShown` then registers the face at the
    // next look.
    if (this.isShowing()) document.fonts.add(face);
    this._dummyElement = FontView._createSample(face.family, 'font-measure');
    this._dummyElement.style.fontSize = `${FontView._measureFontSize}px`;
    this.fontPreviewElement = FontView._createSample(face.family, 'font-preview');
    this.element.append(this.fontPreviewElement);
    this.updateFontPreviewSize();
  }

  updateFontPreviewSize(): void {
    const preview = this.fontPreviewElement;
    if (!preview || !this.isShowing()) return;
    const measured = this._measureElement();
    const width = this.element.offsetWidth - horizontalRoom;
    const height = this.element.offsetHeight - verticalRoom;
    // An empty measurement would mean dividing by zero, and a view no larger than its reserved
    // room would give a size of zero or less. The style sheet's size applies instead.
    if (!measured.width || !measured.height || width <= 0 || height <= 0) {
      preview.style.fontSize = '';
      return;
    }
    // The tighter direction decides. A sample measured at 300 by 200 in a view of 650 by 330 has
    // 600 by 300 to fill: min(2, 1.5) = 1.5, so 75 less 2 gives 73px.
    const scale = Math.min(width / measured.width, height / measured.height);
    preview.style.fontSize = `${Math.floor(FontView._measureFontSize * scale) - 2}px`;
  }

  /**
   * The copy is in the document just long enough for its layout to be read. It exists whenever
   * `fontPreviewElement` does, because `_showSample` creates it first.
   */
  _measureElement(): Size {
    const dummy = this._dummyElement!;
    this.element.append(dummy);
    const size = new Size(dummy.offsetWidth, dummy.offsetHeight);
    dummy.remove();
    return size;
  }

  private static _createSample(family: string, className: string): HTMLElement {
    const sample = createElementWithClass('div', className);
    sample.style.fontFamily = family;
    sample.textContent = FontView._fontPreviewLines.join('\n');
    return sample;
  }
}
