import { ScrutorBackend } from './client.ts';
import { type DomainName, registry } from './registry.ts';
import type { Registration } from './schema.ts';
import type { Agent, Dispatcher } from './signatures.ts';

/**
 * One agent for each domain: `PageAgent.navigate(url)` sends a command, `PageAgent.ResourceType.Document` is a
 * text of the protocol. One binder for each domain: `registerPageDispatcher(…)` names the receiver of its events.
 */
ScrutorBackend.register(registrations());

export const ScrutorAgent = agent('Scrutor');
export const NetworkAgent = agent('Network');
export const PageAgent = agent('Page');
export const ConsoleAgent = agent('Console');
export const RuntimeAgent = agent('Runtime');
export const WorkerAgent = agent('Worker');
export const DOMAgent = agent('DOM');
export const CSSAgent = agent('CSS');
export const DOMDebuggerAgent = agent('DOMDebugger');
export const DatabaseAgent = agent('Database');
export const IndexedDBAgent = agent('IndexedDB');
export const DOMStorageAgent = agent('DOMStorage');
export const ApplicationCacheAgent = agent('ApplicationCache');
export const FileSystemAgent = agent('FileSystem');
export const DebuggerAgent = agent('Debugger');
export const TimelineAgent = agent('Timeline');
export const ProfilerAgent = agent('Profiler');
export const HeapProfilerAgent = agent('HeapProfiler');
export const MemoryAgent = agent('Memory');
export const CanvasAgent = agent('Canvas');
export const LayerTreeAgent = agent('LayerTree');
export const InputAgent = agent('Input');
export const TracingAgent = agent('Tracing');

export const registerScrutorDispatcher = binder('Scrutor');
export const registerNetworkDispatcher = binder('Network');
export const registerPageDispatcher = binder('Page');
export const registerConsoleDispatcher = binder('Console');
export const registerRuntimeDispatcher = binder('Runtime');
export const registerWorkerDispatcher = binder('Worker');
export const registerDOMDispatcher = binder('DOM');
export const registerCSSDispatcher = binder('CSS');
export const registerDOMDebuggerDispatcher = binder('DOMDebugger');
export const registerDatabaseDispatcher = binder('Database');
export const registerIndexedDBDispatcher = binder('IndexedDB');
export const registerDOMStorageDispatcher = binder('DOMStorage');
export const registerApplicationCacheDispatcher = binder('ApplicationCache');
export const registerFileSystemDispatcher = binder('FileSystem');
export const registerDebuggerDispatcher = binder('Debugger');
export const registerTimelineDispatcher = binder('Timeline');
export const registerProfilerDispatcher = binder('Profiler');
export const registerHeapProfilerDispatcher = binder('HeapProfiler');
export const registerMemoryDispatcher = binder('Memory');
export const registerCanvasDispatcher = binder('Canvas');
export const registerLayerTreeDispatcher = binder('LayerTree');
export const registerInputDispatcher = binder('Input');
export const registerTracingDispatcher = binder('Tracing');

function agent<Domain extends DomainName>(domain: Domain): Agent<Domain> {
  return ScrutorBackend.agent(domain) as unknown as Agent<Domain>;
}

function binder<Domain extends DomainName>(domain: Domain) {
  return (dispatcher: Dispatcher<Domain>) => ScrutorBackend.registerDomainDispatcher(domain, dispatcher);
}

function* registrations(): Generator<Registration> {
  for (const [domain, { commands, events, enumerations }] of Object.entries(registry)) {
    for (const [name, members] of Object.entries(enumerations)) {
      yield { kind: 'enumeration', domain, name, members };
    }
    for (const [name, signature] of Object.entries(commands)) {
      const [parameters, reply] = parse(signature);
      const errorData = reply[0] === 'error.data';
      yield {
        kind: 'command',
        domain,
        name,
        parameters: parameters.map(parameter),
        reply: errorData ? reply.slice(1) : reply,
        errorData,
      };
    }
    for (const [name, signature] of Object.entries(events)) {
      yield { kind: 'event', domain, name, parameters: parse(signature)[0] };
    }
  }
}

/** `(a, b): c` gives the two lists. */
function parse(signature: string): [string[], string[]] {
  const [parameters, reply = ''] = signature.slice(1).split(')');
  return [list(parameters), list(reply.slice(1))];
}

function list(text: string): string[] {
  return text ? text.split(',').map(entry => entry.trim()) : [];
}

function parameter(entry: string) {
  const [name, type] = entry.split(': ');
  return { name: name.replace('?', ''), type, optional: name.endsWith('?') };
}
