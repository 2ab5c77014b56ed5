import { TokenizerRegistry } from '../../scrutor/alt-editor/tokenizers/tokenizer-registry.ts';
import { median, timeOf } from '../timing.ts';

/** In ms: every token of the lines, with the condition kept as JSON from line to line, as the highlighter does. */
export function tokenize(mimeType: string, lines: string[]): number {
  const tokenizer = TokenizerRegistry.getInstance().getTokenizer(mimeType)!;
  return medianTime(() => {
    let condition = JSON.stringify(tokenizer.createInitialCondition());
    for (const line of lines) {
      tokenizer.line = line;
      tokenizer.condition = JSON.parse(condition);
      for (let column = 0; column < line.length; ) column = tokenizer.nextToken(column);
      condition = JSON.stringify(tokenizer.condition);
    }
  });
}

/** In ms: the text cut into words and single characters, without any rule of a language. */
export function cutIntoWords(text: string): number {
  return medianTime(() => text.match(/\w+|\W/g));
}

function medianTime(work: () => unknown): number {
  return median(Array.from({ length: 3 }, () => timeOf(work)));
}
