/*
 * Runs the request list in a browser page against a test backend. The helpers start and receive
 * report protocol events, the models turn these into requests, and the list draws them after its
 * own delay or when refresh asks for it. Other helpers work the filter field, the headers and the
 * order selector as a user would, and read rows, marks and sums back from the page. Backend,
 * filter bar, list and the counter for ids are made anew before each test. Since drawing may wait
 * for a frame, most steps await one before anything is read.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { loadScript, startDebugger } from '../../debugger/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { FilterBar } from '../../ui/bar/filters/filter-bar.ts';
import { textToCopy } from '../../ui/text/selected-text.ts';
import { showAlone } from '../detail/testing.ts';
import { defaultColumnsVisibility, mergeColumnsVisibility } from './columns.ts';
import { NetworkLogView } from './network-log-view.ts';
import { refreshDelay } from './pace.ts';

let backend: TestBackend;
let filterBar: FilterBar;
let list: NetworkLogView;
/**
 * Serves as the number in request ids and as the default start time in seconds, so requests
 * started one after another lie one second apart.
 */
let lastId: number;

// The settings object is shared by the tests, so the values they change are put back before the
// list is built. The models have to be started first, because the list is created on top of them.
beforeEach(() => {
  backend = startModels();
  settings.resourcesLargeRows.set(true);
  settings.createSetting('networkHideDataURL', false).set(false);
  filterBar = new FilterBar();
  const columns = settings.createSetting('networkLogColumnsVisibility', defaultColumnsVisibility);
  // Set as well as created, since another test stores its own choice of columns under the same
  // name.
  columns.set(defaultColumnsVisibility);
  list = showAlone(new NetworkLogView(filterBar, columns));
  lastId = 0;
});

/**
 * Times are in seconds. Latency and duration both count from the start, so a duration includes its
 * latency; size is the number of bytes transferred.
 */
interface Exchange {
  start?: number;
  status?: number;
  type?: string;
  mimeType?: string;
  latency?: number;
  duration?: number;
  size?: number;
  requestId?: string;
}

/**
 * Defaults are evaluated from left to right, so the id already has the raised counter: after r6
 * come start 7 and r7. With a start given, the counter stays, and the id is that of the request
 * before, unless one is given too. Fields in more go over the usual parameters, such as the loader
 * or the initiator.
 */
function start(
  url: string,
  { start = ++lastId, requestId = `r${lastId}` }: Exchange = {},
  more = {},
): string {
  const request = { url, method: 'GET', headers: {} };
  const params = {
    requestId,
    frameId: '',
    loaderId: '',
    documentURL: '',
    request,
    timestamp: start,
    ...more,
  };
  backend.report('Network.requestWillBeSent', params);
  return requestId;
}

/**
 * Reports a whole exchange. By default, a request started at 7 has its answer and data at 7.2 and
 * its end at 7.25. The body is twice as long as what was transferred, so that the two sizes can be
 * told apart in a cell: 1.0 KB and 2.0 KB.
 */
function receive(url: string, exchange: Exchange = {}): void {
  const { status = 200, type = 'XHR', mimeType = 'application/json', size = 1024 } = exchange;
  const { latency = 0.2, duration = 0.25 } = exchange;
  const requestId = start(url, exchange);
  // Read after start has run, which may have raised the counter. Read before, it would be the time
  // of the previous request.
  const begin = exchange.start ?? lastId;
  const response = { url, status, statusText: 'OK', mimeType, headers: {}, connectionId: 1 };
  const report = (event: string, time: number, params: object = {}) =>
    backend.report(`Network.${event}`, { requestId, timestamp: begin + time, ...params });
  report('responseReceived', latency, { frameId: '', loaderId: '', type, response });
  report('dataReceived', latency, { dataLength: 2 * size, encodedDataLength: size });
  report('loadingFinished', duration);
}

/**
 * Thin spaces in the page's text are turned into plain ones, so that the expected texts can be
 * typed as they look.
 */
const blanks = /\u2009/g;
/** Of each cell its lines, with a blank between them. */
const cellsOf = (row: Element) =>
  [...row.querySelectorAll('td:not(.corner) > div')].map(({ childNodes }) =>
    [...childNodes]
      .map(line => line.textContent!)
      .join(' ')
      .replace(blanks, ' ')
      .trim(),
  );
/**
 * Looked up anew at each call, because sorting, filtering and scrolling may give the page other
 * row elements.
 */
const rows = () => [...list.element.querySelectorAll('tr.network-item')];
/**
 * The first word of the first cell. The path on the second line is cut off with the rest, so names
 * with a space in them would come out short.
 */
const names = () => rows().map(row => cellsOf(row)[0].split(' ')[0]);
const summary = () => list.element.querySelector('.network-summary-bar')!.textContent.replace(blanks, ' ');
const marks = () =>
  [...list.element.querySelectorAll('.highlighted-search-result')].map(mark => mark.textContent);
/**
 * Frame callbacks run in the order in which they were requested, so whatever was requested for
 * this frame before the call has run when the promise resolves.
 */
const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

/**
 * Asks for the refresh directly, so a test needn't wait until the list's own delay is over.
 */
async function refresh(): Promise<void> {
  list.refresh();
  await frame();
}

/**
 * Setting the value from code fires no event, so the input event that typing would cause is sent
 * by hand.
 */
async function filter(text: string): Promise<void> {
  const field = filterBar.filtersElement().querySelector('input')!;
  field.value = text;
  field.dispatchEvent(new Event('input'));
  await frame();
}

/**
 * A second click on the same header turns the order round, which some tests rely on.
 */
