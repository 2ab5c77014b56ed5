/*
 * Drives the storage panel through faked backend events and replies, and checks which manifests it
 * lists and what the table of a cache holds. start wraps a TestPanel with helpers: report sends a
 * status event, and answerCache replies to the request for a cache. A reply has to follow the
 * action that causes its request.
 */
import { expect, test } from 'vitest';
import { CacheStatus } from '../model/application-cache-model.ts';
import { framePayload, TestPanel } from '../testing.ts';

const category = 'Application Cache';

function start() {
  const shown = new TestPanel();
  return Object.assign(shown, {
    report(frameId: string, manifest: string, status: number): void {
      // An empty name stays an empty URL, which stands for a frame without a manifest.
      const manifestURL = manifest && `http://h/${manifest}`;
      shown.backend.report('ApplicationCache.applicationCacheStatusUpdated', {
        frameId,
        manifestURL,
        status,
      });
    },
    answerCache(sizes: Record<string, number>): void {
      const resources = Object.entries(sizes).map(([url, size]) => ({ url, type: 'Master', size }));
      const applicationCache = { manifestURL: 'm', resources };
      shown.backend.answer('ApplicationCache.getApplicationCacheForFrame', { applicationCache });
    },
    strip: () => shown.panel.element.querySelector('.resources-status-bar')!.textContent,
  });
}

test('a manifest is listed as long as a frame uses it', () => {
  const shown = start();
  shown.report('main', 'a', CacheStatus.IDLE);
  shown.report('unknown', 'a', CacheStatus.CHECKING);
  shown.report('third', '', CacheStatus.IDLE);
  // Neither frame has a title here, so the names begin with the space before the subtitle. The
  // frame that the page does not know is a "new frame".
  expect(shown.namesBelow(category, 'a')).toEqual([' (main)', ' (new frame)']);
  shown.report('main', 'b', CacheStatus.IDLE);
  expect(shown.namesBelow(category)).toEqual(['a', 'b']);
  // With "main" gone to b, this was the last frame that used a.
  shown.report('unknown', '', CacheStatus.UNCACHED);
  expect(shown.namesBelow(category)).toEqual(['b']);
  shown.backend.report('Page.frameDetached', { frameId: 'main' });
  expect(shown.namesBelow(category)).toEqual([]);
});

test('a cache that was renewed while its view was hidden is fetched again, and keeps its order', async () => {
  const shown = start();
  shown.report('main', 'a', CacheStatus.IDLE);
  shown.choose(category, 'a', ' (main)');
  shown.answerCache({ b: 1, a: 2 });
  expect(await shown.gridRows()).toEqual(['a|Master|2\u2009B', 'b|Master|1\u2009B']);
  // The third header is Size. It sorts by number, so further down 9 comes before 10, which as text
  // would be reversed.
  shown.panel.element.querySelectorAll('th')[2].click();

  shown.choose('Cookies');
  // UPDATEREADY followed by IDLE marks the hidden view as outdated; the request goes out when the
  // row is chosen again.
  shown.report('main', 'a', CacheStatus.UPDATEREADY);
  shown.report('main', 'a', CacheStatus.IDLE);
  shown.choose(category, 'a', ' (main)');
  shown.answerCache({ c: 10, d: 9 });
  expect(await shown.gridRows()).toEqual(['d|Master|9\u2009B', 'c|Master|10\u2009B']);

  shown.backend.report('ApplicationCache.networkStateUpdated', { isNowOnline: false });
  shown.report('main', 'a', 99);
  expect(shown.strip()).toBe('OfflineUNCACHED');
});

test('a child frame that navigates loses its manifest only when the backend says that it has none', () => {
  const shown = start();
  const frame = framePayload('child', { parentId: 'main' });
  shown.backend.report('Page.frameAttached', { frameId: 'child', parentFrameId: 'main' });
  shown.report('child', 'a', CacheStatus.IDLE);
  // A reply without the field leaves the manifest in the list; an empty string removes it.
  const listed = [{ manifestURL: 'http://h/a' }, {}, { manifestURL: '' }].map(reply => {
    shown.backend.report('Page.frameNavigated', { frame });
    shown.backend.answer('ApplicationCache.getManifestForFrame', reply);
    return shown.namesBelow(category).length;
  });
  expect(listed).toEqual([1, 1, 0]);
});

test('the manifest of the page before goes when the new one has none, and stays when nobody can say', () => {
  const shown = start();
  const answer = (reply: object | string) =>
    shown.backend.answer('ApplicationCache.getFramesWithManifests', reply);
  answer({ frameIds: [{ frameId: 'main', manifestURL: 'http://h/a', status: CacheStatus.IDLE }] });
  // A refusal and a reply without a list change nothing; an empty list removes the manifest.
  const listed = ['Refused', {}, { frameIds: [] }].map((reply, index) => {
    shown.backend.report('Page.frameNavigated', { frame: framePayload('main', { loaderId: `${index}` }) });
    answer(reply);
    return shown.namesBelow(category).length;
  });
  expect(listed).toEqual([1, 1, 0]);
});
