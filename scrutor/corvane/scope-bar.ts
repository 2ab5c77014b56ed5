import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { isMultiSelect } from '../ui/bar/filters/bit-set-filter.ts';

export interface ScopeBarEvents {
  /** After every click on a chip. */
  Changed: undefined;
}

/**
 * A row of chips that narrow a list down. The first one stands for everything and is chosen at first; of the
 * others one or more can be chosen, or none: then nothing passes.
 */
export class ScopeBar extends VelsorObject<ScopeBarEvents> {
  readonly element = createElementWithClass('div', 'scope-bar status-bar-item');
  private readonly _chips = new Map<string, HTMLElement>();
  private _chosen: Set<string>;

  constructor(
    title: string,
    private readonly _everything: string,
    label: string,
    scopes: Iterable<string>,
  ) {
    super();
    this.element.title = title;
    this._addChip(_everything, label);
    createChild(this.element, 'div', 'scope-bar-divider');
    for (const scope of scopes) this._addChip(scope, scope);
    this._chosen = new Set([_everything]);
    this._showChosen();
  }

  private _addChip(key: string, label: string): void {
    const chip = createChild(this.element, 'li', key);
    chip.textContent = label;
    chip.addEventListener('click', event => {
      this._toggle(key, isMultiSelect(event));
      this.dispatchEventToListeners('Changed');
    });
    this._chips.set(key, chip);
  }

  private _toggle(key: string, keepOthers: boolean): void {
    const chosen = new Set(keepOthers && key !== this._everything ? this._chosen : undefined);
    chosen.delete(this._everything);
    if (!chosen.delete(key)) chosen.add(key);
    this._chosen = chosen;
    this._showChosen();
  }

  private _showChosen(): void {
    for (const [key, chip] of this._chips) chip.classList.toggle('selected', this._chosen.has(key));
  }

  /** What belongs to no scope passes only with everything. */
  accepts(scope: string | undefined): boolean {
    return this._chosen.has(this._everything) || (scope !== undefined && this._chosen.has(scope));
  }
}
