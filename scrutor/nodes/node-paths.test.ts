/*
 * Checks the selectors and XPaths made for nodes, first against expected texts and then by running
 * them. Markup is loaded into a test page backed by a DOM model, nodes are picked from it by
 * selector, and the last test evaluates each result in the source document, where it has to find
 * the very element it was made for.
 */
import { expect, test } from 'vitest';
import { startDOMModel, TestPage } from '../dom/testing.ts';
import { appropriateSelectorFor, cssPath, xPath } from './node-paths.ts';

function load(markup: string): TestPage {
  const page = new TestPage(startDOMModel(), markup);
  page.load();
  return page;
}

// The attribute x marks the element in question. :nth-child counts elements of every name, while
// an XPath index counts only those alike: in the third case the div is child 3 but div[2]. There
// its class "a" tells nothing apart, as the first div has it too; in the second case "b" does.
test.each([
  ['<ul><!--c--><li></li>t<li x></li></ul>', 'body > ul > li:nth-child(2)', '/html/body/ul/li[2]'],
  ['<div x class="a b a"></div><div class=a></div>', 'body > div.a.b', '/html/body/div[1]'],
  ['<div class="a b"></div><p></p><div x class=a></div>', 'body > div:nth-child(3)', '/html/body/div[2]'],
  ['<div id=top><b></b><p x class=a></p></div>', '#top > p', '//*[@id="top"]/p'],
  ['<p x id=1foo>', '#\\31 foo', '//*[@id="1foo"]'],
  ['<p x id="a b:">', '#a\\20 b\\3a', '//*[@id="a b:"]'],
])('in %s the marked element is %s and %s', (markup, selector, path) => {
  const node = load(markup).node('[x]');
  expect([cssPath(node, true), xPath(node, true)]).toEqual([selector, path]);
});

test('full paths go up to an id with its name, or to the top; other nodes have an XPath only', () => {
  const page = load('<div id=top><p>a<!--c-->b</p></div>');
  const p = page.node('p');
  expect([cssPath(p), cssPath(page.node('body'))]).toEqual(['div#top > p', 'html > body']);
  // The 17 characters cut off are "/html/body/div/p/". The comment parts the two texts, so they
  // are numbered, and it has no number itself, being the only one.
  expect(p.children()!.map(child => xPath(child).slice(17))).toEqual(['text()[1]', 'comment()', 'text()[2]']);
  expect([cssPath(p.firstChild!), appropriateSelectorFor(p.firstChild!), xPath(p.ownerDocument!)]).toEqual([
    '',
    '#text',
    '/',
  ]);
});

test('a pseudo element has the selector of its element, with its own name behind', () => {
  const backend = startDOMModel();
  const page = new TestPage(backend, '<p id=top></p>');
  page.load();
  const pseudoElement = { nodeId: 90, nodeType: 1, nodeName: '<pseudo:before>', pseudoType: 'before' };
  backend.report('DOM.pseudoElementAdded', { parentId: page.id('p'), pseudoElement });
  expect(appropriateSelectorFor(page.node('p').pseudoElements().get('before')!, true)).toBe('#top::before');
});

test('whatever the page calls its elements, each selector and path finds exactly its own', () => {
  const page = new TestPage(startDOMModel(), '<a:b><i></i></a:b><x"],*><i></i></x"],*><x"],*></x"],*>');
  const { source } = page;
  for (const name of [
    'a"b',
    `a"b'c"`,
    'x y',
    '-',
    '-1',
    'a\nb\r',
    'a\\',
    '"] | //*["',
    '"], *, [a="',
    'ä\u00a0ö',
  ]) {
    // The same name serves as id, class and input type, since each takes its own way into a
    // selector. The b inside the p has no id, so its optimized path has to start from the escaped
    // id above it.
    const add = (tag: string, attribute: string) => {
      const element = source.body.appendChild(source.createElement(tag));
      element.setAttribute(attribute, name);
      return element;
    };
    add('p', 'id').append(source.createElement('b'));
    add('div', 'class');
    add('input', 'type');
  }
  page.load();
  for (const element of source.body.querySelectorAll('*')) {
    const node = page.node(element);
    for (const optimized of [true, false]) {
      for (const selector of [cssPath(node, optimized), appropriateSelectorFor(node, optimized)]) {
        // One match alone is not enough, it must be this element: a name such as '"], *, [a="'
        // could otherwise end its quotes and widen the selector.
        const found = [...source.querySelectorAll(selector)];
        expect(found.length === 1 && found[0] === element, selector).toBe(true);
      }
      const path = xPath(node, optimized);
      const found = source.evaluate(path, source, null, XPathResult.ORDERED_NODE_SNAPSHOT_TYPE);
      expect(found.snapshotLength === 1 && found.snapshotItem(0) === element, path).toBe(true);
    }
  }
});
