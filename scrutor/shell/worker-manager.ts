import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { isDedicatedWorkerFrontend, isWorkerFrontend } from '../host/worker-frontend.ts';
import { DebuggerAgent, RuntimeAgent, registerWorkerDispatcher, WorkerAgent } from '../protocol/agents.ts';
import { type CommandMessage, ScrutorBackend } from '../protocol/client.ts';
import { incompleteReply, numberOf, recordOf, textOf } from '../protocol/foreign.ts';
import { HelpScreenUntilReload } from '../ui/dialogs/help-screen.ts';
import { RemoteDebuggingTerminatedScreen } from '../ui/dialogs/termination-screen.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Absent in the front-end of a dedicated worker. */
    workerManager?: WorkerManager;
  }
}

export interface WorkerDescription {
  workerId: number;
  url: string;
  /** Whether the worker waits at its start for its front-end, which has been opened. */
  scrutorConnected: boolean;
}

export interface WorkerManagerEvents {
  'worker-added': WorkerDescription;
  'worker-removed': number;
  'workers-cleared': undefined;
}

/** What a worker's window posts to the window that opened it. */
interface WorkerWindowMessage {
  workerId: string;
  command: 'sendMessageToBackend';
  message: CommandMessage;
}

/** The one message to a worker's window that does not come from its worker; all others are passed on bare. */
interface ConnectionClosedMessage {
  command: 'connectionClosed';
  reason: string;
}

/** In ms. A window counts as closed only some time after its document has gone. */
const closingTime = 1000;

/** Of a front-end that has just been loaded. */
const firstCommandId = 1;

/** Keeps the front-end windows of the page's workers and carries their messages. */
export class WorkerManager extends VelsorObject<WorkerManagerEvents> {
  static readonly Events = {
    WorkerAdded: 'worker-added',
    WorkerRemoved: 'worker-removed',
    WorkersCleared: 'workers-cleared',
  } as const;

  /** A closed window stays here until its worker gets another. */
  private readonly _workerIdToWindow = new Map<number, Window>();
  private readonly _connectedWorkers = new Set<number>();
  /** They stand at their start until a front-end lets them run. */
  private readonly _waitingWorkers = new Set<number>();
  /** Set once the backend can no longer be reached. */
  private _closedReason: string | undefined;
  /** Set when this page goes: its workers' windows have then been dealt with. */
  private _ignoreWorkerScrutorClosing = false;

  /** Before the first command is sent. */
  static loaded(): void {
    if (isDedicatedWorkerFrontend()) connectThroughOpener(queryParamsObject.dedicatedWorkerId!);
    else Velsor.workerManager = new WorkerManager();
  }

  /** When everything else has been created. */
  static loadCompleted(): void {
    if (queryParamsObject.workerPaused) {
      // The worker is held before its first statement: it runs on and stops there.
      DebuggerAgent.pause();
      RuntimeAgent.run(showWorkerTitle);
      // A reload of this window must not stop it again.
      delete queryParamsObject.workerPaused;
      history.replaceState(null, '', location.href.replace('&workerPaused=true', ''));
    } else if (isWorkerFrontend()) {
      showWorkerTitle();
    }
    const manager = Velsor.workerManager;
    if (manager) {
      Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', manager._mainFrameNavigated, manager);
    }
  }

  constructor() {
    super();
    registerWorkerDispatcher({
      workerCreated: (workerId: unknown, url: unknown, scrutorConnected: unknown) => {
        if (typeof workerId !== 'number') return;
        this._workerCreated({ workerId, url: textOf(url), scrutorConnected: Boolean(scrutorConnected) });
      },
      workerTerminated: (workerId: unknown) => {
        if (typeof workerId !== 'number') return;
        this._waitingWorkers.delete(workerId);
        this.closeWorkerScrutor(workerId);
        this.dispatchEventToListeners('worker-removed', workerId);
      },
      dispatchMessageFromWorker: (workerId: unknown, message: unknown) =>
        this._workerIdToWindow.get(numberOf(workerId, 0))?.postMessage(message, location.origin),
      disconnectedFromWorker: () => new WorkerTerminatedScreen().showModal(),
    });
    window.addEventListener('message', event => this._receiveMessage(event), true);
    window.addEventListener('pagehide', () => this._pageScrutorClosing(), true);
  }

