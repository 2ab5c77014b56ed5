import type { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { RemoteDebuggingTerminatedScreen } from '../ui/dialogs/termination-screen.ts';

/** The one connection to the backend. */
export interface BackendSocket extends WebSocket {
  /** Set when the backend said why it ends the session: the close that follows is then no news. */
  _detachReason?: string;
}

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
  const socket: BackendSocket = new WebSocket(address);
  socket.addEventListener('message', event => ScrutorBackend.dispatch(event.data));
  socket.addEventListener('error', event => console.error(event));
  socket.addEventListener('open', () => {
    ScrutorFrontendHost.sendMessageToBackend = message => socket.send(message);
    opened();
  });
  socket.addEventListener('close', () => {
    ScrutorBackend.connectionClosed();
    if (!socket._detachReason) new RemoteDebuggingTerminatedScreen('websocket_closed').showModal();
  });
  return socket;
}
