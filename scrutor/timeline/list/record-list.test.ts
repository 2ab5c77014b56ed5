/*
 * Drives the timeline's record list in a browser page through clicks, keys, typing and scrolling,
 * and compares rows, selection and counter with what the records should give. Event times go in as
 * milliseconds, while the panel's window and `revealRecordAt` use seconds. Steps inside a test
 * build on one another: what is open, selected or filtered carries over. Many expected numbers
 * rest on the view's size: rows of 18 px under a 20 px header, eleven rows to a page, ten whole
 * ones below the header.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { naturalOrderComparator } from '../../foundation/lists.ts';
import { stopClock } from '../../foundation/testing.ts';
import type { TimelineEvent } from '../model/timeline-event.ts';
import { push, record, stackAt, task } from '../testing.ts';
import {
  click,
  counter,
  detailsTitle,
  find,
  findAll,
  press,
  rows,
  rowTitled,
  selectedRow,
  showRecords,
  showTimeline,
  startRecording,
  stopRecording,
  textsOf,
  type,
} from './testing.ts';

function event(name: string, start: number, end: number, ...children: TimelineEvent[]): TimelineEvent {
  return record('EventDispatch', start, end, { data: { type: name }, children });
}

/**
 * Records of 2 ms that begin 10 ms apart: `many(100)` runs from 1000 to 1992.
 */
const many = (count: number, start = 1000) =>
  Array.from({ length: count }, (_, index) => event(`e${index}`, start + index * 10, start + index * 10 + 2));

const forcedLayout = record('Layout', 1002, 1006, { stackTrace: stackAt('measure') });
const layoutRow = 'Layout(shop.test/app.js:1)';
/**
 * `axb` tells a literal dot from a wildcard when the filter is `A.B`. `BeginFrame` never becomes a
 * row, so these five records give four rows while `a.b` is closed.
 */
const nested = [
  event('a.b', 1000, 1020, event('inner', 1001, 1010, forcedLayout)),
  event('axb', 1030, 1030.5),
  record('BeginFrame', 1035),
  record('Paint', 1040, 1042),
  record('Novelty', 1050, 1051),
];
const topRows = ['Event(a.b)', 'Event(axb)', 'Paint', 'Unknown: Novelty'];
const filterField = '.filter-text-filter input';

function isInView(row: Element): boolean {
  const { top, bottom } = row.getBoundingClientRect();
  const [title, list] = ['.timeline-records-title', '.timeline-records'].map(selector =>
    find(selector).getBoundingClientRect(),
  );
  return top >= title.bottom && bottom <= list.bottom;
}

test('only the rows in view have elements, names level with their bars', async () => {
  showRecords(...many(1000));
  expect([counter(), rows().length]).toEqual(['1000 of 1000 records shown', 12]);
  // Row 500 begins at 20 + 500 × 18 = 9020 px, exactly at the upper edge of the list.
  find('.timeline-records').scrollTop = 9020;
  await expect.poll(() => rows()[0]).toBe('Event(e500)');
  const tops = (selector: string) => findAll(selector).map(row => row.getBoundingClientRect().top);
  expect(tops('.timeline-tree-item')).toEqual(tops('.timeline-graph-side'));
  expect(tops('.timeline-tree-item')[0]).toBe(find('.timeline-records').getBoundingClientRect().top);

  // A list that has become shorter than the way scrolled.
  type(filterField, 'e99');
  // `e99` and `e990` to `e999` match. The old scroll offset lies far beyond them, so `draw` has to
  // limit it before it works out which rows to fill.
  expect(rows()).toHaveLength(11);
});

test('the window of a new recording closes in on the first screenful, for rows and ruler alike', () => {
  const { backend } = showTimeline();
  startRecording(backend);
  push(backend, ...many(100));
  stopRecording(backend);
  expect(counter()).toBe('10 of 100 records shown');
  const lastBar = findAll('.timeline-graph-side .timeline-graph-bar').at(-1)!;
  // A precision of -1 allows a difference of less than 5 px.
  expect(lastBar.offsetLeft + lastBar.offsetWidth).toBeCloseTo(find('.timeline-axis').offsetWidth - 5, -1);
});

test('arrows open a record; that of the bars also selects it', async () => {
  showRecords(...nested);
  expect(rows()).toEqual(topRows);
  click('.timeline-tree-item-expand-arrow');
  expect([rows().slice(0, 3), selectedRow()]).toEqual([['Event(a.b)', 'Event(inner)', layoutRow], undefined]);
  // The total counts top-level records, `BeginFrame` included; the first number counts rows, the
  // two opened descendants included.
  expect(counter()).toBe('6 of 5 records shown');
  expect(findAll('.timeline-tree-item').map(row => row.style.paddingLeft)).toEqual(
    [5, 17, 29, 5, 5, 5].map(padding => `${padding}px`),
  );
  const warnings = findAll('.timeline-tree-item-warning:not(.hidden)');
  expect(warnings.map(mark => mark.matches('.timeline-tree-item-child-warning'))).toEqual([
    true,
    true,
    false,
  ]);

  // The row compares the pointer's coordinates with the bracket's arrow, which lies outside the
  // row's element, so the click needs a real position.
  await userEvent.click(find('.timeline-graph-side'), { position: { x: 7, y: 9 } });
  expect([rows(), selectedRow(), detailsTitle()]).toEqual([topRows, 'Event(a.b)', 'DETAILS: Event']);
  expect(findAll('.hovered.selected')).toHaveLength(2);
});

