/*
 * Checks how the timing of a request becomes a table of phases, and how the view keeps that table
 * up to date. Most tests build the table directly from made-up times and read back its titles,
 * labels and positions. The others show the whole view, change the request under it or copy its
 * text. Phases are given in ms after the request began, but `requestTime` and `endTime` are in
 * seconds.
 */
import { expect, test } from 'vitest';
import type { ResourceTiming } from '../../network/request/request-payloads.ts';
import { textToCopy } from '../../ui/text/selected-text.ts';
import { RequestTimingView } from './request-timing-view.ts';
import { requestWith, showAlone, textsOf } from './testing.ts';

/**
 * A start of -1 means that the phase did not take place, and its row is left out.
 */
const nothingElse = {
  proxyStart: -1,
  proxyEnd: -1,
  dnsStart: -1,
  dnsEnd: -1,
  connectStart: -1,
  connectEnd: -1,
};

/**
 * Unless overridden, sending takes 100 to 300 ms and the headers are there at 360 ms. The given
 * fields are spread last, so they win.
 */
function timingWith(fields: Partial<ResourceTiming>): ResourceTiming {
  const sent = {
    requestTime: 1000,
    sslStart: -1,
    sslEnd: -1,
    sendStart: 100,
    sendEnd: 300,
    receiveHeadersEnd: 360,
  };
  return { ...nothingElse, ...sent, ...fields };
}

test('bars and labels on a scale of 200 px', () => {
  // The end at 1000.4 s is 400 ms after the start, so 1 ms takes 0.5 px. Sending therefore begins
  // at 50 px and ends 50 px before the right edge.
  const request = requestWith({ timing: timingWith({}), endTime: 1000.4 });
  const table = RequestTimingView.createTimingTable(request);
  const rows = [...table.querySelectorAll('tr')].map(row => {
    const [bar, label] = row.querySelectorAll<HTMLElement>('span');
    // A label is fixed to one side only. Waiting has 40 ms after it and 300 ms before it, so its
    // label hangs from the right, at 0.5 * 40 + 3 = 23 px.
    const side = label.style.left ? 'left' : 'right';
    return `${row.cells[0].textContent} ${bar.style.left} ${bar.style.right} ${label.textContent} ${side} ${Math.round(parseFloat(label.style[side]))}`;
  });
  expect(rows).toEqual([
    'Blocking 0px 150px 100.000\u2009ms left 3',
    'Sending 50px 50px 200.000\u2009ms left 53',
    'Waiting 150px 20px 60.000\u2009ms right 23',
    'Receiving 180px 0px 40.000\u2009ms right 3',
  ]);
});

test('only the phases that happened', () => {
  const titles = (timing: Partial<ResourceTiming>, times: { endTime?: number } = { endTime: 1001 }) => {
    const table = RequestTimingView.createTimingTable(requestWith({ timing: timingWith(timing), ...times }));
    return [...table.querySelectorAll('tr')].map(row => row.cells[0].textContent).join();
  };
  // No Blocking here, because the first phase starts at 0. The ends stay at -1, which does not
  // matter: the start alone decides whether a row appears.
  expect(titles({ sendStart: 0, proxyStart: 0, sslStart: 2 })).toBe('Proxy,SSL,Sending,Waiting,Receiving');
  expect(titles({ dnsStart: 0, connectStart: 5 })).toBe('DNS Lookup,Connecting,Sending,Waiting,Receiving');
  // Nobody knows when it ended.
  expect(titles({}, {})).toBe('Blocking,Sending,Waiting');
});

test('the exchange is blocked until its first phase', () => {
  const blocking = (timing: Partial<ResourceTiming>) => {
    const request = requestWith({ timing: timingWith(timing), endTime: 1001 });
    const [first] = RequestTimingView.createTimingTable(request).querySelectorAll('tr');
    // The bar holds a zero-width space, which separates title and time in the row's text.
    return first.textContent.replace('\u200b', ' ');
  };
  expect(blocking({ dnsStart: 3, connectStart: 5 })).toBe('Blocking 3.000\u2009ms');
  // The proxy is the first phase, so its 2 ms count and not the 9 ms of the DNS lookup.
  expect(blocking({ proxyStart: 2, proxyEnd: 9, dnsStart: 9, connectStart: 20 })).toBe(
    'Blocking 2.000\u2009ms',
  );
  expect(blocking({ proxyStart: 0, proxyEnd: 9, connectStart: 20 })).toBe('Proxy 9.000\u2009ms');
});

test('the table takes the place of the message, and both say until the end that it is to come', () => {
  const request = requestWith({ finished: false });
  const view = showAlone(new RequestTimingView(request));
  expect(view.element.textContent).toBe('Pending. This request has no detailed timing info yet.');
  request.timing = timingWith({});
  expect(textsOf(view, '.empty-view')).toEqual([]);
  expect(textsOf(view, 'tr').at(-1)).toBe('Receiving\u200BPending');
  // The end time is set before `finished`, because the table is drawn again at the finish and
  // reads the end time then.
  request.endTime = 1001;
  request.finished = true;
  expect(textsOf(view, 'tr').at(-1)).toBe('Receiving\u200B640.000\u2009ms');

  const bare = showAlone(new RequestTimingView(requestWith()));
  expect(bare.element.textContent).toBe('This request has no detailed timing info.');
});

test('the times can be copied, without the bars', () => {
  const view = showAlone(new RequestTimingView(requestWith({ timing: timingWith({}), endTime: 1000.4 })));
  // Cells are joined by tabs and rows by line breaks; the zero-width spaces of the bars must not
  // get into the copy.
  expect(textToCopy(view.element).split('\n').slice(0, 2)).toEqual([
    'Blocking\t100.000\u2009ms',
    'Sending\t200.000\u2009ms',
  ]);
});
