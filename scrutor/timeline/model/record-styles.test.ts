/*
 * Tests how record types get their style, which records are dividers, whether a category's style
 * rule parses, and in what order the record walker visits a tree.
 */
import { expect, test } from 'vitest';
import { nested, record } from '../testing.ts';
import { categories, createStyleRuleForCategory } from './categories.ts';
import { isEventDivider, recordStyle } from './record-styles.ts';
import { forAllRecords } from './timeline-event.ts';

// `constructor` would be found on a plain object used as a table, and `%s` would show a type that
// is itself taken for a format.
test.each(['GPUTask', 'constructor', '%s'])('the type %s, which has no style, gets one of its own', type => {
  const style = recordStyle({ type });
  expect([style.title, style.category.name]).toEqual([`Unknown: ${type}`, 'other']);
  expect(recordStyle({ type })).toBe(style);
});

// The string 'true' must not pass for the boolean, and data alone makes no divider of another
// type.
test.each([
  ['TimeStamp', undefined, true],
  ['MarkFirstPaint', undefined, true],
  ['MarkLoad', { isMainFrame: true }, true],
  ['MarkLoad', { isMainFrame: 'true' }, false],
  ['MarkDOMContent', undefined, false],
  ['BeginFrame', { isMainFrame: true }, false],
])('whether %s with %o is a divider', (type, data, expected) => {
  expect(isEventDivider({ type, data })).toBe(expected);
});

test("a category's rule is one that the browser takes", () => {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(createStyleRuleForCategory(categories().loading));
  const { style } = sheet.cssRules[0] as CSSStyleRule;
  // The border #5A8BCC is 90, 139, 204 in decimal, and the second fill colour #70A2E3 is 112, 162,
  // 227.
  expect(style.borderColor).toBe('rgb(90, 139, 204)');
  expect(style.backgroundImage).toContain('rgb(112, 162, 227) 25%');
});

test('the walker enters and leaves each record, until it is told to stop', () => {
  const tree = [
    record('a', 0, 0, { children: [record('b', 0, 0, { children: [] }), record('c', 0)] }),
    record('d', 0),
  ];
  const walk = (stopAt: string) => {
    const steps: string[] = [];
    // `push` returns the new length, which is above 0, so the step is noted first and then
    // compared.
    const step = (text: string) => steps.push(text) > 0 && text === stopAt;
    forAllRecords(
      tree,
      ({ type }) => step(type),
      ({ type }) => step(`/${type}`),
    );
    return steps.join(' ');
  };
  expect(['', 'b', '/c', '/a'].map(walk)).toEqual([
    'a b /b c /c /a d /d',
    'a b',
    'a b /b c /c',
    'a b /b c /c /a',
  ]);

  let count = 0;
  // So many records in one another could exhaust the stack of a recursive walker. The callback
  // returns 1 for the second record, and such a number must not stop the walk.
  forAllRecords([nested(100_000)], () => count++);
  expect(count).toBe(100_000);
});
