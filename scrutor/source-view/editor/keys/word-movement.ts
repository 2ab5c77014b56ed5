import { deleteCharBackwardStrict } from '@codemirror/commands';
import { EditorSelection } from '@codemirror/state';
import type { Command, EditorView } from '@codemirror/view';

/**
 * Movement by words stops at the edges of a line, and goes on to the next line from there. The library's own passes
 * over the blanks there, the line break and the word behind it in one step. These decline elsewhere.
 */

export function toPreviousLine(extend: boolean): Command {
  return view => {
    const { doc, selection } = view.state;
    const { head } = selection.main;
    const { from, text } = doc.lineAt(head);
    if (head === 0 || /\S/.test(text.slice(0, head - from))) return false;
    return moveTo(view, head > from ? from : head - 1, extend);
  };
}

export function toNextLine(extend: boolean): Command {
  return view => {
    const { doc, selection } = view.state;
    const { head } = selection.main;
    const { from, to, text } = doc.lineAt(head);
    if (head === doc.length || /\S/.test(text.slice(head - from))) return false;
    return moveTo(view, head < to ? to : head + 1, extend);
  };
}

export const deleteLineBreakBefore: Command = view => {
  const { from, empty } = view.state.selection.main;
  return empty && view.state.doc.lineAt(from).from === from && deleteCharBackwardStrict(view);
};

function moveTo(view: EditorView, head: number, extend: boolean): true {
  const anchor = extend ? view.state.selection.main.anchor : head;
  view.dispatch({
    selection: EditorSelection.single(anchor, head),
    scrollIntoView: true,
    userEvent: 'select',
  });
  return true;
}
