/*
 * Runs the cascade on small tables of blocks, the strongest first, and compares the names that
 * each block wins, listed in the same order.
 */
import { expect, test } from 'vitest';
import { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import { stylePayload } from '../../css/testing.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import type { StyleRuleEntry } from './style-rule-entry.ts';
import { markUsedProperties } from './used-properties.ts';

/**
 * Indexed by the count of "<": none gives -1 + 1 = 0, so no ancestor, and "<<" gives 1 + 1 = 2.
 * Empty objects will do, as the cascade only compares them by identity.
 */
const ancestors = [undefined, {}, {}] as (DOMNode | undefined)[];

// Each "<" before a block is one ancestor up.
test.each([
  ['the stronger wins', ['color: a;', 'color: b; top: 0;'], ['color', 'top']],
  ['importance wins', ['color: a;', 'color: b !important;', 'color: c !important;'], ['', 'color', '']],
  ['prefixed names compete', ['-gravik-Color: a;', 'color: b;'], ['color', '']],
  ['what is switched off does not count', ['/* color: a; */', 'color: b;'], ['', 'color']],
  ['only some properties are inherited', ['<color: a; width: 0;'], ['color']],
  ['importance is not inherited', ['color: a;', '<color: b !important;'], ['color', '']],
  ['the nearer ancestor wins', ['<color: a;', '<<color: b !important;'], ['color', '']],
  ['importance wins within an ancestor', ['<color: a;', '<color: b !important;'], ['', 'color']],
])('%s', (_name, blocks, used) => {
  const entries = blocks.map<StyleRuleEntry>(text => ({
    style: CSSStyleDeclaration.parsePayload(stylePayload(text)),
    selectorText: '',
    editable: true,
    parentNode: ancestors[text.lastIndexOf('<') + 1],
  }));
  markUsedProperties(entries);
  // An empty string stands for a block that wins nothing; several names would be joined by commas
  // in the order they were first won.
  expect(entries.map(entry => [...entry.usedProperties!].join())).toEqual(used);
});
