import { ExpressionSearch } from '../host/expressions/expression-search.ts';
import type { ConsoleEntry } from './messages/console-entry.ts';

/** `unsearched` are messages for which the expression takes too long. */
type Verdict = 'matches' | 'differs' | 'unsearched';

/** Finds out which messages match the filter's expression. */
export class ExpressionFilter {
  private readonly _search = new ExpressionSearch();
  private _regex: RegExp | undefined;
  /** Nothing stands for a message that is being searched, or waits for it. */
  private _verdicts = new WeakMap<ConsoleEntry, Verdict | undefined>();
  private _waiting: ConsoleEntry[] = [];
  private _cancel: (() => void) | undefined;

  /** Is told when there are new verdicts. */
  constructor(private readonly _changed: () => void) {}

  /** What was found out for another expression is forgotten. */
  setRegex(regex: RegExp | undefined): void {
    this._regex = regex;
    this._verdicts = new WeakMap();
    this._waiting = [];
    this._cancel?.();
    this._cancel = undefined;
  }

  /** None until the message has been searched. That begins with the first question. */
  verdictOn(entry: ConsoleEntry): Verdict | undefined {
    if (!this._verdicts.has(entry)) {
      this._verdicts.set(entry, undefined);
      this._waiting.push(entry);
      // All that are asked for in one go are searched together.
      if (this._waiting.length === 1) queueMicrotask(() => this._searchNext());
    }
    return this._verdicts.get(entry);
  }

  isUnsearched(entry: ConsoleEntry): boolean {
    return this._verdicts.get(entry) === 'unsearched';
  }

  private _searchNext(): void {
    if (this._cancel || !this._regex || !this._waiting.length) return;
    const entries = this._waiting;
    this._waiting = [];
    const texts = entries.map(entry => entry.searchedTexts());
    const owners = texts.flatMap((texts, index) => texts.map(() => entries[index]));
    this._cancel = this._search.run('matches', this._regex, texts.flat(), ({ found, unsearched }) => {
      this._cancel = undefined;
      for (const entry of entries) this._verdicts.set(entry, 'differs');
      for (const text of unsearched) this._verdicts.set(owners[text], 'unsearched');
      for (const text of found.keys()) if (found[text]) this._verdicts.set(owners[text], 'matches');
      this._searchNext();
      this._changed();
    });
  }
}
