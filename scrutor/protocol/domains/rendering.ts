/*
 * Describes four protocol domains as plain data, with each signature written as text. In a
 * command, a question mark marks an optional parameter and the names after the closing parenthesis
 * are the fields of the reply; events list bare names. Order matters in all of these lists,
 * because values are passed by position. `as const` keeps the texts as literal types, so that
 * types can be derived from them.
 */
import { Runtime } from './core.ts';

/**
 * The reply of `replayTraceLog` reaches its callback as (error, resourceState, replayTime). Both
 * enumerations are the objects of `Runtime` itself, not copies, so a change there shows here.
 */
export const Canvas = {
  commands: {
    enable: '()',
    disable: '()',
    dropTraceLog: '(traceLogId: string)',
    hasUninstrumentedCanvases: '(): result',
    captureFrame: '(frameId?: string): traceLogId',
    startCapturing: '(frameId?: string): traceLogId',
    stopCapturing: '(traceLogId: string)',
    getTraceLog: '(traceLogId: string, startOffset?: number, maxLength?: number): traceLog',
    replayTraceLog: '(traceLogId: string, stepNo: number): resourceState, replayTime',
    getResourceState: '(traceLogId: string, resourceId: string): resourceState',
    evaluateTraceLogCallArgument: `(traceLogId: string, callIndex: number, argumentIndex: number,
      objectGroup?: string): result, resourceState`,
  },
  events: {
    contextCreated: '(frameId)',
    traceLogsRemoved: '(frameId, traceLogId)',
  },
  enumerations: {
    CallArgumentType: Runtime.enumerations.RemoteObjectType,
    CallArgumentSubtype: Runtime.enumerations.RemoteObjectSubtype,
  },
} as const;

/**
 * `makeSnapshot` yields the `snapshotId` that the release, profile and replay commands take.
 */
export const LayerTree = {
  commands: {
    enable: '()',
    disable: '()',
    compositingReasons: '(layerId: string): compositingReasons',
    makeSnapshot: '(layerId: string): snapshotId',
    releaseSnapshot: '(snapshotId: string)',
    profileSnapshot: '(snapshotId: string, minRepeatCount?: number, minDuration?: number): timings',
    replaySnapshot: '(snapshotId: string, fromStep?: number, toStep?: number): dataURL',
  },
  events: {
    layerTreeDidChange: '(layers)',
    layerPainted: '(layerId, clip)',
  },
  enumerations: {},
} as const;

/**
 * `touchPoints` is declared as object because `typeof` gives 'object' for an array too. With no
 * events declared, a message such as "Input.x" has nowhere to go.
 */
export const Input = {
  commands: {
    dispatchKeyEvent: `(type: string, modifiers?: number, timestamp?: number, text?: string,
      unmodifiedText?: string, keyIdentifier?: string, windowsVirtualKeyCode?: number,
      nativeVirtualKeyCode?: number, macCharCode?: number, autoRepeat?: boolean, isKeypad?: boolean,
      isSystemKey?: boolean)`,
    dispatchMouseEvent: `(type: string, x: number, y: number, modifiers?: number, timestamp?: number,
      button?: string, clickCount?: number, deviceSpace?: boolean)`,
    dispatchTouchEvent: '(type: string, touchPoints: object, modifiers?: number, timestamp?: number)',
    dispatchGestureEvent: `(type: string, x: number, y: number, timestamp?: number, deltaX?: number,
      deltaY?: number, pinchScale?: number)`,
  },
  events: {},
  enumerations: {
    TouchPointState: {
      TouchPressed: 'touchPressed',
      TouchReleased: 'touchReleased',
      TouchMoved: 'touchMoved',
      TouchStationary: 'touchStationary',
      TouchCancelled: 'touchCancelled',
    },
  },
} as const;

/**
 * Both texts of `start` are required; leaving out `options` gets the call refused. `end` replies
 * without fields, and collected values come as events.
 */
export const Tracing = {
  commands: {
    start: '(categories: string, options: string)',
    end: '()',
  },
  events: {
    dataCollected: '(value)',
    tracingComplete: '()',
  },
  enumerations: {},
} as const;
