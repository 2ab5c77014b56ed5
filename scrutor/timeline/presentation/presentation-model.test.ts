/*
 * Runs raw timeline records through the presentation model and checks the tree, times, causes,
 * rows and frames that come out. The helpers that build raw records take times in milliseconds,
 * while displayed records hold seconds, which `ms` turns back. `add` feeds the model and returns
 * displayed records, and `shape` writes the tree as one line of text; both use the `model` that is
 * made anew before each test. Glued times reach their ancestors only when the root or fresh rows
 * are asked for, so `shape` or `filteredRecords` has to run before such times are read.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { startDebugger } from '../../debugger/testing.ts';
import { forAllRecords, type TimelineEvent } from '../model/timeline-event.ts';
import { TimelineFrame } from '../model/timeline-frame.ts';
import { record, stackAt, task } from '../testing.ts';
import { TimelinePresentationModel } from './presentation-model.ts';
import type { TimelineRecord } from './timeline-record.ts';

let model: TimelinePresentationModel;

beforeEach(() => {
  startDebugger();
  model = new TimelinePresentationModel();
});

/**
 * A raw task gives one displayed record for each child that is left after folding, or none, so the
 * results are flattened. Destructuring in the tests therefore counts displayed records, not
 * arguments.
 */
const add = (...records: TimelineEvent[]) => records.flatMap(added => model.addRecord(added));
const withData = (
  type: string,
  start: number,
  end: number | undefined,
  data: object,
  ...children: TimelineEvent[]
) => record(type, start, end, { data, children });
const parent = (type: string, start: number, end: number, ...children: TimelineEvent[]) =>
  record(type, start, end, { children });
/**
 * Lasts 1 ms, so events that start at 0 and 4 are 3 ms apart.
 */
const event = (type: string, start: number) => withData('EventDispatch', start, start + 1, { type });
const time = (message: string, start: number) => withData('Time', start, undefined, { message });
const timeEnd = (message: string, start: number) => withData('TimeEnd', start, undefined, { message });
/**
 * Rounds to a thousandth of a millisecond, so that sums of fractions compare as exact numbers: 0.1
 * + 0.2 seconds gives 300. An undefined time becomes 0, so a test for a missing time must leave
 * this out.
 */
const ms = (seconds = 0) => +(seconds * 1000).toFixed(3);
const causeOf = (shown: TimelineRecord) => shown.callSiteStackTrace?.[0].functionName;

/** Children stand in parentheses, the members of a group in brackets. */
function shape(records = model.rootRecord().children): string {
  // Calls `shape` for the level below and is called by it, so it suits shallow trees only. The
  // tests with thousands of levels count rows instead.
  const describeOne = ({ type, coalesced, children }: TimelineRecord) => {
    if (coalesced) return `[${shape(children)}]`;
    return children.length ? `${type}(${shape(children)})` : type;
  };
  return records.map(describeOne).join(' ');
}

// The hidden load mark takes its `Paint` child with it: neither is in the tree, and the child is
// no divider either. The time stamp is both a row and a divider.
test('a task gives way to its children, and hidden records are only dividers', () => {
  const load = withData('MarkLoad', 3, undefined, { isMainFrame: true }, record('Paint', 3));
  expect(add(task(0, 1))).toEqual([]);
  const added = add(task(1, 9, record('Layout', 1, 2), load, record('TimeStamp', 4)));
  expect(shape()).toBe('Layout TimeStamp');
  expect(added[1].parent).toBeUndefined();
  expect(model.eventDividerRecords()).toEqual(added.slice(1));
});

// The call lasts 10 ms and its children 4 and 2, which leaves 4 for itself. Painting is 1 ms
// inside the layout and 2 beside it; the layout keeps 4 - 1 = 3 for rendering.
test('self time, CPU time and time by category', () => {
  const [call] = add(
    parent('FunctionCall', 0, 10, parent('Layout', 1, 5, record('Paint', 2, 3)), record('Paint', 6, 8)),
  );
  const { scripting, rendering, painting } = call.aggregatedStats;
  expect([call.selfTime, call.cpuTime, scripting, rendering, painting].map(ms)).toEqual([4, 10, 4, 3, 3]);
});