test('the bracket of a parent above the view still reaches its last child', () => {
  showRecords(event('parent', 900, 2000, ...many(30)), ...many(5, 3000));
  rowTitled('Event(parent)').click();
  press('ArrowRight');
  press('End');
  const bottom = (element: HTMLElement) => element.getBoundingClientRect().bottom;
  const bracket = () => find('#orphan-expand-elements .timeline-expandable');
  // The parent is row 0 with 30 open children, so its bracket is 31 × 18 px high and ends with
  // `e29`, although the parent's own row has no element here.
  expect(bottom(bracket())).toBe(bottom(rowTitled('Event(e29)')));
  press('PageUp');
  expect(bottom(bracket())).toBeGreaterThan(bottom(find('.timeline-records')));
});

test('the keys walk the tree', () => {
  showRecords(...nested);
  expect(press('ArrowDown')).toBe(false);
  rowTitled('Event(a.b)').click();
  // Right opens a closed record first and goes to its child the next time; Left closes an open one
  // first, then goes to the parent. Up and Down are not consumed at the ends of the list, but Left
  // on a childless top-level record is. Rows number 4 with `a.b` closed, 6 with it open, and 5
  // once `inner` hides the layout.
  const steps: [key: string, selected: string, rowCount: number, isConsumed?: false][] = [
    ['ArrowUp', 'Event(a.b)', 4, false],
    ['ArrowRight', 'Event(a.b)', 6],
    ['ArrowRight', 'Event(inner)', 6],
    ['ArrowDown', layoutRow, 6],
    ['ArrowLeft', 'Event(inner)', 6],
    ['ArrowLeft', 'Event(inner)', 5],
    ['ArrowLeft', 'Event(a.b)', 5],
    ['End', 'Unknown: Novelty', 5],
    ['ArrowDown', 'Unknown: Novelty', 5, false],
    ['ArrowLeft', 'Unknown: Novelty', 5],
    ['Home', 'Event(a.b)', 5],
  ];
  for (const [key, selected, rowCount, isConsumed = true] of steps)
    expect([key, press(key), selectedRow(), rows().length]).toEqual([key, isConsumed, selected, rowCount]);
  expect(press('End', undefined, { shiftKey: true })).toBe(false);
});

test('Left finds the nearest row above a record whose parent is filtered out', () => {
  const paint = record('Paint', 1002, 1003);
  showRecords(record('Layout', 1000, 1010, { children: [event('inner', 1001, 1005, paint)] }));
  click('.timeline-tree-item-expand-arrow');
  // Hides `inner`, the paint's parent, while the paint itself still passes.
  click('.filter-checkbox-filter-scripting');
  rowTitled('Paint').click();
  press('ArrowLeft');
  expect([rows(), selectedRow()]).toEqual([['Layout', 'Paint'], 'Layout']);
});

test('rows that are opened after a recording leave the window alone', () => {
  const { panel, backend } = showTimeline();
  startRecording(backend);
  push(backend, event('parent', 1000, 1400, ...many(30)), ...many(2, 2000));
  stopRecording(backend);
  click('.timeline-tree-item-expand-arrow');
  // The last record ends at 2012 ms. Three rows fit when the recording stops, and the 30 children
  // opened later must not pull that end in.
  expect([panel.windowEndTime(), counter()]).toEqual([2.012, '33 of 3 records shown']);
});

test('the selected row comes into view whole, and never lies under the ruler', () => {
  showRecords(...many(40));
  rowTitled('Event(e0)').click();
  // Twelve steps up from `e28` reach `e16`, more than the ten whole rows in view, so the list has
  // to scroll upwards too.
  const keys = ['PageDown', 'PageDown', 'End', 'PageDown', 'PageUp', ...Array(12).fill('ArrowUp'), 'Home'];
  const visited = keys.map(key => {
    press(key);
    expect(isInView(find('.timeline-tree-item.selected')), selectedRow()).toBe(true);
    // Rows that scroll out at one end are reused at the other, and their elements must still
    // follow the order of the records.
    expect(rows()).toEqual(rows().toSorted(naturalOrderComparator));
    return selectedRow();
  });
  expect(visited.slice(0, 5)).toEqual([11, 22, 39, 39, 28].map(index => `Event(e${index})`));
});

test('keys that are pressed in a field belong to it', () => {
  showRecords(...nested);
  rowTitled('Paint').click();
  for (const field of [filterField, '.toolbar-search input', 'select'])
    for (const key of ['Home', 'End', 'ArrowLeft']) expect(press(key, find(field))).toBe(false);
  expect(selectedRow()).toBe('Paint');
});

