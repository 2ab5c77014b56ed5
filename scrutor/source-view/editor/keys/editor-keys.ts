/*
 * Puts together what the editor does on key presses: the input handler for "}" and one keymap,
 * whose bindings depend on whether the machine is a Mac. CodeMirror tries the bindings of a key in
 * the order of the list until a command returns true, so the special commands stand before the
 * general ones that they fall back to. Undo, redo with Shift, and completion are handed in by the
 * caller; the other commands come from the library or the neighbouring modules.
 */
import {
  cursorCharLeft,
  cursorCharRight,
  cursorDocEnd,
  cursorDocStart,
  cursorGroupLeft,
  cursorGroupRight,
  cursorLineBoundaryBackward,
  cursorLineBoundaryForward,
  cursorLineDown,
  cursorLineEnd,
  cursorLineStart,
  cursorLineUp,
  cursorPageDown,
  cursorPageUp,
  deleteCharBackwardStrict,
  deleteCharForward,
  deleteGroupBackward,
  deleteGroupForward,
  indentLess,
  redo,
  selectAll,
  selectCharLeft,
  selectCharRight,
  selectDocEnd,
  selectDocStart,
  selectGroupLeft,
  selectGroupRight,
  selectLineBoundaryBackward,
  selectLineBoundaryForward,
  selectLineDown,
  selectLineEnd,
  selectLineStart,
  selectLineUp,
  selectPageDown,
  selectPageUp,
  toggleComment,
} from '@codemirror/commands';
import type { Extension } from '@codemirror/state';
import { type Command, type KeyBinding, keymap } from '@codemirror/view';
import { closeBlock, openBlock } from './block-indent.ts';
import { indentOrInsertTab, smartNewlineAndIndent } from './line-keys.ts';
import { deleteLineBreakBefore, toNextLine, toPreviousLine } from './word-movement.ts';

/** What the keymap needs of the editor around the component. */
export interface EditorCommands {
  /**
   * May return false when there is nothing to undo: the binding keeps the key from the browser all
   * the same.
   */
  undoAndReveal: Command;
  redoAndReveal: Command;
  /**
   * Bound without preventDefault, so returning false leaves Ctrl-Space to other handlers and the
   * browser.
   */
  autocomplete: Command;
}

/**
 * The bindings name Ctrl and Cmd outright, not the "Mod" that CodeMirror resolves by the platform
 * it runs on. So isMac alone decides, and a test can try both keymaps on one machine.
 */
export function editorKeys(isMac: boolean, commands: EditorCommands): Extension {
  return [closeBlock, keymap.of(keyBindings(isMac, commands))];
}

/**
 * The first command that does not decline the key has it. Those for undo and redo never go to the browser: it would undo
 * what was typed last in any other field, and put the caret there.
 */
function keyBindings(isMac: boolean, commands: EditorCommands): KeyBinding[] {
  // Off the Mac, words take Ctrl, which leaves Alt with the arrows free for the ends of a line in
  // otherKeys.
  const word = isMac ? 'Alt' : 'Ctrl';
  // The order matters where a key occurs twice. With the caret at the start of "cd" below "ab",
  // Ctrl-ArrowLeft is taken by toPreviousLine and stops behind "ab"; in the middle of a word that
  // command declines and cursorGroupLeft moves. Were the library's command first, the line edges
  // would never get their turn. Enter works likewise: openBlock here, smartNewlineAndIndent from
  // commonKeys.
  return [
    { key: 'Enter', run: openBlock },
    { key: `${word}-ArrowLeft`, run: toPreviousLine(false), shift: toPreviousLine(true) },
    { key: `${word}-ArrowRight`, run: toNextLine(false), shift: toNextLine(true) },
    { key: `${word}-Backspace`, run: deleteLineBreakBefore },
    { key: `${word}-ArrowLeft`, run: cursorGroupLeft, shift: selectGroupLeft },
    { key: `${word}-ArrowRight`, run: cursorGroupRight, shift: selectGroupRight },
    { key: `${word}-Backspace`, run: deleteGroupBackward },
    { key: `${word}-Delete`, run: deleteGroupForward },
    ...(isMac ? macKeys(commands) : otherKeys(commands)),
    ...commonKeys(commands),
  ];
}

function otherKeys({ undoAndReveal, redoAndReveal }: EditorCommands): KeyBinding[] {
  return [
    { key: 'Ctrl-a', run: selectAll },
    { key: 'Ctrl-z', run: undoAndReveal, preventDefault: true },
    { key: 'Shift-Ctrl-z', run: redoAndReveal, preventDefault: true },
    { key: 'Ctrl-y', run: redo, preventDefault: true },
    ...['Ctrl-Home', 'Ctrl-ArrowUp'].map(key => ({ key, run: cursorDocStart, shift: selectDocStart })),
    ...['Ctrl-End', 'Ctrl-ArrowDown'].map(key => ({ key, run: cursorDocEnd, shift: selectDocEnd })),
    { key: 'Alt-ArrowLeft', run: cursorLineStart, shift: selectLineStart },
    { key: 'Alt-ArrowRight', run: cursorLineEnd, shift: selectLineEnd },
    { key: 'Ctrl-/', run: toggleComment },
  ];
}

function macKeys({ undoAndReveal, redoAndReveal }: EditorCommands): KeyBinding[] {
  return [
    { key: 'Cmd-a', run: selectAll },
    { key: 'Cmd-z', run: undoAndReveal, preventDefault: true },
    { key: 'Shift-Cmd-z', run: redoAndReveal, preventDefault: true },
    { key: 'Cmd-ArrowUp', run: cursorDocStart, shift: selectDocStart },
    { key: 'Cmd-ArrowDown', run: cursorDocEnd, shift: selectDocEnd },
    { key: 'Cmd-ArrowLeft', run: cursorLineBoundaryBackward, shift: selectLineBoundaryBackward },
    { key: 'Cmd-ArrowRight', run: cursorLineEnd, shift: selectLineEnd },
    { key: 'Cmd-/', run: toggleComment },
  ];
}

function commonKeys({ autocomplete }: EditorCommands): KeyBinding[] {
  // `shift` is what runs with Shift held down. Since openBlock is bound without it, Shift-Enter
  // after a "{" goes straight to smartNewlineAndIndent and keeps the indentation instead of going
  // deeper. Home stops at the first character that is not blank, and from there goes on to column
  // 0.
  return [
    { key: 'ArrowLeft', run: cursorCharLeft, shift: selectCharLeft },
    { key: 'ArrowRight', run: cursorCharRight, shift: selectCharRight },
    { key: 'ArrowUp', run: cursorLineUp, shift: selectLineUp },
    { key: 'ArrowDown', run: cursorLineDown, shift: selectLineDown },
    { key: 'Home', run: cursorLineBoundaryBackward, shift: selectLineBoundaryBackward },
    { key: 'End', run: cursorLineBoundaryForward, shift: selectLineBoundaryForward },
    { key: 'PageUp', run: cursorPageUp, shift: selectPageUp },
    { key: 'PageDown', run: cursorPageDown, shift: selectPageDown },
    { key: 'Delete', run: deleteCharForward },
    { key: 'Backspace', run: deleteCharBackwardStrict, shift: deleteCharBackwardStrict },
    { key: 'Tab', run: indentOrInsertTab, shift: indentLess },
    { key: 'Enter', run: smartNewlineAndIndent, shift: smartNewlineAndIndent },
    { key: 'Ctrl-Space', run: autocomplete },
  ];
}