async function sortBy(column: string): Promise<void> {
  list.element.querySelector<HTMLElement>(`th.${column}-column`)!.click();
  await frame();
}

/** In the header of the waterfall. */
async function chooseOrder(title: string): Promise<void> {
  const selector = list.element.querySelector('select')!;
  // A change of the index from code tells nobody, hence the event after it. A title that isn't
  // among the options gives -1, which selects nothing.
  selector.selectedIndex = [...selector.options].findIndex(({ text }) => text === title);
  selector.dispatchEvent(new Event('change'));
  await frame();
}

// Goes through the reasons in turn: no traffic yet, rows hidden by a filter, recording switched
// off, and a page that was loaded before the list could see its requests.
test('a list without a row says why', async () => {
  const note = () => list.element.querySelector('.empty-note')?.textContent;
  expect([note(), list.element.querySelector('.warning-icon-small')]).toEqual([
    'Traffic through the proxy appears here.',
    null,
  ]);
  receive('http://a.test/a');
  receive('http://a.test/b');
  await expect.poll(() => rows().length).toBe(2);
  expect(note()).toBe('');
  // Neither address has a c in it, so both rows are hidden and counted in the note; b then lets
  // one of them back in, and the note is blank again.
  await filter('c');
  expect(note()).toBe('Nothing found. Hidden by the filters: 2');
  await filter('b');
  expect(note()).toBe('');

  list._reset();
  const [record] = list.statusBarItems;
  record.click();
  expect(note()).toBe('The record button above fills this list.');
  record.click();
  expect(note()).toBe('Traffic through the proxy appears here.');
  // Once the main frame is known, the note gives way to a warning icon.
  backend.answer('Page.getResourceTree', {
    frameTree: { frame: { id: 'main', loaderId: '1', url: 'http://a.test/', securityOrigin: '' } },
  });
  expect([note(), list.element.querySelector('.warning-icon-small')]).toEqual(['', expect.anything()]);
});

// The expected cells follow the default columns. The last one, the waterfall, has no text as long
// as no pointer is over it.
test('asks the backend for traffic, and shows an exchange in a row', async () => {
  const asked = backend.commands.map(({ method }) => method).filter(method => method.includes('canClear'));
  expect(asked).toEqual(['Network.canClearBrowserCache', 'Network.canClearBrowserCookies']);
  expect(summary()).toContain('No requests captured.');
  receive('http://api.test/v1/users?id=7');
  await expect.poll(() => rows().length).toBe(1);
  expect(cellsOf(rows()[0])).toEqual([
    'users?id=7 api.test/v1',
    'GET',
    '200 OK',
    'application/json',
    'Other',
    '1.0 KB 2.0 KB',
    '250 ms 200 ms',
    '',
  ]);
  expect(summary()).toBe('1 requests  ❘  1.0 KB transferred');
});

// Traced for the first round: request 1 is drawn without delay. Request 2 waits, and so does 3,
// which comes a millisecond before the delay is over; then both are drawn together, which makes
// three rows. The second round starts at four and shows that the list is quick again after a rest.
test('a change after a rest is drawn at once, and what follows waits for others', () => {
  // Animation frames aren't faked. The clock stands still between the calls that advance it, so
  // the delay can be checked to the millisecond.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  for (const first of [1, 4]) {
    receive(`http://a.test/${first}`);
    vi.advanceTimersByTime(0);
    expect(rows()).toHaveLength(first);
    receive(`http://a.test/${first + 1}`);
    vi.advanceTimersByTime(refreshDelay - 1);
    receive(`http://a.test/${first + 2}`);
    expect(rows()).toHaveLength(first);
    vi.advanceTimersByTime(1);
    expect(rows()).toHaveLength(first + 2);
    // Gives the list its rest. Without it, the first request of the next round would still fall
    // into the delay and wait.
    vi.advanceTimersByTime(refreshDelay);
  }
});

test('a row tells the state of a request that has no answer', async () => {
  const fail = (requestId: string, canceled: boolean, errorText: string) =>
    backend.report('Network.loadingFailed', { requestId, timestamp: 9, canceled, errorText });
  start('http://a.test/pending');
  fail(start('http://a.test/failed'), false, 'no route');
  fail(start('http://a.test/canceled'), true, '');
  start('data:text/plain,x');
  const finished = start('http://a.test/finished');
  backend.report('Network.loadingFinished', { requestId: finished, timestamp: 9 });
  receive('http://a.test/missing', { status: 404 });
  await refresh();
  const states = rows().map(row => [cellsOf(row)[2], row.classList.contains('network-error-row')]);
  expect(states).toEqual([
    ['(pending)', false],
    ['(failed) no route', true],
    ['(canceled)', true],
    ['(data)', false],
    ['Finished', false],
    ['404 OK', true],
  ]);
  receive('http://a.test/instant', { latency: 0, duration: 0 });
  await refresh();
  expect([rows()[0], rows().at(-1)!].map(row => cellsOf(row)[6])).toEqual(['Pending', '0 0']);

  receive('http://a.test/late', { start: 99 });
  await refresh();
  // The bars of the failed request, after a much later start has stretched the time scale.
  const [waiting, receiving] = [...rows()[1].querySelectorAll<HTMLElement>('.network-graph-bar')];
  // A precision of -1 lets the two differ by less than 5 pixels, which leaves room for rounding.
  expect(receiving.offsetLeft).toBeCloseTo(waiting.offsetLeft + waiting.offsetWidth, -1);
});

