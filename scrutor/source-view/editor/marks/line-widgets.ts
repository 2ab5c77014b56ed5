import { StateEffect, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView, WidgetType } from '@codemirror/view';
import { createElementWithClass } from '../../../foundation/page/elements.ts';
import type { EditorTarget } from '../component.ts';
import { hasLine } from '../positions.ts';
import { otherText } from './line-values.ts';

const add = StateEffect.define<{ position: number; side: number; element: Element }>();
const remove = StateEffect.define<Element>();

/** Elements of others that stand under a line. Every change of the text takes them all away. */
export const lineWidgets = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(widgets, { docChanged, effects }) {
    // An empty text in place of an empty one is no change.
    const isOtherText = docChanged || effects.some(effect => effect.is(otherText));
    let result = isOtherText ? Decoration.none : widgets;
    for (const effect of effects) {
      if (effect.is(add)) {
        const { position, side, element } = effect.value;
        const widget = Decoration.widget({ widget: new ForeignElement(element), block: true, side });
        result = result.update({ add: [widget.range(position)] });
      } else if (effect.is(remove)) {
        result = result.update({ filter: (_from, _to, { spec }) => spec.widget.element !== effect.value });
      }
    }
    return result;
  },
  provide: field => EditorView.decorations.from(field),
});

/**
 * The element stands before the next line, if there is one. Behind its own it would stand between the text and the
 * line break, and the component would take that break for deleted at the next letter typed there.
 */
export function addLineWidget(editor: EditorTarget, line: number, element: Element): void {
  const { doc } = editor;
  if (!hasLine(doc, line)) return;
  const place = hasLine(doc, line + 1)
    ? { position: doc.line(line + 2).from, side: -1 }
    : { position: doc.length, side: 1 };
  editor.dispatch({ effects: add.of({ ...place, element }) });
}

export function removeLineWidget(editor: EditorTarget, element: Element): void {
  editor.dispatch({ effects: remove.of(element) });
}

class ForeignElement extends WidgetType {
  constructor(readonly element: Element) {
    super();
  }

  override eq(other: ForeignElement): boolean {
    return other.element === this.element;
  }

  /** The component measures elements without their margins, so another one holds these. */
  override toDOM(): HTMLElement {
    const holder = createElementWithClass('div', 'line-widget');
    holder.append(this.element);
    return holder;
  }

  /** Whatever happens in the element is its owner's affair. */
  override ignoreEvent(): boolean {
    return true;
  }
}
