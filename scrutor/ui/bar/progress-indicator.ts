import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import type { Progress, ProgressEvents } from '../../foundation/progress.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { restoreFocusFromElement } from '../input/focus.ts';
import './progress-indicator.css';

export interface ProgressIndicatorEvents extends ProgressEvents {
  Done: undefined;
}

/** A progress that the user sees and can cancel. Its element leaves the page when the work is done. */
export class ProgressIndicator extends VelsorObject<ProgressIndicatorEvents> implements Progress {
  static readonly Events = { Done: 'Done' } as const;

  readonly element = createElementWithClass('div', 'progress-indicator');
  private readonly _label = createChild(this.element, 'span', 'progress-indicator-title');
  private readonly _bar = createChild(this.element, 'progress');
  private readonly _stop = createChild(this.element, 'button', 'progress-indicator-stop');
  private _worked = 0;
  private _isCanceled = false;
  private _isDone = false;

  constructor() {
    super();
    this._stop.type = 'button';
    this._stop.title = UIString('Cancel');
    this._stop.addEventListener('click', () => this.cancel());
  }

  show(parentElement: Element): void {
    parentElement.append(this.element);
  }

  setTitle(title: string): void {
    this._label.textContent = title;
  }

  setTotalWork(totalWork: number): void {
    // The bar takes no maximum of 0; there is nothing to do then.
    this._bar.max = totalWork || 1;
    this._update();
  }

  setWorked(worked: number, title?: string): void {
    this._worked = worked;
    if (title) this.setTitle(title);
    this._update();
  }

  worked(worked?: number): void {
    this.setWorked(this._worked + (worked || 1));
  }

  done(): void {
    if (this._isDone) return;
    this._isDone = true;
    // Whoever has canceled goes on where they were.
    restoreFocusFromElement(this._stop);
    this.element.remove();
    this.dispatchEventToListeners('Done');
  }

  isCanceled(): boolean {
    return this._isCanceled;
  }

  /** The work goes on until it notices, and ends with `done`. */
  cancel(): void {
    if (this._isCanceled) return;
    this._isCanceled = true;
    this.element.classList.add('canceled');
    this.dispatchEventToListeners('Canceled');
  }

  private _update(): void {
    // An amount that is no number comes from work without a total: the bar then shows no amount.
    if (Number.isFinite(this._worked)) this._bar.value = this._worked;
    else this._bar.removeAttribute('value');
  }
}
