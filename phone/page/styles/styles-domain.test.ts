/*
 * Drives the CSS commands through a window on an opened document and checks the answers, the
 * events and the resulting texts. Each test begins with `openStyles`, which enables the CSS
 * commands, so the sheets of the page have been announced before the first question. Events pile
 * up over a test: later assertions count on the four initial sheets staying at the front of the
 * list. Edits are judged both by the text of the sheet and by the computed style that follows from
 * it.
 */
import { expect, test } from 'vitest';
import { home, mainSheet, printSheet } from '../../recording/home-page/addresses.ts';
import { homeMarkup } from '../../recording/home-page/markup.ts';
import { mainStyles } from '../../recording/home-page/styles.ts';
import { openDocument } from '../testing.ts';
import type { StyleId } from './payloads.ts';

/**
 * Lines and columns count from zero, and the end column is the first one past the range.
 */
interface Range {
  startLine: number;
  startColumn: number;
  endLine: number;
  endColumn: number;
}

interface Style {
  styleId: StyleId;
  /**
   * Longhands that a shorthand implies have neither `text` nor `range`.
   */
  cssProperties: { name: string; value: string; status: string; text?: string; range?: Range }[];
}

interface Rule {
  /**
   * Absent for the browser's own rules.
   */
  ruleId?: StyleId;
  origin: string;
  selectorList: { text: string; selectors: { value: string; range: Range }[] };
  style: Style;
  media?: { text: string }[];
}

/**
 * The numbers are indices into the rule's list of selectors.
 */
type Matches = { rule: Rule; matchingSelectors: number[] }[];

interface Matched {
  matchedCSSRules: Matches;
  pseudoElements: { pseudoId: number; matches: Matches }[];
  /**
   * One entry for each ancestor, the nearest first.
   */
  inherited: { inlineStyle?: Style; matchedCSSRules: Matches }[];
}

interface Header {
  styleSheetId: string;
  sourceURL: string;
  origin: string;
  startLine: number;
  startColumn: number;
}

async function openStyles() {
  const shop = await openDocument();
  const { window, find } = shop;
  await window.ask('CSS.enable');
  // Looks the node up again at each call, so it can be used after the document has changed.
  const matched = async (selector: string) =>
    window.ask<Matched>('CSS.getMatchedStylesForNode', {
      nodeId: await find(selector),
      includePseudo: true,
      includeInherited: true,
    });
  return {
    ...shop,
    matched,
    // Every header announced so far, also of sheets removed since. A new sheet therefore comes at
    // index 4, after the initial four.
    headers: () => window.heard<{ header: Header }>('CSS.styleSheetAdded').map(({ header }) => header),
    // Takes the first rule with this selector text and fails if there is none. Where several share
    // the text, as the two `.card` rules do, the later ones are out of its reach.
    ruleOf: async (selector: string, text: string) =>
      (await matched(selector)).matchedCSSRules.find(({ rule }) => rule.selectorList.text === text)!.rule,
    // Accepts a header as well as the id of a rule or style, since each has a `styleSheetId`.
    textOf: async ({ styleSheetId }: { styleSheetId: string }) =>
      (await window.ask<{ text: string }>('CSS.getStyleSheetText', { styleSheetId })).text,
    computed: async (selector: string) => {
      const { computedStyle } = await window.ask<{ computedStyle: Style['cssProperties'] }>(
        'CSS.getComputedStyleForNode',
        { nodeId: await find(selector) },
      );
      return Object.fromEntries(computedStyle.map(({ name, value }) => [name, value]));
    },
  };
}

const selectorsOf = (matches: Matches) => matches.map(({ rule }) => rule.selectorList.text);

/**
 * The end is cut before the start: on a single line both columns count from the same beginning, so
 * cutting the start first would shift the end. In `ab cd`, columns 1 to 4 give `ab c` and then `b
 * c`.
 */
function cut(text: string, { startLine, startColumn, endLine, endColumn }: Range): string {
  const lines = text.split('\n').slice(startLine, endLine + 1);
  lines.push(lines.pop()!.slice(0, endColumn));
  return lines.join('\n').slice(startColumn);
}

