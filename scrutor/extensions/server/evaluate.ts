import { Velsor } from '../../foundation/velsor.ts';
import { RuntimeAgent } from '../../protocol/agents.ts';
import { type RemoteObjectPayload, remotePayloadOf } from '../../runtime/objects/remote-payload.ts';
import type { StatusRecord } from '../messages.ts';
import { ExtensionStatus } from './extension-status.ts';
import { Fields } from './fields.ts';

export interface EvaluateOptions {
  /** Without it, the main frame. */
  frameURL?: string;
  /** The context that is named after the extension's own origin. */
  useContentScriptContext: boolean;
  /** The context that is named after this origin. Without either, that of the page's own scripts. */
  scriptExecutionContext?: string;
}

/** Gets either an error or a result. */
type EvaluationCallback = (error: string | null, result?: RemoteObjectPayload, wasThrown?: boolean) => void;

/** Reads the field `evaluateOptions`. */
export function evaluateOptionsOf(fields: Fields): EvaluateOptions | undefined {
  const record = fields.optional('evaluateOptions', 'object');
  if (!record) return undefined;
  const options = new Fields(record);
  return {
    frameURL: options.optional('frameURL', 'string'),
    useContentScriptContext: options.flag('useContentScriptContext'),
    scriptExecutionContext: options.optional('scriptExecutionContext', 'string'),
  };
}

/**
 * Evaluates in the inspected page; without options, wherever the backend likes. Returns a status when the options
 * lead nowhere, and the callback is then never called.
 */
export function evaluate(
  expression: string,
  exposeCommandLineAPI: boolean,
  returnByValue: boolean,
  options: EvaluateOptions | undefined,
  securityOrigin: string,
  callback: EvaluationCallback,
): StatusRecord | undefined {
  const contextId = options && findContextId(options, securityOrigin);
  if (typeof contextId === 'object') return contextId;
  RuntimeAgent.evaluate(
    expression,
    'extension',
    exposeCommandLineAPI,
    true,
    contextId,
    returnByValue,
    false,
    (error, payload, wasThrown) => {
      const result = error ? undefined : remotePayloadOf(payload);
      if (result) callback(null, result, Boolean(wasThrown));
      else callback(error || 'no result');
    },
  );
  return undefined;
}

function findContextId(options: EvaluateOptions, securityOrigin: string): number | StatusRecord {
  const { frameURL } = options;
  const { frames, mainFrame } = Velsor.resourceTreeModel;
  const frame = frameURL ? frames.find(({ url }) => url === frameURL) : mainFrame;
  if (!frame) {
    const reason = frameURL
      ? `there is no frame with URL ${frameURL}`
      : 'the main frame is not yet available';
    console.warn(`evaluate: ${reason}`);
    return ExtensionStatus.E_NOTFOUND(frameURL || '<top>');
  }

  const contexts = Velsor.runtimeModel.contextListByFrame(frame);
  const name = options.useContentScriptContext ? securityOrigin : options.scriptExecutionContext;
  if (!name)
    return (
      contexts?.mainWorldContext()?.id ?? ExtensionStatus.E_FAILED(`${frame.url} has no execution context`)
    );
  const context = contexts?.contextBySecurityOrigin(name);
  if (context) return context.id;
  console.warn(`The JS context ${name} was not found in the frame ${frame.url}`);
  return ExtensionStatus.E_NOTFOUND(name);
}
