import type { SourceTokenizer } from './source-tokenizer.ts';

/** The tokenizers of the page, one of each. */
export class TokenizerRegistry {
  private static _instance?: TokenizerRegistry;

  private readonly _tokenizers = new Map<string, SourceTokenizer>();

  static getInstance(): TokenizerRegistry {
    TokenizerRegistry._instance ??= new TokenizerRegistry();
    return TokenizerRegistry._instance;
  }

  getTokenizer(mimeType: string): SourceTokenizer | undefined {
    return this._tokenizers.get(mimeType);
  }
}
