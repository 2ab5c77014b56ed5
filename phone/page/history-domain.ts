import type { Commands, Domain, LoadStage } from './domain.ts';

export interface Snapshot {
  /** Two snapshots with the same text are of the same state. */
  text: string;
  /** Brings that state back, and tells the window. */
  restore(): void;
}

export interface Undoable {
  snapshot(): Snapshot;
}

/** Older marks are forgotten: each holds the whole document. */
const mostMarks = 100;

/** Undo and redo, from mark to mark, over the document and the style sheets together. */
export class HistoryDomain implements Domain {
  #marks: Snapshot[][] = [];
  #current = 0;

  readonly commands: Commands = {
    'DOM.markUndoableState': () => this.mark(),
    'DOM.undo': () => this.#go(-1),
    'DOM.redo': () => this.#go(1),
  };

  constructor(private readonly parts: Undoable[]) {
    this.#begin();
  }

  reloading(stage: LoadStage): void {
    if (stage === 'entered') this.#begin();
  }

  #begin(): void {
    this.#marks = [this.parts.map(part => part.snapshot())];
    this.#current = 0;
  }

  /** Ends a step: what changed since the last mark is undone together. */
  mark(): void {
    const state = this.parts.map(part => part.snapshot());
    if (state.every(({ text }, index) => text === this.#marks[this.#current][index].text)) return;
    this.#marks = [...this.#marks.slice(0, this.#current + 1), state].slice(-mostMarks);
    this.#current = this.#marks.length - 1;
  }

  #go(step: number): void {
    // Edits since the last mark are a step of their own.
    this.mark();
    const [from, to] = [this.#marks[this.#current], this.#marks[this.#current + step]];
    if (!to) return;
    this.#current += step;
    for (const [index, snapshot] of to.entries()) if (snapshot.text !== from[index].text) snapshot.restore();
  }
}