test('announces its sheets, and the ranges of their rules lie on the texts', async () => {
  const { window, headers, textOf } = await openStyles();
  expect(headers().map(({ sourceURL }) => sourceURL)).toEqual([mainSheet, printSheet, home, home]);
  const inline = headers()[2];
  // The markup from the announced start onwards. It has to begin with the sheet's text followed
  // directly by the closing tag, which proves both the position and that the text is whole.
  const rest = homeMarkup.split('\n').slice(inline.startLine).join('\n').slice(inline.startColumn);
  expect(rest.startsWith(`${await textOf(inline)}</style>`)).toBe(true);

  // One linked sheet and one from a `style` element, as the two keep their texts in different
  // places.
  for (const header of [headers()[0], inline]) {
    const text = await textOf(header);
    const { styleSheet } = await window.ask<{ styleSheet: { rules: Rule[] } }>('CSS.getStyleSheet', header);
    // Without this the loops below would pass on an empty list.
    expect(styleSheet.rules).not.toEqual([]);
    for (const { selectorList, style } of styleSheet.rules) {
      for (const { value, range } of selectorList.selectors) expect(cut(text, range)).toBe(value);
      // Implied longhands are left out, having no range to check.
      for (const { name, range, text: written } of style.cssProperties.filter(({ range }) => range)) {
        expect(cut(text, range!)).toBe(written);
        // The optional opening of a comment lets disabled declarations through.
        expect(written).toMatch(new RegExp(`^(/\\* )?${name}:`));
      }
    }
  }
  expect(await window.ask('CSS.getSupportedCSSProperties')).toEqual({
    cssProperties: expect.arrayContaining([
      { name: 'color' },
      { name: 'border-top', longhands: ['border-top-width', 'border-top-style', 'border-top-color'] },
    ]),
  });
});

test('rules match in the order of the cascade, by state, medium and pseudo element', async () => {
  const { window, find, matched } = await openStyles();
  const { matchedCSSRules, pseudoElements, inherited } = await matched('.sale');
  // From the weakest to the strongest. By the formula in `parseSelectors` a `.card` weighs 1000,
  // `.card.sale` 2000 and `#products > li` 1000001; the two equal `.card` rules are told apart by
  // their order.
  expect(selectorsOf(matchedCSSRules)).toEqual(['li', '.card', '.card', '.card.sale', '#products > li']);
  expect(matchedCSSRules[0].rule).toMatchObject({
    origin: 'user-agent',
    style: expect.not.objectContaining({ styleId: expect.anything() }),
  });
  // The bound holds on the phone's screen, which is 412 pixels wide.
  expect(matchedCSSRules[2].rule.media).toMatchObject([{ text: '(max-width: 600px)' }]);
  // Four kinds in one block: an important value, one that is commented out, a misspelt name that
  // is kept but marked as not parsed, and a longhand that only a shorthand sets.
  expect(matchedCSSRules[1].rule.style.cssProperties).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ name: 'border-radius', value: '4px', priority: 'important' }),
      expect.objectContaining({ name: 'opacity', status: 'disabled' }),
      expect.objectContaining({ name: 'text-algin', parsedOk: false }),
      expect.objectContaining({ name: 'padding-left', value: '12px', status: 'style' }),
    ]),
  );
  // Rules for a pseudo element are reported apart, so `.sale::before` is missing from the list of
  // the element itself.
  expect(pseudoElements.map(({ pseudoId, matches }) => [pseudoId, ...selectorsOf(matches)])).toEqual([
    [3, '.sale::before'],
  ]);
  // Takes the strongest rule of each ancestor. Of the second one it is only asked that it has some
  // rule.
  expect(inherited.map(entry => selectorsOf(entry.matchedCSSRules).at(-1))).toEqual([
    '#products',
    expect.any(String),
    'body',
    ':root',
  ]);
  // Only the second selector of that rule's list matches the `h2`.
  expect((await matched('h2')).matchedCSSRules.at(-1)?.matchingSelectors).toEqual([1]);
  expect((await matched('article')).inherited[0].inlineStyle?.cssProperties[1]).toMatchObject({
    name: 'color',
  });

  await window.ask('CSS.forcePseudoState', { nodeId: await find('.sale'), forcedPseudoClasses: ['hover'] });
  expect(selectorsOf((await matched('.sale')).matchedCSSRules)).toContain('.card:hover');
  // The forced state belongs to one element; its neighbour must not get the hover rule.
  expect(selectorsOf((await matched('.sale + li')).matchedCSSRules)).not.toContain('.card:hover');
});