test.for([
  [1.004, layoutRow],
  [1.015, 'Event(a.b)'],
  [1.036, 'Event(axb)'],
  [1.045, 'Paint'],
  [0.5, layoutRow],
] as const)('the record at %d s is %s', ([time, row]) => {
  showRecords(...nested).panel.revealRecordAt(time);
  expect(selectedRow()).toBe(row);
});

test('filters by text, duration and category', () => {
  showRecords(...nested);
  type(filterField, 'A.B');
  expect(rows()).toEqual(['Event(a.b)']);
  // Title and details are tested with a space between them, though the row's text has none.
  // Ancestors of a match stay as rows without matching themselves.
  type(filterField, 'layout (shop');
  expect(rows()).toEqual(['Event(a.b)', 'Event(inner)', layoutRow]);
  // What was closed by hand stays so until the text is another.
  click('.timeline-tree-item-expand-arrow');
  // The same text reported again returns early, before `clicked` is reset on the records.
  find(filterField).dispatchEvent(new Event('change'));
  expect(rows()).toEqual(['Event(a.b)']);
  type(filterField, 'layout');
  expect(rows()).toHaveLength(3);
  type(filterField, '');
  click('.timeline-tree-item-expand-arrow');

  const durations = find<HTMLSelectElement>('select');
  const rowsFor = (index: number) => {
    durations.selectedIndex = index;
    durations.dispatchEvent(new Event('change'));
    return rows();
  };
  // At 1 ms `axb` with its 0.5 ms drops out; at 15 ms only `a.b` with 20 ms is left. The slice
  // leaves out `Novelty`, whose 1 ms equals the limit, where a difference of times in seconds can
  // round below it.
  expect([rowsFor(1).slice(0, 2), rowsFor(2), rowsFor(0)]).toEqual([
    ['Event(a.b)', 'Paint'],
    ['Event(a.b)'],
    topRows,
  ]);
  for (const box of findAll('.filter-checkbox-filter')) box.click();
  // Its category has no checkbox, so it stays when the others are off.
  expect(rows()).toEqual(['Unknown: Novelty']);
});

test('the search opens parents, marks the current row and wraps around', () => {
  const { panel } = showRecords(...nested, ...many(30, 2000), record('Layout', 3000, 3001));
  const bar = panel.searchableView();
  const state = () => [
    find('.search-results-matches').textContent,
    selectedRow(),
    textsOf('.highlighted-search-result'),
  ];
  bar.showSearchField();
  type('.toolbar-search input', 'LAY');
  expect(state()).toEqual(['1 of 2', layoutRow, ['Lay']]);
  bar.handleFindNextShortcut();
  expect(state()).toEqual(['2 of 2', 'Layout', ['Lay']]);
  type('.toolbar-search input', 'layout');
  // The longer text still matches the current record, so the search stays there instead of
  // returning to the first.
  expect(state()).toEqual(['2 of 2', 'Layout', ['Layout']]);
  bar.handleFindNextShortcut();
  expect(state()).toEqual(['1 of 2', layoutRow, ['Layout']]);
  bar.handleFindPreviousShortcut();
  press('Home');
  // Selecting another row leaves the search's place alone. The current match is now far below the
  // view and has no element to mark.
  expect(state()).toEqual(['2 of 2', 'Event(a.b)', []]);
  press('End');
  expect(state()).toEqual(['2 of 2', 'Layout', ['Layout']]);

  click('.filter-checkbox-filter-rendering');
  expect(state()).toEqual(['0 of 0', undefined, []]);
  type(filterField, 'paint');
  type('.toolbar-search input', 'paint');
  expect(state()).toEqual(['0 of 0', undefined, []]);
});

test('the search takes in records that arrive, also before they are drawn', () => {
  const { panel, backend } = showTimeline();
  startRecording(backend);
  push(backend, task(1000, 1002, event('click', 1000, 1001)));
  panel.searchableView().showSearchField();
  type('.toolbar-search input', 'click');
  push(backend, record('Paint', 1010, 1011), event('dblclick', 1020, 1021));
  // The search must take in the pushed records by itself here, without waiting for a drawing;
  // `dblclick` contains `click` and is the second match.
  panel.searchableView().handleFindNextShortcut();
  expect([find('.search-results-matches').textContent, detailsTitle()]).toEqual(['2 of 2', 'DETAILS: Event']);
});

test("a paint's area is outlined in the page while its name is pointed at, but not during a recording", () => {
  stopClock();
  const clip = [0, 0, 9, 0, 9, 9, 0, 9];
  const paint = record('Paint', 1000, 1001, { data: { clip } });
  const { backend } = showRecords(paint);
  const point = (...types: string[]) => {
    backend.commands.length = 0;
    for (const type of types)
      find('.timeline-tree-item .type').dispatchEvent(new MouseEvent(type, { bubbles: true }));
    return backend.commands.map(({ method, params }) => params?.quad ?? method);
  };
  // Repeated moves or exits send one command, since `QuadHighlight` ignores a quad equal to the
  // one it holds.
  expect(point('mousemove', 'mousemove', 'mouseout', 'mouseout')).toEqual([clip, 'DOM.hideHighlight']);
  startRecording(backend);
  push(backend, paint);
  click('.glue-async-status-bar-item');
  expect(point('mousemove')).toEqual([]);
});
