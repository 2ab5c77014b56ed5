import type { DebuggerCallFrame } from '../../debugger/call-frame.ts';
import type { CommandCallback } from '../../debugger/debugger-model.ts';
import { BreakReason, type DebuggerPausedDetails } from '../../debugger/paused-details.ts';
import { inTime } from '../../foundation/in-time.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { domBreakpointsSidebarPane } from '../../nodes/dom-breakpoints/dom-breakpoints-sidebar-pane.ts';
import { textOf } from '../../protocol/foreign.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { isUserElsewhere } from '../../ui/input/focus.ts';
import type { LiveLocation } from '../../workspace/locations.ts';
import { eventNameForUI } from '../panes/breakpoints/event-categories.ts';
import type { DebuggerPanes } from './debugger-panes.ts';

/** Asks the backend for something, and passes its reply on. */
export type DebuggerCommand = (callback: CommandCallback) => void;

/** What the call stack shows below the frames of a pause. */
type AsyncStackChoice = (details: DebuggerPausedDetails) => DebuggerPausedDetails['asyncStackTrace'] | null;

export interface PauseHandlerEvents {
  /** Also for a pause that is shown anew. Its selected frame follows. */
  PauseShown: undefined;
  CallFrameShown: DebuggerCallFrame;
  /** No pause is shown: the user has asked to go on or to pause, or the backend has said that the page runs. */
  Cleared: undefined;
  /** The backend has said so. */
  Resumed: undefined;
  /** The page has begun anew, or the debugger is gone. */
  Reset: undefined;
}

/**
 * Shows the debugger's pauses in its panes. What the user asks for shows at once, before the backend has answered;
 * a refusal takes it back, and so does a backend that falls silent.
 */
export class PauseHandler extends VelsorObject<PauseHandlerEvents> {
  private readonly _model = Velsor.debuggerModel;
  private _isPaused = false;
  private _isWaitingToPause = false;
  /** From a resume or a step until the backend has said anything about it. */
  private _isLeaving = false;
  /** Looks for a breakpoint wherever the top frame shows. */
  private _topLocation: LiveLocation | undefined;

  constructor(
    private readonly _panes: DebuggerPanes,
    private readonly _asyncStackOf: AsyncStackChoice = details => details.asyncStackTrace,
  ) {
    super();
    const model = this._model;
    model.addEventListener('DebuggerPaused', ({ data }) => this._showPausedDetails(data));
    model.addEventListener('CallFrameSelected', ({ data }) => this._showCallFrame(data));
    model.addEventListener('DebuggerResumed', this._resumed, this);
    model.addEventListener('DebuggerWasDisabled', this._reset, this);
    model.addEventListener('GlobalObjectCleared', this._reset, this);
    Velsor.runtimeModel.addEventListener('ValuesChanged', () => _panes.watchExpressions.refreshExpressions());
    model.addEventListener('ConsoleCommandEvaluatedInSelectedCallFrame', () => {
      if (this._isPaused) _panes.scopechain.update(model.selectedCallFrame());
    });
  }

  get isPaused(): boolean {
    return this._isPaused;
  }

  get isWaitingToPause(): boolean {
    return this._isWaitingToPause;
  }

  /** Shows what the model has: a pause may be older than its panel. */
  showPresentState(): void {
    const [details, callFrame] = [this._model.debuggerPausedDetails(), this._model.selectedCallFrame()];
    if (!details) {
      this._clearInterface();
      return;
    }
    this._showPausedDetails(details);
    if (callFrame) this._showCallFrame(callFrame);
  }

  /** Does nothing as long as a resume is under way: an impatient second press would take that back. */
  requestPause(pause: DebuggerCommand): void {
    if (this._isLeaving) return;
    this._isWaitingToPause = true;
    this._clearInterface();
    pause(error => {
      if (!error || !this._isWaitingToPause) return;
      this._isWaitingToPause = false;
      this._clearInterface();
    });
  }

  /** Resumes or steps. Does nothing unless a pause is shown. */
  leavePause(command: DebuggerCommand): void {
    if (!this._isPaused) return;
    const details = this._model.debuggerPausedDetails();
    this._isLeaving = true;
    this._clearInterface();
    const answered = (isLeft: boolean) => {
      if (details !== this._model.debuggerPausedDetails()) return;
      this._isLeaving = false;
      if (!isLeft) this.showPresentState();
    };
    command(
      inTime(
        error => answered(!error),
        () => answered(false),
      ),
    );
  }

