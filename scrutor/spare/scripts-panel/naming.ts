import { Velsor } from '../../foundation/velsor.ts';
import type { SourceEditors } from '../../sources/files/source-editors.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { ScriptsNavigator } from './scripts-navigator.ts';

// The user types the name in the navigator, which comes out for that if it is hidden.

/** One that gets no name is deleted again. */
export function createSnippet(navigator: ScriptsNavigator, editors: SourceEditors): void {
  const model = Velsor.scriptSnippetModel;
  const snippet = model.project().uiSourceCode(model.createScriptSnippet(''))!;
  editors.showLocation(snippet);
  editors.navigatorController.showNavigatorOverlay();
  navigator.rename(snippet, isCommitted => {
    editors.navigatorController.hideNavigatorOverlay();
    if (isCommitted) editors.showLocation(snippet);
    else model.deleteScriptSnippet(snippet.path());
  });
}

/** Beside a pinned navigator the editors stay as they are. */
export function renameFile(navigator: ScriptsNavigator, editors: SourceEditors, file: UISourceCode): void {
  const wasPinned = editors.navigatorController.isNavigatorPinned();
  editors.navigatorController.showNavigatorOverlay();
  navigator.rename(file, isCommitted => {
    if (wasPinned || !isCommitted) return;
    editors.navigatorController.hideNavigatorOverlay();
    editors.showLocation(file);
  });
}
