/*
 * Pins down the markup that values of a report turn into, the refusal of what is no value, and the
 * early formatting with a caller's own table.
 */
import { expect, test } from 'vitest';
import { startModels } from '../../network/testing.ts';
import { auditFormatters } from './audit-formatters.ts';

const record = (type: string, ...values: unknown[]) => ({ type, arguments: values });

test.for<[unknown, string]>([
  [[0, false, ['<b>']], '<span>0false<span>&lt;b&gt;</span></span>'],
  [record('snippet', 'a'), '<div class="source-code">a</div>'],
  [record('url', 'http://a/'), '<a href="http://a/" title="http://a/">http://a/</a>'],
  [
    record('url', 'http://a/', 'A', true),
    '<a href="http://a/" title="http://a/" target="_blank" rel="noopener">A</a>',
  ],
  [record('url', 'mailto:a', 'A', true), '<a href="mailto:a" title="mailto:a">A</a>'],
  [record('url', ' Java\tScript:a', 'A', true), '<a title=" Java\tScript:a">A</a>'],
  [
    record('resourceLink', 'http://a/b', 9),
    '<a href="http://a/b" class="console-message-url gravik-html-resource-link" title="http://a/b:10">a/b:10</a>',
  ],
  [
    record('resourceLink', 'http://a/c', Number.NaN),
    '<a href="http://a/c" class="console-message-url gravik-html-resource-link" title="http://a/c">a/c</a>',
  ],
])('%j is shown as %s', ([value, markup]) => {
  startModels();
  const line = document.createElement('div');
  line.append(auditFormatters.apply(value));
  expect(line.innerHTML).toBe(markup);
});

test('what is no value is rejected', () => {
  // One record lacks its arguments; the other names something that the table merely inherits,
  // which must not be called as a formatter.
  for (const value of [undefined, null, { type: 'text' }, record('constructor')])
    expect(() => auditFormatters.apply(value)).toThrow(`${typeof value}${JSON.stringify(value)}`);
});

test('a table of its own turns only its records into nodes', () => {
  const formatters = {
    node(this: string, name: unknown) {
      return new Text(`${this} ${name}`);
    },
  };
  // "concat" is not in the table, so the record comes back as the same object, with the "node"
  // inside it untouched.
  const left = record('concat', record('node', 'b'));
  const value = auditFormatters.partiallyApply(formatters, 'run', [[record('node', 'a')], left, null]);
  expect(value).toEqual([[new Text('run a')], left, null]);
});