test('filters hide rows, mark what they found and count what is left', async () => {
  // Three of the ten have img in their path and none has it in its name, so the filter has to look
  // beyond names. At 1 KB each, the sums are 3.0 of 10.0 KB.
  for (let index = 0; index < 10; ++index) receive(`http://a.test/${index < 3 ? 'img' : 'doc'}/x${index}`);
  await refresh();
  await filter('IMG');
  expect(names()).toEqual(['x0', 'x1', 'x2']);
  // A mark holds the text as it stands in the row, not as it was typed into the filter.
  expect(marks()).toEqual(['img', 'img', 'img']);
  expect(summary()).toBe('3 / 10 requests  ❘  3.0 KB / 10.0 KB transferred');

  // Traffic that comes while a filter is set is tested as well: one of the two is let in, and both
  // count in the total.
  receive('http://a.test/img/x10');
  receive('http://a.test/doc/x11');
  await refresh();
  expect(names()).toEqual(['x0', 'x1', 'x2', 'x10']);
  expect(summary()).toBe('4 / 12 requests  ❘  4.0 KB / 12.0 KB transferred');
  await filter('');
  expect([names().length, marks().length, summary()]).toEqual([12, 0, '12 requests  ❘  12.0 KB transferred']);

  receive('http://a.test/style', { type: 'Stylesheet' });
  receive('data:text/css,x', { type: 'Stylesheet' });
  await refresh();
  filterBar.filtersElement().querySelector<HTMLElement>('li.stylesheet')!.click();
  await frame();
  expect(names()).toEqual(['style', 'data:text/css,x']);
  // The setting is reached by its name. The filter follows it although nobody has clicked on its
  // checkbox.
  settings.createSetting('networkHideDataURL', false).set(true);
  await frame();
  expect(names()).toEqual(['style']);
});

test('after a filter, or with rows of another size, the newest show again, or what is around the picked request', async () => {
  // The full stop ends the number, so that no-10. isn't taken for the start of no-100.
  for (let number = 1; number <= 100; number++) receive(`http://api.test/no-${number}.`);
  await refresh();
  const scroller = list.elementsToRestoreScrollPositionsFor()[0];
  // A row that isn't in the page counts as -1, which lies above the scroller's edge, so it is out
  // of view. A row counts as in view when its top is.
  const isInView = (name: string) => {
    const row = rows().find(row => cellsOf(row)[0].startsWith(name));
    const [top, edge] = [row, scroller].map(element => element?.getBoundingClientRect().top ?? -1);
    return top >= edge && top < edge + scroller.clientHeight;
  };
  // Called in pairs below: rows change their size and change back, so what is checked is the place
  // the list has kept, not the height of its rows.
  const resizeRows = async () => {
    list.statusBarItems[3].click();
    await frame();
  };
  await expect.poll(() => isInView('no-100.')).toBe(true);
  await filter('no-50.');
  await expect.poll(names).toEqual(['no-50.']);
  await filter('');
  await expect.poll(() => isInView('no-100.')).toBe(true);
  await resizeRows();
  await resizeRows();
  await expect.poll(() => isInView('no-100.')).toBe(true);

  await filter('no-50.');
  await expect.poll(names).toEqual(['no-50.']);
  // Without this, a press on a name isn't meant to pick its request.
  list._allowRequestSelection = true;
  rows()[0]
    .querySelector('td')!
    .dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  // This leaves no-7 and no-70 to no-79, so the picked row is hidden for a while. It has to be
  // found again when the filter is emptied.
  await filter('no-7');
  await filter('');
  await expect.poll(() => isInView('no-50.')).toBe(true);
  await resizeRows();
  await resizeRows();
  await expect.poll(() => isInView('no-50.')).toBe(true);

  // Now the pick is the last row but one. The newest row has to stay in view beside it when the
  // rows change their size.
  scroller.scrollTop = scroller.scrollHeight;
  await frame();
  rows()
    .at(-2)!
    .querySelector('td')!
    .dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await resizeRows();
  await resizeRows();
  await expect.poll(() => isInView('no-100.')).toBe(true);
});

test('a long name is cut at the edge of its cell, also when a mark divides it into short pieces', async () => {
  await filter('MARK');
  // With the mark, the name has 48 letters without a space, in three pieces. None of them alone
  // need be too long for the cell, but together they have to overflow it.
  const half = 'n'.repeat(22);
  receive(`http://a.test/${half}mark${half}`);
  await refresh();
  const name = rows()[0].querySelector('td > div')!;
  expect([marks(), name.scrollWidth > name.clientWidth]).toEqual([['mark'], true]);
  expect(getComputedStyle(name).overflow).toBe('hidden');
  // The match is now in the second line, and the name has to be whole again, without traces of the
  // former mark.
  await filter('a.t');
  expect([marks(), cellsOf(rows()[0])[0]]).toEqual([['a.t'], `${half}mark${half} a.test`]);
});

// The style request is pending and has no type yet, so the type filter hides it at first. Its
// answer names the type, and from then on its bytes count in both sums.
test('the sums follow a request that grows, and one that a filter lets in once its type is known', async () => {
  const requestId = start('http://a.test/style');
  receive('http://a.test/data');
  await refresh();
  filterBar.filtersElement().querySelector<HTMLElement>('li.stylesheet')!.click();
  expect(summary()).toMatch(/^0 \/ 2 requests/);
  const response = { url: 'http://a.test/style', status: 200, mimeType: 'text/css', headers: {} };
  backend.report('Network.responseReceived', { requestId, timestamp: 2, type: 'Stylesheet', response });
  // Each string is taken apart into its two digits. The data request has 1 KB, and each round adds
  // 2 KB to the style: 2 shown of 3 in all, then 4 of 5.
  for (const [shown, all] of ['23', '45']) {
    backend.report('Network.dataReceived', {
      requestId,
      timestamp: 3,
      dataLength: 1,
      encodedDataLength: 2048,
    });
    await refresh();
    expect([names(), summary()]).toEqual([
      ['style'],
      `1 / 2 requests  ❘  ${shown}.0 KB / ${all}.0 KB transferred`,
    ]);
  }
});

