import { describe, expect, test, vi } from 'vitest';
import {
  addStyleSheet,
  computedPayload,
  matchPayloads,
  rulePayload,
  sheetURL,
  stylePayload,
} from '../../../css/testing.ts';
import { TestPage } from '../../../dom/testing.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { resourceForURL } from '../../../network/page/url-display.ts';
import type { ResourceLink } from '../../../ui/link/links.ts';
import { loadPage, startWorkspace } from '../../../workspace/testing.ts';
import type { AuditRule } from '../../audit-rule.ts';
import { auditFormatters } from '../../results/audit-formatters.ts';
import { type Answers, answerRule, exchange, linesOf } from '../../testing.ts';
import { ImageDimensionsRule } from './image-dimensions-rule.ts';
import { CssInHeadRule, StylesScriptsOrderRule } from './markup-rules.ts';
import { withoutPseudoParts } from './plain-selector.ts';
import { UnusedCssRule } from './unused-css-rule.ts';
import { VendorPrefixedCSSProperties } from './vendor-prefixed-rule.ts';

/** A sheet without rules is refused. */
interface Sheet {
  sourceURL?: string;
  disabled?: boolean;
  rules?: string[];
}

/** A page whose selectors are answered by this browser's own engine. */
function openPage(markup: string, sheets: Sheet[] = []) {
  const backend = startWorkspace();
  loadPage(backend, TestPage.url);
  const page = new TestPage(backend, markup);
  const headers = sheets.map(({ sourceURL = sheetURL, disabled }, index) => ({
    styleSheetId: String(index),
    sourceURL,
    disabled,
  }));
  for (const header of headers) addStyleSheet(backend, header);
  const select = (selector: unknown) =>
    [...page.source.querySelectorAll(String(selector))].map(node => page.id(node));
  const answers: Answers = {
    'DOM.getDocument': () => ({ root: page.payload(page.source) }),
    'DOM.querySelector': ({ selector }) =>
      CSS.supports(`selector(:is(${selector}))`) ? { nodeId: select(selector)[0] ?? 0 } : 'Not a selector',
    'DOM.querySelectorAll': ({ selector }) => ({ nodeIds: select(selector) }),
    'CSS.getAllStyleSheets': () => ({ headers }),
    'CSS.getStyleSheet': ({ styleSheetId }) => {
      const ruleId = { styleSheetId: String(styleSheetId) };
      const rules = sheets[Number(styleSheetId)].rules?.map((text, line) =>
        rulePayload(text, { ruleId }, line),
      );
      return { styleSheet: { rules } };
    },
  };
  return {
    backend,
    run: (rule: AuditRule, more?: Answers) => answerRule(backend, rule, { ...answers, ...more }),
  };
}

describe('unused rules', () => {
  test.for([
    ['a:hover::after', 'a'],
    [':root', '*'],
    ['::selection, p > :first-child + b', '*, p > * + b'],
    [':not(:is(.a, [b=")"])) i', '* i'],
    [':hover.a', '.a'],
    [String.raw`.sm\:flex:hover`, String.raw`.sm\:flex`],
    [String.raw`.\31:hover b`, String.raw`.\31  b`],
    ['a[href^="x]:y"][z=\':w\']:visited', 'a[href^="x]:y"][z=\':w\']'],
  ])('%s is tested as %s', ([selector, plain]) => {
    expect(withoutPseudoParts(selector)).toBe(plain);
  });

  test('are listed by sheet; a selector that the backend refuses is not among them', async () => {
    const { run } = openPage('<p class="sm:flex">', [
      { rules: ['.gone {}', 'p:hover {}', '.gone {}'] },
      { rules: [':root {}', String.raw`.sm\:flex {}`, 'p >> b {}'] },
      {},
      { sourceURL: TestPage.url, disabled: true, rules: ['.gone {}', 'p {}'] },
    ]);
    Object.assign(resourceForURL(TestPage.url)!, { request: exchange(TestPage.url, { type: 'Document' }) });
    const { result } = await run(new UnusedCssRule());
    expect([result?.violationCount, ...linesOf(result)]).toEqual([
      3,
      '3 rules (38%) of CSS not used by the current page.',
      `  <${sheetURL}>: 67% is not used by the current page.`,
      '    .gone',
      '    .gone',
      '  Inline block #1: 50% is not used by the current page.',
      '    .gone',
    ]);
  });

  test('are asked for fifty at a time', async () => {
    const { run } = openPage('', [{ rules: Array.from({ length: 120 }, (_, index) => `.a${index} {}`) }]);
    const { result, mostUnderWay } = await run(new UnusedCssRule());
    expect([result?.violationCount, mostUnderWay]).toEqual([120, 50]);
  });
});

