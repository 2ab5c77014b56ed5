import type { CSSLocation } from '../../css/records/css-location.ts';
import { CSSStyleSheet } from '../../css/records/css-style-sheet.ts';
import type { HeaderPayload } from '../../css/records/payloads.ts';
import { FilteredItemSelectionDialog } from '../../grids/find/filtered-item-selection-dialog.ts';
import { SelectionDialogContentProvider } from '../../grids/find/selection-dialog-content-provider.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { recordsOf, textOf } from '../../protocol/foreign.ts';
import { Dialog } from '../../ui/dialogs/dialog.ts';
import type { View } from '../../ui/view/view.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { PositionCallback } from './javascript-outline-dialog.ts';

/** The rules of a style sheet, listed by their lines. Only the page knows them: a file that it has not loaded has none. */
export class StyleSheetOutlineDialog extends SelectionDialogContentProvider {
  private _rules: { selectorText: string; rawLocation: CSSLocation }[] = [];

  constructor(
    uiSourceCode: UISourceCode,
    private readonly _selectItemCallback: PositionCallback,
  ) {
    super();
    this._requestItems(uiSourceCode.url);
  }

  /** Ignored while a dialog is open. */
  static show(view: View, uiSourceCode: UISourceCode, selectItemCallback: PositionCallback): void {
    if (Dialog.currentInstance()) return;
    const provider = new StyleSheetOutlineDialog(uiSourceCode, selectItemCallback);
    Dialog.show(view.element, new FilteredItemSelectionDialog(provider));
  }

  override itemCount(): number {
    return this._rules.length;
  }

  override itemKeyAt(itemIndex: number): string {
    return this._rules[itemIndex].selectorText;
  }

  override itemScoreAt(itemIndex: number): number {
    return -this._rules[itemIndex].rawLocation.lineNumber;
  }

  override renderItem(
    itemIndex: number,
    query: string,
    titleElement: Element,
    subtitleElement: Element,
  ): void {
    const { selectorText, rawLocation } = this._rules[itemIndex];
    titleElement.textContent = selectorText;
    this.highlightRanges(titleElement, query);
    subtitleElement.textContent = `:${rawLocation.lineNumber + 1}`;
  }

  override selectItem(itemIndex: number | undefined): void {
    if (itemIndex === undefined) return;
    const { lineNumber, columnNumber } = this._rules[itemIndex].rawLocation;
    if (lineNumber >= 0) this._selectItemCallback(lineNumber, columnNumber ?? 0);
  }

  private _requestItems(url: string): void {
    CSSAgent.getAllStyleSheets((error, headers: unknown) => {
      const header = recordsOf<HeaderPayload>(headers)?.find(({ sourceURL }) => sourceURL === url);
      if (error || !header) return;
      CSSStyleSheet.createForId(textOf(header.styleSheetId), styleSheet => {
        if (!styleSheet) return;
        this._rules = styleSheet.rules.flatMap(({ selectorText, rawLocation }) =>
          rawLocation ? { selectorText, rawLocation } : [],
        );
        this.refresh();
      });
    });
  }
}