// The large rows are switched off by hand first. A match in the name leaves them off, since it can
// be seen in a small row; one in the path switches them on.
test('a match in the path alone brings the large rows, which show it', async () => {
  const button = list.statusBarItems[3];
  receive('http://a.test/img/x');
  await refresh();
  button.click();
  expect([settings.resourcesLargeRows.get(), rows()[0].getBoundingClientRect().height]).toEqual([false, 21]);
  await filter('x');
  expect(settings.resourcesLargeRows.get()).toBe(false);
  await filter('img');
  expect([settings.resourcesLargeRows.get(), rows()[0].getBoundingClientRect().height]).toEqual([true, 41]);
});

// Searches for and filters by the same texts, and expects the same count from both. The filter is
// emptied before each search, so that the search has all four rows before it.
test('a copied address finds its request, and so does any piece of it', async () => {
  const address = 'http://api.test:8080/v1/users?id=7';
  for (const url of [address, `${address}7`, 'http://api.test/v1/users', 'http://b.test/']) receive(url);
  await refresh();
  const counts: number[] = [];
  list.addEventListener('SearchCountUpdated', ({ data }) => counts.push(data));
  settings.resourcesLargeRows.set(false);
  // In two addresses the port stands between test and /v1, yet all three are expected: there the
  // match is in the path, which is shown without the port. Nothing has a slash after a 7, though
  // two addresses end in one, so 7/ finds nothing.
  const found: Record<string, number> = { [address]: 2, '8080/V1/us': 2, 'test/v1': 3, 'p://b': 1, '7/': 0 };
  for (const [text, count] of Object.entries(found)) {
    await filter('');
    list.performSearch(text, true);
    // Taken before the filter changes, since the filter may have the list report a new count.
    const searched = counts.at(-1);
    await filter(text);
    expect([text, searched, names().length]).toEqual([text, count, count]);
    // The second line of large rows has nothing to add, unless the match stands in there.
    expect(settings.resourcesLargeRows.get()).toBe(text === 'test/v1');
    settings.resourcesLargeRows.set(false);
  }
});

// Three requests share id 7: the start of b brings the answer that ended a, and that of c the one
// that ended b. Id 8 is simply used twice.
test('the hops of a redirect stay, and so does a finished request whose id is used again', async () => {
  const url = (name: string) => `http://a.test/${name}`;
  const moved = (name: string) => ({
    redirectResponse: { url: url(name), status: 302, statusText: 'Found', headers: {}, mimeType: '' },
  });
  start(url('a'), { requestId: '7' });
  start(url('b'), { requestId: '7' }, moved('a'));
  start(url('c'), { requestId: '7' }, moved('b'));
  receive(url('d'), { requestId: '8' });
  receive(url('e'), { requestId: '8' });
  await refresh();
  expect(rows().map(row => cellsOf(row)[2])).toEqual([
    '302 Found',
    '302 Found',
    '(pending)',
    '200 OK',
    '200 OK',
  ]);
  // An id leads to the request that had it last. The earlier hop is still found, under the id it
  // has itself now, which can't be 7 any more.
  expect(['7', '8'].map(id => list.requestById(id)!.name())).toEqual(['c', 'e']);
  const hop = list.requests[0];
  expect(list.requestById(hop.requestId)).toBe(hop);
});

// The sizes put b, c and a at 30, 20 and 10, while their durations are 1, 3 and 2, so no two
// orders agree by chance. The later d, with 25 and 4, has to land between b and c by size and in
// front by duration.
test('new traffic finds its place in the order that the user has chosen', async () => {
  receive('http://a.test/b', { size: 30, duration: 1 });
  receive('http://a.test/c', { size: 20, duration: 3 });
  receive('http://a.test/a', { size: 10, duration: 2 });
  await refresh();
  await sortBy('size');
  expect(names()).toEqual(['a', 'c', 'b']);
  await sortBy('size');
  receive('http://a.test/d', { size: 25, duration: 4 });
  await refresh();
  expect(names()).toEqual(['b', 'd', 'c', 'a']);

  await chooseOrder('Duration');
  expect(names()).toEqual(['d', 'c', 'a', 'b']);
  const bars = [...list.element.querySelectorAll<HTMLElement>('.network-graph-bar.waiting')];
  // Widths as quarters of the longest bar: durations of 4, 3, 2 and 1 seconds have to come out as
  // 4, 3, 2 and 1.
  expect(bars.map(bar => Math.round((4 * bar.offsetWidth) / bars[0].offsetWidth))).toEqual([4, 3, 2, 1]);
  await sortBy('name');
  // Sorting by a column sets the selector in the waterfall's header back to its first entry.
  expect([names(), list.element.querySelector('select')!.selectedIndex]).toEqual([['a', 'b', 'c', 'd'], 0]);
});

