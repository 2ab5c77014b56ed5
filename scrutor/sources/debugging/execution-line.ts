import { TextRange } from '../../foundation/text/text-range.ts';
import type { UILocation } from '../../workspace/locations.ts';
import type { StepIntoMarkup } from '../editor/script/step-into-markup.ts';
import { ExecutionMark } from './execution-mark.ts';

/**
 * The line of the selected call frame is brought into view once; from then on the mark moves quietly, until the user
 * asks for something that leads to a new place.
 */
export class ExecutionLine extends ExecutionMark {
  private _wasRevealed = false;

  revealNext(): void {
    this._wasRevealed = false;
  }

  stepIntoMarkup(): StepIntoMarkup | undefined {
    return this._frame?.stepIntoMarkup();
  }

  protected _reveal({ uiSourceCode, lineNumber }: UILocation): void {
    if (this._wasRevealed) return;
    this._wasRevealed = true;
    const frame = this._editors.showFile(uiSourceCode);
    frame.revealLine(lineNumber);
    if (frame.canEditSource()) frame.setSelection(TextRange.createFromLocation(lineNumber, 0));
    frame.focus();
  }
}
