import { Console, Network, Page, Runtime, Scrutor, Worker } from './domains/core.ts';
import { CSS, DOM, DOMDebugger } from './domains/document.ts';
import { Canvas, Input, LayerTree, Tracing } from './domains/rendering.ts';
import { Debugger, HeapProfiler, Memory, Profiler, Timeline } from './domains/scripts.ts';
import { ApplicationCache, Database, DOMStorage, FileSystem, IndexedDB } from './domains/storage.ts';

/**
 * Everything that the front-end can say to its backend and hear from it, written as it is called:
 *
 * - a command as `(parameters): reply fields`, `?` for what may be left out, `object` for records and lists.
 *   Where the reply begins with `error.data`, the callback receives what the error carries beside its text;
 * - an event as `(parameters)`, in the order in which its dispatcher receives them;
 * - an enumeration as its members with their texts on the wire.
 */
export const registry = {
  Scrutor,
  Network,
  Page,
  Console,
  Runtime,
  Worker,
  DOM,
  CSS,
  DOMDebugger,
  Database,
  IndexedDB,
  DOMStorage,
  ApplicationCache,
  FileSystem,
  Debugger,
  Timeline,
  Profiler,
  HeapProfiler,
  Memory,
  Canvas,
  LayerTree,
  Input,
  Tracing,
};

export type Registry = typeof registry;
export type DomainName = keyof Registry;
