import { indentUnit, matchBrackets } from '@codemirror/language';
import type { Extension } from '@codemirror/state';
import { type Command, EditorView } from '@codemirror/view';
import { indentationOf, type } from './line-keys.ts';

/** A line break after "{" goes one unit deeper; a "}" right of the caret gets a line of its own. */
export const openBlock: Command = view => {
  const { state } = view;
  const { from, empty } = state.selection.main;
  if (state.readOnly || !empty || state.doc.sliceString(from - 1, from) !== '{') return false;
  const indentation = indentationOf(state.doc.lineAt(from).text);
  const opened = `\n${indentation}${state.facet(indentUnit)}`;
  const isClosed = state.doc.sliceString(from, from + 1) === '}';
  return type(view, isClosed ? `${opened}\n${indentation}` : opened, opened.length);
};

/**
 * On a line of blanks, "}" goes below the beginning of the line that opened the block. No binding of a key: on many
 * keyboards the sign takes Alt and another one.
 */
export const closeBlock: Extension = EditorView.inputHandler.of((view, from, to, text) => {
  const { state } = view;
  const line = state.doc.lineAt(from);
  if (text !== '}' || from !== to || state.readOnly || indentationOf(line.text) !== line.text) return false;
  const typed = state.update({ changes: { from, insert: '}' } });
  const match = matchBrackets(typed.state, from + 1, -1);
  if (!match?.matched || !match.end) return false;
  const closed = `${indentationOf(typed.state.doc.lineAt(match.end.from).text)}}`;
  view.dispatch({
    changes: { from: line.from, to: from, insert: closed },
    selection: { anchor: line.from + closed.length },
    scrollIntoView: true,
    userEvent: 'input',
  });
  return true;
});
