import type { TokenizerCondition } from './source-tokenizer.ts';
import { TokenizerRegistry } from './tokenizer-registry.ts';

export function tokenizerFor(mimeType: string) {
  return TokenizerRegistry.getInstance().getTokenizer(mimeType)!;
}

/**
 * The tokens of a text, as `type‹text›` without the language's name, joined by "|"; plain text stands bare, and "¶" is a
 * line end that a token took in. Line and condition are handed over anew for each token, through JSON and with a
 * stranger's use in between, so whatever passes here can be resumed anywhere.
 */
export function tokensOf(mimeType: string, text: string): string {
  const tokenizer = tokenizerFor(mimeType);
  let condition: TokenizerCondition = tokenizer.createInitialCondition();
  const tokensOfLine = (line: string) => {
    const tokens: string[] = [];
    let column = 0;
    do {
      for (const type of ['text/javascript', 'text/css']) tokenizerFor(type).line = '/* other';
      tokenizer.line = line;
      tokenizer.condition = JSON.parse(JSON.stringify(condition));
      const end = tokenizer.nextToken(column);
      const token = line.padEnd(end, '¶').slice(column, end);
      const type = tokenizer.tokenType?.replace(/^(javascript|css|html)-/, '');
      tokens.push(type ? `${type}‹${token}›` : token);
      condition = tokenizer.condition;
      column = end;
    } while (column < line.length);
    return tokens.join('|');
  };
  return text.split('\n').map(tokensOfLine).join('\n');
}