test('images need a width and a height from somewhere, unless they are out of the flow or cannot be judged', async () => {
  const { run, backend } = openPage(`
    ${'<img src="bare.png">'.repeat(20)}
    <img src="/wide.png" data-inline="width: 1px;">
    <img src="sized.png" data-attributes="width: 1px;" data-rule="height: 1px;">
    <img src="floating.png" data-position="absolute">
    <img src="refused.png" data-refused="yes">`);
  const data = (nodeId: unknown, name: string) =>
    Velsor.domAgent.nodeForId(Number(nodeId))!.getAttribute(`data-${name}`) ?? '';
  let beforeComputedStyle = () => {};
  const answers: Answers = {
    'CSS.getMatchedStylesForNode': ({ nodeId }) =>
      data(nodeId, 'refused') || { matchedCSSRules: matchPayloads(`img { ${data(nodeId, 'rule')} }`) },
    'CSS.getInlineStylesForNode': ({ nodeId }) => ({
      inlineStyle: stylePayload(data(nodeId, 'inline')),
      attributesStyle: stylePayload(data(nodeId, 'attributes')),
    }),
    'CSS.getComputedStyleForNode': ({ nodeId }) => {
      beforeComputedStyle();
      return { computedStyle: computedPayload({ position: data(nodeId, 'position') }) };
    },
  };
  const { result, mostUnderWay } = await run(new ImageDimensionsRule(), answers);
  expect([result?.violationCount, ...linesOf(result).slice(1)]).toEqual([
    2,
    '  <http://shop.test/pages/bare.png> (20 uses)',
    '  <http://shop.test/wide.png>',
  ]);
  expect(mostUnderWay).toBeLessThanOrEqual(50);

  // A new sheet voids the computed styles that are on their way.
  beforeComputedStyle = vi.fn().mockImplementationOnce(() => addStyleSheet(backend));
  expect(linesOf((await run(new ImageDimensionsRule(), answers)).result)).toEqual(linesOf(result));
});

test('sheets belong into the head, before its scripts', async () => {
  const link = (href: string) => `<link rel="stylesheet" href="${href}">`;
  const { run } = openPage(`
    <head>${link('a.css')}<script src="a.js"></script>${link('late.css')}<script></script></head>
    <body><style></style>${link('/b.css')}</body>`);
  const { result: inBody } = await run(new CssInHeadRule());
  expect([inBody?.violationCount, ...linesOf(inBody)]).toEqual([
    2,
    'CSS in the document body adversely impacts rendering performance.',
    `1 style block(s) in the <${TestPage.url}> body should be moved to the document head.`,
    `Link node <http://shop.test/b.css> should be moved to the document head in <${TestPage.url}>`,
  ]);
  const { result: order } = await run(new StylesScriptsOrderRule());
  expect([order?.violationCount, ...linesOf(order).slice(1)]).toEqual([
    2,
    '  <http://shop.test/pages/late.css>',
    expect.stringMatching(/^ 1 inline script block was found/),
  ]);

  const tidy = openPage(`<head>${link('a.css')}<script src="a.js"></script></head>`);
  for (const rule of [new CssInHeadRule(), new StylesScriptsOrderRule()])
    expect((await tidy.run(rule)).result).toBeUndefined();
});

test('a prefixed property is reported once for each rule that lacks the plain one, with a link to the rule', async () => {
  const { run } = openPage('', [
    {
      rules: [
        'a { -gravik-opacity: 1; opacity: 1; -gravik-transform: none; -GRAVIK-box-sizing: x; }',
        'b { -gravik-Box-Shadow: x; -gravik-box-shadow: y; -gravik-opacity: 1; /* opacity: 1; */ }',
        'i { -gravik-box-shadow: x; }',
      ],
    },
    { disabled: true, rules: ['u { -gravik-opacity: 1; }'] },
  ]);
  const rule = new VendorPrefixedCSSProperties();
  await run(rule);
  const { result } = await run(rule);
  const snippet = (name: string) => `    "-gravik-${name}" is used, but "${name}" is supported.`;
  expect([result?.violationCount, ...linesOf(result)]).toEqual([
    3,
    `<${sheetURL}>`,
    `  <${sheetURL}>`,
    snippet('box-shadow'),
    snippet('opacity'),
    `  <${sheetURL}>`,
    snippet('box-shadow'),
  ]);
  const link = auditFormatters.apply(result!.children![0].children![1].value) as ResourceLink;
  expect([link.textContent, link.lineNumber, link.preferredPanel]).toEqual(['i', 2, 'resources']);
});
