/** `setScriptSource` alone says more about a failure than a text. */
export const Debugger = {
  commands: {
    enable: '()',
    disable: '()',
    setBreakpointsActive: '(active: boolean)',
    setSkipAllPauses: '(skipped: boolean, untilReload?: boolean)',
    setBreakpointByUrl: `(lineNumber: number, url?: string, urlRegex?: string, columnNumber?: number,
      condition?: string, isAntibreakpoint?: boolean): breakpointId, locations`,
    setBreakpoint: '(location: object, condition?: string): breakpointId, actualLocation',
    removeBreakpoint: '(breakpointId: string)',
    continueToLocation: '(location: object, interstatementLocation?: boolean)',
    stepOver: '(callFrameId?: string)',
    stepInto: '()',
    stepOut: '(callFrameId?: string)',
    pause: '()',
    resume: '()',
    searchInContent: '(scriptId: string, query: string, caseSensitive?: boolean, isRegex?: boolean): result',
    canSetScriptSource: '(): result',
    setScriptSource: `(scriptId: string, scriptSource: string,
      preview?: boolean): error.data, callFrames, result, asyncStackTrace`,
    restartFrame: '(callFrameId: string): callFrames, result, asyncStackTrace',
    getScriptSource: '(scriptId: string): scriptSource',
    getFunctionDetails: '(functionId: string): details',
    setPauseOnExceptions: '(state: string)',
    evaluateOnCallFrame: `(callFrameId: string, expression: string, objectGroup?: string,
      includeCommandLineAPI?: boolean, doNotPauseOnExceptionsAndMuteConsole?: boolean,
      returnByValue?: boolean, generatePreview?: boolean): result, wasThrown`,
    compileScript: '(expression: string, sourceURL: string): scriptId, syntaxErrorMessage',
    runScript: `(scriptId: string, contextId?: number, objectGroup?: string,
      doNotPauseOnExceptionsAndMuteConsole?: boolean): result, wasThrown`,
    setOverlayMessage: '(message?: string)',
    setVariableValue: `(scopeNumber: number, variableName: string, newValue: object, callFrameId?: string,
      functionObjectId?: string)`,
    getStepInPositions: '(callFrameId: string): stepInPositions',
    getBacktrace: '(): callFrames, asyncStackTrace',
    skipStackFrames: '(script?: string)',
    setAsyncCallStackDepth: '(maxDepth: number)',
  },
  events: {
    globalObjectCleared: '()',
    scriptParsed: `(scriptId, url, startLine, startColumn, endLine, endColumn, isContentScript, sourceMapURL,
      hasSourceURL)`,
    scriptFailedToParse: '(url, scriptSource, startLine, errorLine, errorMessage)',
    breakpointResolved: '(breakpointId, location)',
    paused: '(callFrames, reason, data, hitBreakpoints, asyncStackTrace)',
    resumed: '()',
  },
  enumerations: {
    ScopeType: { Global: 'global', Local: 'local', With: 'with', Closure: 'closure', Catch: 'catch' },
  },
} as const;

/**
 * All parameters of `start` are optional but keep their places: `start(undefined, undefined,
 * true)` sends only `includeDomCounters`, and a bare `start()` sends no `params` at all. The reply
 * to `stop` has one field, so its callback gets (error, events), whereas `eventRecorded` hands
 * over a single record at a time.
 */
export const Timeline = {
  commands: {
    enable: '()',
    disable: '()',
    start: `(maxCallStackDepth?: number, bufferEvents?: boolean, includeDomCounters?: boolean,
      includeGPUEvents?: boolean)`,
    stop: '(): events',
  },
  events: {
    eventRecorded: '(record)',
    started: '(consoleTimeline)',
    stopped: '(consoleTimeline)',
  },
  enumerations: {},
} as const;

/**
 * The two events do not line up: `title` is the third argument of `consoleProfileStarted` but the
 * fourth of `consoleProfileFinished`, where `profile` comes before it. A handler shared by both
 * would mix them up. `stop` hands its profile to the callback as the second argument, after the
 * error.
 */
export const Profiler = {
  commands: {
    enable: '()',
    disable: '()',
    setSamplingInterval: '(interval: number)',
    start: '()',
    stop: '(): profile',
  },
  events: {
    consoleProfileStarted: '(id, location, title)',
    consoleProfileFinished: '(id, location, profile, title)',
  },
  enumerations: {},
} as const;

/**
 * `getHeapSnapshot` and `takeHeapSnapshot` declare no reply fields, so their callbacks learn only
 * whether the command failed; the content comes through `addHeapSnapshotChunk`, whose `uid` tells
 * which snapshot a chunk belongs to. Mind the two kinds of id: a `uid` is a number, while an
 * `objectId` is a string even in `getObjectByHeapObjectId`, and passing the number 12 instead of
 * '12' gets the call refused. The event `lastSeenObjectId` has a first argument of the same name.
 */
export const HeapProfiler = {
  commands: {
    enable: '()',
    disable: '()',
    startTrackingHeapObjects: '()',
    stopTrackingHeapObjects: '(reportProgress?: boolean)',
    getHeapSnapshot: '(uid: number)',
    removeProfile: '(uid: number)',
    clearProfiles: '()',
    takeHeapSnapshot: '(reportProgress?: boolean)',
    collectGarbage: '()',
    getObjectByHeapObjectId: '(objectId: string, objectGroup?: string): result',
    getHeapObjectId: '(objectId: string): heapSnapshotObjectId',
  },
  events: {
    addProfileHeader: '(header)',
    addHeapSnapshotChunk: '(uid, chunk)',
    resetProfiles: '()',
    reportHeapSnapshotProgress: '(done, total)',
    lastSeenObjectId: '(lastSeenObjectId, timestamp)',
    heapStatsUpdate: '(statsUpdate)',
  },
  enumerations: {},
} as const;

/**
 * The three counts are separate reply fields, not one record: the callback gets (error, documents,
 * nodes, jsEventListeners). Swapping names in this text would silently swap the numbers for
 * callers, since they read them by position. If the command fails without a result, the callback
 * gets the error text alone and the counts are undefined.
 */
export const Memory = {
  commands: {
    getDOMCounters: '(): documents, nodes, jsEventListeners',
  },
  events: {},
  enumerations: {},
} as const;
