/*
 * Checks how the nodes of a page are written as rows of a tree, from single tags and declarations
 * to links, search hits, script colours and entities. The tests that need a tree open one from
 * markup and compare the text or the parts of its rows. Where something changes later, the test
 * changes the page or a setting, calls the update itself and reads the rows again. One test
 * measures places on the screen, so a real layout is needed.
 */
import { expect, test } from 'vitest';
import { settings } from '../../../foundation/settings/settings.ts';
import type { ResourceLink } from '../../../ui/link/links.ts';
import { openTree, partOf, textOf } from '../testing.ts';
import { markupWithEntities } from './entities.ts';

// The limit for text inside its parent's row lies between 99 and 100 characters: 99 are written
// out, 100 become an ellipsis. A no-break space and a direction mark are written as entities, as
// neither could be seen otherwise.
test.for([
  ['<p hidden class="a b">short</p>', '<p hidden class="a b">short</p>'],
  [`<p>${'x'.repeat(99)}</p>`, `<p>${'x'.repeat(99)}</p>`],
  [`<p>${'x'.repeat(100)}</p>`, '<p>…</p>'],
  ['<p></p>', '<p></p>'],
  ['<br>', '<br>'],
  ['<canvas><i></i></canvas>', '<canvas>'],
  ['<template>x</template>', '<template>…</template>'],
  ['a\u00a0b\u202ec', '"a&nbsp;b&#8238;c"'],
  ['<!-- <b>note</b> -->', '<!-- <b>note</b> -->'],
])('the row of %s', ([markup, title]) => {
  // The hr gives the body a second child. A lone short text is written into its parent's row, as
  // the first case shows, so without the hr the bare text would get no row of its own.
  expect(openTree(`<body>${markup}<hr></body>`).listed('body')[0]).toBe(title);
});

test.for([
  '<!DOCTYPE html>',
  '<!DOCTYPE html SYSTEM "s">',
  '<!DOCTYPE html PUBLIC "p">',
  '<!DOCTYPE html PUBLIC "p" "s">',
])('%s', declaration => {
  // The four declarations cover each combination of public and system identifier, since the
  // keyword before a system identifier is left out once a public one precedes it.
  expect(textOf(openTree(declaration).tree.children[0])).toBe(declaration);
});

test('XML keeps the case of its names and closes every element', () => {
  // The type matters: an HTML parser would lower the case of the name and treat br as an element
  // without an end.
  const { listed } = openTree('<Feed><br/><![CDATA[a<b]]></Feed>', { type: 'text/xml' });
  expect(listed('Feed')).toEqual(['<br></br>', '<![CDATA[a<b]]>', '</Feed>']);
});

test('names of SVG keep their case in a page of HTML', () => {
  const { listed } = openTree('<svg><clipPath/></svg>');
  expect(listed('svg')[0]).toBe('<clipPath></clipPath>');
});

test('shadow roots, content and pseudo elements stand around the children', () => {
  const { backend, page, tree, listed, row } = openTree('<p>text</p><div></div>');
  const pseudo = (nodeId: number, pseudoType: string) => ({ nodeId, nodeType: 1, pseudoType });
  const root = (nodeId: number, shadowRootType: string) => ({ nodeId, nodeType: 11, shadowRootType });
  // The pseudo element that goes after the text is reported first, so the order expected below
  // must come from the types and not from the order of arrival.
  backend.report('DOM.pseudoElementAdded', { parentId: page.id('p'), pseudoElement: pseudo(90, 'after') });
  backend.report('DOM.pseudoElementAdded', { parentId: page.id('p'), pseudoElement: pseudo(91, 'before') });
  backend.report('DOM.shadowRootPushed', { hostId: page.id('p'), root: root(92, 'user-agent') });
  backend.report('DOM.shadowRootPushed', { hostId: page.id('div'), root: root(93, 'author') });
  expect(listed('p')).toEqual(['::before', '"text"', '::after', '</p>']);
  // The div has nothing but a shadow root, which does not count as a child while the setting is
  // off.
  expect(row('div').hasChildren).toBe(false);

  settings.showShadowDOM.set(true);
  tree.update();
  // Both rows are read before the setting goes back, and the comparison waits until after that.
  // The setting is shared, so a failure in between would leave it on for the tests that follow.
  const shown = [listed('p')[0], listed('div')[0]];
  settings.showShadowDOM.set(false);
  expect(shown).toEqual(['#shadow-root (user-agent)', '#shadow-root']);
});

test('addresses are links that wait for a double click, and a script address leads nowhere', () => {
  const data = `data:${'x'.repeat(100)}`;
  const { row } = openTree(
    `<a href="../b.html">b</a><img src="${data}"><iframe src="javascript:go()"></iframe>`,
  );
  const link = partOf(row('a'), 'a') as ResourceLink;
  expect([link.href, link.target, link.preventFollowOnDoubleClick]).toEqual([
    'http://shop.test/b.html',
    '_blank',
    true,
  ]);
  // The address has 105 characters, 5 of the scheme and 100 of filling, and is cut to 60 in the
  // row.
  expect(partOf(row('img'), '.gravik-html-resource-link').textContent).toHaveLength(60);
  expect(partOf(row('iframe'), '[href]')).toBeNull();
});

