/*
 * Plays a shop app's session into a recorder, one exchange after another, with the answers written
 * out here. The order tells a story: an expired sign-in is renewed, products are browsed, the cart
 * is filled and paid for, and a label is fetched. The replies range from compressed and binary to
 * empty, very large, broken off and never given. Two WebSocket conversations come last, noted
 * event by event instead of as exchanges.
 */
import { makeProducts, type Product } from './catalogue.ts';
import type { RecordedExchange, Recorder } from './recorder.ts';

const api = 'https://api.shop.test/v2';
const json = 'application/json; charset=utf-8';

/** Enough products for a reply of a few megabytes. */
const wholeCatalogue = 10_000;

/** The shop's own app: it signs in, browses, fills the cart and pays. */
export function useApp(recorder: Recorder, products: Product[]): void {
  // At least five products are needed, because the cart and the checkout reach for the first,
  // second and fifth by index.
  const { random } = recorder;
  const signIn = (token: string) => {
    recorder.client = [
      'User-Agent',
      'ShopApp/4.2 (Android 14)',
      'Accept',
      'application/json',
      'Accept-Encoding',
      'gzip',
      'Authorization',
      `Bearer ${token}`,
    ];
  };
  // Without a reply there is no type, body or encoding. `more` is spread last and therefore wins,
  // which is how a HEAD gets its type and the label its bytes.
  const call = (method: string, path: string, reply?: object, more: Partial<RecordedExchange> = {}) => {
    const [contentType, body] = reply ? [json, JSON.stringify(reply)] : [];
    recorder.exchange({
      method,
      url: `${api}${path}`,
      contentType,
      body,
      encoding: reply && 'gzip',
      ...more,
    });
    recorder.pause(random.between(10, 90));
  };
  const send = (data: object) => ({
    postData: JSON.stringify(data),
    requestHeaders: ['Content-Type', json],
  });

  signIn('expired');
  call('GET', '/me', { error: 'token_expired' }, { status: 401, headers: ['WWW-Authenticate', 'Bearer'] });
  call('POST', '/session', { token: 'c0ffee', expires: 3600 }, { status: 201, ...send({ refresh: '91b7' }) });
  signIn('c0ffee');
  call('GET', '/me', {
    id: 7,
    name: 'Ada',
    address: { city: 'Ålesund', lines: ['Kongens gate 1'] },
    orders: [],
  });
  call(
    'GET',
    '/config',
    { features: { reviews: true, chat: false }, minimum: null },
    { headers: ['ETag', '"c4"'] },
  );
  // The tag of the reply before goes back, and as it still matches, the answer carries no body.
  call('GET', '/config', undefined, { status: 304, requestHeaders: ['If-None-Match', '"c4"'] });

  // Page 1 takes the products at 0 to 4 and page 5 those at 20 to 24; with fewer products the last
  // lists are shorter or empty.
  for (let page = 1; page <= 5; page++)
    call('GET', `/products?page=${page}&sort=new`, { page, items: products.slice((page - 1) * 5, page * 5) });
  for (const product of products) {
    call('GET', `/products/${product.id}`, product);
    call('GET', `/products/${product.id}/reviews?limit=10&lang=${encodeURIComponent('de,日本語')}`, {
      average: random.between(30, 50) / 10,
      reviews: [{ by: 'Žofie', text: 'Holds everything 👜\nStill smells of leather.' }],
    });
    if (random.next() < 0.4) call('HEAD', `/images/${product.id}`, undefined, { contentType: 'image/png' });
  }

  call(
    'GET',
    '/recommendations',
    { error: 'try_later' },
    { status: 503, headers: ['Retry-After', '30'], wait: 1020 },
  );
  call('GET', '/recommendations', { items: products.slice(3, 6).map(({ id }) => id) });
  for (const { id } of products.slice(0, 5)) call('PUT', `/cart/${id}`, { items: 1 }, send({ amount: 1 }));
  call('PATCH', `/cart/${products[1].id}`, { items: 2 }, send({ amount: 2 }));
  call('DELETE', `/cart/${products[0].id}`, undefined, { status: 204 });
  call(
    'POST',
    '/checkout',
    { error: 'out_of_stock', ids: [products[4].id] },
    { status: 409, ...send({ pay: 'card' }) },
  );
  call(
    'POST',
    '/checkout',
    { order: 'A-2207' },
    { status: 201, ...send({ pay: 'card', number: '•••• 4242' }), wait: 640 },
  );
  // The boundary in the header and the `--cut` lines in the body must agree, or the form cannot be
  // taken apart.
  call(
    'POST',
    '/photos',
    { id: 3 },
    {
      status: 201,
      requestHeaders: ['Content-Type', 'multipart/form-data; boundary=cut'],
      postData: '--cut\r\nContent-Disposition: form-data; name="note"\r\n\r\nMy bag\r\n--cut--\r\n',
    },
  );
  call('GET', '/labels/A-2207', undefined, {
    contentType: 'application/octet-stream',
    body: Buffer.from(Array.from({ length: 3000 }, () => random.between(0, 255))),
  });
  call('GET', '/catalogue/all', { products: makeProducts(random, wholeCatalogue) }, { wait: 410 });
  // Fails after the answer has come, unlike the two calls that follow: one fails without any
  // answer, and one never gets an answer at all.
  call(
    'GET',
    '/catalogue/changes',
    { changes: products },
    { end: { failed: 'The connection was reset', afterAnswer: true } },
  );
  call('GET', '/stock', undefined, { end: { failed: 'Timed out' }, wait: 5000 });
  call('GET', '/messages?wait=60', undefined, { end: 'no answer' });
  chat(recorder);
}

