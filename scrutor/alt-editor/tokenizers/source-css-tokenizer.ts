import { colorNames } from '../../foundation/page/color-names.ts';
import { keywordTable } from '../../styles/vocabulary/keyword-table.ts';
import { propertyWeights } from '../../styles/vocabulary/property-weights.ts';
import {
  charAt,
  characterTest,
  isDigit,
  scanBlockComment,
  scanOpeningString,
  scanString,
  simpleEscapeLength,
  skip,
} from './scanning.ts';
import { SourceTokenizer, type TokenizerCondition } from './source-tokenizer.ts';

export interface CSSCondition extends TokenizerCondition {
  parseCondition: number;
  /** Absent until the first block opens. */
  openBraces?: number;
  /** Of the at-rule that the text is in, until its ";" or "}". */
  atKeyword?: string;
}

/** All but the first go on from an earlier line. */
const Lex = { INITIAL: 0, COMMENT: 1, DSTRING: 2, SSTRING: 3 } as const;

/** Where in a rule set the text stands. */
const Parse = {
  /** Where a selector is expected. */
  INITIAL: 0,
  /** In a block: where a property or a nested selector is expected. */
  PROPERTY: 1,
  PROPERTY_VALUE: 2,
  /** In the prelude of any at-rule but "@media". */
  AT_RULE: 3,
  AT_MEDIA_RULE: 4,
} as const;

/** None is the beginning of another. */
const units = words('em rem __qem ex px cm mm in pt pc deg rad grad turn s ms Hz kHz %');

