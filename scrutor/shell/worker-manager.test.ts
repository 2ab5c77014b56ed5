import { expect, onTestFinished, test, vi } from 'vitest';
import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { WorkerManager, workerFrontendAddress } from './worker-manager.ts';

test.each([
  ['http://p/s.html', false, 'http://p/s.html?dedicatedWorkerId=3'],
  ['http://p/s.html#F', true, 'http://p/s.html?dedicatedWorkerId=3&workerPaused=true#F'],
  ['http://p/s.html?docked=true&can_dock=true&ws=A#F', false, 'http://p/s.html?ws=A&dedicatedWorkerId=3#F'],
])("the worker's window for %s, paused %s, opens at %s", (address, isPaused, expected) => {
  expect(workerFrontendAddress(address, 3, isPaused)).toBe(expected);
});

test('a worker without an id is dropped, and an address of any kind becomes a text', () => {
  const added: unknown[] = [];
  new WorkerManager().addEventListener('worker-added', ({ data }) => added.push(data));
  const hostile = { toString: 0 };
  for (const params of [{}, { workerId: hostile, scrutorConnected: true }, { workerId: 3, url: hostile }])
    ScrutorBackend.dispatch({ method: 'Worker.workerCreated', params });
  expect(added).toEqual([{ workerId: 3, url: '{"toString":0}', scrutorConnected: false }]);
});

test("a reply without the worker's address leaves the title as it is", () => {
  const send = vi.spyOn(ScrutorBackend, 'sendMessageObjectToBackend');
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  queryParamsObject.dedicatedWorkerId = '3';
  onTestFinished(() => {
    delete queryParamsObject.dedicatedWorkerId;
    vi.restoreAllMocks();
  });
  const { title } = document;
  for (const result of [{}, { result: { value: { toString: 0 } } }]) {
    WorkerManager.loadCompleted();
    ScrutorBackend.dispatch({ id: send.mock.lastCall![0].id, result });
  }
  expect(document.title).toBe(title);
  expect(logged).toHaveBeenCalledTimes(2);
});
