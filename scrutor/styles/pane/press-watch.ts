/** Knows whether a mouse button is down in some elements. A click needs its target to outlive the press. */
export class PressWatch {
  private _steps: Set<() => void> | undefined;

  constructor(elements: HTMLElement[]) {
    for (const element of elements) element.addEventListener('pointerdown', () => this._onPress(), true);
  }

  get isButtonDown(): boolean {
    return Boolean(this._steps);
  }

  /** At once when no button is down. A step that is given twice meanwhile runs once. */
  afterClick(step: () => void): void {
    if (this._steps) this._steps.add(step);
    else step();
  }

  private _onPress(): void {
    if (this._steps) return;
    const steps = new Set<() => void>();
    this._steps = steps;
    const listeners = new AbortController();
    const release = ({ buttons }: PointerEvent) => {
      if (buttons) return;
      listeners.abort();
      this._steps = undefined;
      // The click is still to come.
      for (const step of steps) setTimeout(step);
    };
    // A context menu swallows the release; the next move tells of it.
    for (const type of ['pointerup', 'pointercancel', 'pointermove'] as const) {
      window.addEventListener(type, release, { capture: true, signal: listeners.signal });
    }
  }
}
