import { charAt, characterTest, isLineEnd, type Stretch, skip } from './scanning.ts';
import { SourceTokenizer, type TokenizerCondition } from './source-tokenizer.ts';

export interface HTMLCondition extends TokenizerCondition {
  /** Flags of `Parse`. */
  parseCondition: number;
  /** Only inside the contents of a script element. */
  internalJavaScriptTokenizerCondition?: TokenizerCondition;
  /** Only inside the contents of a style element. */
  internalCSSTokenizerCondition?: TokenizerCondition;
}

/** The language of an element's contents. */
interface Embedding {
  readonly tokenizer: SourceTokenizer;
  readonly conditionName: 'internalJavaScriptTokenizerCondition' | 'internalCSSTokenizerCondition';
  readonly closingTag: RegExp;
  /** The current line up to its first closing tag, once it was needed: a line is searched once, not at each token. */
  cutLine?: string;
}

const Lex = { INITIAL: 0, COMMENT: 1, DOCTYPE: 2, TAG: 3, DSTRING: 4, SSTRING: 5 } as const;

const Parse = {
  /** The tag's name is expected. */
  INITIAL: 0,
  ATTRIBUTE: 1,
  /** Never together with `ATTRIBUTE`. */
  ATTRIBUTE_VALUE: 2,
  /** The attribute's value is a link. */
  LINKIFY: 4,
  A_NODE: 8,
  /** From the start tag up to the closing one. */
  SCRIPT: 16,
  STYLE: 32,
} as const;