  /** Shows the worker's front-end, in a new window unless it has one. */
  openWorkerScrutor(workerId: number): void {
    const existing = this._workerIdToWindow.get(workerId);
    if (existing && !existing.closed) existing.focus();
    else if (this._openScrutorWindow(workerId)) this._connect(workerId);
    else {
      Velsor.showErrorMessage(
        UIString("The browser has blocked the worker's window. Allow pop-ups for this page, then try again."),
      );
    }
  }

  closeWorkerScrutor(workerId: number): void {
    this._workerIdToWindow.get(workerId)?.close();
  }

  /** The workers' windows have no other way to learn it. */
  connectionClosed(reason: string): void {
    this._closedReason = reason;
    for (const opened of this._workerIdToWindow.values()) postConnectionClosed(opened, reason);
  }

  private _workerCreated(worker: WorkerDescription): void {
    if (worker.scrutorConnected) this._workerStopped(worker);
    this.dispatchEventToListeners('worker-added', worker);
  }

  /** The backend has connected it already. Browsers block a window that no click has asked for, as a rule. */
  private _workerStopped({ workerId, url }: WorkerDescription): void {
    this._connectedWorkers.add(workerId);
    this._waitingWorkers.add(workerId);
    if (this._openScrutorWindow(workerId)) return;
    Velsor.showErrorMessage(
      UIString(
        'The worker %s waits at its start, since the browser has blocked its window. Click it under Workers in the Sources panel to let it run.',
        url,
      ),
    );
  }

  private _connect(workerId: number): void {
    if (this._connectedWorkers.has(workerId)) return;
    this._connectedWorkers.add(workerId);
    WorkerAgent.connectToWorker(workerId);
  }

  private _disconnect(workerId: number): void {
    if (this._connectedWorkers.delete(workerId)) WorkerAgent.disconnectFromWorker(workerId);
  }

  /** Whether the browser let the window open. */
  private _openScrutorWindow(workerId: number): boolean {
    const size = `width=${settings.workerScrutorWidth.get()},height=${settings.workerScrutorHeight.get()}`;
    // Not through the common way of opening links: the window talks to its opener.
    const opened = window.open(
      workerFrontendAddress(location.href, workerId, this._waitingWorkers.has(workerId)),
      '',
      `location=0,${size}`,
    );
    if (!opened) return false;
    this._workerIdToWindow.set(workerId, opened);
    this._listenTo(opened, workerId);
    return true;
  }

  /** Lasts until the window is loaded again. */
  private _listenTo(opened: Window, workerId: number): void {
    opened.addEventListener('resize', () => this._onWorkerScrutorResize(opened));
    opened.addEventListener('pagehide', event => this._workerScrutorClosing(workerId, event), true);
  }

  private _onWorkerScrutorResize({ innerWidth, innerHeight }: Window): void {
    if (innerWidth) settings.workerScrutorWidth.set(innerWidth);
    if (innerHeight) settings.workerScrutorHeight.set(innerHeight);
  }

  private _workerScrutorClosing(workerId: number, event: Event): void {
    if (this._ignoreWorkerScrutorClosing) return;
    if ((event.target as Document).location.href !== 'about:blank') {
      this._disconnect(workerId);
      return;
    }
    // A new window starts with an empty document, which goes when the front-end arrives, or with the window.
    const opened = this._workerIdToWindow.get(workerId);
    setTimeout(() => {
      if (opened?.closed && opened === this._workerIdToWindow.get(workerId)) this._disconnect(workerId);
    }, closingTime);
  }

  private _pageScrutorClosing(): void {
    this._ignoreWorkerScrutorClosing = true;
    for (const opened of this._workerIdToWindow.values()) opened.close();
    for (const workerId of this._connectedWorkers) this._disconnect(workerId);
  }

