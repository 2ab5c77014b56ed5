/*
 * Checks the window's address, the events for new workers, the life of a connection and the
 * reading of the title. Backend traffic is faked at both ends: `ScrutorBackend.dispatch` plays
 * what arrives, and a spy on `sendMessageObjectToBackend` records what leaves. An iframe's window
 * stands in for the one a worker would get.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { WorkerManager, workerFrontendAddress } from './worker-manager.ts';

// In the last row the worker's parameters are joined on first, so each docking parameter is
// followed by an `&` and is cut out together with it, which leaves `ws=A`. The fragment stays at
// the end.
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
  // The first two have no numeric id and raise no event. The third passes: its url becomes JSON
  // text, and the absent flag becomes false.
  for (const params of [{}, { workerId: hostile, scrutorConnected: true }, { workerId: 3, url: hostile }])
    ScrutorBackend.dispatch({ method: 'Worker.workerCreated', params });
  expect(added).toEqual([{ workerId: 3, url: '{"toString":0}', scrutorConnected: false }]);
});

test('a worker is let go with its window, and connected again only when that is loaded anew', () => {
  const frame = document.createElement('iframe');
  frame.srcdoc = 'The window of the worker';
  document.body.append(frame);
  const opened = frame.contentWindow!;
  vi.spyOn(window, 'open').mockReturnValue(opened);
  const send = vi.spyOn(ScrutorBackend, 'sendMessageObjectToBackend').mockReturnValue();
  onTestFinished(() => {
    frame.remove();
    vi.restoreAllMocks();
  });
  new WorkerManager().openWorkerScrutor(3);
  const post = (id: number) => {
    const data = { workerId: '3', command: 'sendMessageToBackend', message: { id, method: 'Page.enable' } };
    window.dispatchEvent(new MessageEvent('message', { data, source: opened, origin: location.origin }));
  };
  post(1);
  post(2);
  const leaving = new Event('pagehide');
  // The closing handler reads the address from the event's target. Any address but `about:blank`
  // means a loaded front-end has gone, so it disconnects at once instead of after its delay.
  Object.defineProperty(leaving, 'target', { value: { location: { href: location.href } } });
  opened.dispatchEvent(leaving);
  // This comes after the disconnection with an id other than 1, so it is dropped.
  post(3);
  const sent = () => send.mock.calls.map(([{ method }]) => method.replace('Worker.', ''));
  const untilClosed = [
    'connectToWorker',
    'sendMessageToWorker',
    'sendMessageToWorker',
    'disconnectFromWorker',
  ];
  expect(sent()).toEqual(untilClosed);
  // Id 1 marks a freshly loaded front-end, which connects the worker again before its message is
  // passed on.
  post(1);
  expect(sent()).toEqual([...untilClosed, 'connectToWorker', 'sendMessageToWorker']);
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
  // One reply has no result at all, the other a value that is not a string; each must log one
  // error.
  for (const result of [{}, { result: { value: { toString: 0 } } }]) {
    WorkerManager.loadCompleted();
    ScrutorBackend.dispatch({ id: send.mock.lastCall![0].id, result });
  }
  expect(document.title).toBe(title);
  expect(logged).toHaveBeenCalledTimes(2);
});
