import { type Options, parse, parseExpressionAt, tokenizer } from 'acorn';
import { PageFunction, type ScriptLocation } from '../runtime/values.ts';
import { type Position, positionAt } from '../text-position.ts';

export interface ScriptDescription {
  /** Empty for a text that was evaluated. */
  url: string;
  source: string;
  /** Of an inline script, in its document. */
  start?: Position;
  isContentScript?: boolean;
  /** The address is one that the script was given, not one that it came from. */
  hasSourceURL?: boolean;
}

/** Line and column count from 1. */
export interface CompileError {
  message: string;
  lineNumber: number;
  columnNumber: number;
}

const syntax: Options = { ecmaVersion: 'latest' };

/** A script that the page has parsed. Its locations are those of the file or the document that holds it. */
export class Script {
  readonly url: string;
  /** Always without a syntax error. */
  source: string;
  readonly #start: Position;

  constructor(
    readonly id: string,
    private readonly description: ScriptDescription,
  ) {
    this.url = description.url;
    this.source = description.source;
    this.#start = description.start ?? { line: 0, column: 0 };
  }

  /** The parameters of `Debugger.scriptParsed`. */
  get announcement(): object {
    const end = this.#locationAt(positionAt(this.source, this.source.length));
    return {
      scriptId: this.id,
      url: this.url,
      startLine: this.#start.line,
      startColumn: this.#start.column,
      endLine: end.lineNumber,
      endColumn: end.columnNumber,
      isContentScript: this.description.isContentScript,
      sourceMapURL: /^\/\/# sourceMappingURL=(\S+)/m.exec(this.source)?.[1],
      hasSourceURL: this.description.hasSourceURL,
    };
  }

  /** Where this text first stands. If an edit has taken it away, where it stood before all edits. */
  locationOf(text: string): ScriptLocation {
    const source = this.source.includes(text) ? this.source : this.description.source;
    return this.#locationAt(positionAt(source, source.indexOf(text)));
  }

  /** The first code at this place or after it; none for a place outside the script. */
  codeFrom(lineNumber: number, columnNumber: number): ScriptLocation | undefined {
    if (lineNumber < this.#start.line) return undefined;
    for (const { loc } of tokenizer(this.source, { ...syntax, locations: true })) {
      const found = this.#locationAt({ line: loc!.start.line - 1, column: loc!.start.column });
      if ((found.lineNumber - lineNumber || found.columnNumber - columnNumber) >= 0) return found;
    }
    return undefined;
  }

  /** A function that the script declared when it was loaded. */
  declaredFunction(name: string): PageFunction {
    const { source } = this.description;
    const head = `function ${name}(`;
    const { start, end } = parseExpressionAt(source, source.indexOf(head), syntax);
    return new PageFunction(name, source.slice(start, end), this.locationOf(head));
  }

  #locationAt({ line, column }: Position): ScriptLocation {
    const start = this.#start;
    return {
      scriptId: this.id,
      lineNumber: start.line + line,
      columnNumber: column + (line ? 0 : start.column),
    };
  }
}

export function compileErrorOf(source: string): CompileError | undefined {
  try {
    parse(source, syntax);
    return undefined;
  } catch (error) {
    const { message, pos } = error as SyntaxError & { pos: number };
    const { line, column } = positionAt(source, pos);
    return {
      message: `Uncaught SyntaxError: ${message.replace(/ \(\d+:\d+\)$/, '')}`,
      lineNumber: line + 1,
      columnNumber: column + 1,
    };
  }
}
