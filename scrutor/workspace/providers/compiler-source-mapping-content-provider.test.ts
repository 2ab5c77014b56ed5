/*
 * Gives one backend reply to both a content request and a search, then compares what the two
 * callbacks heard and what the console was told.
 */
import { expect, test, vi } from 'vitest';
import { resourceTypes } from '../../network/resource-type.ts';
import { loadPage, startWorkspace } from '../testing.ts';
import { CompilerSourceMappingContentProvider } from './compiler-source-mapping-content-provider.ts';

const url = 'http://shop.test/src/cart.ts';

test.each([
  [{ statusCode: 200, content: 'a\ncart' }, 'a\ncart', undefined],
  [{ statusCode: 200, content: '' }, '', undefined],
  [{ statusCode: 404, content: 'No cart here' }, null, 'HTTP status code: 404'],
  [{}, null, 'The reply lacks what was asked for.'],
  ['Refused', null, 'Refused'],
])('a source that the backend answers with %j', (reply, content, reason) => {
  const backend = startWorkspace();
  loadPage(backend);
  // Drops calls logged by earlier rows, which `lastCall` could otherwise return.
  const log = vi.spyOn(console, 'error').mockClear();
  const provider = new CompilerSourceMappingContentProvider(url, resourceTypes.Script);
  const heard: unknown[] = [];
  provider.requestContent((text, refusal) => heard.push(text, refusal));
  provider.searchInContent('cart', false, false, matches => heard.push(matches?.length));
  for (const { params } of backend.sent('Network.loadResourceForFrontend'))
    expect(params).toEqual({ frameId: 'main', url });
  backend.answerAll('Network.loadResourceForFrontend', reply);
  // The text with "cart" has one match and gives 1, the empty text gives 0; a failed load answers
  // null, which has no length, hence undefined.
  expect(heard).toEqual([content, reason, content === null ? undefined : Number(content !== '')]);
  // For a source that loads, both sides are undefined.
  expect(log.mock.lastCall?.[0]).toBe(reason && `Could not load content for ${url} : ${reason}`);
});
