/*
 * Drives a LogsView through a test backend: pushes go in as the phone's network events, clicks go
 * to chips, headers and buttons on the page, and the checks read back rows, summary and scroll
 * position. Models and view are made anew before each test, so no entries carry over.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { isScrolledToBottom } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { click, column, nextFrame, rowTexts, scroller, showList, summary } from '../testing.ts';
import { LogsView } from './logs-view.ts';

let backend: TestBackend;
let view: LogsView;

beforeEach(() => {
  backend = startModels();
  view = showList(new LogsView());
});

async function push(logs: unknown): Promise<void> {
  backend.report('Network.corvaneLogsFetch', { logs });
  await nextFrame();
}

/** Entries whose process ids count from the first number to the last. */
const entries = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => ({ pid: first + index, tag: `tag ${index % 7}` }));

describe('log', () => {
  test('drops the oldest entries when it is full, whatever the order', async () => {
    // An entry that meets 1001 held ones first drops 500, so the 1002nd leaves 502, and the
    // remaining 198 make 700.
    await push(entries(1, 1200));
    expect(summary()).toContain('700 log entries');
    await push(entries(1201, 1501));
    expect(summary()).toContain('1001 log entries');
    click('Tag');
    // The list now holds 501 to 1501, and this push drops 501 to 1000. Sorting by tag must not
    // change which entries count as oldest, so 1001 is the lowest pid left.
    await push(entries(1502, 1502));
    expect(summary()).toContain('502 log entries');
    click('Pid');
    scroller().scrollTop = 0;
    await nextFrame();
    expect(column(2)[0]).toBe('1001');
  });

  test('follows new entries while its end is in view, also when it is hidden or narrowed down meanwhile', async () => {
    await push(entries(1, 50));
    expect(isScrolledToBottom(scroller())).toBe(true);
    const parent = view.element.parentElement!;
    view.detach();
    await push(entries(51, 100));
    view.markAsRoot();
    view.show(parent);
    await nextFrame();
    expect(isScrolledToBottom(scroller())).toBe(true);
    expect(column(2)).toContain('100');
    // These entries have no level, so ERROR hides them all and Verbose brings them back; the list
    // must then return to its end.
    for (const level of ['ERROR', 'Verbose']) {
      click(level);
      await nextFrame();
    }
    expect(isScrolledToBottom(scroller())).toBe(true);
    for (const isLarge of [false, true]) {
      settings.resourcesLargeRows.set(isLarge);
      await nextFrame();
    }
    expect(isScrolledToBottom(scroller())).toBe(true);

    // Ten large rows of 41 pixels down, far from the end of 100 rows, so new entries must leave
    // the position alone.
    scroller().scrollTop = 410;
    await nextFrame();
    await push(entries(101, 120));
    expect(scroller().scrollTop).toBe(410);
  });

  test('narrows down to levels, shows others as they come, and can be cleared', async () => {
    await push('no list');
    // The null is dropped, F passes as ERROR, and X has no chip, so it shows only under Verbose.
    await push([{ level: 'D' }, null, { level: 'E', text: '<b>%s</b>' }, { level: 'F' }, { level: 'X' }]);
    expect(column(0)).toEqual(['D', 'E', 'F', 'X']);
    click('ERROR');
    await nextFrame();
    expect(rowTexts()).toEqual([
      ['E', '', '', '', '', '<b>%s</b>'],
      ['F', '', '', '', '', ''],
    ]);
    expect(summary()).toContain('4 log entries');

    click('Clear');
    await nextFrame();
    expect(rowTexts()).toEqual([]);
    expect(summary()).toBe('No logcat entries. Maybe Corvane web is not active.');
    // ERROR is still chosen after clearing, so this entry is counted but hidden.
    await push([{ level: 'I' }]);
    expect(document.querySelector('.empty-note')!.textContent).toBe(
      'Nothing found. Hidden by the filters: 1',
    );
    await push([{ level: 'E' }]);
    expect(column(0)).toEqual(['E']);
  });
});

test('a line that is too long for its row is whole in the tooltip', async () => {
  const text = 'and so on '.repeat(50);
  await push([{ text }]);
  expect(view.element.querySelector<HTMLElement>('.network-item .text-column > div')!.title).toBe(text);
});
