/*
 * Checks the flame chart from samples to pixels: how stacks become entries, how labels are cut to
 * their room, how a long profile's entries arrive later, and how the chart answers the pointer and
 * the wheel. Profiles are written as text, one sample per ms with the outermost frame first. The
 * data tests ask the provider directly. The chart tests lay out a chart of fixed size, send it DOM
 * events and read back pixels, labels and window edges, so they need a browser that really lays
 * out and paints.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { stopClock } from '../../foundation/testing.ts';
import { showGrid } from '../../grids/table/testing.ts';
import { paintedRuns, pixelAt } from '../../ui/view/testing.ts';
import { profileOf, times } from '../cpu/testing.ts';
import type { CPUProfile, CPUProfileNode } from '../model/cpu-profile.ts';
import { MeasuredProfile } from '../model/measured-profile.ts';
import { fitLabel } from './bars.ts';
import { ColorGenerator } from './color-generator.ts';
import { CPUFlameChartDataProvider } from './cpu-flame-chart-data.ts';
import { FlameChart } from './flame-chart.ts';
import { calculateDrawData } from './overview-pane.ts';

beforeEach(stopClock);

const providerOf = (profile: CPUProfile) => new CPUFlameChartDataProvider(new MeasuredProfile(profile));
const dataOf = (profile: CPUProfile) => providerOf(profile).timelineData(new ColorGenerator());

describe('the entries of a CPU profile', () => {
  /** "name@level start+duration self". */
  function entriesOf(profile: CPUProfile): string[] {
    // The provider's titleOf is taken off its object here, so it has to work without a "this".
    const { titleOf, entryLevels, entryOffsets, entryTotalTimes, entrySelfTimes } = dataOf(profile)!;
    return Array.from(
      entryLevels,
      (level, at) =>
        `${titleOf(at).replace('(garbage collector)', 'gc')}@${level} ${entryOffsets[at]}+${entryTotalTimes[at]} ${entrySelfTimes[at]}`,
    );
  }

  // Equal frames in neighbouring samples merge into one entry, but only under the same parents: b
  // under a, then under c, gives two. A collection sits on top of the stack it interrupts, so in
  // the third last row but none a and b run on through it for 4 ms, and b keeps 2 ms of self time.
  // An empty sample closes everything.
  test.each([
    ['a b c, a b c', 'a@0 0+2 0, b@1 0+2 0, c@2 0+2 2'],
    ['a b, a d, a', 'a@0 0+3 1, b@1 0+1 1, d@1 1+1 1'],
    ['a b, c b, a b', 'a@0 0+1 0, b@1 0+1 1, c@0 1+1 0, b@1 1+1 1, a@0 2+1 0, b@1 2+1 1'],
    ['a b, gc, gc, a b', 'a@0 0+4 0, b@1 0+4 2, gc@2 1+2 2'],
    ['gc, gc, a', 'gc@0 0+2 2, a@0 2+1 1'],
    ['a, , a', 'a@0 0+1 1, a@0 2+1 1'],
  ])('for the samples "%s"', (stacks, entries) => {
    expect(entriesOf(profileOf(stacks.split(', '))).join(', ')).toBe(entries);
  });

  test('end at a sample of an unknown node', () => {
    const profile = profileOf(times(3, 'a'));
    // No node has the id 99, so the middle sample acts as an empty one and splits a in two.
    profile.samples![1] = 99;
    expect(entriesOf(profile)).toEqual(['a@0 0+1 1', 'a@0 2+1 1']);
  });

  test('are none without samples or without hits', () => {
    expect(dataOf({ ...profileOf(['a']), samples: undefined })).toBeNull();
    // Here there is a sample, but the only node has no hit count.
    expect(dataOf({ head: { id: 1 }, startTime: 0, endTime: 1, samples: [1] })).toBeNull();
  });

  test('keep their levels in a deep recursion, in the silhouette too', () => {
    const data = dataOf(profileOf(['a', 'a '.repeat(300), 'a', 'a']))!;
    // Both numbers are above 255, so levels squeezed into 8 bits would show up here.
    expect([data.maxStackDepth, data.entryLevels.at(-1)]).toEqual([300, 299]);
    // Eight columns for 4 ms make two per ms. The deep stack lasts from 1 to 2 ms and so touches
    // columns 2 to 4, the one in which it ends included.
    expect([...calculateDrawData(data, 8)]).toEqual([1, 1, 300, 300, 300, 1, 1, 1]);
    // Two levels still report a depth of 5.
    expect(dataOf(profileOf(['a b']))!.maxStackDepth).toBe(5);
  });

  test('have one colour for each function, in every profile', () => {
    const colors = new ColorGenerator();
    const colorsOf = (stacks: string[]) => [
      ...providerOf(profileOf(stacks)).timelineData(colors)!.entryColors,
    ];
    // The entries are a, b, the collection on top of them, and b again at level 0. Both entries of
    // b share pair 4, and the second profile finds it again because the generator is the same.
    expect(colorsOf(['a b', 'gc', 'b'])).toEqual([3, 4, 2, 4]);
    expect(colorsOf(['c b'])).toEqual([5, 4]);
    expect(colors._colorPairForIndex(1)!.normal).toBe('hsla(19, 50%, 66%, 0.7)');
  });

  test('tell of their own stretch and of the whole profile', () => {
    const members = { b: { scriptId: '3', url: 'b.js', lineNumber: 4, deoptReason: 'eval' } };
    // This makes five entries: a, b, c, a, b. Entry 4 is the last b, 1 ms long, while its function
    // has 1,501 ms in the whole profile, shown as 1.50 s.
    const provider = providerOf(profileOf([...times(1500, 'a b'), 'c', 'a b'], members));
    provider.timelineData(new ColorGenerator());
    const info = (entry: number) =>
      provider
        .prepareHighlightedEntryInfo(entry)
        ?.map(({ title, text }) => `${title}: ${text.replace('\u2009', ' ')}`);
    expect(info(0)).toEqual([
      ...['Name: a', 'Self time: 0', 'Total time: 1.50 s'],
      ...['Aggregated self time: 0', 'Aggregated total time: 1.50 s'],
    ]);
    expect(info(4)).toEqual([
      ...['Name: b', 'Self time: 1.0 ms', 'Total time: 1.0 ms', 'URL: b.js:4'],
      ...['Aggregated self time: 1.50 s', 'Aggregated total time: 1.50 s', 'Not optimized: eval'],
    ]);
    expect(info(-1)).toBeUndefined();
  });
});