  private _mainFrameNavigated(): void {
    this._waitingWorkers.clear();
    for (const workerId of this._workerIdToWindow.keys()) this.closeWorkerScrutor(workerId);
    this.dispatchEventToListeners('workers-cleared');
  }

  private _receiveMessage({ data, source, origin }: MessageEvent<WorkerWindowMessage | null>): void {
    if (origin !== location.origin || data?.command !== 'sendMessageToBackend') return;
    const workerId = Number.parseInt(data.workerId, 10);
    const opened = this._workerIdToWindow.get(workerId);
    if (!opened || source !== opened) return;
    if (this._closedReason !== undefined) {
      postConnectionClosed(opened, this._closedReason);
      return;
    }
    if (!this._connectedWorkers.has(workerId)) {
      // What the window has sent right before it was closed comes afterwards, and must not connect the worker again.
      if (data.message.id !== firstCommandId) return;
      // It has been loaded again.
      this._listenTo(opened, workerId);
      this._connect(workerId);
    }
    if (data.message.method === 'Runtime.run') this._waitingWorkers.delete(workerId);
    WorkerAgent.sendMessageToWorker(workerId, data.message);
  }
}

/** The worker has gone; the screen goes when it is back. */
class WorkerTerminatedScreen extends HelpScreenUntilReload {
  constructor() {
    super(
      UIString('Inspected worker terminated'),
      UIString('Inspected worker has terminated. Once it restarts we will attach to it automatically.'),
    );
  }
}

/** This page's address with the worker's parameters, and without those that dock the page. */
export function workerFrontendAddress(href: string, workerId: number, workerIsPaused: boolean): string {
  const { search, hash } = new URL(href);
  const address = hash ? href.slice(0, -hash.length) : href;
  const parameters = `dedicatedWorkerId=${workerId}${workerIsPaused ? '&workerPaused=true' : ''}`;
  const joined = `${address}${search ? '&' : '?'}${parameters}`;
  return joined.replace('docked=true&', '').replace('can_dock=true&', '') + hash;
}

function postConnectionClosed(opened: Window, reason: string): void {
  const message: ConnectionClosedMessage = { command: 'connectionClosed', reason };
  opened.postMessage(message, location.origin);
}

/** The opener owns the connection: it wraps what is posted to it and posts back what comes for the worker. */
function connectThroughOpener(workerId: string): void {
  const opener = window.opener as Window | null;
  let isClosed = false;
  const connectionClosed = (reason: string) => {
    if (isClosed) return;
    isClosed = true;
    ScrutorBackend.connectionClosed();
    new RemoteDebuggingTerminatedScreen(reason).showModal();
  };
  window.addEventListener(
    'message',
    ({ data, source, origin }) => {
      if (!source || source !== opener || origin !== location.origin) return;
      if (data?.command === 'connectionClosed') connectionClosed(data.reason);
      else ScrutorBackend.dispatch(data);
    },
    true,
  );
  ScrutorBackend.sendMessageObjectToBackend = message => {
    const wrapped: WorkerWindowMessage = { workerId, command: 'sendMessageToBackend', message };
    opener?.postMessage(wrapped, location.origin);
  };
  // A copy of the tab, say, or one that the browser has restored.
  if (!opener) connectionClosed(UIString('a worker is only reached through the window of its page'));
}

function showWorkerTitle(): void {
  const expression = queryParamsObject.isSharedWorker
    ? 'location.href + (self.name ? " (" + self.name + ")" : "")'
    : 'location.href';
  RuntimeAgent.evaluate.invoke(
    { expression, doNotPauseOnExceptionsAndMuteConsole: true, returnByValue: true },
    (error, result, wasThrown) => {
      const { value } = recordOf<{ value: unknown }>(result);
      if (error || wasThrown) console.error(error ?? `${expression} failed`);
      else if (typeof value === 'string') ScrutorFrontendHost.inspectedURLChanged(value);
      else console.error(incompleteReply);
    },
  );
}