// The function call loses its own row: its children move up to the timer, before the timer's later
// child, and its script place becomes the timer's.
test('a timer stands for the function that it calls', () => {
  const call = withData('FunctionCall', 0, 5, { scriptName: 'a.js', scriptLine: 7 }, record('Layout', 1, 2));
  const [timer] = add(parent('TimerFire', 0, 9, call, record('GCEvent', 6, 7)));
  expect([shape(), timer.scriptName, timer.scriptLine]).toEqual(['TimerFire(Layout GCEvent)', 'a.js', 7]);
});

describe('groups', () => {
  const behind = (type: string, start: number) => record(type, start, start + 1, { thread: 'raster' });

  // The gap counts from the end of one record to the start of the next: 0 to 1 and then 4 is 3 ms
  // and joins, 0 to 1 and then 7 is 6 ms and does not. Another record in between breaks a group on
  // the same thread, but not on another one. A late record from another thread is put in by its
  // start time, so `Rasterize` at 0 comes before `Paint` at 9.
  test.each([
    [
      '3 ms apart',
      [event('move', 0), event('move', 4), event('move', 8)],
      '[EventDispatch EventDispatch EventDispatch]',
    ],
    ['6 ms apart', [event('move', 0), event('move', 7)], 'EventDispatch EventDispatch'],
    ['6 ms before', [event('move', 7), event('move', 0)], 'EventDispatch EventDispatch'],
    ['of other events', [event('down', 0), event('up', 1)], 'EventDispatch EventDispatch'],
    ['interrupted', [record('Layout', 0), record('Paint', 1), record('Layout', 2)], 'Layout Paint Layout'],
    [
      'interrupted on another thread',
      [behind('Layout', 0), behind('Paint', 1), behind('Layout', 2)],
      '[Layout Layout] Paint',
    ],
    [
      'late from another thread',
      [record('Layout', 0), record('Paint', 9), behind('Rasterize', 0)],
      'Layout Rasterize Paint',
    ],
    [
      'below a record',
      [parent('Layout', 0, 9, record('Paint', 1), record('Paint', 2), record('Paint', 3))],
      'Layout([Paint Paint Paint])',
    ],
  ])('records %s', (_, records, expected) => {
    add(...records);
    expect(shape()).toBe(expected);
  });

  // The last layout begins before the others, so the group's start has to move back from 3 to 2.
  // The members' times are added even where they overlap: 1 + 2 + 3 = 6, which leaves the call 20
  // - 6 = 14. The warning comes from the layout that has a stack trace.
  test("a group spans and sums up its members, and their time leaves their parent's own", () => {
    const forced = record('Layout', 3, 4, { stackTrace: stackAt('measure') });
    const [call] = add(parent('FunctionCall', 0, 20, forced, record('Layout', 6, 8), record('Layout', 2, 5)));
    const [group] = call.children;
    expect(
      [group.startTime, group.lastChildEndTime, group.selfTime, group.aggregatedStats.rendering].map(ms),
    ).toEqual([2, 8, 6, 6]);
    expect([group.collapsed, group.childHasWarnings(), ms(call.selfTime), ms(call.cpuTime)]).toEqual([
      true,
      true,
      14,
      20,
    ]);
  });

  // The node is read once before the third event joins, so a count that is kept from the first
  // reading would fail here.
  test('its details count the members that have joined since it was drawn', () => {
    add(event('move', 0), event('move', 1));
    const [group] = model.rootRecord().children;
    expect(group.detailsNode()?.textContent).toBe('× 2');
    add(event('move', 2));
    expect([group.detailsNode()?.textContent, group.detailsText()]).toEqual(['× 3', '× 3']);
  });
});

