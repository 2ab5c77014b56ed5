/*
 * Lists the fonts of the selected node with their glyph counts, the most used first. A new
 * selection is asked for at once, while changes of styles, attributes or text are gathered by a
 * timer; both ways end in one method that sends the request. While the pane is hidden nothing is
 * requested, and `needsUpdate` records that a refresh is due. An answer is drawn only if it is the
 * newest and its node is still selected.
 */
import './platform-fonts.css';
import type { PlatformFontUsage } from '../../css/css-style-model.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';

/** Changes within this time cost one refresh, in ms. */
const refreshDelay = 100;

/** The fonts with which the selected node's text was really drawn. */
export class PlatformFontsSidebarPane extends SidebarPane {
  /** An `update` is due when the pane is on screen again. */
  needsUpdate = false;
  private readonly _sectionTitle = createChild(this.bodyElement, 'div', 'font-stats-title hidden');
  private readonly _fontStatsSection = createChild(this.bodyElement, 'div', 'font-stats');
  private _node: DOMNode | undefined;
  private readonly _replies = new NewestOnly();
  /**
   * Set while a refresh is waiting, and undefined otherwise, which is what lets the next change
   * start a timer.
   */
  private _innerUpdateTimeout: number | undefined;

  constructor() {
    super(UIString('Fonts'));
    this._sectionTitle.textContent = UIString('Rendered Fonts');

    const { cssModel, domAgent } = Velsor;
    cssModel.addEventListener('StyleSheetChanged', this._onNodeChange, this);
    cssModel.addEventListener('StyleSheetChangedByPage', this._onNodeChange, this);
    cssModel.addEventListener('MediaQueryResultChanged', this._onNodeChange, this);
    for (const type of ['AttrModified', 'AttrRemoved'] as const) {
      domAgent.addEventListener(type, ({ data }) => {
        if (data.node === this._node) this._onNodeChange();
      });
    }
    // The event names the text node, while the selection is usually its parent element. Text
    // deeper down than a direct child does not cause a refresh.
    domAgent.addEventListener('CharacterDataModified', ({ data: text }) => {
      if (text === this._node || text.parentNode === this._node) this._onNodeChange();
    });
  }

  update(node: DOMNode | undefined): void {
    this._node = node;
    this._innerUpdate();
  }

  private _onNodeChange(): void {
    // A running timer is kept and not restarted, so steady changes cannot put the refresh off:
    // changes at 0, 40 and 90 ms give one refresh at about 100 ms.
    if (!this.isShowing()) this.needsUpdate = true;
    else this._innerUpdateTimeout ??= window.setTimeout(() => this._innerUpdate(), refreshDelay);
  }

  private _innerUpdate(): void {
    // `update` gets here directly, so a timer still waiting would only repeat the request. The
    // field must be emptied too, or `??=` would never start another timer.
    clearTimeout(this._innerUpdateTimeout);
    this._innerUpdateTimeout = undefined;
    const node = this._node;
    if (!this.isShowing()) this.needsUpdate = true;
    else if (!node) this._refreshUI([]);
    else {
      // `NewestOnly` drops older answers when a newer request was made. Clearing the selection
      // makes no request, so the node is compared as well. A null answer empties the list.
      const answered = this._replies.callback((fonts: PlatformFontUsage[] | null) => {
        if (node === this._node) this._refreshUI(fonts ?? []);
      });
      Velsor.cssModel.getPlatformFontsForNode(node.id, (_cssFamilyName, fonts) => answered(fonts));
    }
  }

  private _refreshUI(fonts: PlatformFontUsage[]): void {
    this._sectionTitle.classList.toggle('hidden', !fonts.length);
    // Sorting makes a copy and leaves the answer's array as it was: counts of 3, 120 and 1 are
    // drawn as 120, 3, 1.
    this._fontStatsSection.replaceChildren(
      ...fonts.toSorted((a, b) => b.glyphCount - a.glyphCount).map(createFontRow),
    );
  }
}

function createFontRow({ familyName, glyphCount }: PlatformFontUsage): HTMLElement {
  const row = createElementWithClass('div', 'font-stats-item');
  createChild(row, 'span', 'font-name').textContent = familyName;
  createChild(row, 'span', 'delimeter').textContent = '—';
  createChild(row, 'span', 'font-usage').textContent =
    glyphCount === 1 ? UIString('%d glyph', glyphCount) : UIString('%d glyphs', glyphCount);
  return row;
}
