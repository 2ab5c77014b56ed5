import { CallbackBarrier } from '../foundation/callback-barrier.ts';
import { briefWait, inTime } from '../foundation/in-time.ts';
import { keySet } from '../foundation/lists.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { Wishes } from '../foundation/wishes.ts';
import { DebuggerAgent, registerDebuggerDispatcher } from '../protocol/agents.ts';
import { incompleteReply, recordOf, textOf } from '../protocol/foreign.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import { type EvaluationCallback, evaluationReply } from '../runtime/runtime-model.ts';
import type { LiveLocationDelegate, UILocation } from '../workspace/locations.ts';
import { DebuggerCallFrame } from './call-frame.ts';
import { DebuggerDispatcher } from './debugger-dispatcher.ts';
import { DebuggerLocation } from './debugger-location.ts';
import { BreakReason, DebuggerPausedDetails } from './paused-details.ts';
import { loadRunningTexts } from './running-texts.ts';
import type { Script, ScriptLocation, StackChange } from './script.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    debuggerModel: DebuggerModel;
  }
}

export interface DebuggerModelEvents {
  DebuggerWasEnabled: undefined;
  DebuggerWasDisabled: undefined;
  /** Also without a resume in between: after a live edit, after the restart of a frame. */
  DebuggerPaused: DebuggerPausedDetails;
  DebuggerResumed: undefined;
  ParsedScriptSource: Script;
  /** The page runs another text of it now, without the breakpoints that were in the one before. */
  ScriptEdited: Script;
  BreakpointResolved: { breakpointId: string; location: DebuggerLocation };
  /** The page has begun anew: all scripts are gone, and a pause has ended without `DebuggerResumed`. */
  GlobalObjectCleared: undefined;
  /** Not when the selection is cleared. */
  CallFrameSelected: DebuggerCallFrame;
  ConsoleCommandEvaluatedInSelectedCallFrame: undefined;
  BreakpointsActiveStateChanged: boolean;
}

/** Without an id the backend has not set it, and the third parameter says why. */
export type BreakpointCallback = (
  breakpointId: string | null,
  locations: DebuggerLocation[],
  refusal: string,
) => void;

/** The backend's reply to a command; with an error, the page stays as it was. */
export type CommandCallback = (error: string | null) => void;

/** How many of the stacks that scheduled the present one the backend is to keep. */
const maxAsyncStackChainDepth = 4;

/**
 * The backend's debugger: its scripts, the present pause, and the commands that move on from it. Stepping and
 * resuming only send commands; the state changes when the backend's events say so.
 */
export class DebuggerModel extends VelsorObject<DebuggerModelEvents> {
  static readonly Events = {
    DebuggerWasEnabled: 'DebuggerWasEnabled',
    DebuggerWasDisabled: 'DebuggerWasDisabled',
    DebuggerPaused: 'DebuggerPaused',
    DebuggerResumed: 'DebuggerResumed',
    ParsedScriptSource: 'ParsedScriptSource',
    ScriptEdited: 'ScriptEdited',
    BreakpointResolved: 'BreakpointResolved',
    GlobalObjectCleared: 'GlobalObjectCleared',
    CallFrameSelected: 'CallFrameSelected',
    ConsoleCommandEvaluatedInSelectedCallFrame: 'ConsoleCommandEvaluatedInSelectedCallFrame',
    BreakpointsActiveStateChanged: 'BreakpointsActiveStateChanged',
  } as const;
  static readonly PauseOnExceptionsState = {
    DontPauseOnExceptions: 'none',
    PauseOnAllExceptions: 'all',
    PauseOnUncaughtExceptions: 'uncaught',
  } as const;
  static readonly BreakReason = BreakReason;
  static readonly Location = DebuggerLocation;

