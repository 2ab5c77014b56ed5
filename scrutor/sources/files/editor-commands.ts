/*
 * Ties the panel's keys to whichever frame is visible, and answers what the current file allows:
 * whether it is a snippet that can run, and how the files viewed before it rank. Nothing is stored
 * here. Each key press reads the file and the frame from the editors anew, so a change of tab
 * needs no new registration. The outline and breakpoint handlers return false when the file or
 * frame does not suit them, and true once they have acted.
 */
import { isSnippet } from '../../debugger/snippets/snippets-project-delegate.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { SourcesPanelDescriptor } from '../../shell/descriptors/sources-panel-descriptor.ts';
import type { Panel } from '../../shell/panel.ts';
import { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { GoToLineDialog } from '../../ui/dialogs/go-to-line-dialog.ts';
import type { ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { JavaScriptSourceFrame } from '../editor/script/javascript-source-frame.ts';
import { JavaScriptOutlineDialog } from '../quick-open/javascript-outline-dialog.ts';
import type { DefaultScores } from '../quick-open/select-ui-source-code-dialog.ts';
import { StyleSheetOutlineDialog } from '../quick-open/style-sheet-outline-dialog.ts';
import { holdsScripts, isStyleSheet } from './frame-kinds.ts';
import type { SourceEditors } from './source-editors.ts';

/** What the keys do in whichever frame is visible, wherever in the panel the focus is. */
export function registerEditorKeys(
  panel: Panel,
  editors: SourceEditors,
  keys: Record<'GoToMember' | 'ToggleBreakpoint', ShortcutDescriptor[]>,
): void {
  GoToLineDialog.install(panel, () => editors.container.visibleView);
  panel.registerShortcuts(keys.GoToMember, () => showOutlineDialog(editors));
  panel.registerShortcuts(keys.ToggleBreakpoint, () => toggleBreakpoint(editors));
  // With no visible frame the optional call yields undefined, which becomes a plain false.
  panel.registerShortcuts(
    [SourceFrame.saveShortcut()],
    () => editors.container.visibleView?.saveEdits() ?? false,
  );
  // Those of a script's frame, for its selection. Without the focus there it has none.
  const { EvaluateSelectionInConsole, AddSelectionToWatch } = SourcesPanelDescriptor.ShortcutKeys;
  panel.registerShortcuts([...EvaluateSelectionInConsole, ...AddSelectionToWatch], () => false);
}

export function currentSnippet({ currentFile }: SourceEditors): UISourceCode | undefined {
  return currentFile && isSnippet(currentFile) ? currentFile : undefined;
}

/** Answers whether there was one to run. */
export function runCurrentSnippet(editors: SourceEditors): boolean {
  const snippet = currentSnippet(editors);
  if (snippet) Velsor.scriptSnippetModel.evaluateScriptSnippet(snippet);
  return Boolean(snippet);
}

/** The files viewed before the current one come first, the latest of them at the top. */
export function historyScores({ container }: SourceEditors): DefaultScores {
  const files = container.historyUISourceCodes();
  // Scores are given before the first entry is cut off. A history of A, B, C gives A 3, B 2 and C
  // 1, and `slice(1)` then leaves B 2 and C 1. A history of one file, or of none, gives an empty
  // map.
  return new Map(files.map((file, index) => [file, files.length - index] as const).slice(1));
}

function showOutlineDialog({ currentFile: file, container }: SourceEditors): boolean {
  const frame = container.visibleView;
  if (!file || !frame || !(holdsScripts(file) || isStyleSheet(file))) return false;
  // The guard above lets through only scripts, documents and style sheets, so whatever is no style
  // sheet here gets the JavaScript outline, documents included.
  const outlineDialog = isStyleSheet(file) ? StyleSheetOutlineDialog : JavaScriptOutlineDialog;
  outlineDialog.show(frame, file, (line, column) => container.view.highlightPosition(line, column));
  return true;
}

function toggleBreakpoint({ container: { visibleView: frame } }: SourceEditors): boolean {
  // The test also covers the case of no visible frame, since undefined is an instance of nothing.
  if (!(frame instanceof JavaScriptSourceFrame)) return false;
  frame.toggleBreakpointOnCurrentLine();
  return true;
}