/** With quotes, brackets and the equals sign, so that an attribute selector is one word. */
const isWordPart = characterTest(/[-!"&'/=@[\]\w]/);
const isHashPart = characterTest(/[0-9A-Za-z]/);

/** Style sheets, with what SCSS adds. A word is typed by its place: selector, property or value. */
export class SourceCSSTokenizer extends SourceTokenizer<CSSCondition> {
  static readonly SCSSAtRelatedKeywords: ReadonlySet<string> = new Set(words('from if in through'));
  static readonly MediaTypes: ReadonlySet<string> = new Set(
    words('all aural braille embossed handheld import print projection screen tty tv'),
  );

  readonly _lexConditions = Lex;
  readonly _parseConditions = Parse;

  private readonly _propertyKeywords = new Set([
    ...keywordTable.flatMap(([properties]) => words(properties)),
    ...propertyWeights.keys(),
  ]);
  private readonly _valueKeywords = new Set([
    ...words('inherit initial'),
    ...keywordTable.flatMap(([, keywords]) => (keywords ? words(keywords) : [])),
  ]);
  private readonly _scssValueKeywords = new Set(words('and or not null true false to'));
  private readonly _colorKeywords = new Set(colorNames.keys());

  createInitialCondition(): CSSCondition {
    return { lexCondition: Lex.INITIAL, parseCondition: Parse.INITIAL };
  }

  nextToken(cursor: number): number {
    const lexCondition = this.getLexCondition();
    if (lexCondition === Lex.INITIAL) return this._codeToken(cursor);
    if (lexCondition === Lex.COMMENT)
      return this._continuedToken('css-comment', cursor, scanBlockComment(this._line, cursor), Lex.INITIAL);
    const piece = scanString(
      this._line,
      cursor,
      lexCondition === Lex.DSTRING ? '"' : "'",
      simpleEscapeLength,
    );
    return this._continuedToken(this._inValue('css-string'), cursor, piece, Lex.INITIAL);
  }

  private _codeToken(cursor: number): number {
    const first = this._charAt(cursor);
    const second = this._charAt(cursor + 1);
    if (first === '/' && second === '*') {
      const { end, isClosed } = scanBlockComment(this._line, cursor + 2);
      return isClosed ? this._token('css-comment', end) : this._token('css-comment', end + 1, Lex.COMMENT);
    }
    if (first === '#' && isHashPart(second)) {
      const type =
        this.condition.parseCondition === Parse.INITIAL ? 'css-selector' : this._inValue('css-color');
      return this._token(type, skip(this._line, cursor + 1, isHashPart));
    }
    if (first === '$' && isWordPart(second))
      return this._token('scss-variable', skip(this._line, cursor + 1, isWordPart));
    if (isWordPart(first) || (first === '.' && isDigit(second))) return this._wordLikeToken(cursor);
    return this._token(this._punctuation(first), cursor + 1);
  }

  /** Strings and numbers may consist of word characters; they count unless the word is longer. */
  private _wordLikeToken(cursor: number): number {
    const line = this._line;
    const first = line[cursor];
    const wordEnd = skip(line, cursor, isWordPart);
    const string =
      first === '"' || first === "'" ? scanOpeningString(line, cursor, simpleEscapeLength) : undefined;
    if (string && string.end >= wordEnd) {
      const goesOnIn = first === '"' ? Lex.DSTRING : Lex.SSTRING;
      return this._token(this._inValue('css-string'), string.end, string.isClosed ? Lex.INITIAL : goesOnIn);
    }
    const numberEnd = endOfNumber(line, cursor);
    if (numberEnd >= wordEnd) return this._token(this._inValue('css-number'), numberEnd);
    return this._token(this._word(line.slice(cursor, wordEnd)), wordEnd);
  }

  /** Answers the word's type, and enters an at-rule. */
  private _word(word: string): string | null {
    const { condition } = this;
    const place = condition.parseCondition;
    if (place === Parse.INITIAL || place === Parse.PROPERTY) {
      if (!word.startsWith('@'))
        return place === Parse.PROPERTY && this._propertyKeywords.has(word) ? 'css-property' : 'css-selector';
      condition.parseCondition = word === '@media' ? Parse.AT_MEDIA_RULE : Parse.AT_RULE;
      condition.atKeyword = word;
      return 'css-at-rule';
    }
    if (place !== Parse.PROPERTY_VALUE) {
      if (SourceCSSTokenizer.SCSSAtRelatedKeywords.has(word)) return 'css-at-rule';
      if (SourceCSSTokenizer.MediaTypes.has(word)) return 'css-keyword';
      if (place === Parse.AT_MEDIA_RULE) return 'css-selector';
    }
    if (word.startsWith('!')) return 'css-bang-keyword';
    if (condition.atKeyword === '@extend') return 'css-selector';
    if (this._valueKeywords.has(word) || this._scssValueKeywords.has(word)) return 'css-keyword';
    return this._colorKeywords.has(word) ? 'css-color' : null;
  }

  /** Answers the character's type, and follows the structure that it marks. */
  private _punctuation(character: string): string | null {
    const { condition } = this;
    switch (character) {
      case ':':
        if (condition.parseCondition === Parse.INITIAL || condition.parseCondition === Parse.PROPERTY)
          condition.parseCondition = Parse.PROPERTY_VALUE;
        return null;
      case ';':
        this._endStatement();
        return null;
      case '{':
        this._openBlock();
        return 'block-start';
      case '}':
        if (condition.openBraces) condition.openBraces--;
        this._endStatement();
        return 'block-end';
      default:
        return null;
    }
  }

  private _openBlock(): void {
    const { condition } = this;
    condition.parseCondition =
      condition.parseCondition === Parse.AT_MEDIA_RULE ? Parse.INITIAL : Parse.PROPERTY;
    // The keyword is written anew, to stay behind a count that appears only now.
    const { atKeyword, openBraces = 0 } = condition;
    delete condition.atKeyword;
    condition.openBraces = openBraces + 1;
    if (atKeyword) condition.atKeyword = atKeyword;
  }

  private _endStatement(): void {
    this.condition.parseCondition = this.condition.openBraces ? Parse.PROPERTY : Parse.INITIAL;
    delete this.condition.atKeyword;
  }

  /** The type where a value stands, and none elsewhere. */
  private _inValue(type: string): string | null {
    const place = this.condition.parseCondition;
    return place === Parse.PROPERTY_VALUE || place === Parse.AT_RULE ? type : null;
  }
}

/** With its unit; the start when no number begins there. */
function endOfNumber(line: string, start: number): number {
  const digits = line[start] === '-' ? start + 1 : start;
  let end = skip(line, digits, isDigit);
  if (charAt(line, end) === '.' && isDigit(charAt(line, end + 1))) end = skip(line, end + 1, isDigit);
  if (end === digits) return start;
  return end + (units.find(unit => line.startsWith(unit, end))?.length ?? 0);
}

function words(text: string): string[] {
  return text.split(/\s+/);
}
