import { escapeForRegExp } from './text.ts';

/** A path with what scoring asks of it time and again. */
interface Path {
  text: string;
  upperCase: string;
  /** Where the file name begins. */
  fileNameStart: number;
}

/** In place of a pick's index. */
const none = -1;

/**
 * Ranks paths by how well they match a few typed letters: letters at the start of a folder's or file's
 * name, of a word, and in the file name count more, and so do runs of letters.
 *
 * Make one for each query and score every path with it: its tables are reused.
 */
export class FilePathScoreFunction {
  private readonly _queryUpperCase: string;
  /**
   * The picks of one path: the places where taking a letter of the query betters the score up to there. Letter
   * follows letter, each from left to right. Between two picks the score stays, so nothing is kept for it.
   */
  private _positions = new Int32Array();
  private _scores = new Int32Array();
  /** How many picked characters in a row end there. */
  private _runs = new Int32Array();
  /** The pick of the letter before that it builds on. */
  private _predecessors = new Int32Array();

  constructor(private readonly _query: string) {
    this._queryUpperCase = toUpperCase(_query);
  }

  /** Matches every path that holds the query's characters in their order, whatever their case. */
  static filterRegex(query: string): RegExp {
    const [first = '', ...others] = query.split('').map(escapeForRegExp);
    return new RegExp(first + others.map(character => `[^${character}]*${character}`).join(''), 'i');
  }

  /** 0 when nothing matches. Appends the indexes of the matched characters to `matchIndexes`, in order. */
  score(data: string, matchIndexes?: number[]): number {
    this._makeRoom(this._query.length * data.length);
    const path = { text: data, upperCase: toUpperCase(data), fileNameStart: data.lastIndexOf('/') + 1 };
    let start = 0;
    let end = 0;
    for (let i = 0; i < this._query.length; i++) {
      const nextEnd = this._pickLetter(path, i, start, end);
      start = end;
      end = nextEnd;
    }
    if (start === end) return 0;
    if (matchIndexes) this._collectMatches(end - 1, matchIndexes);
    return this._scores[end - 1];
  }

  private _makeRoom(picks: number): void {
    if (this._scores.length >= picks) return;
    this._positions = new Int32Array(2 * picks);
    this._scores = new Int32Array(2 * picks);
    this._runs = new Int32Array(2 * picks);
    this._predecessors = new Int32Array(2 * picks);
  }

  /** Appends the picks of a letter to those of the letter before, which lie from `start` to `end`. Answers their end. */
  private _pickLetter(path: Path, i: number, start: number, end: number): number {
    const { _positions: positions, _scores: scores, _runs: runs } = this;
    const letter = this._queryUpperCase[i];
    let pick = end;
    let best = 0;
    let predecessor = none;
    for (let j = path.upperCase.indexOf(letter); j >= 0; j = path.upperCase.indexOf(letter, j + 1)) {
      while (start < end && positions[start] < j) predecessor = start++;
      const run = predecessor !== none && positions[predecessor] === j - 1 ? runs[predecessor] : 0;
      const score =
        (predecessor === none ? 0 : scores[predecessor]) +
        (run ? runScore(path, j - run, run) : this._singleCharacterScore(path, i, j));
      if (score <= best) continue;
      best = score;
      positions[pick] = j;
      scores[pick] = score;
      runs[pick] = run + 1;
      this._predecessors[pick++] = predecessor;
    }
    return pick;
  }

  private _singleCharacterScore(path: Path, i: number, j: number): number {
    const isInFileName = j >= path.fileNameStart;
    let score = 10;
    if (isSegmentStart(path, j)) score += 4;
    if (isWordStart(path, j)) score += isInFileName ? 5 : 2;
    const typed = this._query[i];
    if (typed === path.text[j] && typed === this._queryUpperCase[i]) score += 6;
    if (isInFileName) score += 4;
    if (i === 0 && j === path.fileNameStart) score += 5;
    return score;
  }

  /** Walks back along the picks that led to the best score. */
  private _collectMatches(last: number, matchIndexes: number[]): void {
    const matched: number[] = [];
    for (let pick = last; pick !== none; pick = this._predecessors[pick]) matched.push(this._positions[pick]);
    while (matched.length) matchIndexes.push(matched.pop()!);
  }
}

/** For a character that continues a run; the longer the run, the more. */
function runScore(path: Path, start: number, length: number): number {
  let score = 10 + 4 * length;
  if (start >= path.fileNameStart) score += 4;
  if (isSegmentStart(path, start)) score += 5;
  return score;
}

function isSegmentStart({ text }: Path, j: number): boolean {
  return j === 0 || text[j - 1] === '/';
}

/** Behind a separator, or where anything but a small letter follows one. */
function isWordStart({ text, upperCase }: Path, j: number): boolean {
  if (j === 0 || '_-/'.includes(text[j - 1])) return true;
  return text[j - 1] !== upperCase[j - 1] && text[j] === upperCase[j];
}

/** Character by character: an index means the same in the text and in its upper case. */
function toUpperCase(text: string): string {
  const upperCase = text.toUpperCase();
  if (upperCase.length === text.length) return upperCase;
  return text.replace(/./gsu, character => {
    const upper = character.toUpperCase();
    return upper.length === character.length ? upper : character;
  });
}
