import { ExecutionLine } from '../../sources/debugging/execution-line.ts';
import type { UILocation } from '../../workspace/locations.ts';

/** Takes the user wherever the mark goes, and leaves the caret where it is. */
export class ScriptsExecutionLine extends ExecutionLine {
  protected override _reveal({ uiSourceCode, lineNumber }: UILocation): void {
    const editors = this._editors;
    // The first key typed into a running script moves the mark to the debugger's copy; the user stays with the text.
    if (editors.currentFile?.scriptFile()?.isDivergingFromVM()) return;
    if (editors.prettyPrint.button.toggled && !uiSourceCode.formatted()) uiSourceCode.setFormatted(true);
    const frame = editors.showFile(uiSourceCode);
    frame.revealLine(lineNumber);
    frame.focus();
  }
}
