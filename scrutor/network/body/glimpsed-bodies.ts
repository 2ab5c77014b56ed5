import type { Body } from './body.ts';

/** What the bodies may hold together, in characters: one window goes through gigabytes of pictures in a day. */
const maxTotal = 200_000_000;

interface LetGoBody extends Pick<Body, 'content'> {
  dropContent(): void;
}

/** Bodies that nobody has opened: they were fetched for small pictures alone. The latest are kept. */
class GlimpsedBodies {
  /** With their sizes, the oldest first. */
  private readonly _bodies = new Map<LetGoBody, number>();
  private _total = 0;

  add(body: LetGoBody): void {
    this.delete(body);
    const size = body.content?.length ?? 0;
    this._bodies.set(body, size);
    this._total += size;
    for (const oldest of this._bodies.keys()) {
      if (this._total <= maxTotal) return;
      oldest.dropContent();
    }
  }

  /** To be called as well by who lets the body go. */
  delete(body: LetGoBody): void {
    this._total -= this._bodies.get(body) ?? 0;
    this._bodies.delete(body);
  }

  dropAll(): void {
    for (const body of this._bodies.keys()) body.dropContent();
  }
}

export const glimpsedBodies = new GlimpsedBodies();
