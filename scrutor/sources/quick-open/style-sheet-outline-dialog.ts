/*
 * Fills an outline with the rules of the style sheet that the page loaded from a file's address.
 * Construction starts two requests in turn: the list of sheets, to find the id that belongs to the
 * address, and then that sheet with its rules. Rules become items placed in the text as the file
 * shows it. If either step yields nothing, the list stays empty.
 */
import type { CSSRule } from '../../css/records/css-rule.ts';
import { CSSStyleSheet } from '../../css/records/css-style-sheet.ts';
import type { HeaderPayload } from '../../css/records/payloads.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { recordsOf, textOf } from '../../protocol/foreign.ts';
import type { View } from '../../ui/view/view.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { OutlineDialog, type OutlineItem, type PositionCallback } from './outline-dialog.ts';

/** The rules of a style sheet, listed by their lines. Only the page knows them: a file that it has not loaded has none. */
export class StyleSheetOutlineDialog extends OutlineDialog {
  constructor(uiSourceCode: UISourceCode, selectItemCallback: PositionCallback) {
    super(selectItemCallback);
    this._requestItems(uiSourceCode);
  }

  static show(view: View, uiSourceCode: UISourceCode, selectItemCallback: PositionCallback): void {
    OutlineDialog._show(view, () => new StyleSheetOutlineDialog(uiSourceCode, selectItemCallback));
  }

  private _requestItems(uiSourceCode: UISourceCode): void {
    CSSAgent.getAllStyleSheets((error, headers: unknown) => {
      // The first sheet with this address is taken; further ones from the same address are not
      // listed.
      const header = recordsOf<HeaderPayload>(headers)?.find(
        ({ sourceURL }) => sourceURL === uiSourceCode.url,
      );
      if (error || !header) return;
      CSSStyleSheet.createForId(textOf(header.styleSheetId), styleSheet => {
        if (styleSheet) this._addItems(styleSheet.rules.flatMap(rule => itemsOf(rule, uiSourceCode)));
      });
    });
  }
}

/** None for a rule whose place is not known. */
function itemsOf({ selectorText, rawLocation }: CSSRule, uiSourceCode: UISourceCode): OutlineItem[] {
  if (!rawLocation) return [];
  // A location without a column counts as the start of its line.
  const { lineNumber, columnNumber = 0 } = rawLocation;
  const [line, column] = uiSourceCode.formatterMapping().originalToFormatted(lineNumber, columnNumber);
  return [{ name: selectorText, line, column }];
}
