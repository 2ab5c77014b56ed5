import { withLineFeeds } from '../../../foundation/text/text.ts';
import { createTokenizer, type Token } from '../../editor/language/tokenizer.ts';
import type { FunctionOutline, OutlineChunk, OutlineParams } from './messages.ts';

/** How much is read before what was found is handed on, in characters. */
const chunkSize = 100_000;

/** Lists a script's functions in order. A function without a name of its own has that of what it is assigned to. */
export function outline({ content }: OutlineParams, post: (message: OutlineChunk) => void): void {
  const text = withLineFeeds(content ?? '');
  const total = Math.max(1, Math.ceil(text.length / chunkSize));
  const reader = new OutlineReader();
  let index = 1;
  let read = 0;
  createTokenizer('text/javascript')(text, token => {
    reader.read(token);
    read += token.text.length;
    if (read < chunkSize) return;
    post({ chunk: reader.take(), total, index: index++ });
    read = 0;
  });
  post({ chunk: reader.take(), total, index: total });
}

class OutlineReader {
  private _found: FunctionOutline[] = [];
  /** What a function that comes now would be called, with dots. */
  private _name = '';
  /** The function whose parameters come next. */
  private _started: FunctionOutline | undefined;
  private _parameters = '';
  /** The last token that is not white space. */
  private _previous: Pick<Token, 'text' | 'type'> = { text: '', type: undefined };

  take(): FunctionOutline[] {
    const found = this._found;
    this._found = [];
    return found;
  }

  read({ text, type, line, startColumn }: Token): void {
    const previous = this._previous;
    if (type === 'javascript-ident') {
      this._name = this._name.endsWith('.') && previous.text === '.' ? this._name + text : text;
      if (isFunctionKeyword(previous)) this._start(line, startColumn);
    } else if (isFunctionKeyword({ text, type })) {
      if (this._name && (previous.text === '=' || previous.text === ':')) this._start(line, startColumn);
    } else if (text === '.' && previous.type === 'javascript-ident') {
      this._name += '.';
    }

    if (this._started && (this._parameters || text === '(')) {
      this._parameters += text;
      if (text === ')') this._finish(this._started);
    }
    if (text.trim()) this._previous = { text, type };
  }

  private _start(line: number, column: number): void {
    this._started = { line, column, name: this._name, arguments: '' };
    this._name = '';
  }

  private _finish(started: FunctionOutline): void {
    const parameters = this._parameters.replace(/\s/g, '').replaceAll(',', ', ');
    this._found.push({ ...started, arguments: parameters });
    this._started = undefined;
    this._parameters = '';
  }
}

/** The "*" of a generator is part of it. */
function isFunctionKeyword({ text, type }: Pick<Token, 'text' | 'type'>): boolean {
  return type === 'javascript-keyword' && text.startsWith('function');
}
