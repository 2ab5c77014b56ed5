import { Color } from '../../foundation/page/color.ts';
import { DOMAgent } from '../../protocol/agents.ts';
import type { Quad } from '../presentation/quads.ts';

/** Outlines an area of the inspected page. The backend hears of changes only. */
export class QuadHighlight {
  private _highlightedQuad?: Quad;

  /** None hides the outline. */
  set(quad: Quad | undefined): void {
    if (quad === this._highlightedQuad) return;
    this._highlightedQuad = quad;
    const { Content, ContentOutline } = Color.PageHighlight;
    if (quad) DOMAgent.highlightQuad(quad, Content.toProtocolRGBA(), ContentOutline.toProtocolRGBA());
    else DOMAgent.hideHighlight();
  }
}