describe('gluing', () => {
  // A function, so that each use gets raw records of its own. The two timer ids differ in kind, a
  // number and a string, and must still match. The timer fires inside an event, from which gluing
  // has to take it away.
  const timer = () => [
    parent('FunctionCall', 0, 2, {
      ...withData('TimerInstall', 1, undefined, { timerId: 7 }),
      stackTrace: stackAt('plan'),
    }),
    parent('EventDispatch', 50, 70, withData('TimerFire', 50, 60, { timerId: '7' }, record('Paint', 51, 55))),
  ];

  test('a glued record makes its new ancestors grow, and its origin shrink', () => {
    // No records are held yet, so the change takes effect at once and those added next are glued
    // as they come.
    model.setGlueRecords(true);
    const [call, origin] = add(...timer());
    // Besides the check, this asks for the root and so settles the times that are read below.
    expect(shape()).toBe('FunctionCall(TimerInstall(TimerFire(Paint))) EventDispatch');
    // The timer's 10 ms come on top of the call's 2, and 4 of them are painting. The call's own
    // time stays 2, because what is glued did not run within it.
    expect(
      [call.lastChildEndTime, call.cpuTime, call.aggregatedStats.painting, call.selfTime].map(ms),
    ).toEqual([60, 12, 4, 2]);
    // The event lasted 20 ms and loses the 10 of the timer.
    expect(ms(origin.selfTime)).toBe(10);
    expect(model.rootRecord().cpuTime).toBe(0);
  });

  /** Each takes 2 ms, half of that to paint, and asks for the next. */
  const animationFrame = (id: number) =>
    withData(
      'FireAnimationFrame',
      id * 16,
      id * 16 + 2,
      { id },
      record('InvalidateLayout', id * 16),
      record('Paint', id * 16, id * 16 + 1),
      withData('RequestAnimationFrame', id * 16 + 1, undefined, { id: id + 1 }),
    );

  // With a walk along the ancestors for each frame this would run out of time.
  test('ten minutes of animation are one chain, however often it is looked at meanwhile', () => {
    model.setGlueRecords(true);
    const count = 36_000;
    const frames = Array.from({ length: count }, (_, id) => {
      // Settles the chain when it is 20,000 frames long. Those that follow must then be added to
      // ancestors that have already been settled once.
      if (id % 20_000 === 0) model.rootRecord();
      return add(animationFrame(id))[0];
    });
    // The first frame is collapsed and conceals the rest. Asking for the rows also settles what is
    // still owed, which the loop below relies on.
    expect(model.filteredRecords()).toHaveLength(1);
    // Both ends of the chain, and both sides of the place where it was settled halfway. A frame
    // has its own times and those of all after it: frame 19,999 gets 36,000 - 19,999 = 16,001 ms
    // of painting and twice that of CPU time.
    for (const id of [0, 19_999, 20_000, count - 1]) {
      const { cpuTime, aggregatedStats, lastChildEndTime } = frames[id];
      const times = [cpuTime / 2, aggregatedStats.painting, lastChildEndTime];
      expect(times.map(ms)).toEqual([count - id, count - id, (count - 1) * 16 + 2]);
    }
  });

  // The first timer fires at 2, within the call, so its 1 ms is already part of the call's 10.
  // Only the one at 11 adds to it, which makes 11. The group adds the 2 ms of the second call: 13.
  test('what is glued counts once, also below a record that is still open or moves into a group', () => {
    model.setGlueRecords(true);
    const install = withData('TimerInstall', 1, undefined, { timerId: 1 });
    const fire = (start: number) => withData('TimerFire', start, start + 1, { timerId: 1 });
    const [call] = add(
      parent('FunctionCall', 0, 10, install, fire(2)),
      fire(11),
      record('FunctionCall', 13, 15),
    );
    expect(shape()).toBe('[FunctionCall(TimerInstall(TimerFire TimerFire)) FunctionCall]');
    expect([call.cpuTime, call.parent!.aggregatedStats.scripting].map(ms)).toEqual([11, 13]);
  });

  // The cause passes from the timer down to the `Paint` in it, though neither has moved.
  test('without it a record stays, and it and its children still know their cause', () => {
    const [, origin] = add(...timer());
    expect(shape()).toBe('FunctionCall(TimerInstall) EventDispatch(TimerFire(Paint))');
    expect(causeOf(origin.children[0].children[0])).toBe('plan');
  });

  // The response carries only a request id, so its `url` has to come from the request that it is
  // glued to. The request for `b` was never scheduled and stays in its parent; the finish with id
  // 3 has no request and stays at the top.
  test('a request goes under its schedule, and its answers under it; what has no cause stays', () => {
    model.setGlueRecords(true);
    const [, , response] = add(
      withData('ScheduleResourceRequest', 0, undefined, { url: 'a' }),
      withData('ResourceSendRequest', 10, undefined, { url: 'a', requestId: 1 }),
      withData('ResourceReceiveResponse', 20, undefined, { requestId: 1 }),
      parent('ParseHTML', 30, 31, withData('ResourceSendRequest', 30, undefined, { url: 'b', requestId: 2 })),
      withData('ResourceFinish', 40, undefined, { requestId: 3 }),
    );
    expect(shape()).toBe(
      'ScheduleResourceRequest(ResourceSendRequest(ResourceReceiveResponse)) ParseHTML(ResourceSendRequest) ResourceFinish',
    );
    expect(response.url).toBe('a');
  });

  // Frames lie 14 ms apart, too far to be grouped, so each is one record at the top until it is
  // glued.
  test('records that are held get their new places bit by bit, with those that come meanwhile', async () => {
    const count = 20_000;
    for (let id = 0; id < count; id++) add(animationFrame(id));
    const rearranged = new Promise<void>(resolve => model.setGlueRecords(true, resolve));
    const topLevel = () => model.rootRecord().children.length;
    // The old tree stays in use until the new one is complete.
    expect(topLevel()).toBe(count);
    // Goes into the old tree at once. It also joins the list of raw records that is still being
    // walked, and so gets into the new tree as well.
    add(animationFrame(count));
    expect(topLevel()).toBe(count + 1);
    await rearranged;
    expect(topLevel()).toBe(1);

    const forget = vi.fn();
    model.setGlueRecords(false, forget);
    // Cancels the change that has just begun, but keeps its aim: the records added next are not
    // glued. The callback of a cancelled change is never called.
    model.reset();
    add(...timer());
    expect(shape()).toBe('FunctionCall(TimerInstall) EventDispatch(TimerFire(Paint))');
    await new Promise<void>(resolve => model.setGlueRecords(true, resolve));
    expect(shape()).toBe('FunctionCall(TimerInstall(TimerFire(Paint))) EventDispatch');
    expect(forget).not.toHaveBeenCalled();
  });

  // Gluing itself stays on after the reset, so the timer remains in its event only because its
  // installation is forgotten.
  test('a reset forgets the causes', () => {
    model.setGlueRecords(true);
    const [installed, fired] = timer();
    add(installed);
    model.reset();
    add(fired);
    expect(shape()).toBe('EventDispatch(TimerFire(Paint))');
  });
});