test('text from right to left leaves the markup beside it as it is read', () => {
  const { row } = openTree('<p title="\u202eabc" class="x">منذ\u202c 1974</p>');
  /** Where its first letter and its last one stand. */
  const span = (selector: string) => {
    const { firstChild } = partOf(row('p'), selector);
    const range = new Range();
    // Ranges of one letter each, at the first and the last index: 0 and 4 for a text of five
    // letters. The first child has to be a text node for this.
    return [0, (firstChild as Text).length - 1].map(index => {
      range.setStart(firstChild!, index);
      range.setEnd(firstChild!, index + 1);
      return range.getBoundingClientRect().left;
    });
  };
  // The parts are named in the order in which the markup is read, which gives four left edges. If
  // the override in the title reached beyond its own value, a later part would stand left of an
  // earlier one and the sorted copy would differ.
  const places = ['.gravik-html-attribute + .gravik-html-attribute > *', '.gravik-html-entity-value'].flatMap(
    span,
  );
  expect(places).toEqual(places.toSorted((a, b) => a - b));
});

test('a forced state is marked on its row, and on the collapsed rows above it', () => {
  const { page, tree, row } = openTree('<ul><li></li><li></li></ul>');
  const noteOf = (selector: string) => partOf(row(selector), '.elements-gutter-decoration')?.title;
  for (const item of page.node('ul').children()!) item.setUserProperty('pseudoState', ['hover', 'focus']);
  // The update is asked for one item, though both have the state. While the list is open its own
  // row bears no mark; once collapsed it counts both items.
  tree.updateOpenCloseTags(page.node('li'));
  expect([noteOf('li'), noteOf('ul')]).toEqual(['Element state: :hover, :focus', undefined]);
  row('ul').collapse();
  expect(noteOf('ul')).toBe('2 descendants with forced state');
});

test('the hits of a search come and go, and outlast a new title', () => {
  const { page, tree, row } = openTree('<p title="Pear">pea</p>');
  const hits = () =>
    [...tree.element.querySelectorAll('.highlighted-search-result')].map(hit => hit.textContent);
  row('p').highlightSearchResults('pea');
  // The search ignores case, so it finds the start of the attribute's value as well as the text.
  expect(hits()).toEqual(['Pea', 'pea']);
  row('p').hideSearchHighlights();
  expect([hits(), textOf(row('p'))]).toEqual([[], '<p title="Pear">pea</p>']);
  row('p').highlightSearchResults('pea');
  // The new value has no hit, so one of the two must go while the hit in the text is found again
  // in the rebuilt title.
  page.setAttribute('p', 'title', 'x');
  tree._updateModifiedNodes();
  expect(hits()).toEqual(['pea']);
  // This query does not occur literally in the row, so the whole title becomes the single hit.
  row('p').highlightSearchResults('//p');
  expect(hits()).toEqual([row('p').listItemElement!.textContent]);
});

test('a script gets its colours when the grammars have come, and keeps the hits of a search', async () => {
  // Ten lines of 15 characters make 150, too many for the script's own row, so the text gets a row
  // that can be searched.
  const { page, row } = openTree(`<script>${'var total = 1;\n'.repeat(10)}</script>`);
  const text = row(page.node('script').firstChild!);
  text.highlightSearchResults('total');
  // The colours come later and rebuild the text. Waiting for them first makes sure that the ten
  // hits counted below are those of the coloured row.
  await expect.poll(() => partOf(text, '.gravik-html-js-node [class^="cm-"]')).toBeTruthy();
  expect(text.listItemElement!.querySelectorAll('.highlighted-search-result')).toHaveLength(10);
});

// A tilde stands for a no-break space, which could not be told from a plain one here. It stays raw
// in comments, scripts and styles, where entities are not decoded. The cases also try false
// boundaries: a bracket inside quotes, a comment opened in an attribute, and a tag name that
// merely begins with "style".
test.for([
  ['<p title="~">~</p>', '<p title="&nbsp;">&nbsp;</p>'],
  ['<!--~-->~', '<!--~-->&nbsp;'],
  [
    '<SCRIPT id="~>">"~</p>~"</script>~<style>~</style>',
    '<SCRIPT id="&nbsp;>">"~</p>~"</script>&nbsp;<style>~</style>',
  ],
  ['<a title="<!--"></a><script>/* --> */~</script>', '<a title="<!--"></a><script>/* --> */~</script>'],
  ['<style-box>~</style-box>', '<style-box>&nbsp;</style-box>'],
  ['"~"', '"~"', 'SCRIPT'],
])('entities are written only where they are read: %s', ([html, expected, parentName]) => {
  expect(markupWithEntities(html.replaceAll('~', '\u00a0'), parentName)).toBe(
    expected.replaceAll('~', '\u00a0'),
  );
});
