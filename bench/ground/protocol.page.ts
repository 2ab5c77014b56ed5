/*
 * Measures in the page what the protocol client and the event system add to their cheapest
 * equivalents. Each function repeats its work for seven rounds, reports the fastest time of each
 * kind, and takes heap figures from the last round, when earlier ones have warmed up code and
 * tables. Collections are forced between the steps, so that garbage from one isn't charged to the
 * next.
 */
import { VelsorObject } from '../../scrutor/foundation/velsor-object.ts';
import { NetworkAgent, registerNetworkDispatcher } from '../../scrutor/protocol/agents.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { timeOf } from '../timing.ts';

/**
 * V8 offers this function only when the browser is started with a flag that exposes it.
 */
declare const gc: () => void;
declare global {
  interface Performance {
    /** Chromium only. */
    memory: { usedJSHeapSize: number };
  }
}

const rounds = 7;

/** The recording's events again and again, to a dispatcher that does nothing with them. */
export function dispatchEvents(recording: string[], count: number) {
  // The array repeats references to the recorded strings, so a high count doesn't multiply their
  // memory.
  const texts = Array.from({ length: count }, (_, index) => recording[index % recording.length]);
  const ignore = () => {};
  registerNetworkDispatcher({
    requestWillBeSent: ignore,
    requestServedFromCache: ignore,
    responseReceived: ignore,
    dataReceived: ignore,
    loadingFinished: ignore,
    loadingFailed: ignore,
    webSocketCreated: ignore,
    webSocketWillSendHandshakeRequest: ignore,
    webSocketHandshakeResponseReceived: ignore,
    webSocketFrameSent: ignore,
    webSocketFrameReceived: ignore,
    webSocketFrameError: ignore,
    webSocketClosed: ignore,
    corvaneConsoleMessages: ignore,
  });
  const parse: number[] = [];
  const dispatch: number[] = [];
  let retained = 0;
  for (let round = 0; round < rounds; round++) {
    gc();
    parse.push(
      timeOf(() => {
        for (const text of texts) JSON.parse(text);
      }),
    );
    gc();
    const before = performance.memory.usedJSHeapSize;
    dispatch.push(
      timeOf(() => {
        for (const text of texts) ScrutorBackend.dispatch(text);
      }),
    );
    gc();
    // Collected just before, so this is what dispatching left reachable, not what it allocated on
    // the way.
    retained = performance.memory.usedJSHeapSize - before;
  }
  return { parse: best(parse), dispatch: best(dispatch), retained };
}

/** One reply with a body of that many characters; the page stands still meanwhile. */
export function dispatchReply(size: number) {
  const line = '{"name":"Walnut shelf","price":"129.00"}\n';
  // `repeat` drops the fraction: a line has 41 characters, so 50,000,000 give 1,219,512 lines and
  // a body of 49,999,992.
  const body = line.repeat(size / line.length);
  const parse: number[] = [];
  const dispatch: number[] = [];
  // Stands in for the socket and answers within the call. The reply carries the id of the request,
  // by which the client can match it to its callback. Building the text stays outside both
  // timings.
  ScrutorBackend.sendMessageObjectToBackend = ({ id }) => {
    const text = JSON.stringify({ id, result: { body, base64Encoded: false } });
    parse.push(timeOf(() => JSON.parse(text)));
    dispatch.push(timeOf(() => ScrutorBackend.dispatch(text)));
  };
  for (let round = 0; round < rounds; round++) NetworkAgent.getResponseBody('1', () => {});
  return { parse: best(parse), dispatch: best(dispatch) };
}

/** Walks by `forEach`, since a loop's iterator allocates until it has been compiled. */
export function dispatchWithoutListeners(count: number) {
  const objects = Array.from({ length: count }, () => new VelsorObject<{ changed: number }>());
  const lookup: number[] = [];
  const dispatch: number[] = [];
  let allocated = 0;
  for (let round = 0; round < rounds; round++) {
    // Counting gives the look-up a result that is used, and shows at the end that no object had a
    // listener.
    let listened = 0;
    lookup.push(
      timeOf(() => {
        objects.forEach(object => {
          if (object._listeners) listened++;
        });
      }),
    );
    gc();
    const before = performance.memory.usedJSHeapSize;
    dispatch.push(
      timeOf(() => {
        objects.forEach(object => {
          if (object.dispatchEventToListeners('changed', 1)) listened++;
        });
      }),
    );
    // No collection comes before this reading, since it would hide short-lived allocations. Less
    // than one byte per object means under 100,000 bytes for 100,000 objects.
    allocated = performance.memory.usedJSHeapSize - before;
    if (listened) throw new Error('nobody was meant to listen');
  }
  return { lookup: best(lookup), dispatch: best(dispatch), allocated };
}

/** The round in which the machine did the least beside. */
function best(times: number[]): number {
  return Math.min(...times);
}
