/*
 * Keeps marked ranges as decorations in a state field. The two exported functions only dispatch
 * effects, which the field turns into added or filtered decorations. A fresh object made for each
 * request is the key by which its marks are found again.
 */
import { StateEffect, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view';
import type { EditorTarget } from '../component.ts';

interface RangeMark {
  /** Who asked for it. */
  owner: object;
  from: number;
  to: number;
  cssClass: string;
}

const add = StateEffect.define<RangeMark>();
const remove = StateEffect.define<object>();

/** Ranges that stay marked until they are released, also while text around them changes. */
export const rangeMarks = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, { changes, effects }) {
    // Mapped before the effects are applied, because the positions in those count in the text
    // after the change.
    let result = marks.map(changes);
    for (const effect of effects) {
      if (effect.is(add)) result = result.update({ add: decorationsOf(effect.value), sort: true });
      else if (effect.is(remove))
        result = result.update({ filter: (_from, _to, mark) => mark.spec.owner !== effect.value });
    }
    return result;
  },
  provide: field => EditorView.decorations.from(field),
});

/** Marks at least one character. Returns what `unmarkRange` asks for. */
export function markRange(editor: EditorTarget, from: number, to: number, cssClass: string): object {
  const owner = {};
  // An empty range still gets an owner; releasing it removes nothing.
  if (to > from) editor.dispatch({ effects: add.of({ owner, from, to, cssClass }) });
  return owner;
}

export function unmarkRange(editor: EditorTarget, owner: object): void {
  editor.dispatch({ effects: remove.of(owner) });
}

function decorationsOf({ owner, from, to, cssClass }: RangeMark) {
  const mark = (className: string) => Decoration.mark({ class: className, owner });
  // One owner for all three, so one removal takes them together. For 5 to 9 they cover 5–9, 5–6
  // and 8–9.
  return [
    mark(`cm-persist-highlight ${cssClass}`).range(from, to),
    mark(`${cssClass}-start`).range(from, from + 1),
    mark(`${cssClass}-end`).range(to - 1, to),
  ];
}
