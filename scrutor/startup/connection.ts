import type { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { BackendSocket } from '../protocol/socket/backend-socket.ts';
import { RemoteDebuggingTerminatedScreen } from '../ui/dialogs/termination-screen.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Absent when the page was opened without an address to connect to. */
    socket?: BackendSocket;
  }
}

/** Where the query parameters say that the backend is. */
export function socketAddress(parameters: typeof queryParamsObject, ownHost: string): string | undefined {
  const { ws, page, host } = parameters;
  if (ws) return `ws://${ws}`;
  if (page) return `ws://${host || ownHost}/mirvash/page/${page}`;
  return undefined;
}

export function connect(address: string, opened: () => void): BackendSocket {
  const socket = new BackendSocket(address, {
    received: message => ScrutorBackend.dispatch(message),
    failed: reason => console.error(reason),
    opened: () => {
      ScrutorFrontendHost.sendMessageToBackend = message => socket.send(message);
      opened();
    },
    closed: () => {
      ScrutorBackend.connectionClosed();
      const reason = socket._detachReason ?? 'websocket_closed';
      // The backend's own word has been shown.
      if (socket._detachReason === undefined) new RemoteDebuggingTerminatedScreen(reason).showModal();
      Velsor.workerManager?.connectionClosed(reason);
    },
  });
  return socket;
}
