/*
 * Builds the tokenizers once and finds them by MIME type. The script and style sheet tokenizers
 * are also the ones that the markup tokenizer uses for embedded contents, so a caller must set
 * `line` and `condition` again after anyone else may have used them.
 */
import { SourceCSSTokenizer } from './source-css-tokenizer.ts';
import { SourceHTMLTokenizer } from './source-html-tokenizer.ts';
import { SourceJavaScriptTokenizer } from './source-javascript-tokenizer.ts';
import type { SourceTokenizer } from './source-tokenizer.ts';

/** The tokenizers of the page, one of each. */
export class TokenizerRegistry {
  private static _instance?: TokenizerRegistry;

  private readonly _tokenizers: ReadonlyMap<string, SourceTokenizer>;

  private constructor() {
    const script = new SourceJavaScriptTokenizer();
    const styleSheet = new SourceCSSTokenizer();
    this._tokenizers = new Map<string, SourceTokenizer>([
      ['text/javascript', script],
      ['text/css', styleSheet],
      ['text/x-scss', styleSheet],
      ['text/html', new SourceHTMLTokenizer(script, styleSheet)],
    ]);
  }

  static getInstance(): TokenizerRegistry {
    TokenizerRegistry._instance ??= new TokenizerRegistry();
    return TokenizerRegistry._instance;
  }

  /**
   * The type must match exactly; an unlisted one gives undefined.
   */
  getTokenizer(mimeType: string): SourceTokenizer | undefined {
    return this._tokenizers.get(mimeType);
  }
}
