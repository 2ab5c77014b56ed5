/*
 * Builds small trees from a compact notation, highlights ranges in them and reads the result back
 * in a similar one. Each case is marked, reverted and marked again, with one list of changes
 * carried through all three steps.
 */
import { expect, test } from 'vitest';
import { SourceRange } from '../../foundation/text/text-range.ts';
import {
  applyDomChanges,
  type DomChangeRecord,
  highlightSearchResult,
  highlightSearchResults,
  revertDomChanges,
} from './highlighting.ts';

/** Texts joined by "|" are separate text nodes; one in brackets lies in an element of its own. */
function build(description: string): HTMLElement {
  const element = document.createElement('div');
  for (const text of description.split('|')) {
    const inner = /^\[(.*)\]$/.exec(text)?.[1];
    if (inner === undefined) element.append(text);
    else element.appendChild(document.createElement('b')).textContent = inner;
  }
  return element;
}

/** Marks in "<>", inner elements in "[]". */
function describe(node: Node): string {
  const text = [...node.childNodes]
    .map(child => (child instanceof Text ? child.data : describe(child)))
    .join('');
  if (node instanceof HTMLSpanElement) return `<${text}>`;
  return node.nodeName === 'B' ? `[${text}]` : text;
}

test('marks ranges however the text is split, and takes them away again', () => {
  // Ranges are offset and length in the joined text. In the second case 2 to 9 spans three nodes:
  // the mark goes beside the first, so the inner element stays behind empty.
  const cases: [description: string, ranges: [number, number][], expected: string][] = [
    [
      'one two three',
      [
        [0, 3],
        [8, 5],
      ],
      '<one> two <three>',
    ],
    ['one |[two]| three', [[2, 7]], 'on<e two t>[]hree'],
    [
      'ab|[cd]|ef',
      [
        [1, 2],
        [3, 2],
      ],
      'a<bc>[<de>]f',
    ],
    [
      'abcdef|[ghi]|jk',
      [
        [1, 1],
        [3, 1],
        [5, 2],
        [8, 1],
        [10, 1],
      ],
      'a<b>c<d>e<fg>[h<i>]j<k>',
    ],
    ['ab|cd', [[2, 2]], 'ab<cd>'],
    [
      'abc',
      [
        [0, 1],
        [2, 5],
      ],
      '<a>bc',
    ],
    ['', [[0, 1]], ''],
  ];
  for (const [description, ranges, expected] of cases) {
    const element = build(description);
    const nodes = element.innerHTML;
    // Markup shows neither split nor empty text nodes, so leftovers of highlighting would go
    // unnoticed without this count.
    const count = element.childNodes.length;
    const changes: DomChangeRecord[] = [];
    const sourceRanges = ranges.map(([offset, length]) => new SourceRange(offset, length));
    const marks = highlightSearchResults(element, sourceRanges, changes);
    expect(describe(element), description).toBe(expected);
    // `match` gives null where no mark is expected, as for the empty text.
    expect(marks.map(mark => `<${mark.textContent}>`)).toEqual(expected.match(/<[^>]*>/g) ?? []);

    const marked = element.innerHTML;
    revertDomChanges(changes);
    expect([element.innerHTML, element.childNodes.length]).toEqual([nodes, count]);
    applyDomChanges(changes);
    expect(element.innerHTML).toBe(marked);
  }
  // The range would end at 7 in a text of 3, so no mark is made and there is no first one to
  // return.
  expect(highlightSearchResult(build('abc'), 2, 5)).toBeUndefined();
});