  private _isEnabled = false;
  private _canSetScriptSource = false;
  private _breakpointsActive = true;
  private readonly _activeWishes = new Wishes(true);
  private readonly _scripts = new Map<string, Script>();
  /** In the order of parsing. */
  private readonly _scriptsBySourceURL = new Map<string, Script[]>();
  private _pausedDetails: DebuggerPausedDetails | null = null;
  /** The page stands already; the texts in which to show it are on their way. */
  private _nextPause: DebuggerPausedDetails | undefined;
  /** Numbers what tells of the stack, in the order of its happening: commands that bring a new one, and events. */
  private _stackCount = 0;
  private _newestStack = 0;
  private _selectedCallFrame: DebuggerCallFrame | null = null;
  /** The call that the page is running to, in order to step into it. */
  private _stepIntoTarget: DebuggerLocation | undefined;
  private _skipTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    super();
    registerDebuggerDispatcher(new DebuggerDispatcher(this));
    settings.pauseOnExceptionStateString.addChangeListener(() =>
      applyPauseOnExceptions(error => {
        if (error)
          Velsor.showErrorMessage(UIString('The pauses on exceptions could not be changed: %s', error));
      }),
    );
    settings.enableAsyncStackTraces.addChangeListener(applyAsyncStackDepth);
    Velsor.resourceTreeModel.addEventListener('ReloadRefused', () => {
      if (this._skipTimer !== undefined) this.skipAllPauses(false);
    });
    this.enableDebugger();
  }

  /** Tells the backend which scripts a step passes over. */
  static applySkipStackFrameSettings(): void {
    if (!experimentsSettings.frameworksDebuggingSupport.isEnabled()) return;
    const { skipStackFramesSwitch, skipStackFramesPattern } = settings;
    DebuggerAgent.skipStackFrames(skipStackFramesSwitch.get() ? skipStackFramesPattern.get() : undefined);
  }

  enableDebugger(): void {
    if (this._isEnabled) return;
    DebuggerAgent.canSetScriptSource((_error, result) => {
      this._canSetScriptSource = Boolean(result);
    });
    DebuggerAgent.enable(() => {
      this._isEnabled = true;
      applyPauseOnExceptions();
      applyAsyncStackDepth();
      DebuggerModel.applySkipStackFrameSettings();
      this.dispatchEventToListeners('DebuggerWasEnabled');
    });
  }

  /** Scripts and pause stay. */
  disableDebugger(): void {
    if (!this._isEnabled) return;
    DebuggerAgent.disable(() => {
      this._isEnabled = false;
      this.dispatchEventToListeners('DebuggerWasDisabled');
    });
  }

  debuggerEnabled(): boolean {
    return this._isEnabled;
  }

  canSetScriptSource(): boolean {
    return this._canSetScriptSource;
  }

  // Scripts and places in them

  /** By id. */
  get scripts(): ReadonlyMap<string, Script> {
    return this._scripts;
  }

  scriptForId(scriptId: string): Script | null {
    return this._scripts.get(scriptId) ?? null;
  }

  scriptsForSourceURL(url: string): readonly Script[] {
    return this._scriptsBySourceURL.get(url) ?? [];
  }

  /** Among the scripts of one address, the result may lie in another one: that which holds the position. */
  createRawLocation(script: Script, lineNumber: number, columnNumber: number): DebuggerLocation | null {
    if (script.sourceURL) return this.createRawLocationByURL(script.sourceURL, lineNumber, columnNumber);
    return new DebuggerLocation(script.scriptId, lineNumber, columnNumber);
  }

  /** In the script that holds the position, else in the first one of the address. */
  createRawLocationByURL(url: string, lineNumber: number, columnNumber: number): DebuggerLocation | null {
    const scripts = this.scriptsForSourceURL(url);
    const script = scripts.find(script => script.contains(lineNumber, columnNumber)) ?? scripts[0];
    return script ? new DebuggerLocation(script.scriptId, lineNumber, columnNumber) : null;
  }

  /** Null when the script has gone. */
  createLiveLocation(
    location: DebuggerLocation,
    updateDelegate: LiveLocationDelegate,
  ): ScriptLocation | null {
    return this.scriptForId(location.scriptId)?.createLiveLocation(location, updateDelegate) ?? null;
  }

  /** Null when the script has gone. */
  rawLocationToUILocation({ scriptId, lineNumber, columnNumber }: DebuggerLocation): UILocation | null {
    return this.scriptForId(scriptId)?.rawLocationToUILocation(lineNumber, columnNumber) ?? null;
  }

  /** Replaces the text of a running script. No answer when the script has gone. */
  setScriptSource(
    scriptId: string,
    newSource: string,
    callback: (error: string | null, errorData?: unknown) => void,
  ): void {
    const script = this.scriptForId(scriptId);
    const isNewestStack = this._stackToCome();
    script?.editSource(newSource, (error, errorData, callFrames, asyncStackTrace, needsStepIn) => {
      callback(error, errorData);
      if (!error) this.dispatchEventToListeners('ScriptEdited', script);
      if (error || !isNewestStack()) return;
      if (needsStepIn) this.stepInto();
      else this._replaceStack(callFrames, asyncStackTrace);
    });
  }

  _scriptParsed(script: Script): void {
    this._scripts.set(script.scriptId, script);
    const { sourceURL } = script;
    const siblings = this._scriptsBySourceURL.get(sourceURL);
    if (siblings) siblings.push(script);
    else if (sourceURL) this._scriptsBySourceURL.set(sourceURL, [script]);
    this.dispatchEventToListeners('ParsedScriptSource', script);
  }

  _globalObjectCleared(): void {
    this._endPause();
    this._scripts.clear();
    this._scriptsBySourceURL.clear();
    this.dispatchEventToListeners('GlobalObjectCleared');
  }

  // Breakpoints in the backend

  /** Where the script has an address, the breakpoint holds for every script of it, after a reload too. */
  setBreakpointByScriptLocation(
    location: DebuggerLocation,
    condition: string,
    callback?: BreakpointCallback,
  ): void {
    const url = this.scriptForId(location.scriptId)?.sourceURL;
    if (url) this.setBreakpointByURL(url, location.lineNumber, location.columnNumber, condition, callback);
    else this.setBreakpointBySourceId(location, condition, callback);
  }

  setBreakpointByURL(
    url: string,
    lineNumber: number,
    columnNumber: number,
    condition: string,
    callback?: BreakpointCallback,
  ): void {
    // On the first line of an inline script, the markup before it can hold no breakpoint.
    let firstColumn = 0;
    for (const { lineOffset, columnOffset } of this.scriptsForSourceURL(url)) {
      if (lineOffset === lineNumber) firstColumn = Math.min(firstColumn || columnOffset, columnOffset);
    }
    const column = Math.max(columnNumber, firstColumn);
    DebuggerAgent.setBreakpointByUrl(lineNumber, url, undefined, column, condition, (error, id, locations) =>
      callback?.(textOf(id) || null, DebuggerLocation.fromPayloadArray(locations), error ?? incompleteReply),
    );
    userMetrics.ScriptsBreakpointSet.record();
  }

  setBreakpointBySourceId(
    location: DebuggerLocation,
    condition: string,
    callback?: BreakpointCallback,
  ): void {
    DebuggerAgent.setBreakpoint(location, condition, (error, id, actualLocation) =>
      callback?.(
        textOf(id) || null,
        DebuggerLocation.fromPayloadArray([actualLocation]),
        error ?? incompleteReply,
      ),
    );
    userMetrics.ScriptsBreakpointSet.record();
  }

  removeBreakpoint(breakpointId: string, callback?: CommandCallback): void {
    DebuggerAgent.removeBreakpoint(breakpointId, callback);
  }

  breakpointsActive(): boolean {
    return this._breakpointsActive;
  }

  /** For a wish of the user, who is told when the backend refuses it. The breakpoints are then as they were. */
  setBreakpointsActive(active: boolean): void {
    // The phone may never have heard of the same wish.
    if (this._breakpointsActive === active && this._activeWishes.granted === active) return;
    this._noteBreakpointsActive(active);
    const takeBack = (granted: boolean, refusal: string | null) => {
      this._noteBreakpointsActive(granted);
      if (!refusal || granted === active) return;
      Velsor.showErrorMessage(
        active
          ? UIString('The breakpoints could not be activated: %s', refusal)
          : UIString('The breakpoints could not be deactivated: %s', refusal),
      );
    };
    DebuggerAgent.setBreakpointsActive(active, this._activeWishes.callback(active, takeBack));
  }

  private _noteBreakpointsActive(active: boolean): void {
    this._breakpointsActive = active;
    this.dispatchEventToListeners('BreakpointsActiveStateChanged', active);
  }

  skipAllPauses(skip: boolean, untilReload?: boolean): void {
    clearTimeout(this._skipTimer);
    this._skipTimer = undefined;
    DebuggerAgent.setSkipAllPauses(skip, untilReload);
  }

  /** Also until the reload has been refused. `timeout` in milliseconds. */
  skipAllPausesUntilReloadOrTimeout(timeout: number): void {
    this.skipAllPauses(true, true);
    this._skipTimer = setTimeout(() => this.skipAllPauses(false), timeout);
  }

  // The pause

  isPaused(): boolean {
    return this._pausedDetails !== null;
  }

  debuggerPausedDetails(): DebuggerPausedDetails | null {
    return this._pausedDetails;
  }

  get callFrames(): DebuggerCallFrame[] | null {
    return this._pausedDetails?.callFrames ?? null;
  }

  resume(callback?: CommandCallback): void {
    withoutOverlay(() => DebuggerAgent.resume(callback));
  }

  stepInto(callback?: CommandCallback): void {
    withoutOverlay(() => DebuggerAgent.stepInto(callback));
  }

  stepOver(callback?: CommandCallback): void {
    withoutOverlay(() => DebuggerAgent.stepOver(callback));
  }

  stepOut(callback?: CommandCallback): void {
    withoutOverlay(() => DebuggerAgent.stepOut(callback));
  }

  continueToLocation(location: DebuggerLocation, callback?: CommandCallback): void {
    DebuggerAgent.continueToLocation(location, callback);
  }

  /** Runs to the call at the location and steps into it; nobody hears of the pause in between. */
  stepIntoSelection(location: DebuggerLocation, callback?: CommandCallback): void {
    // The pause may be told before the reply.
    this._stepIntoTarget = location;
    DebuggerAgent.continueToLocation(location, true, error => {
      if (error && this._stepIntoTarget === location) this._stepIntoTarget = undefined;
      callback?.(error);
    });
  }

  /**
   * For a command whose reply brings the stack. Tells at the reply whether that is still the newest: the page may have
   * moved on since.
   */
  _stackToCome(): () => boolean {
    const number = ++this._stackCount;
    return () => {
      const isNewest = number > this._newestStack;
      if (isNewest) this._newestStack = number;
      return isNewest;
    };
  }

  /** Takes the backend's answer to the restart of a frame. */
  callStackModified(newCallFrames: unknown, details: unknown, asyncStackTrace: unknown): void {
    if (recordOf<StackChange>(details).stack_update_needs_step_in) this.stepInto();
    else this._replaceStack(newCallFrames, asyncStackTrace);
  }

  private _replaceStack(callFrames: unknown, asyncStackTrace: unknown): void {
    if (!this._pausedDetails || !Array.isArray(callFrames) || !callFrames.length) return;
    const { reason, auxData, breakpointIds } = this._pausedDetails;
    this._showPause(new DebuggerPausedDetails(callFrames, reason, auxData, breakpointIds, asyncStackTrace));
  }

  _paused(details: DebuggerPausedDetails): void {
    this._newestStack = ++this._stackCount;
    const target = this._stepIntoTarget;
    this._stepIntoTarget = undefined;
    const [topFrame = null] = details.callFrames;
    if (target && target.key() === topFrame?.location.key()) {
      this.stepInto(error => {
        if (error) this._showPause(details);
      });
      return;
    }
    this._showPause(details);
  }

  private _showPause(details: DebuggerPausedDetails): void {
    this._nextPause = details;
    loadRunningTexts(details, () => {
      if (this._nextPause === details) this._announcePause(details);
    });
  }

  private _announcePause(details: DebuggerPausedDetails): void {
    this._nextPause = undefined;
    this._pausedDetails?.dispose();
    this._pausedDetails = details;
    this.dispatchEventToListeners('DebuggerPaused', details);
    this.setSelectedCallFrame(details.callFrames[0] ?? null);
    DebuggerAgent.setOverlayMessage(UIString('Paused in debugger'));
  }

  _resumed(): void {
    this._endPause();
    this.dispatchEventToListeners('DebuggerResumed');
  }

  private _endPause(): void {
    this._newestStack = ++this._stackCount;
    this._nextPause = undefined;
    this._pausedDetails?.dispose();
    this._pausedDetails = null;
    this._selectedCallFrame = null;
    DebuggerAgent.setOverlayMessage();
  }

  // The selected frame

  selectedCallFrame(): DebuggerCallFrame | null {
    return this._selectedCallFrame;
  }

  /** Announces the frame even when it is the selected one. */
  setSelectedCallFrame(callFrame: DebuggerCallFrame | null): void {
    this._selectedCallFrame = callFrame;
    if (callFrame) this.dispatchEventToListeners('CallFrameSelected', callFrame);
  }

  /** Only while a frame is selected. */
  evaluateOnSelectedCallFrame(
    code: string,
    objectGroup: string,
    includeCommandLineAPI: boolean,
    doNotPauseOnExceptionsAndMuteConsole: boolean,
    returnByValue: boolean,
    generatePreview: boolean,
    callback: EvaluationCallback,
  ): void {
    this._selectedCallFrame!.evaluate(
      code,
      objectGroup,
      includeCommandLineAPI,
      doNotPauseOnExceptionsAndMuteConsole,
      returnByValue,
      generatePreview,
      (result, wasThrown, refusal) => {
        evaluationReply(returnByValue, callback)(refusal ?? null, result, wasThrown);
        if (objectGroup !== 'console') return;
        this.dispatchEventToListeners('ConsoleCommandEvaluatedInSelectedCallFrame');
        this._renewScopes();
      },
    );
  }

  /** A backend may describe scopes by copies of the variables, which know nothing of what the user has assigned. */
  private _renewScopes(): void {
    const details = this._pausedDetails;
    const renew = (error: string | null, payloads: unknown) => {
      if (error || !details || details !== this._pausedDetails) return;
      const renewed = DebuggerCallFrame.fromPayloadArray(payloads);
      for (const frame of details.callFrames) frame.takeScopes(renewed.find(({ id }) => id === frame.id));
      if (renewed.length) this.dispatchEventToListeners('ConsoleCommandEvaluatedInSelectedCallFrame');
    };
    // Later, the user may be changing a variable in the list that would be replaced.
    DebuggerAgent.getBacktrace(inTime(renew, () => {}, briefWait));
  }

  /** The names of all its scopes, and "this", as the keys of a record. */
  getSelectedCallFrameVariables(callback: (names: Record<string, true>) => void): void {
    const names = ['this'];
    const barrier = new CallbackBarrier();
    for (const { object } of this._selectedCallFrame?.scopeChain ?? []) {
      const answered = barrier.createCallback();
      RemoteObject.fromPayload(object).getAllProperties(false, properties => {
        for (const { name } of properties ?? []) names.push(name);
        answered();
      });
    }
    barrier.callWhenDone(() => callback(keySet(names)));
  }
}

function applyPauseOnExceptions(callback?: CommandCallback): void {
  DebuggerAgent.setPauseOnExceptions(settings.pauseOnExceptionStateString.get(), callback);
}

function applyAsyncStackDepth(): void {
  DebuggerAgent.setAsyncCallStackDepth(settings.enableAsyncStackTraces.get() ? maxAsyncStackChainDepth : 0);
}

/** The page should not run on under the notice that it is paused, but rather that than not at all. */
function withoutOverlay(proceed: () => void): void {
  DebuggerAgent.setOverlayMessage(inTime(proceed, proceed, briefWait));
}
