/*
 * Fills an outline with the functions that a worker finds in a script. Content is requested on
 * construction, then posted to a new worker, whose chunks are added to the list as they come. The
 * worker is ended by the last chunk or by closing the dialog, whichever is first.
 */
import { createFormatterWorker } from '../../source-view/formatter/script-formatter.ts';
import type { FormatterRequest, OutlineChunk } from '../../source-view/formatter/worker/messages.ts';
import type { View } from '../../ui/view/view.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { OutlineDialog, type PositionCallback } from './outline-dialog.ts';

/** The functions of a script or page, listed by their lines in the text that is shown, as a worker finds them. */
export class JavaScriptOutlineDialog extends OutlineDialog {
  private _outlineWorker: Worker | undefined;
  private _isDisposed = false;

  constructor(uiSourceCode: UISourceCode, selectItemCallback: PositionCallback) {
    super(selectItemCallback);
    // Whether there are unsaved edits is asked when the content arrives, not when it is requested;
    // if so, they are outlined instead.
    uiSourceCode.requestContent(content =>
      this._contentAvailable(uiSourceCode.isDirty() ? uiSourceCode.workingCopy() : content),
    );
  }

  static show(view: View, uiSourceCode: UISourceCode, selectItemCallback: PositionCallback): void {
    OutlineDialog._show(view, () => new JavaScriptOutlineDialog(uiSourceCode, selectItemCallback));
  }

  override dispose(): void {
    this._isDisposed = true;
    this._endWorker();
  }

  private _contentAvailable(content: string | null): void {
    // After dispose nobody would end a worker started here. Empty or null content starts none
    // either.
    if (!content || this._isDisposed) return;
    const worker = createFormatterWorker();
    worker.onmessage = ({ data }: MessageEvent<OutlineChunk>) => this._didBuildOutlineChunk(data);
    worker.postMessage({ method: 'outline', params: { content } } satisfies FormatterRequest);
    this._outlineWorker = worker;
  }

  private _didBuildOutlineChunk({ chunk, index, total }: OutlineChunk): void {
    // The last chunk carries an index equal to the total. Its items are already in hand, so the
    // worker can end before they are added.
    if (index === total) this._endWorker();
    this._addItems(chunk);
  }

  private _endWorker(): void {
    this._outlineWorker?.terminate();
    this._outlineWorker = undefined;
  }
}
