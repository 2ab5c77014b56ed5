/*
 * Checks in a real page how drawn text turns into the text that is copied, searched and marked.
 * `show` puts markup into the document; `textToCopy` then reads a whole element, and `select` a
 * part of it by way of the browser's own selection. A short form has to be set after the drawn
 * text, since it counts only while that text stays unchanged.
 */
import { afterEach, expect, test } from 'vitest';
import { SourceRange } from '../../foundation/text/text-range.ts';
import { selectedText, textToCopy } from './selected-text.ts';
import { drawnRanges, setWholeText, wholeTextOf } from './whole-text.ts';

afterEach(() => document.body.replaceChildren());

function show(html: string): HTMLElement {
  const element = document.createElement('div');
  // The text is the test's own.
  element.innerHTML = html;
  element.style.userSelect = 'text';
  document.body.append(element);
  return element;
}

// In the case of the cells, the empty one adds a second tab, `b` and `c` are joined by a blank
// because blocks in a cell must not break its row, and `tr` brings the line break.
test.each([
  ['blocks', '<div>one</div><div>two</div>three', 'one\ntwo\nthree'],
  [
    'what stands side by side',
    '<div style="display: flex"><div>name</div> <div>value</div></div>',
    'name value',
  ],
  [
    'rows that share the columns of a grid',
    '<ol style="display: grid"><li style="display: contents"><div>a:</div><div>1</div></li><li>b</li></ol>',
    'a: 1\nb',
  ],
  [
    'a box in a line',
    'user <span><div style="display: inline-flex; flex-direction: column"><div>{</div><div>}</div></div></span>!',
    'user {\n}!',
  ],
  ['cells', '<table><tr><td>a<td><td><div>b</div><div>c</div><tr><td>d</table>', 'a\t\tb c\nd'],
  [
    'what cannot be selected or seen',
    '<i hidden>x</i>a<b style="user-select: none">x</b><button>x</button>',
    'a',
  ],
  ['line breaks, drawn or not', '<p style="white-space: nowrap">a\n  b</p>', 'a\n  b'],
])('%s', (_name, html, text) => {
  expect(textToCopy(show(html))).toBe(text);
});

function select(start: Node, startOffset: number, end: Node, endOffset: number): string {
  getSelection()!.setBaseAndExtent(start, startOffset, end, endOffset);
  return selectedText();
}

test('texts that are drawn short are copied whole, or the part that is selected', () => {
  const element = show('<a></a> <b></b>');
  const [address, lines] = element.children;
  address.textContent = 'http://sh…/cart';
  setWholeText(address, 'http://shop.test/a/cart');
  lines.textContent = '"x↵y"';
  setWholeText(lines, '"x\ny"');
  const [drawn, drawnLines] = [address.firstChild!, lines.firstChild!];

  expect(wholeTextOf(element)).toBe('http://shop.test/a/cart "x\ny"');
  expect(select(element, 0, element, 3)).toBe('http://shop.test/a/cart "x\ny"');
  // Offsets count drawn characters: the sign stands at 9 of 15, and the whole address has 23. Up
  // to 9 they hold for both texts; later ones are counted from the end, so 11 becomes 23 - 4 = 19,
  // where `cart` starts.
  expect(select(drawn, 7, drawn, 15)).toBe('shop.test/a/cart');
  expect([select(drawn, 0, drawn, 4), select(drawn, 11, drawn, 15)]).toEqual(['http', 'cart']);
  expect(select(drawn, 10, drawnLines, 3)).toBe('/cart "x\n');
  // A double click selects the drawn part of a word that is cut off.
  expect([select(drawn, 7, drawn, 9), select(drawn, 7, drawn, 8)]).toEqual(['shop', 's']);
  // Typed over, it is a text of its own.
  address.textContent = 'http://sh…/other';
  expect(wholeTextOf(address)).toBe('http://sh…/other');
});

test('what is found in a whole text is marked where it is drawn', () => {
  const element = show('see <a></a>!');
  element.querySelector('a')!.textContent = 'abc…xyz';
  setWholeText(element.querySelector('a')!, 'abcdefghxyz');
  const text = wholeTextOf(element);
  const marked = (...parts: string[]) =>
    drawnRanges(
      element,
      parts.map(part => new SourceRange(text.indexOf(part), part.length)),
    ).map(({ offset, length }) => element.textContent.slice(offset, offset + length));
  // All of `defgh` is drawn as the one sign. `cde` has taken it already, so nothing is left to
  // mark for `f`, and of `hx` only the `x`: ranges come in the order of the text and never
  // overlap.
  expect(marked('see', 'cde', 'f', 'hx', 'z!')).toEqual(['see', 'c…', 'x', 'z!']);
  expect(marked('efg', 'xyz')).toEqual(['…', 'xyz']);
});
