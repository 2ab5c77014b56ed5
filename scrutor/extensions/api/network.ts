import type { Entry, Log } from 'har-format';
import { Commands, Events } from '../messages.ts';
import { type Callback, contentReply, defineDeprecatedProperty } from './arguments.ts';
import { createEventSink } from './event-sink.ts';
import type { ExtensionServerClient } from './extension-server-client.ts';

export function createNetwork(client: ExtensionServerClient) {
  /** Not enumerable: the entry stays plain data, which can be sent on, to a pane for instance. */
  function addGetContent(entry: Entry, id: unknown): Entry {
    const getContent = (callback?: Callback) =>
      client.sendRequest({ command: Commands.GetRequestContent, id }, contentReply(callback));
    return Object.defineProperty(entry, 'getContent', { value: getContent });
  }

  const network = {
    onRequestFinished: createEventSink(
      client,
      Events.NetworkRequestFinished,
      (fire, id: number, entry: Entry) => fire(addGetContent(entry, id)),
    ),
    onNavigated: createEventSink(client, Events.InspectedURLChanged),

    getHAR(callback?: Callback): void {
      const reply = (log: Partial<Log> | null) => {
        for (const entry of log?.entries ?? []) {
          addGetContent(entry, entry._requestId);
          delete entry._requestId;
        }
        callback!(log);
      };
      client.sendRequest({ command: Commands.GetHAR }, callback && reply);
    },

    /** For all requests of the inspected page from now on. Null in the place of a value withdraws the header. */
    addRequestHeaders(headers: Record<string, string | null>): void {
      client.sendRequest({ command: Commands.AddRequestHeaders, headers, extensionId: location.hostname });
    },
  };
  return defineDeprecatedProperty(network, 'network', 'onFinished', 'onRequestFinished');
}
