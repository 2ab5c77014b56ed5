import { isRecord, listOf } from '../../protocol/foreign.ts';
import {
  Commands,
  type EvaluationResult,
  Events,
  type ResourceRecord,
  type StatusRecord,
} from '../messages.ts';
import { type Callback, contentReply, evaluateOptionsField, extractCallbackArgument } from './arguments.ts';
import { createEventSink } from './event-sink.ts';
import type { ExtensionServerClient } from './extension-server-client.ts';

export function createInspectedWindow(client: ExtensionServerClient) {
  return {
    onResourceAdded: createEventSink(client, Events.ResourceAdded, (fire, record: ResourceRecord) =>
      fire(createResource(client, record)),
    ),
    onResourceContentCommitted: createEventSink(
      client,
      Events.ResourceContentCommitted,
      (fire, record: ResourceRecord, content: string) => fire(createResource(client, record), content),
    ),

    reload(optionsOrUserAgent?: object | string): void {
      client.sendRequest({ command: Commands.Reload, options: reloadOptionsOf(optionsOrUserAgent) });
    },

    /** Takes options, a callback, or both. That gets the value, or nothing and then why. */
    eval(expression: string, ...rest: unknown[]): void {
      const callback = extractCallbackArgument(rest);
      const reply = (result: Partial<EvaluationResult & StatusRecord>) =>
        result.isError || result.isException ? callback!(undefined, result) : callback!(result.value);
      client.sendRequest(
        { command: Commands.EvaluateOnInspectedPage, expression, ...evaluateOptionsField(rest[0]) },
        callback && reply,
      );
    },

    getResources(callback?: Callback): void {
      const reply = (records: unknown) =>
        callback!(listOf(records).map(record => createResource(client, record as ResourceRecord)));
      client.sendRequest({ command: Commands.GetPageResources }, callback && reply);
    },
  };
}

export function createResource(client: ExtensionServerClient, { url, type }: ResourceRecord) {
  return {
    get url() {
      return url;
    },

    get type() {
      return type;
    },

    getContent(callback?: Callback): void {
      client.sendRequest({ command: Commands.GetResourceContent, url }, contentReply(callback));
    },

    /** Without `commit` the text is the file's working copy, as if the user had typed it. */
    setContent(content: string, commit: boolean, callback?: Callback): void {
      client.sendRequest({ command: Commands.SetResourceContent, url, content, commit }, callback);
    },
  };
}

function reloadOptionsOf(given: unknown): object | null {
  if (typeof given !== 'string') return isRecord(given) ? given : null;
  console.warn(
    'Passing userAgent as string parameter to inspectedWindow.reload() is deprecated. ' +
      'Use inspectedWindow.reload({ userAgent: value}) instead.',
  );
  return { userAgent: given };
}
