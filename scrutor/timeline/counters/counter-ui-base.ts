import { UIString } from '../../foundation/text/ui-string.ts';
import { SwatchCheckbox } from './swatch-checkbox.ts';

/** What the controls of a counter know of their graph. */
export interface CounterOwner {
  readonly sidebarElement: HTMLElement;
  refresh(): void;
}

/** The controls of one counter: its check box in the side column, and its value under the pointer. */
export abstract class CounterUIBase<Sample> {
  protected readonly _swatch: SwatchCheckbox;
  protected abstract readonly _valueElement: HTMLElement;

  constructor(
    owner: CounterOwner,
    title: string,
    readonly graphColor: string,
    readonly valueGetter: (sample: Sample) => number | undefined,
  ) {
    this._swatch = new SwatchCheckbox(UIString(title), graphColor);
    owner.sidebarElement.append(this._swatch.element);
    this._swatch.addEventListener('Changed', () => {
      this._valueElement.classList.toggle('hidden', !this.visible);
      owner.refresh();
    });
  }

  get visible(): boolean {
    return this._swatch.checked;
  }

  /** For the sample of this index. */
  updateCurrentValue(samples: readonly Sample[], index: number): void {
    const value = this._valueAt(samples, index);
    this._valueElement.textContent = value === undefined ? '' : this._format(value);
  }

  clearCurrentValue(): void {
    this._valueElement.textContent = '';
  }

  /** It has no values: nothing that was shown of it stays. */
  clear(): void {
    this.clearCurrentValue();
  }

  /** A sample without a value leaves the counter where it was. */
  protected _valueAt(samples: readonly Sample[], index: number): number | undefined {
    let value: number | undefined;
    for (let i = index; value === undefined && i >= 0; i--) value = this.valueGetter(samples[i]);
    return value;
  }

  protected abstract _format(value: number): string;
}
