import type { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { BackendSocket, workerIsMissing } from '../protocol/socket/backend-socket.ts';
import { RemoteDebuggingTerminatedScreen } from '../ui/dialogs/termination-screen.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Absent when the page was opened without an address to connect to. */
    socket?: BackendSocket;
  }
}

/** Where the query parameters say that the backend is, as seen from a page at `origin`. */
export function socketAddress(parameters: typeof queryParamsObject, origin: string): string | undefined {
  const { ws, page, host } = parameters;
  if (ws) return `ws://${ws}`;
  // To where the page came from, the socket is as safe as the page: a browser allows nothing less.
  const base = host ? `ws://${host}` : origin.replace(/^http/, 'ws');
  return page && `${base}/mirvash/page/${page}`;
}

/** Nothing comes of an address that is none, or of a browser without workers: the user is told. */
export function connect(address: string, opened: () => void): BackendSocket | undefined {
  if (!URL.canParse(address)) {
    showTerminated(UIString('“%s” is not an address.', address));
    return undefined;
  }
  const closed = (reason = socket?._detachReason ?? 'websocket_closed') => {
    ScrutorBackend.connectionClosed();
    // The backend's own word has been shown.
    if (socket?._detachReason === undefined) showTerminated(reason);
    Velsor.workerManager?.connectionClosed(reason);
  };
  let socket: BackendSocket | undefined;
  try {
    socket = new BackendSocket(address, {
      received: message => ScrutorBackend.dispatch(message),
      failed: reason => console.error(reason),
      opened: () => {
        ScrutorFrontendHost.sendMessageToBackend = message => socket!.send(message);
        opened();
      },
      closed,
    });
  } catch (error) {
    console.error(error);
    closed(workerIsMissing());
  }
  return socket;
}

function showTerminated(reason: string): void {
  new RemoteDebuggingTerminatedScreen(reason).showModal();
}