// With 10 px per character, 60 px hold six characters, the ellipsis included. Leading parts go
// first, up to a dot or a dollar sign; the end is cut only if the last part alone is too long. At
// 39 px three characters would fit, yet the label stays empty.
test.each([
  ['render', 61, 'render'],
  ['renderEverything', 60, 'rende…'],
  ['renderEverything', 39, ''],
  ['render', 9, ''],
  ['shop.cart.add', 100, '…cart.add'],
  ['shop.cart$add', 60, '…add'],
  ['a.renderEverything', 55, 'a.re…'],
])('the label of %s in %d px is %j', (title, room, label) => {
  expect(fitLabel(title, room, 10, text => 10 * text.length)).toBe(label);
});

test.each(['.', '$', ''])('of a name of 14 KB with %j in it, little is measured', separator => {
  const name = `shop${separator}`.repeat(3000);
  let measured = 0;
  const label = fitLabel(name, 900, 10, text => {
    // Adds up the characters handed over for measuring; the total must stay below the length of
    // the name, so measuring the whole name even once fails the test.
    measured += text.length;
    return 6 * text.length;
  });
  // At 6 px each, 900 px hold 150 characters. The lower bound keeps a label from being cut far
  // shorter than its room.
  expect(label.length).toBeGreaterThan(140);
  expect(6 * label.length).toBeLessThanOrEqual(900);
  expect(measured).toBeLessThan(name.length);
});

test('the entries of a long profile come later, and the chart is told; none come after it has gone', async () => {
  let now = 0;
  // Each look at the clock finds 100 ms gone, so work that watches its time has to pause early
  // instead of finishing in the first call.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 100));
  const measured = new MeasuredProfile(profileOf(times(5000, 'a')));
  const setBusy = vi.fn();
  const [left, provider] = [undefined, setBusy].map(
    callback => new CPUFlameChartDataProvider(measured, callback),
  );
  for (const each of [left, provider]) expect(each.timelineData(new ColorGenerator())).toBeNull();
  // Both providers share one measured profile, and only the first is disposed of while its entries
  // are pending. It must stay null even after the other one has finished.
  left.dispose();
  await expect.poll(() => setBusy.mock.calls).toEqual([[true], [false]]);
  expect(provider.timelineData(new ColorGenerator())!.entryTotalTimes).toEqual(new Float32Array([5000]));
  expect(left.timelineData(new ColorGenerator())).toBeNull();
});

