import type { DOMNode } from '../../../dom/dom-node.ts';
import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';

/** Has something to note in the gutter of a row. */
export interface ElementDecorator {
  decorate(node: DOMNode): string | undefined;
  /** A note on the node's descendants. */
  decorateAncestor(node: DOMNode): string | undefined;
}

/** Tells of the pseudo classes that are forced on an element. */
export class PseudoStateDecorator implements ElementDecorator {
  static readonly PropertyName = 'pseudoState';

  decorate(node: DOMNode): string | undefined {
    const names = node.getUserProperty(PseudoStateDecorator.PropertyName);
    if (!names || node.nodeType() !== Node.ELEMENT_NODE) return undefined;
    return UIString('Element state: %s', names.map(name => `:${name}`).join(', '));
  }

  decorateAncestor(node: DOMNode): string | undefined {
    const count = node.descendantUserPropertyCount(PseudoStateDecorator.PropertyName);
    if (!count || node.nodeType() !== Node.ELEMENT_NODE) return undefined;
    return UIString(
      count === 1 ? '%d descendant with forced state' : '%d descendants with forced state',
      count,
    );
  }
}

const decorators: ElementDecorator[] = [new PseudoStateDecorator()];

/** The mark in the gutter, if there is anything to note. A row that hides its descendants speaks for them. */
export function createDecoration(node: DOMNode, hidesDescendants: boolean): HTMLElement | undefined {
  const own: string[] = [];
  const below: string[] = [];
  for (const decorator of decorators) {
    const note = decorator.decorate(node);
    const noteBelow = hidesDescendants && decorator.decorateAncestor(node);
    if (note) own.push(note);
    else if (noteBelow) below.push(noteBelow);
  }
  if (!own.length && !below.length) return undefined;
  const mark = createElementWithClass('div', 'elements-gutter-decoration');
  mark.classList.toggle('elements-has-decorated-children', !own.length);
  mark.title = [...own, ...below].join('\n');
  return mark;
}