describe('console times', () => {
  // An end closes the innermost open beginning with its message and vanishes; what lay between
  // goes below the beginning. In the third case `a` closes around `b`, so the end of `b` finds
  // nothing and stays. In the last case the end of `b` matches nothing, and the end of `a` after
  // it no longer folds either. Its distance of 7 ms keeps the two ends from becoming a group.
  test.each([
    [[time('a', 0), record('Paint', 1), timeEnd('a', 2), record('Layout', 3)], 'Time(Paint) Layout'],
    [[time('a', 0), time('b', 1), record('Paint', 2), timeEnd('b', 3), timeEnd('a', 4)], 'Time(Time(Paint))'],
    [[time('a', 0), time('b', 1), timeEnd('a', 2), timeEnd('b', 3)], 'Time(Time) TimeEnd'],
    [[time('a', 0), timeEnd('b', 1), timeEnd('a', 8)], 'Time TimeEnd TimeEnd'],
  ])('within one task they fold, case %#', (children, expected) => {
    const raw = task(0, 9, ...children);
    // Folding must leave the raw record as it was: the model keeps it and folds it again whenever
    // it grows another tree.
    const text = JSON.stringify(raw);
    add(raw);
    expect(shape()).toBe(expected);
    expect(JSON.stringify(raw)).toBe(text);
  });

  // The end at 30 belongs to the beginning at 0, and both get the interval. The one at 40 gets
  // none, although there was another beginning at 10. It is compared without `ms`, which would
  // turn undefined into 0.
  test('across tasks the end finds the oldest open beginning, once', () => {
    const [first, , end, again] = add(time('a', 0), time('a', 10), timeEnd('a', 30), timeEnd('a', 40));
    expect([ms(first.intervalDuration), ms(end.intervalDuration), again.intervalDuration]).toEqual([
      30,
      30,
      undefined,
    ]);
  });

  // Walking these levels by recursion would overflow the stack. The ends come in reverse order, so
  // each closes the innermost beginning.
  test('they may nest deeper than any stack', () => {
    const depth = 20_000;
    const starts = Array.from({ length: depth }, (_, index) => time(`t${index}`, index));
    const ends = starts.map((_, index) => timeEnd(`t${depth - 1 - index}`, depth + index));
    const [outermost] = add(record('Program', 0, 2 * depth, { children: [...starts, ...ends] }));
    // Only the outermost needs opening; the records below it are not collapsed to begin with.
    outermost.collapsed = false;
    expect(model.filteredRecords().length).toBe(depth);
  });
});

