import { escapeForRegExp } from './text.ts';

/** A path with what scoring asks of it time and again. */
interface Path {
  text: string;
  upperCase: string;
  /** Where the file name begins. */
  fileNameStart: number;
}

/**
 * Ranks paths by how well they match a few typed letters: letters at the start of a folder's or file's
 * name, of a word, and in the file name count more, and so do runs of letters.
 *
 * Make one for each query and score every path with it: its two tables are reused.
 */
export class FilePathScoreFunction {
  private readonly _queryUpperCase: string;
  /** The best score of the query up to a character in the path up to a character, row by row. */
  private _scores = new Int32Array();
  /** How many matched characters in a row end at a cell; 0 where the path's character is skipped. */
  private _runs = new Int32Array();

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
    const width = data.length;
    const cells = this._query.length * width;
    if (!cells) return 0;
    if (this._scores.length < cells) {
      this._scores = new Int32Array(2 * cells);
      this._runs = new Int32Array(2 * cells);
    }

    const path = { text: data, upperCase: toUpperCase(data), fileNameStart: data.lastIndexOf('/') + 1 };
    for (let i = 0; i < this._query.length; i++) this._fillRow(path, i);
    if (matchIndexes) this._collectMatches(width, matchIndexes);
    return this._scores[cells - 1];
  }

  private _fillRow(path: Path, i: number): void {
    const scores = this._scores;
    const runs = this._runs;
    const width = path.text.length;
    const letter = this._queryUpperCase.charCodeAt(i);
    for (let j = 0, cell = i * width; j < width; j++, cell++) {
      const skipped = j ? scores[cell - 1] : 0;
      scores[cell] = skipped;
      runs[cell] = 0;
      if (path.upperCase.charCodeAt(j) !== letter) continue;

      const diagonal = i && j ? cell - width - 1 : -1;
      const run = diagonal < 0 ? 0 : runs[diagonal];
      const picked =
        (diagonal < 0 ? 0 : scores[diagonal]) +
        (run ? runScore(path, j - run, run) : this._singleCharacterScore(path, i, j));
      if (picked <= skipped) continue;
      scores[cell] = picked;
      runs[cell] = run + 1;
    }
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

  /** Goes back the way on which the best score came about. */
  private _collectMatches(width: number, matchIndexes: number[]): void {
    const matched: number[] = [];
    let i = this._query.length - 1;
    let j = width - 1;
    while (i >= 0 && j >= 0) {
      if (this._runs[i * width + j]) {
        matched.push(j);
        i--;
      }
      j--;
    }
    while (matched.length) matchIndexes.push(matched.pop()!);
  }
}

/** For a character that goes on a run; the longer the run, the more. */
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
