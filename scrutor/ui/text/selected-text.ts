import {
  childAt,
  endOf,
  type Place,
  rowAt,
  rowsAround,
  rowsIn,
  type SelectableRows,
  selectedRange,
  startOf,
} from './row-selection.ts';
import { hasSoftBreaks, hasWholeText, wholeTextBetween } from './whole-text.ts';

/** They hold no text of the page, or one that is not selected with what is around them. */
const controls = 'button, input, select, textarea, style, script';

/** What holds for a text because of the elements around it. */
interface Surroundings {
  /** Of the element that holds the text. */
  style?: CSSStyleDeclaration;
  isSelectable: boolean;
  hasSoftBreaks: boolean;
  /** What separates two blocks. */
  lineBreak: string;
}

const outermost: Surroundings = { isSelectable: true, hasSoftBreaks: false, lineBreak: '\n' };

/**
 * What the user has selected, as it is: with the line breaks and the middle of texts that are drawn short, and with
 * the rows of long lists that are not in the page. What stands side by side makes one line.
 */
export function selectedText(): string {
  const range = selectedRange();
  if (!range) return '';
  for (const place of [startOf(range), endOf(range)]) rowsAround(place.container)?.update();
  const updated = selectedRange();
  return updated ? textToCopy(document.documentElement, startOf(updated), endOf(updated)) : '';
}

/** The text of an element in the page, as it is copied: all of it, or from one place to another. */
export function textToCopy(element: Element, start?: Place, end?: Place): string {
  const reader = new TextReader();
  reader.read(element, outermost, start, end);
  return reader.text;
}

/** Puts together what the elements hold on the way through them. */
class TextReader {
  text = '';
  /** Comes before the next text: the strongest of those that were asked for since the last one. */
  private _separator = '';
  /** Where the innermost block begins that stands in a line as a letter does: nothing separates the two. */
  private _boxStart = 0;
  /** Kept, since asking a text that grows for its last character copies it each time. */
  private _endsWithBlank = false;

  read(node: Node, around: Surroundings, start?: Place, end?: Place): void {
    if (node instanceof Element) this._readElement(node, around, start, end);
    else if (node instanceof Text) this._write(node.data.slice(start?.offset ?? 0, end?.offset), around);
  }

  private _write(text: string, { isSelectable, hasSoftBreaks }: Surroundings): void {
    const written = hasSoftBreaks ? text.replaceAll('\u200b', '') : text;
    if (!written || !isSelectable) return;
    const hasBlank = this._endsWithBlank || /^\s/.test(written);
    this.text += this._separator === ' ' && hasBlank ? written : this._separator + written;
    this._separator = '';
    this._endsWithBlank = /\s/.test(written.at(-1)!);
  }

  private _separate(separator: string): void {
    if (this.text.length === this._boxStart) return;
    // An empty cell keeps its place.
    if (separator === '\t' && this._separator.startsWith('\t')) this._separator += '\t';
    else if (strengthOf(separator) > strengthOf(this._separator)) this._separator = separator;
  }

  private _readElement(element: Element, around: Surroundings, start?: Place, end?: Place): void {
    const style = getComputedStyle(element);
    if (style.display === 'none' || element.matches(controls)) return;
    // The one name that Safari knows, too.
    const { webkitUserSelect } = style;
    const isCell = element.matches('td, th');
    const inside: Surroundings = {
      style,
      isSelectable: webkitUserSelect === 'auto' ? around.isSelectable : webkitUserSelect !== 'none',
      hasSoftBreaks: around.hasSoftBreaks || hasSoftBreaks(element),
      lineBreak: isCell ? ' ' : around.lineBreak,
    };
    if (isCell) {
      this._separate('\t');
      this._readContent(element, inside, start, end);
    } else if (style.display.startsWith('inline-')) {
      this._readBox(element, inside, start, end);
    } else {
      const separator = separatorAround(element, style, around);
      this._separate(separator);
      this._readContent(element, inside, start, end);
      this._separate(separator);
    }
  }

  private _readBox(element: Element, inside: Surroundings, start?: Place, end?: Place): void {
    const { _boxStart: outerStart } = this;
    this._boxStart = this.text.length;
    this._readContent(element, inside, start, end);
    if (this.text.length > this._boxStart) this._separator = '';
    this._boxStart = outerStart;
  }

  private _readContent(element: Element, inside: Surroundings, start?: Place, end?: Place): void {
    const rows = rowsIn(element);
    if (rows) this._write(textOfRows(rows, start, end), outermost);
    else if (hasWholeText(element)) this._write(wholePart(element, start, end), inside);
    else this._readChildren(element, inside, start, end);
  }

  private _readChildren(element: Element, inside: Surroundings, start?: Place, end?: Place): void {
    const first = start ? childAt(element, start) : element.firstChild;
    const last = end && childAt(element, end);
    for (let child = first; child; child = child.nextSibling) {
      // A place between two children lies before the second one.
      if (child === last && end!.container === element) return;
      const isCut = child === first && start?.container !== element;
      this.read(child, inside, isCut ? start : undefined, child === last ? end : undefined);
      if (child === last) return;
    }
  }
}

/** One line for each row, or more where its text has them. */
function textOfRows(list: SelectableRows, start?: Place, end?: Place): string {
  return readRows(
    list,
    row => list.textToCopy(row),
    text => text,
    start,
    end,
  ).join('\n');
}

/** What `readWhole` gives for a row, and `readPart` for the text of one that is selected in part. */
export function readRows<Result>(
  list: SelectableRows,
  readWhole: (row: object) => Result,
  readPart: (text: string) => Result,
  start?: Place,
  end?: Place,
): Result[] {
  const first = start && rowAt(list, start, 1);
  const last = end && rowAt(list, end, -1);
  if ((start && !first) || (end && !last)) return [];
  const results: Result[] = [];
  for (const row of list.rowsFrom(first)) {
    const from = start && list.rowOf(start.container) === row ? start : undefined;
    const to = end && list.rowOf(end.container) === row ? end : undefined;
    if (from || to) {
      const text = textToCopy(list.elementOf(row) as Element, from, to);
      // A selection of whole lines ends at the start of the next one.
      if (text || !to) results.push(readPart(text));
    } else {
      results.push(readWhole(row));
    }
    if (row === last) break;
  }
  return results;
}

/** The strongest one last. */
const separators = ['', ' ', '\t', '\n'];
const strengthOf = (separator: string) => separators.indexOf(separator.slice(0, 1));

/** What stands between an element and the texts beside it. */
function separatorAround(
  element: Element,
  { display }: CSSStyleDeclaration,
  { style: outer, lineBreak }: Surroundings,
): string {
  if (element.matches('li, tr, dt')) return lineBreak;
  const isInGrid = outer?.display.endsWith('grid');
  if (display === 'contents') return isInGrid ? lineBreak : '';
  const isInRow = outer?.display.endsWith('flex') && outer.flexDirection.startsWith('row');
  if (isInGrid || isInRow || outer?.display === 'contents') return ' ';
  return display === 'inline' ? '' : lineBreak;
}

function wholePart(element: Element, start?: Place, end?: Place): string {
  return wholeTextBetween(element, start && offsetIn(element, start), end && offsetIn(element, end));
}

/** How many characters of the element's text come before the place. */
function offsetIn(element: Element, { container, offset }: Place): number {
  const range = document.createRange();
  range.setStart(element, 0);
  range.setEnd(container, offset);
  return range.toString().length;
}