describe('layouts', () => {
  const caused = (type: string, start: number, name: string, frameId = 'main') =>
    record(type, start, undefined, { stackTrace: stackAt(name), frameId });
  // Has no stack trace, so a cause that it shows must come from an earlier record.
  const layout = (start: number, frameId = 'main') => record('Layout', start, start + 1, { frameId });

  // The invalidation lies inside the style recalculation, so the cause is `restyle`, who asked for
  // that, and not `inner`. The layout of the other frame gets nothing and uses nothing up. The one
  // at 20 takes the cause, so none is left for the one at 30.
  test('the next layout of a frame is caused by whoever has changed the styles, or else has invalidated it', () => {
    const invalidation = parent('ParseHTML', 1, 2, caused('InvalidateLayout', 1, 'inner'));
    add(caused('ScheduleStyleRecalculation', 0, 'restyle'));
    add(record('RecalculateStyles', 1, 2, { frameId: 'main', children: [invalidation] }));
    expect(add(layout(10, 'other'), layout(20), layout(30)).map(causeOf)).toEqual([
      undefined,
      'restyle',
      undefined,
    ]);
    add(caused('InvalidateLayout', 40, 'resize'));
    expect(add(layout(50)).map(causeOf)).toEqual(['resize']);
  });

  // A stack trace marks a layout as forced, but an empty one does not. The need for a second pass
  // is told by the child, yet the warning is on the layout itself. The outer call learns of the
  // forced layout two levels below.
  test('a forced layout and one of two passes are warned of, up to the top', () => {
    const [call, twice, plain] = add(
      parent('FunctionCall', 0, 9, parent('EventDispatch', 1, 8, caused('Layout', 2, 'measure'))),
      parent('Layout', 20, 22, withData('AutosizeText', 20, 21, { needsRelayout: true })),
      record('Layout', 40, 41, { stackTrace: [] }),
    );
    const marks = (shown: TimelineRecord) => [shown.hasWarnings(), shown.childHasWarnings()];
    expect([call, call.children[0].children[0], twice, plain].map(marks)).toEqual([
      [false, true],
      [true, false],
      [true, false],
      [false, false],
    ]);
  });

  // The rectangle at 0, 0 with a width of 4 and a height of 2 gives the same eight numbers as the
  // quad. The last record has a list of the wrong length and no `x`, so neither way yields an
  // area.
  test('the area is a quad, else the older rectangle', () => {
    const quad = [0, 0, 4, 0, 4, 2, 0, 2];
    const shown = add(
      withData('Layout', 0, 1, { root: quad }),
      withData('Paint', 10, 11, { x: 0, y: 0, width: 4, height: 2 }),
      withData('Layout', 20, 21, { root: [1, 2], y: 0 }),
    );
    expect(shown.map(({ highlightQuad }) => highlightQuad)).toEqual([quad, quad, undefined]);
  });
});

