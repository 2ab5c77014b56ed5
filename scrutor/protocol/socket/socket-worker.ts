import { MessageBatches } from './message-batches.ts';

/** What the worker reports: messages of the backend, or what has become of the socket. */
export type SocketReport = string[] | 'opened' | 'failed' | 'closed';

const report = (what: SocketReport) => self.postMessage(what);
const batches = new MessageBatches(report);

/** The first text is the address, all others are messages to the backend. */
self.onmessage = ({ data: address }: MessageEvent<string>) => {
  const socket = new WebSocket(address);
  socket.onopen = () => report('opened');
  socket.onmessage = ({ data }) => {
    if (typeof data === 'string') batches.add(data);
    else console.error('Protocol Error: the message is no text');
  };
  socket.onerror = () => report('failed');
  socket.onclose = () => {
    batches.flush();
    report('closed');
  };
  self.onmessage = ({ data }: MessageEvent<string>) => socket.send(data);
};
