/*
 * Drives the pane through a simulated backend: worker events go in, and rows, opened windows and
 * sent commands are read back. The first test follows two workers and the switch; the second has
 * the backend refuse the switch.
 */
import { expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { TestBackend } from '../../network/testing.ts';
import { WorkerManager } from '../../shell/worker-manager.ts';
import { showPane, takeCommands, textsOf } from './testing.ts';
import { WorkersSidebarPane } from './workers-sidebar-pane.ts';

test('workers are listed while they live, each opens its own window, and the switch reaches the backend', () => {
  const backend = new TestBackend();
  const manager = new WorkerManager();
  const open = vi.spyOn(manager, 'openWorkerScrutor').mockImplementation(() => {});
  const pane = showPane(new WorkersSidebarPane(manager));
  pane.expand();
  for (const workerId of [1, 2]) backend.report('Worker.workerCreated', { workerId, url: 'http://h/w.js' });
  // Both workers have the same address, so the remaining row alone does not tell which one has
  // gone. The click further down does: it must open worker 2.
  backend.report('Worker.workerTerminated', { workerId: 1 });
  expect(textsOf('.dedicated-worker-item')).toEqual(['http://h/w.js']);

  // The document's handler of links would take the click.
  expect(pane.element.querySelector('a')).toBeNull();
  pane.element.querySelector<HTMLElement>('.worker-link')!.click();
  expect(open.mock.calls).toEqual([[2]]);
  manager.dispatchEventToListeners('workers-cleared');
  expect(textsOf('.dedicated-worker-item')).toEqual([]);

  // The first click turns the switch on and the second off, so the commands must carry true and
  // then false, in that order.
  for (let click = 0; click < 2; click++) document.getElementById('pause-workers-checkbox')!.click();
  expect(takeCommands(backend)).toEqual(['setAutoconnectToWorkers true', 'setAutoconnectToWorkers false']);
});

test('the switch goes back when the backend refuses, which is said', () => {
  const backend = new TestBackend();
  Velsor.showErrorMessage = vi.fn();
  showPane(new WorkersSidebarPane(new WorkerManager())).expand();
  const box = document.querySelector<HTMLInputElement>('#pause-workers-checkbox input')!;
  box.click();
  // The box is already checked when the refusal comes. It must fall back to false, the value that
  // the pane starts from.
  backend.refuse('Worker.setAutoconnectToWorkers', 'Busy');
  expect(box.checked).toBe(false);
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(
    'The start of workers could not be changed: Busy',
  );
});
