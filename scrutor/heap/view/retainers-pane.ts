import { createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { Preferences } from '../../foundation/settings/preferences.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { installDragHandle } from '../../ui/input/dragging.ts';
import { View } from '../../ui/view/view.ts';
import { HeapSnapshotRetainmentDataGrid } from './grids/containment-data-grid.ts';

/** The retainers' grid at the bottom of a heap view, below a handle that sets its height. */
export class RetainersPane {
  readonly grid = new HeapSnapshotRetainmentDataGrid();
  private readonly _view = new View();
  /** In px. Until the handle is dragged, the style sheet gives the pane its share. */
  private _height: number | undefined;
  private _previousDragPosition = 0;

  /** Goes to the end of the owner's element. */
  constructor(private readonly _owner: View) {
    const handle = createElementWithClass('div', 'retainers-view-header');
    handle.textContent = UIString('Retainers');
    installDragHandle(
      handle,
      event => this._startDragging(event),
      event => this._drag(event),
      consume,
      'row-resize',
    );
    _owner.element.append(handle);
    this._view.element.classList.add('retaining-paths-view', 'vbox');
    this._view.show(_owner.element);
    this.grid.show(this._view.element);
  }

  /** Leaves some room to both grids, whatever the owner's height is now. */
  applyHeight(): void {
    if (this._height === undefined) return;
    const least = Preferences.minConsoleHeight;
    const height = constrain(this._height, least, this._owner.element.clientHeight - least);
    this._view.element.style.height = `${height}px`;
  }

  private _startDragging(event: PointerEvent): boolean {
    this._previousDragPosition = event.pageY;
    return this._owner.isShowing();
  }

  private _drag(event: PointerEvent): void {
    this._height = this._view.element.clientHeight + this._previousDragPosition - event.pageY;
    this._previousDragPosition = event.pageY;
    this._owner.doResize();
    consume(event, true);
  }
}