test('sorted by time, what hangs moves on while nothing else happens, and then no timer is left', async () => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  receive('http://a.test/minute', { duration: 60 });
  start('http://a.test/silent');
  const stalled = start('http://a.test/stalled');
  const response = { url: 'http://a.test/stalled', status: 200, mimeType: '', headers: {} };
  backend.report('Network.responseReceived', { requestId: stalled, timestamp: lastId + 0.01, response });
  backend.report('Network.dataReceived', { requestId: stalled, timestamp: lastId + 0.02, dataLength: 5 });
  receive('http://a.test/second', { duration: 1 });
  list.refresh();
  const timeOf = (name: string) => cellsOf(rows().find(row => cellsOf(row)[0].startsWith(name))!)[6];
  expect(['silent', 'stalled'].map(timeOf)).toEqual(['Pending', 'Pending 10 ms']);

  await sortBy('time');
  expect(names()).toEqual(['silent', 'stalled', 'second', 'minute']);
  // A request without an end is placed by how long it has been waiting. After two seconds, both
  // that hang have passed the exchange that took one second, but not the one that took sixty.
  vi.advanceTimersByTime(2000);
  expect(names()).toEqual(['second', 'silent', 'stalled', 'minute']);
  await chooseOrder('Duration');
  expect(names()).toEqual(['minute', 'silent', 'stalled', 'second']);
  // Now they have outlasted the minute too. Waiting longer can't change the order any more, so no
  // timer may be left running.
  vi.advanceTimersByTime(60_000);
  expect(names()).toEqual(['silent', 'stalled', 'minute', 'second']);
  expect(vi.getTimerCount()).toBe(0);
});

// The second request starts at 3600 after one that started at 90,000, as with a clock set back,
// and the socket is reported without a time. By default the order of arrival counts, not these
// times. Sorted by start, the socket comes first; sorted by end, it comes last.
test('by default what comes last stands last, also after the phone has been set back', async () => {
  receive('http://a.test/tomorrow', { start: 90_000 });
  receive('http://a.test/today', { start: 3600 });
  backend.report('Network.webSocketCreated', { requestId: 'socket', url: 'ws://a.test/socket' });
  await refresh();
  expect(names()).toEqual(['tomorrow', 'today', 'socket']);
  await chooseOrder('Start Time');
  expect(names()).toEqual(['socket', 'today', 'tomorrow']);
  await chooseOrder('End Time');
  expect(names()).toEqual(['today', 'tomorrow', 'socket']);
});

test('status and type are sorted as they read, what has broken off first', async () => {
  const fail = (requestId: string, canceled: boolean, errorText: string) =>
    backend.report('Network.loadingFailed', { requestId, timestamp: 9, canceled, errorText });
  receive('http://a.test/ok');
  start('http://a.test/pending');
  fail(start('http://a.test/reset'), false, 'Reset');
  fail(start('http://a.test/canceled'), true, '');
  receive('http://a.test/missing', { status: 404 });
  const broken = start('http://a.test/broken');
  const response = { status: 500, mimeType: 'text/html', headers: {} };
  backend.report('Network.responseReceived', { requestId: broken, timestamp: 8, response });
  fail(broken, false, 'Aborted');
  // Started after Reset but expected before it, so the text of the failure counts and not the
  // arrival. The two with 200 OK tie and keep the order in which they came.
  fail(start('http://a.test/refused'), false, 'Refused');
  receive('http://a.test/fine');
  const posted = {
    url: 'http://a.test/posted',
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
  };
  start('http://a.test/posted', {}, { request: posted });
  await refresh();
  await sortBy('status');
  expect(rows().map(row => [cellsOf(row)[0].split(' ')[0], cellsOf(row)[2]])).toEqual([
    ['canceled', '(canceled)'],
    ['refused', '(failed) Refused'],
    ['reset', '(failed) Reset'],
    ['broken', '500 (failed) Aborted'],
    ['ok', '200 OK'],
    ['fine', '200 OK'],
    ['missing', '404 OK'],
    ['pending', '(pending)'],
    ['posted', '(pending)'],
  ]);
  await sortBy('type');
  const types = rows().map(row => cellsOf(row)[3]);
  expect(types).toEqual([...types].sort());
  // Four rows have this type: three answers, and the pending POST by the type of the body that it
  // sends. In a sorted list they stand side by side, so the last is three places after the first.
  expect(types.lastIndexOf('application/json') - types.indexOf('application/json')).toBe(3);
});

test('a search keeps its match while the query grows, and new traffic joins it', async () => {
  const reports: (string | number)[] = [];
  list.addEventListener('SearchCountUpdated', ({ data }) => reports.push(`of ${data}`));
  list.addEventListener('SearchIndexUpdated', ({ data }) => reports.push(data));
  // Empties the log as it reads it, so each check sees just what was reported since the one
  // before. Counts read "of 3", positions are bare numbers.
  const reported = () => reports.splice(0).join(' ');
  for (const name of ['xa', 'b', 'xb', 'xbc']) receive(`http://a.test/${name}`);
  await refresh();
  await sortBy('name');
  reported();
  list.performSearch('X', true);
  expect(reported()).toBe('of 3 0');
  // Going back from the first of three matches leads to the last, at 2; going on from there leads
  // round to 0 and then to 1, which is xb.
  list.jumpToPreviousSearchResult();
  list.jumpToNextSearchResult();
  list.jumpToNextSearchResult();
  expect([reported(), marks()]).toEqual(['2 0 1', ['x']]);
  // xa is no match for the longer text, so xb moves from position 1 to 0 while it stays the
  // current one.
  list.performSearch('xb', true);
  expect([reported(), marks()]).toEqual(['of 2 0', ['xb']]);

  receive('http://a.test/axb');
  await refresh();
  expect([reported(), marks()]).toEqual(['of 3 0', ['xb']]);
  // A new order gives the search up: no match and no mark are left until the next search.
  await sortBy('name');
  expect([reported(), marks()]).toEqual(['of 0', []]);
  list.performSearch('nothing', true);
  list.jumpToNextSearchResult();
  expect(reported()).toBe('of 0');
});

