/*
 * Builds small editors inside other elements, such as cells, and hands back functions to read,
 * replace and remeasure their text. An editor starts at once as plain text and gets its colours
 * when the language is there. Each new one first destroys the views whose elements have left the
 * page, since owners don't report a removal.
 */
import './component-text-editor.css';
import { closeBrackets } from '@codemirror/autocomplete';
import { history, insertNewline, redo, undo } from '@codemirror/commands';
import { bracketMatching } from '@codemirror/language';
import { Compartment, Prec } from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isMac } from '../../host/platform.ts';
import type { MultilineEditor, MultilineOptions } from '../../ui/input/multiline-editor.ts';
import { keepWhatIsDraggedOut } from './dragging.ts';
import { editorKeys } from './keys/editor-keys.ts';
import { languageOf } from './language/languages.ts';
import { syntax } from './language/syntax.ts';

/** Texts that are edited where they stand get colours and the keys of the code view. */
export function installMultilineEditor(): void {
  Velsor.createMultilineEditor = createMultilineEditor;
}

/** The library's views listen to the window until they are destroyed, and owners just remove their elements. */
const openViews = new Set<EditorView>();

/**
 * Runs only when another editor is created, so the view removed last stays in the set until then.
 */
function destroyRemovedViews(): void {
  for (const view of openViews) {
    if (view.dom.isConnected) continue;
    view.destroy();
    openViews.delete(view);
  }
}

/** The last child of `parent`, with the focus. */
export function createMultilineEditor(parent: Element, options: MultilineOptions): MultilineEditor {
  destroyRemovedViews();
  const { initialValue, mode, theme, lineWrapping, smartIndent } = options;
  const element = createChild(parent, 'div', `text-editor multiline-editor ${theme}`);
  const colours = new Compartment();
  // Without smart indentation, Enter needs the higher precedence to win over the same key in
  // `editorKeys`.
  const view = new EditorView({
    parent: element,
    doc: initialValue,
    extensions: [
      history(),
      bracketMatching(),
      closeBrackets(),
      smartIndent ? [] : Prec.high(keymap.of([{ key: 'Enter', run: insertNewline }])),
      editorKeys(isMac(), { undoAndReveal: undo, redoAndReveal: redo, autocomplete: () => false }),
      keepWhatIsDraggedOut,
      lineWrapping ? EditorView.lineWrapping : [],
      colours.of([]),
    ],
  });
  openViews.add(view);
  // `Promise.resolve` takes a language that is there at once as well as a promise. The length is
  // read when the language arrives, so it counts what was typed meanwhile.
  void Promise.resolve(languageOf(mode)).then(language => {
    if (language) view.dispatch({ effects: colours.reconfigure(syntax(language, view.state.doc.length)) });
  });
  view.focus();
  return {
    element,
    text: () => view.state.doc.toString(),
    // One change replaces everything, and it enters the history like an edit.
    setText: text => view.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: text } }),
    refresh: () => view.requestMeasure(),
  };
}
