/*
 * Tests how declarations are shown in the Styles pane, from the value's text to colours, links and
 * error marks. A `PaneFixture` builds the pane from a rule's text or from a prepared reply to
 * `CSS.getMatchedStylesForNode`, and the checks read the resulting rows. The fixture sits in a
 * shared variable so that `afterEach` can dispose of it.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { addStyleSheet, matchPayloads, rulePayload } from '../../css/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { PaneFixture } from '../testing.ts';
import { renderValue } from './property-value.ts';

let panes: PaneFixture;

afterEach(() => panes.dispose());

// Each case gives a declaration, the value as shown and the number of swatches. Those with none
// cover near misses: hex with four or eight digits, words in quotes or joined by a dash, a
// function named like a colour, and a property that takes no colours.
test.each([
  ['background: 1px solid red', '1px solid #F00', 1],
  [
    'background: linear-gradient(rgb(0, 0, 1), hsla(0, 0%, 0%, 0.5))',
    'linear-gradient(#000001, rgba(0, 0, 0, 0.5))',
    2,
  ],
  ['background: url(red.png) #ff0000', 'url(red.png) #F00', 1],
  [`background: url("a='f(1)' c='red'") red`, `url("a='f(1)' c='red'") #F00`, 1],
  ['color: var(--red, blue)', 'var(--red, #00F)', 1],
  [
    'color: #ff000080 #f008 red-ish "red" \'a red\' tan(1) #red',
    '#ff000080 #f008 red-ish "red" \'a red\' tan(1) #red',
    0,
  ],
  ['width: red', 'red', 0],
])('as HEX, %s reads %s', (declaration, shown, swatches) => {
  panes = new PaneFixture(`p { ${declaration}; }`);
  // Set after the rows exist. A `ColorValue` reads the setting only when it is made, so passing
  // means the pane has made them anew.
  settings.colorFormat.set('hex');
  expect([panes.textsOf('.value'), panes.all('.swatch').length]).toEqual([[shown], swatches]);
  expect(panes.pane.titleElement.querySelector('select')!.value).toBe('hex');
});

test('an address without an end stays text, however long it is', () => {
  const element = document.createElement('span');
  // If a blank could match in two neighbouring places, 100,000 of them could be split in some five
  // billion ways before the match failed.
  const value = `url(${' '.repeat(100_000)}`;
  renderValue(element, value, url => url);
  expect(element.innerHTML).toBe(value);
});

// In the first case `red` comes up twice, as the nickname and as the original. The second skips
// RGBA, which would repeat the written text.
test.each([
  ['red', ['rgb(255, 0, 0)', 'hsl(0, 100%, 50%)', 'red', '#F00', '#FF0000', 'red']],
  ['rgba(0, 0, 0, 0.5)', ['hsla(0, 0%, 0%, 0.5)', 'rgba(0, 0, 0, 0.5)']],
])('Shift-clicks take %s through its formats', (color, texts) => {
  panes = new PaneFixture(`p { color: ${color}; }`);
  const shown = texts.map(() => {
    // Shift makes the swatch change the format where a plain click would open the picker.
    panes.row('color', '.swatch').dispatchEvent(new MouseEvent('click', { shiftKey: true }));
    return panes.row('color', '.value').textContent;
  });
  expect(shown).toEqual(texts);
});

test('an address links relative to its sheet, and is edited in full', async () => {
  // In a replacement string `$&` stands for the whole match, so this address survives only if
  // `restoreURLs` inserts it literally. Its 200 characters also force the link to shorten its
  // text.
  const address = `'img/${'$&'.repeat(100)}.png'`;
  panes = new PaneFixture(`p { background: url(${address}); }`);
  const link = panes.row('background', 'a');
  expect(link.getAttribute('href')).toBe(`http://shop.test/${address.slice(1, -1)}`);
  expect(link.textContent).toContain('…');
  panes.row('background', '.value').click();
  expect(panes.field).toBe(`background: [url(${address})];`);
  expect(panes.row('background', '.editing').offsetWidth).toBeLessThan(panes.pane.element.offsetWidth);
});

test('an address in a rule that was added here links relative to the page', () => {
  panes = new PaneFixture();
  addStyleSheet(panes.backend, { styleSheetId: 'added', origin: 'scrutor', sourceURL: '' });
  const ruleId = { styleSheetId: 'added', ordinal: 0 };
  const rule = rulePayload('p { background: url(img/a.png); }', { origin: 'scrutor', ruleId });
  panes.replies['CSS.getMatchedStylesForNode'] = { matchedCSSRules: matchPayloads(rule) };
  panes.select('p');
  // The page lies under `pages/`, which tells this base from that of the sheet in the test before.
  expect(panes.row('background', 'a').getAttribute('href')).toBe('http://shop.test/pages/img/a.png');
});

test('a disabled declaration of several lines shows its whole value', () => {
  panes = new PaneFixture();
  const rule = rulePayload('p { background: none; }');
  // The text wins over the record's `none`. The value runs from the first colon to the last
  // semicolon, across the line break, so the colon in the address does no harm.
  const text = '/* background: red\n  url(http://shop.test/a.png); */';
  Object.assign(rule.style.cssProperties[0], { status: 'disabled', text });
  panes.replies['CSS.getMatchedStylesForNode'] = { matchedCSSRules: matchPayloads(rule) };
  panes.select('p');
  expect(panes.textsOf('.value')).toEqual(['red\n  url(http://shop.test/a.png)']);
});

test('what the page has not understood says why, unless it is meant for another browser', async () => {
  panes = new PaneFixture();
  const rule = rulePayload('p { colr: red; color: bluu; _top: 0; -zz-top: 0; top: -zz-a; top: 0\\9; }');
  for (const property of rule.style.cssProperties) property.parsedOk = false;
  panes.replies['CSS.getMatchedStylesForNode'] = { matchedCSSRules: matchPayloads(rule) };
  panes.select('p');
  const marks = panes.all('.warning-icon-small');
  expect(marks.map(mark => mark.title)).toEqual(['Unknown property name.', 'Invalid property value.']);
  // The four are `_top`, `-zz-top`, `-zz-a` and the value ending in `\9`. Declarations that failed
  // get no check box and no swatches.
  expect([panes.all('.has-ignorable-error').length, panes.all('li input, .swatch')]).toEqual([4, []]);
  // The mark lies outside name and value, so a click on it opens no field.
  await userEvent.click(marks[0]);
  expect(panes.field).toBeUndefined();
});

test('a disabled declaration is read from its text, and copied as a comment', () => {
  panes = new PaneFixture();
  const rule = rulePayload('p { /* top: 0 !important; */ }');
  Object.assign(rule.style.cssProperties[0], { name: '', value: '' });
  panes.replies['CSS.getMatchedStylesForNode'] = { matchedCSSRules: matchPayloads(rule) };
  panes.select('p');
  window.getSelection()!.selectAllChildren(panes.row('top'));
  expect(String(window.getSelection()).trim()).toBe('/* top: 0 !important; */');
});