test('a match that its answer takes out of sight, or gives another address, is none any more', async () => {
  const reports: (string | number)[] = [];
  list.addEventListener('SearchCountUpdated', ({ data }) => reports.push(`of ${data}`));
  list.addEventListener('SearchIndexUpdated', ({ data }) => reports.push(data));
  const answer = (requestId: string, url: string, type: string) =>
    backend.report('Network.responseReceived', { requestId, type, response: { url, status: 200 } });
  const [a, b, c] = ['xa', 'xb', 'xc'].map(name => start(`http://a.test/${name}`));
  start('http://a.test/xd');
  await refresh();
  const chips = [...filterBar.filtersElement().querySelectorAll('li')];
  onTestFinished(() => chips[0].click());
  chips.find(chip => chip.textContent === 'Other')!.click();
  // Four rows match, and the jump makes xb the current one, at position 1.
  list.performSearch('x', true);
  list.jumpToNextSearchResult();
  // Emptied in place, because the listeners go on adding to this same array.
  reports.length = 0;
  // The new type takes xa out from under the filter. Three matches are left, and the current one
  // moves from 1 to 0.
  answer(a, 'http://a.test/xa', 'XHR');
  await refresh();
  expect([reports.splice(0), rows().length, marks()]).toEqual([['of 3', 0], 3, ['x']]);
  // The row stays but its new name has no x in it, so two matches are left and the mark passes to
  // one of them.
  answer(b, 'http://a.test/b', 'Other');
  await refresh();
  expect([reports.splice(0), rows().length, marks()]).toEqual([['of 2', 0], 3, ['x']]);
  // An answer that changes neither address nor visibility isn't reported at all.
  answer(c, 'http://a.test/xc', 'Other');
  await refresh();
  expect(reports).toEqual([]);
});

test('records while the button is on, and begins anew with each new start unless the log is to be kept', async () => {
  const [record, clear, , , preserve] = list.statusBarItems;
  const listed = () => list.requests.map(request => request.name()).join();
  receive('http://a.test/a');
  record.click();
  // Started while recording is off, so it isn't listed. Its end, reported after recording is on
  // again, mustn't bring it in either.
  const unseen = start('http://a.test/b');
  expect(listed()).toBe('a');
  record.click();
  backend.report('Network.loadingFinished', { requestId: unseen, timestamp: 9 });
  receive('http://a.test/c');
  await refresh();
  expect([listed(), names().join()]).toEqual(['c', 'c']);

  // With the log kept, switching recording off and on leaves c where it is; the clear button
  // empties the list all the same.
  preserve.click();
  record.click();
  record.click();
  expect(listed()).toBe('c');
  clear.click();
  // The rows leave the page with the next frame.
  list.doResize();
  await frame();
  expect([listed(), names(), summary()]).toEqual(['', [], 'No requests captured.']);
});

test('the list goes when the new page is there, not when a reload is asked for', async () => {
  const [record, , , , preserve] = list.statusBarItems;
  const listed = () => list.requests.map(request => request.name()).join();
  const page = (loaderId: string) => ({ id: 'main', loaderId, url: 'http://a.test/', securityOrigin: '' });
  // Returns the list as it is after a reload has been asked for and the new page's request has
  // started, and again once the new page is reported.
  const load = (name: string, loaderId: string) => {
    Velsor.resourceTreeModel.reloadPage();
    start(`http://a.test/${name}`, {}, { loaderId });
    const before = listed();
    backend.report('Page.frameNavigated', { frame: page(loaderId) });
    return [before, listed()];
  };
  backend.answer('Page.getResourceTree', { frameTree: { frame: page('1') } });
  expect(summary()).toMatch(/^No requests captured. Reload the page/);
  receive('http://a.test/a');
  record.click();
  // Recording was switched off just before, yet b is expected in the list, so the reload has set
  // it going again. When the page is there, a goes, while b stays because it belongs to the new
  // loader.
  expect(load('b', '2')).toEqual(['a,b', 'b']);
  preserve.click();
  expect(load('c', '3')).toEqual(['b,c', 'b,c']);
});

// The first exchange lasts from 100 to 200 and sets the scale, so 110 lies at 10% and 120 at 20%.
// The log is kept between loads, so the second one, at 130, is drawn on the same scale, and its
// events at 150 and 160 lie at 50% and 60%.
test('the lines of a load and the sum follow each load, also where the scale has room for them', async () => {
  list.statusBarItems[4].click();
  backend.answer('Page.getResourceTree', { frameTree: { frame: { id: 'main', url: 'http://a.test/' } } });
  const lines = () =>
    [...list.element.querySelectorAll<HTMLElement>('.network-event-divider-padding')].map(
      ({ title, style }) => `${title.split(' ')[0]} ${style.left}`,
    );
  const fire = async (event: string, timestamp: number) => {
    backend.report(`Page.${event}`, { timestamp });
    await refresh();
    // The third part of the summary is the time, which is undefined until the load event has come.
    return [lines(), summary().split('  ❘  ')[2]];
  };
  receive('http://a.test/', { start: 100, duration: 100 });
  await refresh();
  expect(await fire('domContentEventFired', 110)).toEqual([['DOMContentLoaded 10%'], undefined]);
  expect(await fire('loadEventFired', 120)).toEqual([
    ['Load 20%', 'DOMContentLoaded 10%'],
    '1.7 min (load: 20.00 s, DOMContentLoaded: 10.00 s)',
  ]);
  receive('http://a.test/', { start: 130, duration: 1 });
  await refresh();
  expect(await fire('domContentEventFired', 150)).toEqual([['Load 20%', 'DOMContentLoaded 50%'], undefined]);
  // The times now count from the second page request: 160 - 130 is 30 s and 150 - 130 is 20 s. The
  // total runs to the latest end, 200 - 130 = 70 s, which reads 1.2 min.
  expect(await fire('loadEventFired', 160)).toEqual([
    ['Load 60%', 'DOMContentLoaded 50%'],
    '1.2 min (load: 30.00 s, DOMContentLoaded: 20.00 s)',
  ]);
});

