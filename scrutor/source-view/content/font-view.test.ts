/*
 * Runs the font view against a faked backend that answers the request for the body, so each test
 * only chooses what that body holds. Since the view loads the font asynchronously, the tests poll
 * for the outcome.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { resourceTypes } from '../../network/resource-type.ts';
import { startModels } from '../../network/testing.ts';
import { requestWith, showAlone } from '../../network-view/detail/testing.ts';
import { FontView } from './font-view.ts';

afterEach(() => vi.restoreAllMocks());

function show(body = '\0no font'): FontView {
  const backend = startModels();
  const view = showAlone(new FontView(requestWith({ type: resourceTypes.Font })));
  backend.answer('Network.getResponseBody', { body: btoa(body), base64Encoded: true });
  return view;
}

test('the sample fills the view, and the font goes with it', async () => {
  // The default body is no font and its loading would be rejected, so the load is made to succeed
  // with the face itself.
  vi.spyOn(FontFace.prototype, 'load').mockImplementation(function (this: FontFace) {
    return Promise.resolve(this);
  });
  const view = show();
  await expect.poll(() => view.fontPreviewElement).toBeDefined();
  const sample = view.fontPreviewElement!;
  const isKnown = () => [...document.fonts].some(({ family }) => family === sample.style.fontFamily);
  expect(isKnown()).toBe(true);

  vi.spyOn(view, '_measureElement').mockReturnValue({ width: 250, height: 50 });
  const sizes: string[] = [];
  // With a sample of 250 by 50, the first view leaves 500 by 300: the scale is min(2, 6) = 2, and
  // 50 * 2 - 2 gives 98. The second leaves 50 in height, so scale 1 gives 48. The last two leave
  // no width and clear the size.
  for (const [width, height] of [
    [550, 330],
    [550, 80],
    [50, 330],
    [40, 20],
  ]) {
    view.element.style.cssText = `right: auto; bottom: auto; width: ${width}px; height: ${height}px`;
    view.doResize();
    sizes.push(sample.style.fontSize);
  }
  expect(sizes).toEqual(['98px', '48px', '', '']);

  view.detach();
  expect(isKnown()).toBe(false);
});

test('a body that is no font is not shown in another one', async () => {
  const view = show();
  await expect.poll(() => view.element.textContent).toBe('This font cannot be shown.');
});

test('an error that came under the name of a font can be read', async () => {
  const view = show('{"error":"No such font"}');
  await expect.poll(() => view.element.textContent).toContain('{"error":"No such font"}');
});
