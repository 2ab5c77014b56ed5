import { linesOf } from '../../foundation/text/text.ts';
import { endOf, type Place, rowsAround, selectedRange, startOf } from './row-selection.ts';
import { readRows } from './selected-text.ts';

/**
 * The selected rows as markup, for a spreadsheet: in a text it would take the line breaks and tabs of a cell for the
 * ends of rows and cells. None where no cell has any, or only one is selected.
 */
export function selectedTable(): string | undefined {
  const range = selectedRange();
  const list = range && rowsAround(range.startContainer);
  if (!range || !list?.cellsToCopy || rowsAround(range.endContainer) !== list) return undefined;
  const inside = (place: Place) => (list.element.contains(place.container) ? place : undefined);
  const rows = readRows(
    list,
    row => list.cellsToCopy!(row),
    text => text.split('\t'),
    inside(startOf(range)),
    inside(endOf(range)),
  );
  const cells = rows.flat();
  if (cells.length < 2 || !cells.some(text => /[\t\r\n]/.test(text))) return undefined;
  const table = document.createElement('table');
  // In markup, several blanks are one, and the indentation of a line is none.
  table.style.whiteSpace = 'pre-wrap';
  for (const row of rows) {
    const element = table.insertRow();
    for (const text of row) writeLines(element.insertCell(), text);
  }
  return table.outerHTML;
}

function writeLines(cell: Element, text: string): void {
  linesOf(text).forEach((line, index) => {
    if (index) {
      const lineBreak = cell.appendChild(document.createElement('br'));
      // Some spreadsheets begin a new row at any other one.
      lineBreak.setAttribute('style', 'mso-data-placement:same-cell');
    }
    cell.append(line);
  });
}