describe('the filtered list', () => {
  let byType: Record<string, TimelineRecord>;

  /** Each row with the number of rows below it, and "+" when it is expandable. */
  function rows(): string {
    // The rows are kept until they are invalidated, so without this a new filter or an opened
    // record would not show.
    model.invalidateFilteredRecords();
    return model
      .filteredRecords()
      .map(row => `${row.type}${row.visibleChildrenCount || ''}${row.expandable ? '+' : ''}`)
      .join(' ');
  }
  // Looks for the type as a part of the text, which works because the types here are single
  // letters.
  const searchFor = (types: string) => model.setSearchFilter({ accept: ({ type }) => types.includes(type) });

  // The tree is a(b(c d) e) f(g), with the records at the top collapsed.
  beforeEach(() => {
    add(
      parent('a', 0, 9, parent('b', 1, 5, record('c', 2), record('d', 3)), record('e', 6)),
      parent('f', 10, 19, record('g', 11)),
    );
    byType = {};
    forAllRecords(model.rootRecord().children, shown => {
      byType[shown.type] = shown;
    });
  });

  // A refused `b` loses its own row only, and `c` and `d` still count for `a`. With `g` refused,
  // `f` has nothing to show and is no longer expandable.
  test('collapsed records conceal theirs, and one that a filter refuses does not', () => {
    expect(rows()).toBe('a+ f+');
    byType.a.collapsed = false;
    expect(rows()).toBe('a4+ b2+ c d e f+');
    model.addFilter({ accept: ({ type }) => !'bg'.includes(type) });
    // Still the six rows from before the filter, since nothing has invalidated them.
    expect(model.filteredRecords().length).toBe(6);
    expect(rows()).toBe('a3+ c d e f');
  });

  // `a` has no "+" because neither of its own children matches; `b` is there only for `c` and `d`,
  // which bring it along once. After the search `a` and `f` stay open, though both began
  // collapsed.
  test('a match brings its ancestors, once, and opens them for good', () => {
    searchFor('cdg');
    expect(rows()).toBe('a3 b2+ c d f1+ g');
    searchFor('ad');
    expect(rows()).toBe('a2 b1+ d');
    model.setSearchFilter(undefined);
    expect(rows()).toBe('a4+ b2+ c d e f1+ g');
  });

  // The match lies below `a`, which is listed but not opened. It gets its "+" all the same, though
  // `b` itself does not match, so that the user can get to `c`.
  test('what the user has collapsed stays so, and can be opened', () => {
    byType.a.clicked = true;
    searchFor('c');
    expect(rows()).toBe('a+');
    expect(byType.a.collapsed).toBe(true);
  });
});

// Every start has a frame of each kind, so a background frame that got in would show as a double.
test('the frames of a window are those of the main thread that lie wholly within it', () => {
  for (const start of [1, 2, 3, 4]) {
    for (const isBackground of [false, true]) {
      model.addFrame(Object.assign(new TimelineFrame(start, 0, isBackground), { endTime: start + 1 }));
    }
  }
  const starts = (from: number, to: number) =>
    model.filteredFrames(from, to).map(({ startTime }) => startTime);
  // A frame that only reaches into the window is left out. Between 2.2 and 2.8 the first index
  // lies behind the last one, and the slice is empty.
  expect([starts(1.5, 4), starts(2, 3.5), starts(2.2, 2.8), starts(0, Infinity)]).toEqual([
    [2, 3],
    [2],
    [],
    [1, 2, 3, 4],
  ]);
});
