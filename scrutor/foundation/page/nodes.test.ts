import { afterEach, expect, test } from 'vitest';
import {
  enclosingNodeOrSelfWithClass,
  isInsertionCaretInside,
  rangeBoundaryForOffset,
  rangeOfWord,
  selectionLeftOffset,
  traverseNextNode,
  traverseNextTextNode,
  traversePreviousNode,
} from './nodes.ts';

afterEach(() => document.body.replaceChildren());

/** <div class="outer"><p>ab<b>cd</b></p>ef</div>, then <hr> */
function makeTree() {
  const outer = document.createElement('div');
  const paragraph = document.createElement('p');
  const bold = document.createElement('b');
  bold.append('cd');
  paragraph.append('ab', bold);
  outer.append(paragraph, 'ef');
  outer.className = 'outer';
  document.body.append(outer, document.createElement('hr'));
  return { outer, paragraph, bold };
}

test('walks go in document order and stay within', () => {
  const { outer, paragraph, bold } = makeTree();
  const names: string[] = [];
  for (let node: Node | undefined = outer; node; node = traverseNextNode(node, outer))
    names.push(node.nodeName);
  expect(names).toEqual(['DIV', 'P', '#text', 'B', '#text', '#text']);

  const back: string[] = [];
  for (let node: Node | undefined = outer.lastChild!; node; node = traversePreviousNode(node, outer)) {
    back.push(node.nodeName);
  }
  expect(back).toEqual(['#text', '#text', 'B', '#text', 'P', 'DIV']);

  expect(traverseNextNode(bold.firstChild!, paragraph)).toBeUndefined();
  expect(traverseNextNode(outer.lastChild!)).toBe(document.querySelector('hr'));
  expect(traverseNextTextNode(paragraph.firstChild!, outer)).toBe(bold.firstChild);
});

test('an offset on a seam belongs to the text before it', () => {
  const { outer, paragraph, bold } = makeTree();
  expect(rangeBoundaryForOffset(outer, 2)).toEqual({ container: paragraph.firstChild, offset: 2 });
  expect(rangeBoundaryForOffset(outer, 3)).toEqual({ container: bold.firstChild, offset: 1 });
  expect(rangeBoundaryForOffset(outer, 9)).toEqual({ container: outer, offset: 0 });
});

test('the enclosing element is sought up to, not in, the bound', () => {
  const { outer, bold } = makeTree();
  expect(enclosingNodeOrSelfWithClass(bold.firstChild, 'outer')).toBe(outer);
  expect(enclosingNodeOrSelfWithClass(bold.firstChild, 'outer', outer)).toBeUndefined();
  expect(enclosingNodeOrSelfWithClass(document, 'outer')).toBeUndefined();
  expect(enclosingNodeOrSelfWithClass(null, 'outer')).toBeUndefined();
});

test('a word runs across the texts of its element and no further', () => {
  const prompt = document.createElement('div');
  const name = document.createElement('b');
  name.append('dow.loc');
  prompt.append('x = win', name, 'ation;');
  document.body.append('before', prompt, 'after');
  const word = (node: Node, offset: number, direction?: 'backward' | 'forward') =>
    rangeOfWord(node, offset, ' =.;', prompt, direction);

  expect(word(name.firstChild!, 5, 'backward').toString()).toBe('l');
  expect(word(name.firstChild!, 5).toString()).toBe('location');
  expect(word(name.firstChild!, 2, 'backward').toString()).toBe('windo');
  expect(word(name.firstChild!, 4, 'backward').toString()).toBe('');
  expect(word(prompt, 1).toString()).toBe('window');
  expect(word(prompt, 3, 'forward').toString()).toBe('');
  expect(word(prompt, 0, 'forward').toString()).toBe('x');

  // What takes the word's place stands in the element in which the word began.
  prompt.firstChild!.textContent = 'x = ';
  const range = word(name.firstChild!, 3);
  expect([range.startContainer, range.startOffset]).toEqual([name.firstChild, 0]);
});

test('caret and selection inside an element', () => {
  const { outer, paragraph, bold } = makeTree();
  const selection = getSelection()!;
  selection.collapse(bold.firstChild, 1);
  expect(selectionLeftOffset(outer)).toBe(3);
  expect(isInsertionCaretInside(paragraph)).toBe(true);
  selection.extend(outer.lastChild!, 1);
  expect(isInsertionCaretInside(outer)).toBe(false);
  selection.collapse(outer.lastChild, 1);
  expect(selectionLeftOffset(paragraph)).toBeUndefined();
});
