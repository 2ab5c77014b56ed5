/** A state of a TCP connection. */
export interface ConnectionsState {
  /** As the phone's kernel numbers it. */
  code: number;
  name: string;
  description: string;
  group?: StateGroup;
}

/** The chips of the list, in their order. */
export const stateGroups = ['LISTEN', 'ESTABLISHED', 'HANDSHAKE', 'CLOSING'] as const;
export type StateGroup = (typeof stateGroups)[number];

const unknownState = state(-1, 'UNKNOWN', 'The phone gives no state that is known here.');

const states = [
  state(1, 'ESTABLISHED', 'Data can flow in both directions.', 'ESTABLISHED'),
  state(2, 'SYN_SENT', 'The phone has asked for a connection and waits for the answer.', 'HANDSHAKE'),
  state(3, 'SYN_RECV', 'The phone has answered a request and waits for its confirmation.', 'HANDSHAKE'),
  state(4, 'FIN_WAIT1', 'The phone has closed its side and waits for the confirmation.', 'CLOSING'),
  state(5, 'FIN_WAIT2', 'The phone has closed its side and waits for the other to close.', 'CLOSING'),
  state(6, 'TIME_WAIT', 'Both sides have closed; packets that are late are still caught.', 'CLOSING'),
  state(7, 'CLOSE', 'The socket is not in use.', 'CLOSING'),
  state(8, 'CLOSE_WAIT', 'The other side has closed; the app has not yet.', 'CLOSING'),
  state(9, 'LAST_ACK', 'The phone has closed last and waits for the confirmation.', 'CLOSING'),
  state(10, 'LISTEN', 'The phone waits for others to connect.', 'LISTEN'),
  state(11, 'CLOSING', 'Both sides have closed at the same time.', 'CLOSING'),
  state(127, 'CLOSED', 'The connection is gone.', 'CLOSING'),
  unknownState,
];

function state(code: number, name: string, description: string, group?: StateGroup): ConnectionsState {
  return { code, name, description, group };
}

/** The code may come as a number or as text. */
export function stateFromCode(code: unknown): ConnectionsState {
  const number = typeof code === 'string' ? Number(code) : code;
  return states.find(state => state.code === number) ?? unknownState;
}
