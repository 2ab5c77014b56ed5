/*
 * Runs ImageView in a browser page against a faked backend. Most tests go the same way: the view
 * is shown, which makes it ask for the body, the test answers `Network.getResponseBody`, and the
 * picture's load or error event decides what can be read in the view. The answer has to come after
 * the view is shown, and checks have to wait, because the browser decodes pictures asynchronously.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { startModels } from '../../network/testing.ts';
import { requestWith, showAlone, textsOf } from '../../network-view/detail/testing.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { ImageView } from './image-view.ts';

// The spies sit on objects that all tests share, such as `URL` and the prototype of ContextMenu,
// so each must be gone before the next test.
afterEach(() => vi.restoreAllMocks());

const gif = 'R0lGODlhAQABAIAAAP///wAAACwAAAAAAQABAAACAkQBADs=';
/**
 * It has proportions of 3 to 2 but no width or height, and its é is one character in the string
 * but two bytes in UTF-8.
 */
const svg =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 3 2"><title>é</title><path fill="#f00"/></svg>';

async function show(mimeType: string, body: string, base64Encoded: boolean) {
  const backend = startModels();
  const request: NetworkRequest = requestWith(
    { type: resourceTypes.Image, mimeType },
    'http://shop.test/a.gif',
  );
  const view = showAlone(new ImageView(request));
  const image = view.element.querySelector('img')!;
  // Listening starts before the answer is given, so the event cannot pass unnoticed.
  const loaded = new Promise(resolve => image.addEventListener('load', resolve));
  backend.answer('Network.getResponseBody', { body, base64Encoded });
  await loaded;
  return { view, image };
}

test('the picture with its facts', async () => {
  const { view } = await show('image/gif', gif, true);
  // The 48 base64 characters end in one padding sign: 48 / 4 × 3 − 1 = 35 bytes.
  expect(textsOf(view, 'dd')).toEqual(['1 × 1', '35\u2009B', 'image/gif', 'http://shop.test/a.gif']);

  // Text counts in bytes, and a drawing without a size of its own has one here.
  const drawing = await show('image/svg+xml', svg, false);
  const [dimensions, size] = textsOf(drawing.view, 'dd');
  // The height is the 150 pixels that CSS gives a picture without a size, and the width follows
  // from the proportions: 150 × 3 / 2 = 225. The added byte is the second one of é.
  expect([dimensions, size]).toEqual(['225 × 150', `${svg.length + 1}\u2009B`]);
  expect(drawing.image.offsetWidth).toBe(225);
});

test('its menu copies and opens', async () => {
  const { image } = await show('image/gif', gif, true);
  const copyText = vi.spyOn(ScrutorFrontendHost, 'copyText').mockImplementation(() => {});
  const openInNewTab = vi.spyOn(ScrutorFrontendHost, 'openInNewTab').mockImplementation(() => {});
  const labels: string[] = [];
  // Each handler runs as soon as its item is added, so one opening of the menu exercises all
  // three.
  vi.spyOn(ContextMenu.prototype, 'appendItem').mockImplementation((label, handler) => {
    labels.push(label);
    handler!();
    return undefined as never;
  });
  image.dispatchEvent(new MouseEvent('contextmenu'));
  expect(labels).toEqual(['Copy Image URL', 'Copy Image As Data URL', 'Open Image in New Tab']);
  expect(copyText.mock.calls).toEqual([['http://shop.test/a.gif'], [`data:image/gif;base64,${gif}`]]);
  expect(openInNewTab).toHaveBeenCalledExactlyOnceWith('http://shop.test/a.gif');
});

test('a picture too large for an address of its own is shown, and its Blob released', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL');
  // Blanks after the root element are valid XML, so the drawing grows by 1,048,576 bytes and still
  // looks the same.
  const { image } = await show('image/svg+xml', svg + ' '.repeat(2 ** 20), false);
  expect([image.src.split(':')[0], image.naturalHeight]).toEqual(['blob', 150]);
  await expect.poll(() => revoke.mock.calls).toEqual([[image.src]]);
});

test('a refused picture is asked for again at the next look', async () => {
  const backend = startModels();
  const view = showAlone(new ImageView(requestWith({ type: resourceTypes.Image, mimeType: 'image/gif' })));
  backend.answer('Network.getResponseBody', 'busy');
  await expect.poll(() => view.element.textContent).toBe('The content could not be loaded: busy');
  // Showing the view again is what counts as the next look: `wasShown` builds the content anew
  // after a refusal.
  view.detach();
  showAlone(view);
  backend.answer('Network.getResponseBody', { body: gif, base64Encoded: true });
  await expect.poll(() => textsOf(view, 'dd')[0]).toBe('1 × 1');
  expect(view.element.textContent).not.toContain('busy');
});

test.for([
  ['http://shop.test/a.gif', 'The content could not be loaded: gone'],
  [`data:image/gif;base64,${gif}`, '1 × 1'],
])('without a body only an address that holds the picture is shown: %s', async ([url, text]) => {
  const backend = startModels();
  const view = showAlone(new ImageView(requestWith({ type: resourceTypes.Image }, url)));
  const image = view.element.querySelector('img')!;
  backend.answer('Network.getResponseBody', 'gone');
  expect(image.getAttribute('src')).not.toContain('shop.test');
  await expect.poll(() => view.element.textContent).toContain(text);
});

test('an error that came under the name of a picture can be read', async () => {
  const backend = startModels();
  const view = showAlone(new ImageView(requestWith({ type: resourceTypes.Image, mimeType: 'image/png' })));
  // The body arrives but is no PNG, so the image fails without a refusal and the view falls back
  // to text.
  backend.answer('Network.getResponseBody', { body: '{"error":"Sign in"}' });
  await expect.poll(() => view.element.textContent).toContain('{"error":"Sign in"}');
});
