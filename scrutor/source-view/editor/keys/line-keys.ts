import { indentMore, insertNewlineKeepIndent } from '@codemirror/commands';
import { indentUnit } from '@codemirror/language';
import type { Command, EditorView } from '@codemirror/view';
import { isSpaceChar } from '../text-utils.ts';

/** The blanks that a line begins with. */
export function indentationOf(text: string): string {
  let length = 0;
  while (isSpaceChar(text.charAt(length))) length++;
  return text.slice(0, length);
}

/** Replaces the selection with the text, and puts the caret that many characters after the text's beginning. */
export function type(view: EditorView, text: string, caret = text.length): true {
  const { state } = view;
  const { from, to } = state.selection.main;
  view.dispatch({
    changes: { from, to, insert: text },
    selection: { anchor: from + caret },
    scrollIntoView: true,
    userEvent: 'input',
  });
  return true;
}

/** Inside the blanks that a line begins with, the line moves down and the caret keeps its column. */
export const smartNewlineAndIndent: Command = view => {
  const { state } = view;
  if (state.readOnly) return false;
  const { from } = state.selection.main;
  const line = state.doc.lineAt(from);
  const column = from - line.from;
  const indentation = line.number === 1 ? 0 : indentationOf(line.text).length;
  if (column > indentation) return insertNewlineKeepIndent(view);
  return type(view, `\n${line.text.slice(0, column)}`);
};

/** Without a selection, blanks lead to the next multiple of the unit. */
export const indentOrInsertTab: Command = view => {
  const { state } = view;
  if (state.readOnly) return false;
  const { from, empty } = state.selection.main;
  if (!empty) return indentMore(view);
  const unit = state.facet(indentUnit);
  return type(view, unit.slice((from - state.doc.lineAt(from).from) % unit.length));
};
