/*
 * Lays out a small table of check boxes once and points it at one node after another. A tick goes
 * out through the `setPseudoClass` callback, and `update` reads the states back from the node's
 * `pseudoState` property. Whether the strip is wanted open is kept only in the button's `toggled`
 * class, which `toggle` and `update` share.
 */
import type { DOMNode } from '../../dom/dom-node.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import type { SetPseudoClassCallback } from '../../nodes/tree/node-menu.ts';
import { Checkbox } from '../../ui/widgets/checkbox.ts';

const stateRows = [
  ['active', 'hover'],
  ['focus', 'visited'],
];

/** The check boxes that force an element into states such as `:hover`. */
export class ElementStateStrip {
  readonly element = createElementWithClass('div', 'styles-element-state-pane source-code');
  private readonly _checkboxes = new Map<string, Checkbox>();
  private _node: DOMNode | undefined;

  constructor(
    private readonly _button: HTMLElement,
    setPseudoClass: SetPseudoClassCallback,
  ) {
    const table = createChild(this.element, 'table');
    for (const states of stateRows) {
      const row = table.insertRow();
      for (const state of states) {
        const checkbox = new Checkbox(`:${state}`);
        // The node is read when a box changes, not when it is made, so the same boxes serve
        // whichever node `update` was given last. Without a node nothing is sent.
        checkbox.addEventListener(() => this._node && setPseudoClass(this._node.id, state, checkbox.checked));
        row.insertCell().append(checkbox.element);
        this._checkboxes.set(state, checkbox);
      }
    }
  }

  /** Returns whether the strip is open now. */
  toggle(): boolean {
    const isOpen = this._button.classList.toggle('toggled');
    this.element.classList.toggle('expanded', isOpen);
    return isOpen;
  }

  /** A pseudo element has no states of its own. */
  update(node: DOMNode | undefined): void {
    this._node = node;
    const isPseudo = Boolean(node?.pseudoType());
    this._button.classList.toggle('hidden', isPseudo);
    // For a pseudo element the strip folds but the button keeps `toggled`, so it unfolds again at
    // the next ordinary node.
    this.element.classList.toggle('expanded', !isPseudo && this._button.classList.contains('toggled'));
    const forced = forcedPseudoClasses(node);
    for (const [state, checkbox] of this._checkboxes) checkbox.checked = forced.includes(state);
  }
}

export function forcedPseudoClasses(node: DOMNode | undefined): readonly string[] {
  return node?.getUserProperty('pseudoState') ?? [];
}