test('what has piled up behind another panel comes in slices, unless one of it is asked for', async () => {
  const parent = list.element.parentElement!;
  const pileUp = () => {
    list.detach();
    // The address is put together before start raises the counter, so names begin at 0 and a
    // request's name equals its index in the list.
    for (let index = 0; index < 4500; ++index) start(`http://a.test/${lastId}`);
    list.show(parent);
  };
  pileUp();
  // On a busy machine the first slice has drawn nothing yet, not even a number.
  expect(summary()).not.toMatch(/^4500 /);
  await expect.poll(() => [summary().split(' ')[0], names().at(-1)]).toEqual(['4500', '4499']);

  pileUp();
  // Asks for a row that lies deep in the second pile. It has to be there at once, without waiting
  // for the slices before it.
  list.revealAndHighlightRequest(list.requests[8900]);
  expect(cellsOf(list.element.querySelector('.highlighted-row')!)[0]).toBe('8900 a.test');
});

test('rows that take over cells show what they would show in cells of their own', async () => {
  // The rows beyond the view come after a rest, and a slow machine rests between two looks.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const kinds: Exchange[] = [
    {},
    { status: 404, type: 'Image', mimeType: 'image/png' },
    { status: 503, mimeType: 'a-type/whose-name-needs-an-ellipsis' },
    { type: 'Script', duration: 0.2, latency: 0.2 },
  ];
  for (let index = 0; index < 300; ++index) {
    if (index % 7 === 6) start(`http://a.test/pending/${index}`);
    else if (index % 7 === 5)
      start(`data:text/plain,${index}`, {}, { initiator: { type: 'parser', url: 'http://a.test/' } });
    else receive(`http://a.test/${index % 11}/x${index}`, kinds[index % kinds.length]);
  }
  await refresh();
  const scroller = list.element.querySelector('.data-container')!;
  // Writes an element out as text with its classes, tooltip, styles and content, so that two rows
  // can be compared. Classes are sorted, because the order in which they were added makes no
  // difference.
  const describe = (node: Node): string => {
    if (!(node instanceof HTMLElement)) return node.textContent!;
    const { className, title, style, childNodes } = node;
    const classes = className.split(' ').sort().join('.');
    return `<${classes} ${title} ${style.cssText}>${[...childNodes].map(describe).join('')}`;
  };
  const steps = [
    () => sortBy('time'),
    () => filter('1'),
    () => scroller.scrollTo(0, 5000),
    () => filter(''),
    () => sortBy('status'),
    () => scroller.scrollTo(0, 9000),
  ];
  // Counts the row elements that were in the page before a step and have another text after it.
  // The final check on this number makes sure that rows were really used again; otherwise the
  // comparisons would prove little.
  let takeovers = 0;
  for (const step of steps) {
    const before = new Map(rows().map(row => [row, row.textContent]));
    await step();
    await frame();
    await frame();
    takeovers += rows().filter(row => before.has(row) && before.get(row) !== row.textContent).length;
    const reused = rows().map(describe);
    // Changing the view and back has the rows drawn afresh, which gives the texts to compare with.
    list.switchToBriefView();
    list.switchToDetailedView();
    await frame();
    // Fewer are drawn at first.
    expect(reused).toEqual(expect.arrayContaining(rows().map(describe)));
  }
  expect(takeovers).toBeGreaterThan(20);
});

test('the row that was pressed is meant, whatever has come into its place since', async () => {
  const selected: NetworkRequest[] = [];
  list.addEventListener('RequestSelected', ({ data }) => selected.push(data));
  for (let index = 0; index < 200; ++index) receive(`http://a.test/${index}`);
  await refresh();
  const name = rows()[2].querySelector('td')!;
  const pressed = cellsOf(rows()[2])[0];
  name.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await sortBy('name');
  await frame();
  // Makes sure that another request now stands in the pressed row's place; without that, the click
  // would prove nothing.
  expect(cellsOf(rows()[2])[0]).not.toBe(pressed);
  // Sent to the very element that was pressed, although it may show another request by now.
  name.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(selected.map(request => `${request.name()} ${request.path()}`)).toEqual([pressed]);
});

test('a double click means the row of its first press, whatever the second one meets', async () => {
  const selected: string[] = [];
  list.addEventListener('RequestSelected', ({ data }) => selected.push(data.url));
  const openWindow = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => openWindow.mockRestore());
  for (const name of ['b', 'a']) receive(`http://a.test/${name}`);
  await refresh();
  // The detail of a mouse event is its place in a series of clicks, so 1 and 2 make the two halves
  // of a double click.
  const click = (detail: number, ...types: string[]) => {
    const name = rows()[0].querySelector('td')!;
    for (const type of types) name.dispatchEvent(new MouseEvent(type, { bubbles: true, detail }));
  };
  click(1, 'mousedown', 'click');
  await sortBy('name');
  await frame();
  // Sorting has put a where b was. The second click selects a, but the double click goes back to
  // b, which is opened and selected again.
  click(2, 'mousedown', 'click', 'dblclick');
  expect(openWindow.mock.calls.map(([url]) => url)).toEqual(['http://a.test/b']);
  expect(selected).toEqual(['b', 'a', 'b'].map(name => `http://a.test/${name}`));
});

