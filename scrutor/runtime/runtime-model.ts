import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import type { ResourceTreeFrame } from '../network/page/resource-tree-frame.ts';
import type { ResourceTreeModel } from '../network/page/resource-tree-model.ts';
import { RuntimeAgent, registerRuntimeDispatcher } from '../protocol/agents.ts';
import { incompleteReply, numberOf, recordOf, textOf, type Unread } from '../protocol/foreign.ts';
import { type CompletionsCallback, completionsForTextPrompt } from './completions.ts';
import {
  ExecutionContext,
  type ExecutionContextPayload,
  FrameExecutionContextList,
} from './execution-context.ts';
import { RemoteObject } from './objects/remote-object.ts';
import { type RemoteObjectPayload, remotePayloadOf } from './objects/remote-payload.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    runtimeModel: RuntimeModel;
  }
}

export interface RuntimeModelEvents {
  FrameExecutionContextListAdded: FrameExecutionContextList;
  /** The model still has the list. */
  FrameExecutionContextListRemoved: FrameExecutionContextList;
  /** The user has run something in the page, or assigned a value: what was read before may be another one now. */
  ValuesChanged: undefined;
}

/**
 * Asked for by value, there is a result record instead of an object. Where the backend has evaluated nothing,
 * `refusal` says why.
 */
export type EvaluationCallback = (
  object: RemoteObject | null,
  wasThrown: boolean,
  result?: RemoteObjectPayload | null,
  refusal?: string,
) => void;

/** Where scripts run in the inspected page, and the one of these places that expressions are evaluated in. */
export class RuntimeModel extends VelsorObject<RuntimeModelEvents> {
  static readonly Events = {
    FrameExecutionContextListAdded: 'FrameExecutionContextListAdded',
    FrameExecutionContextListRemoved: 'FrameExecutionContextListRemoved',
    ValuesChanged: 'ValuesChanged',
  } as const;

  private readonly _contextLists = new Map<string, FrameExecutionContextList>();
  private _currentExecutionContext: ExecutionContext | undefined;

  constructor(resourceTreeModel: ResourceTreeModel) {
    super();
    resourceTreeModel.addEventListener('FrameAdded', ({ data }) => this._frameAdded(data));
    resourceTreeModel.addEventListener('FrameNavigated', ({ data }) => this._frameNavigated(data));
    resourceTreeModel.addEventListener('FrameDetached', ({ data }) => this._frameDetached(data));
    resourceTreeModel.addEventListener('CachedResourcesLoaded', () => this._enable());
  }

  setCurrentExecutionContext(context: ExecutionContext | undefined): void {
    this._currentExecutionContext = context;
  }

  currentExecutionContext(): ExecutionContext | undefined {
    return this._currentExecutionContext;
  }

  contextLists(): FrameExecutionContextList[] {
    return [...this._contextLists.values()];
  }

  contextListByFrame(frame: ResourceTreeFrame): FrameExecutionContextList | undefined {
    return this._contextLists.get(frame.id);
  }

  /** In the selected frame while the page is paused. Else an expression without text is `this`. */
  evaluate(
    expression: string,
    objectGroup: string,
    includeCommandLineAPI: boolean,
    doNotPauseOnExceptionsAndMuteConsole: boolean,
    returnByValue: boolean,
    generatePreview: boolean,
    callback: EvaluationCallback,
  ): void {
    const answer: EvaluationCallback = (...result) => {
      callback(...result);
      if (objectGroup === 'console') this.dispatchEventToListeners('ValuesChanged');
    };
    if (Velsor.debuggerModel.selectedCallFrame()) {
      Velsor.debuggerModel.evaluateOnSelectedCallFrame(
        expression,
        objectGroup,
        includeCommandLineAPI,
        doNotPauseOnExceptionsAndMuteConsole,
        returnByValue,
        generatePreview,
        answer,
      );
      return;
    }
    RuntimeAgent.evaluate(
      expression || 'this',
      objectGroup,
      includeCommandLineAPI,
      doNotPauseOnExceptionsAndMuteConsole,
      this._currentExecutionContext?.id,
      returnByValue,
      generatePreview,
      evaluationReply(returnByValue, answer),
    );
  }

  /** What may follow in a text prompt: members, commands of the console, keywords. */
  completionsForTextPrompt(
    proxyElement: Element,
    wordRange: Range,
    force: boolean,
    completionsReadyCallback: CompletionsCallback,
  ): void {
    completionsForTextPrompt(this, proxyElement, wordRange, force, completionsReadyCallback);
  }

  private _frameAdded(frame: ResourceTreeFrame): void {
    const list = new FrameExecutionContextList(frame);
    this._contextLists.set(frame.id, list);
    this.dispatchEventToListeners('FrameExecutionContextListAdded', list);
  }

  private _frameNavigated(frame: ResourceTreeFrame): void {
    this._contextLists.get(frame.id)?._frameNavigated(frame);
  }

  private _frameDetached(frame: ResourceTreeFrame): void {
    const list = this._contextLists.get(frame.id);
    if (!list) return;
    this.dispatchEventToListeners('FrameExecutionContextListRemoved', list);
    this._contextLists.delete(frame.id);
  }

  /** The backend answers with the contexts that exist, so that their frames have to be known by now. */
  private _enable(): void {
    registerRuntimeDispatcher({
      executionContextCreated: context => this._executionContextCreated(recordOf(context)),
    });
    RuntimeAgent.enable();
  }

  /** Nothing can be evaluated in a context without an id. */
  private _executionContextCreated(payload: Unread<ExecutionContextPayload>): void {
    const id = numberOf(payload.id, undefined);
    if (id === undefined) return;
    const isPageContext = Boolean(payload.isPageContext);
    const name = textOf(payload.name) || (isPageContext ? UIString('<page context>') : '');
    const list = this._contextLists.get(textOf(payload.frameId));
    list?._addExecutionContext(new ExecutionContext(id, name, isPageContext));
  }
}

/** Reads the backend's reply to an evaluation for the callback. */
export function evaluationReply(returnByValue: boolean, callback: EvaluationCallback) {
  return (error: string | null, payload: unknown, wasThrown: unknown): void => {
    const result = remotePayloadOf(payload);
    if (error || !result) callback(null, false, undefined, error || incompleteReply);
    else if (returnByValue) callback(null, Boolean(wasThrown), wasThrown ? null : result);
    else callback(RemoteObject.fromPayload(result), Boolean(wasThrown));
  };
}