/** A conversation over a WebSocket that is closed at the end, and a second one that stays open. */
function chat(recorder: Recorder): void {
  const lines = [
    'hello',
    'Is the olive one back?',
    'Next week, 12 pieces.',
    'Wunderbar 🎉',
    '{"typing":true}',
  ];
  for (const [room, frames] of [
    ['help', 140],
    ['cart', 8],
  ] as const) {
    const requestId = recorder.nextRequestId();
    const url = `wss://ws.shop.test/${room}`;
    const note = (name: string, params: object) => {
      // The cast names one event just to satisfy the type. The real name is put together at run
      // time, so the compiler checks neither it nor the parameters.
      recorder.note(recorder.time, `Network.webSocket${name}` as 'Network.webSocketCreated', {
        requestId,
        timestamp: recorder.time,
        ...params,
      });
      // The clock moves on only after the event is noted, so the pause lies between this event and
      // the next.
      recorder.pause(recorder.random.between(5, 60));
    };
    const frame = (opcode: number, payloadData: string, mask: boolean) => ({
      response: { opcode, mask, payloadData },
    });
    note('Created', { url });
    const headers = {
      Host: 'ws.shop.test',
      Connection: 'Upgrade',
      Upgrade: 'websocket',
      'Sec-WebSocket-Version': '13',
    };
    note('WillSendHandshakeRequest', { request: { headers } });
    const response = { status: 101, statusText: 'Switching Protocols', headers: { Upgrade: 'websocket' } };
    note('HandshakeResponseReceived', { response });
    for (let index = 0; index < frames; index++) {
      // Every third frame is the client's: 0, 3 and 6 are sent, 1, 2, 4 and 5 received. WebSocket
      // has clients mask their frames and servers not, so `sent` serves as the mask too. Index 7
      // is received and takes the third line, as 7 % 5 = 2.
      const sent = index % 3 === 0;
      note(sent ? 'FrameSent' : 'FrameReceived', frame(1, lines[index % lines.length], sent));
    }
    note('FrameReceived', frame(9, '', false));
    note('FrameSent', frame(10, '', true));
    note('FrameReceived', frame(2, 'AAEC/w==', false));
    // After ping, pong and a binary frame (opcodes 9, 10 and 2) the second room is left open. Only
    // the first goes on to an error, a close frame (opcode 8) and its end.
    if (room === 'cart') continue;
    note('FrameError', { errorMessage: 'A frame of 70000 bytes is larger than allowed' });
    note('FrameReceived', frame(8, '', false));
    note('Closed', {});
  }
}
