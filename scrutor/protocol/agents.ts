/*
 * Importing this module fills the shared `ScrutorBackend` with what `registrationsOf` yields for
 * the registry; the agents and binders are typed handles on that one client. An agent is the very
 * record the client keeps for its domain, so its commands share the client's ids and its list of
 * pending replies. In the other direction, a binder hands a receiver to the same client, which
 * calls it when an event of the domain arrives.
 */
import { ScrutorBackend } from './client.ts';
import { registrationsOf } from './registrations.ts';
import { type DomainName, registry } from './registry.ts';
import type { Agent, Dispatcher } from './signatures.ts';

/**
 * One agent for each domain: `PageAgent.navigate(url)` sends a command, `PageAgent.ResourceType.Document` is a
 * text of the protocol. One binder for each domain: `registerPageDispatcher(…)` names the receiver of its events.
 */
ScrutorBackend.register(registrationsOf(registry));

/**
 * The text is also the first half of the method on the wire: `PageAgent.reload()` goes out as
 * "Page.reload".
 */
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

/**
 * Loading the module binds nobody. Until the returned function is called, the client logs an event
 * of that domain as undeliverable.
 */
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

/**
 * This has to stay a function declaration: those are hoisted, and the constants above call it
 * while the module is still loading.
 */
function agent<Domain extends DomainName>(domain: Domain): Agent<Domain> {
  // The compiler does not check this cast, so the types hold only as far as they agree with the
  // registrations. At run time the client still compares positional values by `typeof`.
  return ScrutorBackend.agent(domain) as unknown as Agent<Domain>;
}

function binder<Domain extends DomainName>(domain: Domain) {
  return (dispatcher: Dispatcher<Domain>) => ScrutorBackend.registerDomainDispatcher(domain, dispatcher);
}
