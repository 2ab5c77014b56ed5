/*
 * Reads short markup texts with the tokenizer registered for `text/html` and compares the cut-up
 * result with an expected string. The rows follow tags, attribute values, comments and embedded
 * scripts and style sheets, many of them across line breaks, where the condition alone carries the
 * state on. A second test watches the methods that report where embedded contents start and stop.
 */
import { expect, test, vi } from 'vitest';
import type { SourceHTMLTokenizer } from './source-html-tokenizer.ts';
import { tokenizerFor, tokensOf } from './testing.ts';

// A row is a text and its tokens. An empty line is still read once, so the blank line in the
// doctype row appears as a bare `¶`.
test.each([
  ['<!DocType html\n\n>ab', 'doctype‹<!DocType›|doctype‹ html›\n¶\ndoctype‹>›|a|b'],
  [
    '<a href="n" title=\'t\'></a>',
    'tag‹<›|tag‹a›| |attribute-name‹href›|=|external-link‹"n"›| |attribute-name‹title›|=|attribute-value‹\'t\'›|tag‹>›|tag‹</›|tag‹a›|tag‹>›',
  ],
  ['<img src=a.png "b">', 'tag‹<›|tag‹img›| |attribute-name‹src›|=|resource-link‹a.png›| |"b"|tag‹>›'],
  [
    '<A HREF="n"><br/>',
    'tag‹<›|tag‹A›| |attribute-name‹HREF›|=|attribute-value‹"n"›|tag‹>›|tag‹<›|tag‹br/›|tag‹>›',
  ],
  [
    '<p b="c\n\n>\'\nd" e',
    'tag‹<›|tag‹p›| |attribute-name‹b›|=|attribute-value‹"c¶›\n¶\nattribute-value‹>\'›\nattribute-value‹d"›| |attribute-name‹e›',
  ],
  // Comments
  ['<!-- a -- b -->c', 'comment‹<!-- a -- b -->›|c'],
  ['<!-- a-b -->', 'tag‹<›|tag‹!--›| |attribute-name‹a-b›| |attribute-name‹--›|tag‹>›'],
  ['<!-- a\nb-c --->\nd -->e', 'comment‹<!-- a¶›\ncomment‹b›|-|comment‹c --->›\ncomment‹d -->›|e'],
  // Scripts and style sheets
  [
    '<SCRIPT>f(1)</Script>f',
    'tag‹<SCRIPT›|tag‹>›|ident‹f›|brace-start‹(›|number‹1›|brace-end‹)›|tag‹</Script›|tag‹>›|f',
  ],
  [
    '<script>\n/*\n\n<b>*/\n</script>',
    'tag‹<script›|tag‹>›\ncomment‹/*¶›\n¶\ncomment‹<b>*/›\ntag‹</script›|tag‹>›',
  ],
  [
    '<style>a{\ntop</style><script>a',
    'tag‹<style›|tag‹>›|selector‹a›|block-start‹{›\nproperty‹top›|tag‹</style›|tag‹>›|tag‹<script›|tag‹>›|ident‹a›',
  ],
  [
    '<script></script><script>ab\nc',
    'tag‹<script›|tag‹>›|tag‹</script›|tag‹>›|tag‹<script›|tag‹>›|a|b\nident‹c›',
  ],
  ['<style>/*</style\nb', 'tag‹<style›|tag‹>›|comment‹/*<›|/|s|t|y|l|e\ncomment‹b›'],
])('%j', (text, tokens) => {
  expect(tokensOf('text/html', text)).toBe(tokens);
});

test('tells where the contents of script and style elements begin and end', () => {
  // The registry hands out one shared instance, so the spies set here are also met by the
  // `tokensOf` call below.
  const tokenizer = tokenizerFor('text/html') as SourceHTMLTokenizer;
  const names = ['scriptStarted', 'scriptEnded', 'styleSheetStarted', 'styleSheetEnded'] as const;
  const spies = names.map(name => vi.spyOn(tokenizer, name));
  tokensOf('text/html', '<script>var a = 1;</script>\n<style>a</style>');
  // Flattening the calls leaves one number per call, so a second call would show as an extra
  // number. `<script>` takes columns 0 to 7, its contents start at 8, and ten characters later the
  // closing tag stands at 18. The style element has a line of its own, which gives 7 and 8.
  expect(spies.map(spy => spy.mock.calls.flat())).toEqual([[8], [18], [7], [8]]);
  vi.restoreAllMocks();
});