test('the computed style is cascade and inheritance, with the box in sides', async () => {
  const { window, find, computed } = await openStyles();
  // `opacity` is back at its initial 1, because the declaration in `.card` is commented out.
  expect(await computed('.sale')).toMatchObject({
    'margin-left': '12px',
    'padding-top': '8px',
    'border-left-width': '1px',
    'border-left-color': '#cdb48c',
    'border-radius': '4px',
    color: '#2a304a',
    width: '140px',
    height: 'auto',
    opacity: '1',
  });
  expect(await computed('h1')).toMatchObject({
    color: '#6b7a3f',
    'margin-left': '0px',
    'border-top-width': '0px',
  });

  // Three words give top 1px, both sides 2px and bottom 3px. `--none` is not defined, so the
  // colour falls back to the inherited one. `border-top` names just a style: its width becomes
  // `medium`, computed as 3px, and its colour that of the text.
  const value =
    '--gap: 1px 2px 3px; margin: var(--gap); padding: inherit; color: var(--none); border-top: dashed';
  await window.ask('DOM.setAttributeValue', { nodeId: await find('article'), name: 'style', value });
  expect(await computed('article')).toMatchObject({
    'margin-bottom': '3px',
    'margin-left': '2px',
    'padding-right': '16px',
    color: '#3e7080',
    'border-top-width': '3px',
    'border-top-color': '#3e7080',
  });
  // Colour is inherited and margins are not: the `em` shows the article's colour but not its 2px
  // margin.
  expect(await computed('em')).toMatchObject({ 'margin-left': '0px', color: '#3e7080' });
});

test('an edit changes the text of its sheet, and undo brings that back', async () => {
  const { window, headers, ruleOf, textOf, computed } = await openStyles();
  const [main] = headers();
  const { ruleId, style } = await ruleOf('.price', '.price');
  // Sends both ids, so that one helper serves commands for the rule and for its style. They stay
  // usable from edit to edit, because these edits neither add nor remove a rule and the ordinal
  // keeps its meaning.
  const edit = (command: string, params: object) =>
    window.ask<{ style: Style }>(`CSS.${command}`, { ruleId, styleId: style.styleId, ...params });

  // The rule has one declaration, so index 1 is past the end and the text is appended. The later
  // of two equal declarations wins, which makes the first inactive.
  const added = await edit('setPropertyText', { propertyIndex: 1, text: 'color: teal;', overwrite: false });
  expect(added.style.cssProperties.map(({ status }) => status)).toEqual(['inactive', 'active']);
  expect(window.heard('CSS.styleSheetChanged')).toEqual([{ styleSheetId: main.styleSheetId }]);
  expect((await computed('.sale + li .price')).color).toBe('teal');
  // Parts the edits into two steps: the first undo takes back the toggle and the selector
  // together, the second the added colour.
  await window.ask('DOM.markUndoableState');
  await edit('toggleProperty', { propertyIndex: 0, disable: true });
  // The outer spaces are trimmed off before the text goes into the sheet.
  await edit('setRuleSelector', { selector: ' b, .price ' });
  const edited = await textOf(main);
  expect(edited).toContain('\nb, .price {\n  /* color: gray; */\n  color: teal;\n}\n');

  // Each fails in its own way: `a,` and `a >` end too early, the open comment would swallow the
  // brace, `a {} b` would make an extra rule, and `:nothing` is well formed but unknown.
  for (const selector of ['a[', '', 'a,', 'a >', 'a /* open', 'a {} b', ':nothing'])
    await expect(edit('setRuleSelector', { selector }), selector).rejects.toThrow('does not parse');
  await expect(edit('setStyleText', { text: 'top: 0 }' })).rejects.toThrow();
  // A refused edit must leave no trace in the text.
  expect(await textOf(main)).toBe(edited);

  await window.ask('DOM.undo');
  expect(await textOf(main)).toContain('\n.price {\n  color: gray;\n  color: teal;\n}\n');
  await window.ask('DOM.undo');
  expect(await textOf(main)).toBe(mainStyles);
  // Three edits and two undos. The first undo reverts two edits but is announced once, and the
  // refused commands are not announced at all.
  expect(window.heard('CSS.styleSheetChanged')).toHaveLength(5);
  expect(window.heard('DOM.documentUpdated')).toEqual([]);

  // The first rule has a broken selector and is dropped whole, braces in its brackets included.
  // The last one is never closed, yet its declaration counts up to the end of the text.
  await window.ask('CSS.setStyleSheetText', { ...main, text: 'a[ { color: blue } ] {} h1 { color: pink' });
  expect((await computed('h1')).color).toBe('pink');
  await window.ask('Page.reload');
  // The four sheets from before and the four of the reloaded document.
  await window.hear('CSS.styleSheetAdded', 8);
  // Edited texts do not outlive the document: the new main sheet has its original text, and the
  // old id is no longer known.
  expect(await textOf(headers()[4])).toBe(mainStyles);
  await expect(textOf(main)).rejects.toThrow();
});

