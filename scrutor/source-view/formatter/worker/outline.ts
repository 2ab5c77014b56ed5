import { createTokenizer } from '../../editor/language/tokenizer.ts';
import type { FunctionOutline, OutlineChunk, OutlineParams } from './messages.ts';

/** How much is read before what was found is handed on, in characters. */
const chunkSize = 100_000;
