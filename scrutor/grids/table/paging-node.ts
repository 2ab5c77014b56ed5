import { enableStyleClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGridNode } from './data-grid-node.ts';

/** Asked to show the children from the start position up to the end position, which is not included. */
export type ShowRange = (startPosition: number, endPosition: number) => void;

/** Stands for a range of children that are not shown yet, with buttons that ask for them. */
export class ShowMoreDataGridNode extends DataGridNode {
  readonly showNext: HTMLButtonElement;
  readonly showAll: HTMLButtonElement;
  readonly showLast: HTMLButtonElement;

  constructor(
    callback: ShowRange,
    private _startPosition: number,
    private _endPosition: number,
    private readonly _chunkSize: number,
  ) {
    super();
    const { _chunkSize: chunk } = this;
    this.showNext = createButton(UIString('Show next %d', chunk), () =>
      callback(this._startPosition, this._startPosition + chunk),
    );
    this.showAll = createButton('', () => callback(this._startPosition, this._endPosition));
    this.showLast = createButton(UIString('Show last %d', chunk), () =>
      callback(this._endPosition - chunk, this._endPosition),
    );
    this.selectable = false;
    this._updateButtons();
  }

  setStartPosition(from: number): void {
    this._startPosition = from;
    this._updateButtons();
  }

  setEndPosition(to: number): void {
    this._endPosition = to;
    this._updateButtons();
  }

  /** Whether the next key would press one of the buttons. */
  hasFocus(): boolean {
    return [this.showNext, this.showAll, this.showLast].some(button => button === document.activeElement);
  }

  private _updateButtons(): void {
    const count = this._endPosition - this._startPosition;
    enableStyleClass(this.showNext, 'hidden', count <= this._chunkSize);
    enableStyleClass(this.showLast, 'hidden', count <= this._chunkSize);
    this.showAll.textContent = UIString('Show all %d', count);
  }

  override get ownHeight(): number {
    return 32;
  }

  override get nodeHeight(): number {
    return this.ownHeight;
  }

  override createCells(element: HTMLTableRowElement): void {
    const [first, ...others] = this.dataGrid!.columns.keys();
    const cell = element.appendChild(this.createTD(first));
    cell.classList.add('paging-cell');
    if (this.leftPadding) cell.style.paddingLeft = `${this.leftPadding}px`;
    cell.append(this.showNext, this.showAll, this.showLast);
    for (const identifier of others) element.appendChild(this.createTD(identifier));
  }

  /** The mark of a gap. */
  override cellsToCopy(): string[] {
    return ['…'];
  }

  /** For owners that dispose every row of a subtree. */
  dispose(): void {}
}

function createButton(label: string, onClick: () => void): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = label;
  button.addEventListener('click', onClick);
  return button;
}