test('styles that stand in the document change with it, and it with them', async () => {
  const { window, find, markupOf, headers, ruleOf, computed } = await openStyles();
  const nodeId = await find('h1');
  const { inlineStyle } = await window.ask<{ inlineStyle: Style }>('CSS.getInlineStylesForNode', { nodeId });
  // The spread passes on the `styleId`, which for an attribute holds the node's id. The edit then
  // reaches the document as a changed attribute, not as a changed sheet.
  await window.ask('CSS.setPropertyText', {
    ...inlineStyle,
    propertyIndex: 0,
    text: 'top: 1px;',
    overwrite: false,
  });
  expect(window.heard('DOM.attributeModified')).toEqual([{ nodeId, name: 'style', value: 'top: 1px;' }]);

  const { style } = await ruleOf('header', 'header');
  const inElement = (await ruleOf('.price', '.sale .price')).style;
  expect(inElement.styleId.styleSheetId).not.toBe(style.styleId.styleSheetId);
  // The text between the braces is replaced as given, outer spaces included, and the `style`
  // element in the document shows it.
  await window.ask('CSS.setStyleText', { styleId: inElement.styleId, text: ' color: navy ' });
  expect(await markupOf('style')).toContain('.sale .price { color: navy }');

  // A new element gets a new sheet even where it replaces another: the old id is announced as
  // removed before the new one appears.
  await window.ask('DOM.setOuterHTML', {
    nodeId: await find('style'),
    outerHTML: '<style>h1 { color: plum }</style>',
  });
  expect(window.heard('CSS.styleSheetRemoved')).toEqual([{ styleSheetId: inElement.styleId.styleSheetId }]);
  // The new element has no place in the markup at the page's address, so its sheet has no address
  // and does not count as inline.
  expect(headers()[4]).toMatchObject({ sourceURL: '', isInline: false });
  expect((await computed('h1')).color).toBe('plum');
});

test('new rules go into a sheet of their own, which wins among equals', async () => {
  const { window, find, headers, textOf, computed } = await openStyles();
  const add = async (selector: string) =>
    (await window.ask<{ rule: Rule }>('CSS.addRule', { contextNodeId: await find('h1'), selector })).rule;
  await expect(add('a[')).rejects.toThrow();
  // The sheet for new rules is made on first use, so a refused selector must not leave an empty
  // one behind.
  expect(headers()).toHaveLength(4);
  await add('h1::after');
  const { style, origin } = await add('h1');
  await window.ask('CSS.setPropertyText', {
    ...style,
    propertyIndex: 0,
    text: 'color: red;',
    overwrite: false,
  });
  // The first origin is the rule's and the second the header's. Two rules were added, but just one
  // sheet was announced for them.
  expect([
    origin,
    ...headers()
      .slice(4)
      .map(header => header.origin),
  ]).toEqual(['scrutor', 'scrutor']);
  // Each new rule starts with a block that holds only a line break; a declaration put into it is
  // indented on a line of its own.
  expect(await textOf(headers()[4])).toBe('h1::after {\n}\n\nh1 {\n  color: red;\n}\n');
  // This sheet comes last in the cascade, so its `h1` beats an earlier rule of the same weight.
  expect((await computed('h1')).color).toBe('red');
});

test('the named flow and the font are those of real nodes', async () => {
  const { window, find, root } = await openStyles();
  const flows = await window.ask('CSS.getNamedFlowCollection', { documentNodeId: root.nodeId });
  // The second region only has to exist; a third would fail.
  expect(flows).toMatchObject({
    namedFlows: [{ content: [await find('article')], regions: [{ nodeId: await find('.column') }, {}] }],
  });
  const fontsOf = async (selector: string) =>
    window.ask('CSS.getPlatformFontsForNode', { nodeId: await find(selector) });
  expect(await fontsOf('h1')).toMatchObject({ fonts: [{ glyphCount: 12 }] });
  // An image has no text of its own, so the list has to be empty.
  expect(await fontsOf('img')).toMatchObject({ fonts: [] });
});