describe('the chart', () => {
  /** 100 ms on 1,000 px after the padding; the canvas is 300 px high. */
  function showChart(
    members: Record<string, Partial<CPUProfileNode>> = { b: { scriptId: '3' } },
    last = 'c',
  ) {
    // At 10 px per ms after 15 px of padding, a covers 15 to 515, b covers 215 to 515, nothing is
    // drawn up to 615, and the last stack fills the rest.
    const stacks = [...times(20, 'a'), ...times(30, 'a b'), ...times(10, ''), ...times(40, last)];
    const chart = new FlameChart(providerOf(profileOf(stacks, members)));
    showGrid(chart, 1015, 380);
    chart.element.parentElement!.style.position = 'relative';
    chart.update();
    const selected: string[] = [];
    chart.addEventListener('EntrySelected', ({ data }) => selected.push(data.functionName));
    const canvas = chart.mainPane.element.querySelector('canvas')!;
    // Takes a point relative to the canvas; the default y of 290 lies in the bottom row of bars.
    // The update after each event draws at once, so that the next event and the checks meet the
    // new state.
    const send = (type: string, x: number, y = 290, more?: WheelEventInit) => {
      const Kind = type === 'wheel' ? WheelEvent : type.startsWith('pointer') ? PointerEvent : MouseEvent;
      const { left, top } = canvas.getBoundingClientRect();
      canvas.dispatchEvent(new Kind(type, { clientX: left + x, clientY: top + y, bubbles: true, ...more }));
      chart.update();
    };
    const { overviewGrid } = chart.overviewPane;
    const edges = () =>
      [overviewGrid.windowLeft, overviewGrid.windowRight].map(edge => Number(edge.toFixed(3)));
    return { chart, canvas, selected, send, edges };
  }
  const labelsOf = (pane: { element: Element }) =>
    [...pane.element.querySelectorAll('.resources-divider-label')].map(label => label.textContent);

  test.each([1, 2])(
    'draws the bars from the bottom up, in line with the ruler, at a pixel ratio of %d',
    ratio => {
      vi.stubGlobal('devicePixelRatio', ratio);
      onTestFinished(() => void vi.unstubAllGlobals());
      const { chart, canvas } = showChart();
      // Reads the topmost pixel row of a level's bars: bars are 15 px high, so level 0 starts at
      // 285 and level 1 at 270. Dividing by the ratio turns screen pixels back into the page's.
      const bars = (level: number) =>
        paintedRuns(canvas, { y: (285 - 15 * level) * ratio }).map(
          ([first, last]) => `${first / ratio}-${(last + 1) / ratio}`,
        );
      expect([0, 1, 2].map(bars)).toEqual([['15-515', '615-1015'], ['215-515'], []]);

      chart.selectRange(40, 65);
      chart.update();
      // Now 25 ms fill 1,000 px, 40 px per ms. The end of a at 50 ms falls on 15 + 10 * 40 = 415,
      // and c starts at 15 + 20 * 40 = 815. Bars that began before the window run through the
      // padding to 0.
      expect([0, 1].map(bars)).toEqual([['0-415', '815-1015'], ['0-415']]);
      const at50 = labelsOf(chart.mainPane).indexOf('50\u2009ms');
      expect(
        chart.mainPane.element.querySelectorAll<HTMLElement>('.resources-divider')[at50].offsetLeft,
      ).toBe(415);
      chart.selectRange(40, 41);
      chart.update();
      expect(labelsOf(chart.mainPane).slice(1, 3)).toEqual(['40.1\u2009ms', '40.2\u2009ms']);
    },
  );

  test('shows no label of its rulers cut, wherever the window stands', () => {
    const { chart } = showChart();
    const { left, right } = chart.element.getBoundingClientRect();
    for (let start = 0; start < 12; start++) {
      chart.selectRange(start, start + 88);
      chart.update();
      // A label that would be cut is left empty, so the empty ones are skipped. The count below
      // makes sure that enough labels remain for the check to mean something.
      const inView = [...chart.element.querySelectorAll('.resources-divider-label:not(:empty)')]
        .map(label => label.getBoundingClientRect())
        .filter(box => box.right > left && box.left < right);
      expect(inView.length).toBeGreaterThan(15);
      expect(inView.filter(box => box.left < left || box.right > right)).toEqual([]);
    }
  });

  test('darkens and describes the bar under the pointer, and a click selects it', () => {
    const { chart, canvas, selected, send } = showChart();
    const atRest = pixelAt(canvas, 400, 271);
    const pointAt = (x: number, y: number) => {
      send('mousemove', x, y);
      send('click', x, y);
      return [chart.element.querySelector('.entry-info td + td')?.textContent, canvas.style.cursor];
    };
    // At 10 px per ms, 216 is 20.1 ms, just inside b, and 214 is 19.9 ms, just before it. Only b
    // has a script id, hence the pointer cursor; a can still be selected.
    expect(pointAt(216, 280)).toEqual(['b', 'pointer']);
    expect(pixelAt(canvas, 400, 271)).not.toEqual(atRest);
    expect(pointAt(214, 280)).toEqual([undefined, 'default']);
    expect(pointAt(514, 290)).toEqual(['a', 'default']);
    expect(pointAt(516, 290)).toEqual([undefined, 'default']);
    expect(pointAt(400, 10)).toEqual([undefined, 'default']);
    expect(selected).toEqual(['b', 'a']);
  });

  test('keeps its box small, with the line behind a long address', () => {
    const place = { url: `data:text/javascript,${'x'.repeat(20_000)}`, lineNumber: 7 };
    const { chart, send } = showChart({ b: place });
    send('mousemove', 216, 280);
    const box = chart.element.querySelector<HTMLElement>('.entry-info')!;
    expect(box.offsetHeight).toBeLessThan(150);
    expect(box.textContent).toMatch(/data:text.*…x+:7/);
  });

  test('zooms around the pointer, and moves sideways up to the ends', () => {
    const { chart, send, edges } = showChart();
    send('wheel', 565, 100, { deltaY: -100 });
    // The pointer stands at (565 - 15) / 1000 = 0.55. The window shrinks by 1.1 around it: 0.55 -
    // 0.55 / 1.1 = 0.05 and 0.55 + 0.45 / 1.1 = 0.959.
    expect(edges()).toEqual([0.05, 0.959]);
    chart.selectRange(50, 90);
    send('wheel', 0, 0, { deltaX: -100 });
    // One step moves the window by a quarter of its width, here 0.1.
    expect(edges()).toEqual([0.4, 0.8]);
    // Fingers that swipe sideways also tremble up and down.
    send('wheel', 0, 0, { deltaX: 900, deltaY: 40 });
    expect(edges()).toEqual([0.6, 1]);
  });

  test('follows a drag up to the ends; the click after it selects only if nothing moved, as when a hand slips', () => {
    const { chart, selected, send, edges } = showChart();
    chart.selectRange(10, 60);
    chart.update();
    const drag = (to: number) => {
      // The move comes first because a click selects the highlighted bar, and moves during a drag
      // do not change the highlight.
      for (const type of ['mousemove', 'pointerdown']) send(type, 300);
      for (const type of ['pointermove', 'pointerup', 'click']) send(type, to);
    };
    drag(100);
    // Half the profile on 1,000 px makes the whole 2,000 px wide, so 200 px shift the window by
    // 0.1.
    expect(edges()).toEqual([0.2, 0.7]);
    drag(900);
    expect([edges(), selected]).toEqual([[0, 0.5], []]);
    // The window already stands at the left end and cannot follow, so this counts as a click. The
    // next drag, of 4 px, is small enough to pass for a slip; the one of 10 px below is not.
    drag(900);
    drag(296);
    expect([edges(), selected]).toEqual([
      [0, 0.5],
      ['a', 'a'],
    ]);
    drag(290);
    expect([edges(), selected]).toEqual([
      [0.005, 0.505],
      ['a', 'a'],
    ]);
  });

  test('moves up and down with a drag where stacks are higher than it, as far as they reach', () => {
    // Thirty levels of 15 px make 450 px, so 150 px of the chart do not fit on the canvas.
    const deep = `${'f '.repeat(29)}leaf`;
    const { chart, canvas, selected, send, edges } = showChart({}, deep);
    const topmost = () => {
      send('mousemove', 700, 1);
      send('mousemove', 700, 2);
      return chart.element.querySelector('.entry-info td + td')!.textContent;
    };
    const drag = (from: number, to: number) => {
      send('pointerdown', 700, from);
      for (const type of ['pointermove', 'pointerup', 'click']) send(type, 700, to);
    };
    expect([canvas.clientHeight, topmost()]).toEqual([300, 'f']);
    drag(100, 140);
    expect(paintedRuns(canvas, { x: 100 })).toEqual([]);
    // The 40 px from before and these 280 are held at 150, which brings level 29, the leaf, to the
    // top edge.
    drag(10, 290);
    expect([topmost(), edges(), selected]).toEqual(['leaf', [0, 1], []]);
    drag(200, 180);
    expect(topmost()).toBe('f');
    drag(290, 10);
    expect(paintedRuns(canvas, { x: 100 })).toEqual([[285, 299]]);
  });
});
