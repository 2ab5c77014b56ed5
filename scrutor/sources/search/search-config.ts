import { escapeForRegExp } from '../../foundation/text/text.ts';

/** A file pattern, a quoted text, or a word. A backslash takes the next character with it. */
const token = /file:(?:[^\\ ]|\\.)+|"(?:[^\\"]|\\.)+"|(?:[^\\ ]|\\.)+/gs;
const filePrefix = 'file:';

/** A query as the user typed it, such as `file:*.js cart "add item"`: a file must match all of its parts. */
export class SearchConfig {
  private readonly _queries: string[] = [];
  private readonly _fileQueries: string[] = [];

  constructor(
    readonly query: string,
    readonly ignoreCase: boolean,
    /** Whether the text queries are regular expressions. */
    readonly isRegex: boolean,
  ) {
    for (const [part] of query.matchAll(token)) {
      if (part.startsWith(filePrefix))
        this._fileQueries.push(filePatternSource(part.slice(filePrefix.length)));
      else if (!part.startsWith('"') || part === '"') this._queries.push(this._textOf(part));
      else if (part.endsWith('"')) this._queries.push(this._textOf(part.slice(1, -1)));
    }
  }

  queries(): readonly string[] {
    return this._queries;
  }

  /** Sources of regular expressions, for the paths of the files. */
  fileQueries(): readonly string[] {
    return this._fileQueries;
  }

  /** An expression keeps its backslashes: `\d` needs them, and before a blank or a quote they mean the same there. */
  private _textOf(part: string): string {
    return this.isRegex ? part : part.replace(/\\(.)/gs, '$1');
  }
}

/** Of what is escaped only a blank stays. */
function filePatternSource(pattern: string): string {
  const text = pattern.replace(/\\(.)/gs, (_escape, character) => (character === ' ' ? ' ' : ''));
  return text.split('*').map(escapeForRegExp).join('.*');
}