test('beside details only the names are left, and then the chosen columns come back', () => {
  const shown = () =>
    [...list.element.querySelectorAll<HTMLElement>('th:not(.corner)')]
      .filter(cell => cell.offsetWidth)
      .map(cell => cell.className.split('-column')[0]);
  const chosen = { ...defaultColumnsVisibility, method: false, ETag: true };
  settings.createSetting('networkLogColumnsVisibility', chosen).set(chosen);
  list.switchToBriefView();
  expect(shown()).toEqual(['name']);
  list.switchToDetailedView();
  expect(shown()).toEqual(['name', 'status', 'type', 'initiator', 'size', 'time', 'ETag', 'timeline']);

  // The stored choice counts for a column that exists, while the unknown one is dropped and the
  // rest take their defaults.
  const merged = mergeColumnsVisibility({ ETag: true, gone: true });
  expect(merged).toEqual({ ...defaultColumnsVisibility, ETag: true });
});

test('a click on a name asks for the details; other cells can be marked and copied', async () => {
  const selected: NetworkRequest[] = [];
  list.addEventListener('RequestSelected', ({ data }) => selected.push(data));
  receive('http://a.test/a');
  await refresh();
  const [name, method] = rows()[0].querySelectorAll<HTMLElement>('td');
  method.click();
  expect(selected).toEqual([]);
  // The pointer is there when somebody has drawn it over the row.
  await userEvent.hover(rows()[0].querySelector('.network-graph-side')!);
  expect(rows()[0].querySelector<HTMLElement>('.network-graph-label')!.textContent).not.toBe('');
  // The copied text ends with the time column, so the times drawn over the waterfall under the
  // pointer aren't copied along.
  expect(textToCopy(rows()[0]).replace(blanks, ' ')).toMatch(/\t250 ms 200 ms$/);
  name.click();
  expect(selected).toEqual([list.requests[0]]);
});

test('under a resting pointer the times stay beside their bar when later traffic shrinks it', async () => {
  receive('http://a.test/first');
  receive('http://a.test/a');
  await refresh();
  await userEvent.hover(rows()[1].querySelector('.network-graph-side')!);
  // A request at 100 stretches a scale that ended shortly after 2, so the bar shrinks under the
  // pointer without any mouse event that could move its label.
  receive('http://a.test/later', { start: 100 });
  await refresh();
  const barEnd = rows()[1].querySelector('.network-graph-bar')!.getBoundingClientRect().right;
  const distance = () => {
    const labels = [...rows()[1].querySelectorAll<HTMLElement>('.network-graph-label')];
    return Math.abs(labels.find(label => label.offsetWidth)!.getBoundingClientRect().left - barEnd);
  };
  await expect.poll(distance).toBeLessThan(5);
});

test('the times over a resting pointer say that an exchange is pending, and then how long it took', async () => {
  const requestId = start('http://a.test/a');
  // The phases within timing are in milliseconds after requestTime: headers have come at 1 + 0.2 =
  // 1.2 s. With the end at 3 s, receiving took 1.80 s; the time at which the answer was reported
  // plays no part.
  const timing = { requestTime: 1, sendStart: 0, sendEnd: 0, receiveHeadersEnd: 200 };
  const response = { status: 200, mimeType: '', headers: {}, timing };
  backend.report('Network.responseReceived', { requestId, timestamp: 2, response });
  await refresh();
  const bar = rows()[0].querySelector('.network-graph-bar:not(.waiting)')!;
  const lastPhase = () => document.querySelector('.network-timing-table tr:last-child')?.textContent;
  const pointAtBar = async () => {
    await userEvent.hover(bar);
    await expect.poll(lastPhase).toMatch(/^Receiving.*Pending$/);
  };
  await pointAtBar();
  await userEvent.hover(rows()[0].querySelector('.name-column')!);
  await expect.poll(lastPhase).toBe(undefined);
  // The popover must take its listener off when it closes; otherwise one would be left on the
  // request after each hover.
  expect(list.requests[0].hasEventListeners('FinishedLoading')).toBe(false);
  await pointAtBar();
  backend.report('Network.loadingFinished', { requestId, timestamp: 3 });
  // Read without waiting: the open popover has to change with the event itself.
  expect(lastPhase()).toMatch(/^Receiving.*1\.80/);
});

test("a script's link follows its place while the row is in the page, and costs nothing afterwards", async () => {
  // The list from the common setup hangs on the models started there. The debugger brings a
  // backend of its own, so list and filter bar are built again after it.
  list.detach();
  backend = startDebugger();
  filterBar = new FilterBar();
  list = showAlone(
    new NetworkLogView(
      filterBar,
      settings.createSetting('networkLogColumnsVisibility', defaultColumnsVisibility),
    ),
  );
  const url = 'http://shop.test/app.js';
  const file = loadScript(backend, '1', url, 'a();');
  const stackTrace = [{ functionName: 'load', scriptId: '1', url, lineNumber: 1, columnNumber: 1 }];
  const requestId = start('http://a.test/a', {}, { initiator: { type: 'script', stackTrace } });
  await refresh();
  const link = () => rows()[0].querySelector('.initiator-column a')!;
  const first = link();
  // Redraws the row, which puts a new link in place of the first. From here on, the first one is
  // out of the page.
  backend.report('Network.loadingFinished', { requestId, timestamp: 2 });
  await refresh();
  const second = link();
  file.setWorkingCopy('b();');
  // The edit changes the link that is in the page. The replaced one keeps its old text, which
  // shows that it doesn't follow the file any more.
  expect([first.textContent, second.textContent]).toEqual(['app.js:1', 'VM1 app.js:1']);

  await filter('nothing like it');
  // The row has to be out of the page before the file changes back, or its link would still be
  // right to follow.
  await expect.poll(() => rows().length).toBe(0);
  file.resetWorkingCopy();
  expect(second.textContent).toBe('VM1 app.js:1');
});
