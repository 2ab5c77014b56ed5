import { registry } from '../../scrutor/protocol/registry.ts';
import type { Session } from './session.ts';

export interface Command {
  id: number;
  method: string;
  params: Record<string, unknown>;
}

export type Reply = { result: object } | { error: { code: number; message: string; data?: object } };

/** The front-end takes this code for an ordinary "no" and does not log it. */
export const refusalCode = -32000;

const no = () => ({ result: false });

/** The commands that the phone has something to say to; undefined when it has no such data. */
const answers = new Map<string, (session: Session, params: Command['params']) => object | undefined>([
  ['Page.canScreencast', no],
  ['Worker.canInspectWorkers', no],
  ['Network.canClearBrowserCache', no],
  ['Network.canClearBrowserCookies', no],
  ['Network.getResponseBody', (session, { requestId }) => session.source.body(String(requestId))],
  [
    'Network.corvaneStartSendingConnSnapshots',
    (session, { interval }) => session.connections.start(Number(interval)),
  ],
  ['Network.corvaneStopSendingConnSnapshots', session => session.connections.stop()],
  ['Network.corvaneStartSendingLogs', (session, { interval }) => session.logs.start(Number(interval))],
  ['Network.corvaneStopSendingLogs', session => session.logs.stop()],
]);

/** A yes to these would promise events that never come. */
const recorders = new Set([
  'Timeline.start',
  'Profiler.start',
  'HeapProfiler.takeHeapSnapshot',
  'HeapProfiler.startTrackingHeapObjects',
  'Canvas.enable',
]);

/** Refused though they ask for no data. A proxy has no screen and sends nothing itself, and the user is told of the "no". */
export const refusedCommands = new Set([
  ...recorders,
  'Page.setDeviceMetricsOverride',
  'Network.replayXHR',
  'Network.clearBrowserCache',
  'Network.clearBrowserCookies',
]);

/** Every command that the front-end knows gets its answer, so that nothing in it waits for ever. */
export function answer(session: Session, { method, params }: Command): Reply {
  const signature = signatureOf(method);
  if (signature === undefined) return { error: { code: -32601, message: `'${method}' wasn't found` } };
  const result = answers.get(method)?.(session, params);
  if (result) return { result };
  const hasReplyFields = !signature.endsWith(')');
  return hasReplyFields || refusedCommands.has(method)
    ? { error: { code: refusalCode, message: 'The phone has no such data' } }
    : { result: {} };
}

function signatureOf(method: string): string | undefined {
  const [domain, name] = method.split('.');
  const domains: Record<string, { commands: Record<string, string> }> = registry;
  const commands = Object.hasOwn(domains, domain) ? domains[domain].commands : {};
  return Object.hasOwn(commands, name) ? commands[name] : undefined;
}
