import { type Listener, VelsorObject } from './velsor-object.ts';

export interface ProgressEvents {
  Canceled: undefined;
}

/** How long work tells how far it is, and learns that the user has cancelled it. */
export interface Progress {
  setTotalWork(totalWork: number): void;
  setTitle(title: string): void;
  setWorked(worked: number, title?: string): void;
  /** Adds to the amount done, by default 1. */
  worked(worked?: number): void;
  done(): void;
  isCanceled(): boolean;
  addEventListener(eventType: 'Canceled', listener: Listener<undefined>, thisObject?: unknown): void;
}

export const Progress = { Events: { Canceled: 'Canceled' } as const };

/** Splits one progress into weighted children; the parent shows their weighted sum as a fraction of 1. */
export class CompositeProgress extends VelsorObject<ProgressEvents> {
  private readonly _children: SubProgress[] = [];
  private _childrenDone = 0;

  constructor(readonly _parent: Progress) {
    super();
    _parent.setTotalWork(1);
    _parent.setWorked(0);
    _parent.addEventListener('Canceled', this._parentCanceled, this);
  }

  /** A weight of 0, such as that of a project without files, counts as 1. */
  createSubProgress(weight?: number): SubProgress {
    const child = new SubProgress(this, weight);
    this._children.push(child);
    return child;
  }

  _childDone(): void {
    this._childrenDone++;
    if (this._childrenDone === this._children.length) this._parent.done();
  }

  _update(): void {
    let totalWeight = 0;
    let done = 0;
    for (const child of this._children) {
      totalWeight += child._weight;
      if (child._totalWork) done += (child._weight * child._worked) / child._totalWork;
    }
    this._parent.setWorked(done / totalWeight);
  }

  private _parentCanceled(): void {
    this.dispatchEventToListeners('Canceled');
    for (const child of [...this._children]) child.dispatchEventToListeners('Canceled');
  }
}

/** Made by `createSubProgress`; may itself be the parent of a further composite. */
export class SubProgress extends VelsorObject<ProgressEvents> implements Progress {
  readonly _weight: number;
  _worked = 0;
  _totalWork?: number;

  constructor(
    private readonly _composite: CompositeProgress,
    weight?: number,
  ) {
    super();
    this._weight = weight || 1;
  }

  isCanceled(): boolean {
    return this._composite._parent.isCanceled();
  }

  setTitle(title: string): void {
    this._composite._parent.setTitle(title);
  }

  setTotalWork(totalWork: number): void {
    this._totalWork = totalWork;
    this._composite._update();
  }

  setWorked(worked: number, title?: string): void {
    this._worked = worked;
    if (title !== undefined) this.setTitle(title);
    this._composite._update();
  }

  worked(worked?: number): void {
    this.setWorked(this._worked + (worked || 1));
  }

  done(): void {
    this.setWorked(this._totalWork ?? 0);
    this._composite._childDone();
  }
}
