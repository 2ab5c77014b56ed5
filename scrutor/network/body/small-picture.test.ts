/*
 * Asks requests for their small picture, lets a test backend answer with a body, and loads the
 * resulting address to measure it. Asking must come before answering, since it is the asking that
 * sends for the body. The cases cover the size of the copy, its life after the body is dropped,
 * and the order of the queue that all requests share.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { NetworkRequest } from '../request/network-request.ts';
import { resourceTypes } from '../resource-type.ts';
import { startModels, type TestBackend } from '../testing.ts';
import { smallPicture } from './small-picture.ts';

let backend: TestBackend;

beforeEach(() => {
  backend = startModels();
});

function finishedRequest(mimeType: string): NetworkRequest {
  const request = new NetworkRequest('1', 'http://h/', '', '', '');
  Object.assign(request, { type: resourceTypes.Image, mimeType, finished: true });
  return request;
}

function fetchSmallPicture(request: NetworkRequest, reply: object): Promise<string> {
  return new Promise(resolve => {
    smallPicture(request).ask((_refusal, address) => resolve(address!));
    backend.answer('Network.getResponseBody', reply);
  });
}

/** Noise, which takes many bytes. */
function photograph(width: number, height: number): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d')!;
  const noise = context.createImageData(width, height);
  // Every fourth value is the alpha; at 255 the pixels are opaque and keep their colours.
  for (let index = 0; index < noise.data.length; index++)
    noise.data[index] = index % 4 === 3 ? 255 : (index * 7919) % 251;
  context.putImageData(noise, 0, 0);
  return canvas.toDataURL('image/png').split(',')[1];
}

/**
 * The comment can lengthen the source past the copy limit without changing the picture.
 */
const drawing = (attributes: string, comment = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20" ${attributes}><!--${comment}--><foreignObject
  width="40" height="20"><p xmlns="http://www.w3.org/1999/xhtml">A</p></foreignObject></svg>`;
/** More than is shown as it is. */
const long = 'x'.repeat(10_000);

/**
 * `decode` rejects when the address holds no picture, so measuring also proves that there is one.
 */
async function sizeOf(address: string): Promise<number[]> {
  const image = new Image();
  image.src = address;
  await image.decode();
  return [image.naturalWidth, image.naturalHeight];
}

// The photograph is scaled by min(100/400, 80/200) = 0.25. The narrow one would round to no width
// and is held at 1 pixel. As a size, undefined asks only for something that can be shown, null for
// an empty address.
test.each([
  ['a photograph', 'image/png', photograph(400, 200), true, [100, 50]],
  ['one on end', 'image/png', photograph(100, 800), true, [10, 80]],
  ['a narrow one', 'image/png', photograph(3, 9000), true, [1, 80]],
  ['one that is smaller than its place', 'image/png', photograph(60, 60), true, [60, 60]],
  ['a drawing', 'image/svg+xml', drawing('width="40" height="20"'), false, [40, 20]],
  ['a long drawing', 'image/svg+xml', drawing('width="40" height="20"', long), false, [100, 50]],
  ['a long drawing without a size', 'image/svg+xml', drawing('', long), false, undefined],
  ['an answer that is no picture', 'image/png', `<p>${long}`, false, null],
  ['an empty answer', 'image/png', '', false, null],
])('the small copy lasts when the body is let go: %s', async (_, mimeType, body, base64Encoded, size) => {
  const request = finishedRequest(mimeType);
  const address = await fetchSmallPicture(request, { body, base64Encoded });
  request.dropContent();
  expect(smallPicture(request).answer).toBe(address);
  expect(backend.sent('Network.getResponseBody')).toEqual([]);
  if (size === null) {
    expect(address).toBe('');
    return;
  }
  expect(address.length).toBeLessThan(12_000);
  const shown = await sizeOf(address);
  if (size) expect(shown).toEqual(size);
});

test('a body that is let go before its copy is drawn leaves its picture all the same', async () => {
  const request = finishedRequest('image/png');
  const address = fetchSmallPicture(request, { body: photograph(400, 200), base64Encoded: true });
  // The request has no content left when the copy is drawn, which has to use what the queue kept.
  request.dropContent();
  expect(await sizeOf(await address)).toEqual([100, 50]);
});

test('the picture that was asked for last comes first, and all come', async () => {
  const body = photograph(400, 200);
  const requests = [1, 2, 3].map(() => finishedRequest('image/png'));
  const order: number[] = [];
  const asked = requests.map(async (request, index) => {
    await fetchSmallPicture(request, { body, base64Encoded: true });
    order.push(index);
  });
  // The queue 0, 1, 2 becomes 1, 2, 0 and is emptied from its end. Request 0 counts twice, as two
  // callers wait for it.
  smallPicture(requests[0]).ask(() => order.push(0));
  await Promise.all(asked);
  expect(order).toEqual([0, 0, 2, 1]);
});

test('a dense screen gets its pixels', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  // Undone even if the test fails, or later copies would double in size too. Here the scale
  // becomes 2 × 0.25 = 0.5.
  onTestFinished(() => void vi.unstubAllGlobals());
  const body = photograph(400, 200);
  const request = finishedRequest('image/png');
  expect(await sizeOf(await fetchSmallPicture(request, { body, base64Encoded: true }))).toEqual([200, 100]);
});
