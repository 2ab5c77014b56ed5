/*
 * Runs short JavaScript, CSS and HTML texts and one of an unknown type through the tokenizer, and
 * compares the tokens, joined into one string per line, with the expected lines. While they are
 * collected, each token's offset, line and columns are checked against the text itself.
 */
import { expect, test } from 'vitest';
import { createTokenizer } from './tokenizer.ts';

/** Tokens with a name as "text~name", those without as they are, each line in a list of its own. */
function tokensOf(mimeType: string, text: string): string[] {
  const lines: string[][] = [];
  createTokenizer(mimeType)(text, token => {
    expect(text.slice(token.offset).startsWith(token.text)).toBe(true);
    expect(text.split('\n')[token.line].slice(token.startColumn, token.endColumn)).toBe(token.text);
    lines[token.line] ??= [];
    // Without the language family the expectations stay short: "css-at-rule" becomes "at-rule", as
    // the pattern takes only the letters up to the first hyphen.
    lines[token.line].push(token.type ? `${token.text}~${token.type.replace(/^[a-z]+-/, '')}` : token.text);
  });
  return lines.map(line => line.join('|'));
}

test.each([
  [
    'text/javascript',
    'a.b = function(c) { /* x\ny */ this }',
    [
      'a~ident|.|b~ident| |=| |function~keyword|(|c~ident|)| |{| |/* x~comment',
      'y */~comment| |this~keyword| |}',
    ],
  ],
  [
    'text/css',
    '@media (width: 1em) {\n  a.b { --c: 10px; top: 0 } }',
    [
      '@media~at-rule| |(|width~attribute|:| |1em~number|)| |{',
      '  |a~selector|.|b~selector| |{| |--c~property|:| |10px~number|;| |top~property|:| |0~number| |}| |}',
    ],
  ],
  [
    'text/html',
    '<p><script>f()</script><b\nid=x>',
    ['<p~tag|>~tag|<script~tag|>~tag|f~ident|(|)|</script~tag|>~tag|<b~tag', 'id~attribute|=|x~string|>~tag'],
  ],
  ['text/x-unknown', 'some text', ['some| |text']],
])('%s', (mimeType, text, lines) => {
  expect(tokensOf(mimeType, text)).toEqual(lines);
});
