import { deleteCharBackwardStrict } from '@codemirror/commands';
import { EditorSelection } from '@codemirror/state';
import type { Command, EditorView } from '@codemirror/view';

/** Movement by words stops at the edges of a line. These take the step to the next one, and decline elsewhere. */

export function toPreviousLine(extend: boolean): Command {
  return view => {
    const { head } = view.state.selection.main;
    return view.state.doc.lineAt(head).from === head && head > 0 && moveTo(view, head - 1, extend);
  };
}

export function toNextLine(extend: boolean): Command {
  return view => {
    const { doc, selection } = view.state;
    const { head } = selection.main;
    return doc.lineAt(head).to === head && head < doc.length && moveTo(view, head + 1, extend);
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
