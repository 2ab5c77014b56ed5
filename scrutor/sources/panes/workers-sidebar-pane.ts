/*
 * Keeps a list of the page's workers in step with the worker manager and offers a switch that has
 * new workers pause. Manager events add and remove rows through a map from worker id to row, which
 * is the only record of what is listed. A click on a row hands its id back to the manager. The
 * switch works apart from the list: it sends its state to the backend and is set back when that is
 * refused.
 */
import { createChild, createElementWithClass, setTextAndTitle } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { Wishes } from '../../foundation/wishes.ts';
import { WorkerAgent } from '../../protocol/agents.ts';
import type { WorkerDescription, WorkerManager } from '../../shell/worker-manager.ts';
import { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import { Checkbox } from '../../ui/widgets/checkbox.ts';
import './workers-sidebar-pane.css';

/** The dedicated workers of the page; a click on one opens a front-end for it. */
export class WorkersSidebarPane extends SidebarPane {
  private readonly _workerListElement = createElementWithClass('ol', 'properties-tree sidebar-label');
  private readonly _idToWorkerItem = new Map<number, HTMLElement>();

  constructor(private readonly _workerManager: WorkerManager) {
    super(UIString('Workers'));
    this.bodyElement.classList.add('workers-pane');
    this.bodyElement.append(createAutoconnectCheckbox().element);
    const note = createChild(this.bodyElement, 'div', 'sidebar-label');
    note.id = 'shared-workers-list';
    note.textContent = UIString('Shared workers can be inspected in the Task Manager');
    createChild(this.bodyElement, 'div', 'sidebar-separator').textContent =
      UIString('Dedicated worker scrutors');
    this._workerListElement.tabIndex = 0;
    this.bodyElement.append(this._workerListElement);

    _workerManager.addEventListener('worker-added', ({ data }) => this._addWorker(data));
    _workerManager.addEventListener('worker-removed', ({ data }) => this._removeWorker(data));
    _workerManager.addEventListener('workers-cleared', () => {
      // Removing entries during the loop is fine: a Map's iterator goes on correctly when the
      // current key is deleted.
      for (const workerId of this._idToWorkerItem.keys()) this._removeWorker(workerId);
    });
  }

  private _addWorker({ workerId, url }: WorkerDescription): void {
    // An id that is reported twice replaces its row. Without this the map would forget the first
    // row, and nothing could remove it any more.
    this._removeWorker(workerId);
    const item = createChild(this._workerListElement, 'div', 'dedicated-worker-item');
    // No anchor: the document takes every click on one, and would open the worker's address.
    const link = createChild(item, 'button', 'worker-link');
    link.type = 'button';
    setTextAndTitle(link, url);
    link.addEventListener('click', () => this._workerManager.openWorkerScrutor(workerId));
    this._idToWorkerItem.set(workerId, item);
  }

  private _removeWorker(workerId: number): void {
    // An id that is not listed changes nothing, which _addWorker relies on for new workers.
    this._idToWorkerItem.get(workerId)?.remove();
    this._idToWorkerItem.delete(workerId);
  }
}

/** Neither stored nor read from the backend: every front-end begins with it off. */
function createAutoconnectCheckbox(): Checkbox {
  const checkbox = new Checkbox(
    UIString('Pause on start'),
    'sidebar-label',
    UIString(
      'Automatically attach to new workers and pause them. Enabling this option will force opening scrutor for all new workers.',
    ),
  );
  checkbox.element.id = 'pause-workers-checkbox';
  // Starts with false to agree with the unchecked box; it is the state to return to if the very
  // first request is refused.
  const wishes = new Wishes(false);
  // Sets the box to the state that holds, which may differ from the one clicked. A message appears
  // only if there is a refusal text.
  const takeBack = (granted: boolean, refusal: string | null) => {
    checkbox.checked = granted;
    if (refusal) Velsor.showErrorMessage(UIString('The start of workers could not be changed: %s', refusal));
  };
  checkbox.addEventListener(() =>
    WorkerAgent.setAutoconnectToWorkers(checkbox.checked, wishes.callback(checkbox.checked, takeBack)),
  );
  return checkbox;
}
