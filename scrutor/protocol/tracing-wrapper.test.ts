import { expect, test, vi } from 'vitest';
import { ScrutorBackend } from './client.ts';
import { TracingAgent } from './tracing-wrapper.ts';

test('a trace holds what came since its start, and its stop is told once', () => {
  const sent = vi.spyOn(ScrutorBackend, 'sendMessageObjectToBackend').mockReturnValue();
  const methods = () => sent.mock.calls.map(([{ method }]) => method);
  const collect = (...value: object[]) =>
    ScrutorBackend.dispatch({ method: 'Tracing.dataCollected', params: { value } });
  const tracing = new TracingAgent();
  const idle = vi.fn();
  tracing.stop(idle);
  expect(idle).toHaveBeenCalledOnce();
  expect(methods()).toEqual([]);

  collect({ ts: 0 });
  tracing.start('*', '');
  collect({ ts: 1 }, { ts: 2 });
  const replaced = vi.fn();
  const stopped = vi.fn();
  tracing.stop(replaced);
  tracing.stop(stopped);
  collect({ ts: 3 });
  expect(stopped).not.toHaveBeenCalled();
  for (let time = 0; time < 2; time++) ScrutorBackend.dispatch({ method: 'Tracing.tracingComplete' });

  expect(stopped).toHaveBeenCalledOnce();
  expect(replaced).not.toHaveBeenCalled();
  expect(tracing.events()).toEqual([{ ts: 1 }, { ts: 2 }, { ts: 3 }]);
  expect(methods()).toEqual(['Tracing.start', 'Tracing.end', 'Tracing.end']);
});
