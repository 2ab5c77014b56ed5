/** The words that an editor proposes while one is being typed. */
export interface CompletionDictionary {
  addWord(word: string): void;
  removeWord(word: string): void;
  hasWord(word: string): boolean;
  /** In no order; the empty prefix gives every word. */
  wordsWithPrefix(prefix: string): string[];
  /** How often the word was added and not removed again. */
  wordCount(word: string): number;
}

export class SampleCompletionDictionary implements CompletionDictionary {
  private readonly _counts = new Map<string, number>();

  addWord(word: string): void {
    this._counts.set(word, this.wordCount(word) + 1);
  }

  removeWord(word: string): void {
    const count = this.wordCount(word);
    if (count > 1) this._counts.set(word, count - 1);
    else this._counts.delete(word);
  }

  hasWord(word: string): boolean {
    return this._counts.has(word);
  }

  wordsWithPrefix(prefix: string): string[] {
    return [...this._counts.keys()].filter(word => word.startsWith(prefix));
  }

  wordCount(word: string): number {
    return this._counts.get(word) ?? 0;
  }
}