  private _showPausedDetails(details: DebuggerPausedDetails): void {
    this._isPaused = true;
    this._isWaitingToPause = false;
    this._isLeaving = false;
    this._clearHighlights();
    this._panes.callstack.update(details.callFrames, this._asyncStackOf(details));
    this._showReason(details);
    this.dispatchEventToListeners('PauseShown');
    // Where the window has the focus already, this would take it from the page of an extension in it.
    if (!document.hasFocus() && !isUserElsewhere()) window.focus();
    ScrutorFrontendHost.bringToFront();
  }

  private _showReason({ reason, auxData = {}, callFrames }: DebuggerPausedDetails): void {
    const { callstack, eventListenerBreakpoints, xhrBreakpoints } = this._panes;
    switch (reason) {
      case BreakReason.DOM:
        domBreakpointsSidebarPane().highlightBreakpoint(auxData);
        domBreakpointsSidebarPane().createBreakpointHitStatusMessage(auxData, text =>
          callstack.setStatus(text),
        );
        break;
      case BreakReason.EventListener: {
        const eventName = textOf(auxData.eventName);
        eventListenerBreakpoints.highlightBreakpoint(eventName);
        const title = eventNameForUI(eventName, auxData);
        callstack.setStatus(UIString('Paused on a "%s" Event Listener.', title));
        break;
      }
      case BreakReason.XHR:
        xhrBreakpoints.highlightBreakpoint(textOf(auxData.breakpointURL));
        callstack.setStatus(UIString('Paused on a XMLHttpRequest.'));
        break;
      case BreakReason.Exception:
        callstack.setStatus(
          UIString("Paused on exception: '%s'.", RemoteObject.fromPayload(auxData).description),
        );
        break;
      case BreakReason.Assert:
        callstack.setStatus(UIString('Paused on assertion.'));
        break;
      case BreakReason.CSPViolation: {
        const format = 'Paused on a script blocked due to Content Security Policy directive: "%s".';
        callstack.setStatus(UIString(format, textOf(auxData.directiveText)));
        break;
      }
      case BreakReason.DebugCommand:
        callstack.setStatus(UIString('Paused on a debugged function'));
        break;
      default:
        if (callFrames.length) this._showBreakpointAt(callFrames[0]);
        else console.warn('ScriptsPanel paused, but callFrames.length is zero.');
    }
  }

  private _showBreakpointAt(topFrame: DebuggerCallFrame): void {
    this._topLocation = topFrame.createLiveLocation(({ uiSourceCode, lineNumber }) => {
      const breakpoint = Velsor.breakpointManager.findBreakpoint(uiSourceCode, lineNumber);
      if (!breakpoint) return;
      this._panes.jsBreakpoints.highlightBreakpoint(breakpoint);
      this._panes.callstack.setStatus(UIString('Paused on a JavaScript breakpoint.'));
    });
  }

  private _showCallFrame(callFrame: DebuggerCallFrame): void {
    const { scopechain, watchExpressions, callstack } = this._panes;
    scopechain.update(callFrame);
    watchExpressions.refreshExpressions();
    callstack.setSelectedCallFrame(callFrame);
    this.dispatchEventToListeners('CallFrameShown', callFrame);
  }

  private _resumed(): void {
    this._isWaitingToPause = false;
    this._isLeaving = false;
    this._clearInterface();
    this.dispatchEventToListeners('Resumed');
  }

  private _reset(): void {
    this._resumed();
    this._panes.watchExpressions.reset();
    this.dispatchEventToListeners('Reset');
  }

  private _clearInterface(): void {
    this._isPaused = false;
    this._panes.callstack.update(null, null);
    this._panes.scopechain.update(null);
    this._clearHighlights();
    this.dispatchEventToListeners('Cleared');
  }

  private _clearHighlights(): void {
    this._topLocation?.dispose();
    this._topLocation = undefined;
    const { jsBreakpoints, eventListenerBreakpoints, xhrBreakpoints } = this._panes;
    for (const pane of [jsBreakpoints, domBreakpointsSidebarPane(), eventListenerBreakpoints, xhrBreakpoints])
      pane.clearBreakpointHighlight();
  }
}
