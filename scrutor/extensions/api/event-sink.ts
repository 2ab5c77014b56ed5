import { Commands, type Notification } from '../messages.ts';
import type { ExtensionServerClient } from './extension-server-client.ts';

type Listener = (...values: unknown[]) => void;

export interface EventSink {
  addListener(callback: Listener): void;
  removeListener(callback: Listener): void;
}

/** Gets the values of a notification, and calls `fire` with what the listeners are to get instead. */
type Dispatcher<Values extends unknown[]> = (fire: Listener, ...values: Values) => void;

/** The sink is subscribed to its topic while it has a listener. */
export function createEventSink<Values extends unknown[]>(
  client: ExtensionServerClient,
  type: string,
  dispatch: Dispatcher<Values> = (fire, ...values) => fire(...values),
): EventSink {
  const listeners: Listener[] = [];
  const fire: Listener = (...values) => {
    for (const listener of [...listeners]) listener(...values);
  };
  return {
    addListener(callback) {
      // A bare text, which is what extensions catch.
      if (typeof callback !== 'function') throw 'addListener: callback is not a function';
      if (!listeners.length) client.sendRequest({ command: Commands.Subscribe, type });
      listeners.push(callback);
      client.registerHandler<Notification>(`notify-${type}`, notification =>
        dispatch(fire, ...(notification.arguments as Values)),
      );
    },

    removeListener(callback) {
      const index = listeners.indexOf(callback);
      if (index >= 0) listeners.splice(index, 1);
      if (!listeners.length) client.sendRequest({ command: Commands.Unsubscribe, type });
    },
  };
}
