/*
 * Creates the panes for the debugger's sidebar and hands them over as one object with a name for
 * each. The sidebar picks some of them by name and adds the others by going through the object's
 * values. Everything is made anew on each call except for what the panes share, such as the
 * breakpoint manager.
 */
import { Capabilities } from '../../foundation/settings/preferences.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isWorkerFrontend } from '../../host/worker-frontend.ts';
import { domBreakpointsSidebarPane } from '../../nodes/dom-breakpoints/dom-breakpoints-sidebar-pane.ts';
import { WorkerAgent } from '../../protocol/agents.ts';
import type { View } from '../../ui/view/view.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { EventListenerBreakpointsSidebarPane } from '../panes/breakpoints/event-listener-breakpoints-sidebar-pane.ts';
import { JavaScriptBreakpointsSidebarPane } from '../panes/breakpoints/javascript-breakpoints-sidebar-pane.ts';
import { XHRBreakpointsSidebarPane } from '../panes/breakpoints/xhr-breakpoints-sidebar-pane.ts';
import { CallStackSidebarPane } from '../panes/call-stack-sidebar-pane.ts';
import { ScopeChainSidebarPane } from '../panes/values/scope-chain-sidebar-pane.ts';
import { WatchExpressionsSidebarPane } from '../panes/values/watch-expressions-sidebar-pane.ts';
import { WorkersSidebarPane } from '../panes/workers-sidebar-pane.ts';

/**
 * Derived from the function, so a pane added there appears in the type by itself.
 */
export type DebuggerPanes = ReturnType<typeof createDebuggerPanes>;

/** The panes of the debugger's sidebar, in their order. */
export function createDebuggerPanes(
  panel: Pick<View, 'isShowing'>,
  showLine: (uiSourceCode: UISourceCode, lineNumber: number) => void,
) {
  // The order of the keys is the order on screen, because the sidebar reads them with
  // Object.values. Moving a key moves its pane.
  return {
    watchExpressions: new WatchExpressionsSidebarPane(),
    callstack: new CallStackSidebarPane(),
    scopechain: new ScopeChainSidebarPane(),
    jsBreakpoints: new JavaScriptBreakpointsSidebarPane(Velsor.breakpointManager, showLine),
    domBreakpoints: domBreakpointsSidebarPane().createProxy(panel),
    xhrBreakpoints: new XHRBreakpointsSidebarPane(),
    eventListenerBreakpoints: new EventListenerBreakpointsSidebarPane(),
    workerList: createWorkersPane(),
  };
}

/**
 * Answers undefined if workers cannot be inspected, if this frontend itself belongs to a worker,
 * or if there is no worker manager. The key then still exists in the result, so whoever goes
 * through the panes must skip the empty value.
 */
function createWorkersPane(): WorkersSidebarPane | undefined {
  if (!Capabilities.canInspectWorkers || isWorkerFrontend() || !Velsor.workerManager) return undefined;
  // Reached only after the checks, so the backend is not asked for workers that no pane would
  // show.
  WorkerAgent.enable();
  return new WorkersSidebarPane(Velsor.workerManager);
}
