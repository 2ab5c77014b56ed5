import { expect, test } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import { startModels } from './testing.ts';

test('a navigation keeps what the new document has asked for, as a page load', () => {
  const backend = startModels();
  const send = (requestId: string, loaderId: string) =>
    backend.report('Network.requestWillBeSent', {
      requestId,
      loaderId,
      timestamp: 5,
      request: { url: `http://h/${requestId}` },
    });
  const navigate = (loaderId: string) =>
    backend.report('Page.frameNavigated', { frame: { id: 'f', loaderId } });
  const ids = () => Velsor.networkLog.requests.map(request => request.requestId);

  backend.answer('Page.getResourceTree', {
    frameTree: { frame: { id: 'f', loaderId: 'old', url: 'http://h/' } },
  });
  for (const id of ['1', '2']) send(id, 'old');
  backend.report('Page.loadEventFired', { timestamp: 6 });
  const [old] = Velsor.networkLog.requests;
  expect(Velsor.networkLog.pageLoadForRequest(old)).toBeUndefined();
  for (const id of ['3', '4']) send(id, 'new');
  navigate('new');
  send('5', 'new');
  backend.report('Page.domContentEventFired', { timestamp: 7 });
  backend.report('Page.loadEventFired', { timestamp: 8 });

  expect(ids()).toEqual(['3', '4', '5']);
  expect(Velsor.networkLog.requestForId('1')).toBeUndefined();
  const known = ['1', '3'].map(name => Velsor.networkLog.requestForURL(`http://h/${name}`)?.requestId);
  expect(known).toEqual([undefined, '3']);
  const loads = Velsor.networkLog.requests.map(request => Velsor.networkLog.pageLoadForRequest(request));
  expect(new Set(loads).size).toBe(1);
  expect(loads[0]).toMatchObject({ url: 'http://h/3', startTime: 5, contentLoadTime: 7, loadTime: 8 });

  navigate('empty');
  send('6', 'empty');
  expect(Velsor.networkLog.pageLoadForRequest(Velsor.networkLog.requests[0])).toBeUndefined();
  navigate('empty');
  const next = Velsor.networkLog.pageLoadForRequest(Velsor.networkLog.requests[0]);
  expect(next!.id).toBe(loads[0]!.id + 1);
});
