import { FilteredItemSelectionDialog } from '../../grids/find/filtered-item-selection-dialog.ts';
import { SelectionDialogContentProvider } from '../../grids/find/selection-dialog-content-provider.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { createFormatterWorker } from '../../source-view/formatter/script-formatter.ts';
import type {
  FormatterRequest,
  FunctionOutline,
  OutlineChunk,
} from '../../source-view/formatter/worker/messages.ts';
import { Dialog } from '../../ui/dialogs/dialog.ts';
import type { View } from '../../ui/view/view.ts';

/** Both count from zero. */
export type PositionCallback = (line: number, column: number) => void;

/** The functions of a script or page, listed by their lines as a worker finds them. */
export class JavaScriptOutlineDialog extends SelectionDialogContentProvider {
  private readonly _functionItems: FunctionOutline[] = [];
  private _outlineWorker: Worker | undefined;
  private _isDisposed = false;

  constructor(
    contentProvider: ContentProvider,
    private readonly _selectItemCallback: PositionCallback,
  ) {
    super();
    contentProvider.requestContent(content => this._contentAvailable(content));
  }

  /** Ignored while a dialog is open. */
  static show(view: View, contentProvider: ContentProvider, selectItemCallback: PositionCallback): void {
    if (Dialog.currentInstance()) return;
    const provider = new JavaScriptOutlineDialog(contentProvider, selectItemCallback);
    Dialog.show(view.element, new FilteredItemSelectionDialog(provider));
  }

  override itemCount(): number {
    return this._functionItems.length;
  }

  override itemKeyAt(itemIndex: number): string {
    return this._functionItems[itemIndex].name;
  }

  override itemScoreAt(itemIndex: number): number {
    return -this._functionItems[itemIndex].line;
  }

  override renderItem(
    itemIndex: number,
    query: string,
    titleElement: Element,
    subtitleElement: Element,
  ): void {
    const item = this._functionItems[itemIndex];
    titleElement.textContent = item.name + item.arguments;
    this.highlightRanges(titleElement, query);
    subtitleElement.textContent = `:${item.line + 1}`;
  }

  override selectItem(itemIndex: number | undefined): void {
    if (itemIndex === undefined) return;
    const { line, column } = this._functionItems[itemIndex];
    this._selectItemCallback(line, column);
  }

  override dispose(): void {
    this._isDisposed = true;
    this._endWorker();
  }

  private _contentAvailable(content: string | null): void {
    if (!content || this._isDisposed) return;
    const worker = createFormatterWorker();
    worker.onmessage = ({ data }: MessageEvent<OutlineChunk>) => this._didBuildOutlineChunk(data);
    worker.postMessage({ method: 'outline', params: { content } } satisfies FormatterRequest);
    this._outlineWorker = worker;
  }

  private _didBuildOutlineChunk({ chunk, index, total }: OutlineChunk): void {
    for (const item of chunk) this._functionItems.push(item);
    if (index === total) this._endWorker();
    this.refresh();
  }

  private _endWorker(): void {
    this._outlineWorker?.terminate();
    this._outlineWorker = undefined;
  }
}