const isNamePart = characterTest(/[^\r\n "'<=>[\]]/);
const isDoctypePart = characterTest(/[^\r\n>]/);

/** Markup. The contents of script and style elements get the types of the two tokenizers that it is given. */
export class SourceHTMLTokenizer extends SourceTokenizer<HTMLCondition> {
  readonly _lexConditions = Lex;
  readonly _parseConditions = Parse;

  private readonly _script: Embedding;
  private readonly _style: Embedding;

  /** Both may serve others between two calls. */
  constructor(script: SourceTokenizer, styleSheet: SourceTokenizer) {
    super();
    this._script = {
      tokenizer: script,
      conditionName: 'internalJavaScriptTokenizerCondition',
      closingTag: /<\/script/i,
    };
    this._style = {
      tokenizer: styleSheet,
      conditionName: 'internalCSSTokenizerCondition',
      closingTag: /<\/style/i,
    };
  }

  createInitialCondition(): HTMLCondition {
    return { lexCondition: Lex.INITIAL, parseCondition: Parse.INITIAL };
  }

  override set line(line: string) {
    if (line !== this._line) this._script.cutLine = this._style.cutLine = undefined;
    this._line = line;
  }

  /** With the position after the start tag. This and the next three are where a subclass learns of the contents. */
  scriptStarted(_cursor: number): void {
    this._enter(this._script);
  }

  /** With the position of the closing tag. */
  scriptEnded(_cursor: number): void {}

  styleSheetStarted(_cursor: number): void {
    this._enter(this._style);
  }

  styleSheetEnded(_cursor: number): void {}

  nextToken(cursor: number): number {
    return (
      this._embeddedToken(this._script, cursor) ??
      this._embeddedToken(this._style, cursor) ??
      this._markupToken(cursor)
    );
  }

  private _enter({ tokenizer, conditionName }: Embedding): void {
    this.condition[conditionName] = tokenizer.createInitialCondition();
  }

  /** Nothing outside the element's contents. They end only where a token begins exactly at the closing tag. */
  private _embeddedToken(embedding: Embedding, cursor: number): number | undefined {
    const { tokenizer, conditionName, closingTag } = embedding;
    const condition = this.condition[conditionName];
    if (!condition) return undefined;
    embedding.cutLine ??= this._line.split(closingTag, 1)[0];
    if (cursor === embedding.cutLine.length) {
      if (cursor !== this._line.length) delete this.condition[conditionName];
      return undefined;
    }
    tokenizer.line = embedding.cutLine;
    tokenizer.condition = condition;
    const end = tokenizer.nextToken(cursor);
    return this._token(tokenizer.tokenType, end);
  }

  private _markupToken(cursor: number): number {
    const line = this._line;
    switch (this.getLexCondition()) {
      case Lex.COMMENT:
        return this._continuedToken('html-comment', cursor, scanComment(line, cursor), Lex.INITIAL);
      case Lex.DOCTYPE:
        if (this._charAt(cursor) === '>') return this._token('html-doctype', cursor + 1, Lex.INITIAL);
        if (isLineEnd(this._charAt(cursor))) return this._token(null, cursor + 1);
        return this._token('html-doctype', skip(line, cursor, isDoctypePart));
      case Lex.TAG:
        return this._tokenInTag(cursor);
      case Lex.DSTRING:
      case Lex.SSTRING: {
        const piece = scanQuoted(line, cursor, this.getLexCondition() === Lex.DSTRING ? '"' : "'");
        return this._continuedToken(this._value(piece.isClosed), cursor, piece, Lex.TAG);
      }
      default:
        return this._charAt(cursor) === '<' ? this._openingToken(cursor) : this._token(null, cursor + 1);
    }
  }

  private _openingToken(cursor: number): number {
    const reads = (mark: string) => this._line.slice(cursor, cursor + mark.length).toLowerCase() === mark;
    const openTag = (mark: string, flags: number) => {
      this.condition.parseCondition = flags;
      return this._token('html-tag', cursor + mark.length, Lex.TAG);
    };
    if (reads('<!--')) {
      const { end, isClosed } = scanComment(this._line, cursor + 4);
      if (isClosed) return this._token('html-comment', end);
      if (isLineEnd(this._charAt(end))) return this._token('html-comment', end + 1, Lex.COMMENT);
    }
    if (reads('<!doctype')) return this._token('html-doctype', cursor + '<!doctype'.length, Lex.DOCTYPE);
    if (reads('<script')) return openTag('<script', Parse.SCRIPT | Parse.ATTRIBUTE);
    if (reads('<style')) return openTag('<style', Parse.STYLE | Parse.ATTRIBUTE);

    const mark = ['</script', '</style', '</'].find(reads) ?? '<';
    const end = openTag(mark, Parse.INITIAL);
    if (mark === '</script') this.scriptEnded(cursor);
    if (mark === '</style') this.styleSheetEnded(cursor);
    return end;
  }

  private _tokenInTag(cursor: number): number {
    const first = this._charAt(cursor);
    if (isNamePart(first)) {
      const end = skip(this._line, cursor, isNamePart);
      return this._token(this._name(this._line.slice(cursor, end)), end);
    }
    if (first === '"' || first === "'") {
      const { end, isClosed } = scanQuoted(this._line, cursor + 1, first);
      if (isClosed) return this._token(this._value(true), end);
      return this._token(this._value(false), end + 1, first === '"' ? Lex.DSTRING : Lex.SSTRING);
    }
    if (first === '>') {
      if (this._has(Parse.SCRIPT)) this.scriptStarted(cursor + 1);
      else if (this._has(Parse.STYLE)) this.styleSheetStarted(cursor + 1);
      else this.condition.parseCondition = Parse.INITIAL;
      return this._token('html-tag', cursor + 1, Lex.INITIAL);
    }
    if (first === '=' && this._has(Parse.ATTRIBUTE)) this._expect(Parse.ATTRIBUTE_VALUE);
    return this._token(null, cursor + 1);
  }

  /** Answers the type of a text without quotes, and moves on to what follows it. */
  private _name(name: string): string | null {
    const { condition } = this;
    if (condition.parseCondition === Parse.INITIAL) {
      condition.parseCondition = Parse.ATTRIBUTE | (name === 'a' ? Parse.A_NODE : 0);
      return 'html-tag';
    }
    if (!this._has(Parse.ATTRIBUTE)) return this._value(true);
    if (name === 'href' || name === 'src') condition.parseCondition |= Parse.LINKIFY;
    else condition.parseCondition &= ~Parse.LINKIFY;
    return 'html-attribute-name';
  }

  /** Answers the type of a value, none where no value is expected, and moves on when the value ends here. */
  private _value(endsHere: boolean): string | null {
    if (!this._has(Parse.ATTRIBUTE_VALUE)) return null;
    if (endsHere) this._expect(Parse.ATTRIBUTE);
    if (!this._has(Parse.LINKIFY)) return 'html-attribute-value';
    return this._has(Parse.A_NODE) ? 'html-external-link' : 'html-resource-link';
  }

  private _expect(flag: typeof Parse.ATTRIBUTE | typeof Parse.ATTRIBUTE_VALUE): void {
    this.condition.parseCondition &= ~(Parse.ATTRIBUTE | Parse.ATTRIBUTE_VALUE);
    this.condition.parseCondition |= flag;
  }

  private _has(flag: number): boolean {
    return (this.condition.parseCondition & flag) !== 0;
  }
}

/** From inside a comment. It stops at a lone hyphen; two hyphens take in the character after them, even a line end. */
function scanComment(line: string, start: number): Stretch {
  for (let position = start; ; ) {
    if (line.startsWith('-->', position)) return { end: position + 3, isClosed: true };
    const character = charAt(line, position);
    if (character === '-' && charAt(line, position + 1) === '-') position += 3;
    else if (character === '-' || isLineEnd(character)) return { end: position, isClosed: false };
    else position++;
  }
}

/** From inside quotes. Markup has no escapes. */
function scanQuoted(line: string, start: number, quote: string): Stretch {
  const end = skip(line, start, character => character !== quote && !isLineEnd(character));
  return charAt(line, end) === quote ? { end: end + 1, isClosed: true } : { end, isClosed: false };
}
