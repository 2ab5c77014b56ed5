/*
 * Checks what displayed records and summaries say to the user: the details behind a title, the
 * rows and legend for a selected record, and the tables for frames and bars. Each test gets a
 * backend that answers when it is told to, one parsed script and an empty model. `show` adds raw
 * records and returns the displayed one of the last, so earlier ones can serve as its cause.
 * `contentsOf` collects what the record calls back with, and `facts`, `legend` and `cells` turn
 * such content into plain strings.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { parseScript, startDebugger } from '../../debugger/testing.ts';
import { TestPage } from '../../dom/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { mutationsOf, type TestBackend } from '../../network/testing.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import { UILocation } from '../../workspace/locations.ts';
import { forAllRecords, isTimelineEvent, RecordType, type TimelineEvent } from '../model/timeline-event.ts';
import { FrameStatistics, TimelineFrame } from '../model/timeline-frame.ts';
import { record, stackAt, task } from '../testing.ts';
import { TimelinePresentationModel } from './presentation-model.ts';
import {
  generatePieChart,
  generatePopupContentForFrame,
  generatePopupContentForFrameStatistics,
} from './summaries.ts';
import type { TimelineRecord } from './timeline-record.ts';

/**
 * Parsed before each test, so links to it show the bare file name. A script that is not known
 * shows its path, with a slash.
 */
const scriptURL = 'http://shop.test/app.js';
const script = { scriptName: scriptURL, scriptLine: 12 };
/**
 * A tilted area, so its size has to come from the lengths of its sides: 30 across and 40 down make
 * 50, 8 and 6 make 10.
 */
const clip = [10, 20, 40, 60, 32, 66, 2, 26];

let backend: TestBackend;
let model: TimelinePresentationModel;

beforeEach(() => {
  backend = startDebugger();
  parseScript(backend, '1', scriptURL);
  model = new TimelinePresentationModel();
});

/**
 * Starts at 0 and lasts 2 ms, unless `members` says otherwise.
 */
const of = (type: string, data?: object, members?: Partial<TimelineEvent>) =>
  record(type, 0, 2, { data, ...members });
/** The displayed record of the last one. */
const show = (...records: TimelineEvent[]) => records.flatMap(added => model.addRecord(added)).at(-1)!;
/** Thin spaces are written as "_". */
const texts = (content: ParentNode, selector: string) =>
  [...content.querySelectorAll(selector)].map(({ textContent }) => textContent.replaceAll('\u2009', '_'));
/**
 * One string for each row, with label and value together.
 */
const facts = (content: ParentNode) => texts(content, '.timeline-details-view-row');
const legend = (content: ParentNode) => texts(content, '.timeline-aggregated-info-legend > div');

/** Grows with each further call back. */
function contentsOf(shown: TimelineRecord): DocumentFragment[] {
  // Returned while it can still grow: a caller that waits for a later answer keeps the array and
  // looks again.
  const contents: DocumentFragment[] = [];
  shown.generatePopupContent(true, content => contents.push(content));
  return contents;
}

describe('the details behind a title', () => {
  // A known place wins over the timer's id. A message with markup stays text. A type that is not
  // known still shows the place of its script.
  test.each([
    [of('GCEvent', { usedHeapSizeDelta: 2048 }), '(2.0\u2009KB collected)'],
    [of('TimerFire', { timerId: 3 }), '(3)'],
    [of('TimerFire', { timerId: 3, ...script }), '(app.js:12)'],
    [of('TimerInstall', { timerId: 3 }, { stackTrace: stackAt('plan', scriptURL, 5) }), '(app.js:5)'],
    [of('RequestAnimationFrame', { id: 0 }), ''],
    [of('FunctionCall', {}, { stackTrace: stackAt('run') }), ''],
    [of('EventDispatch', { type: 'click' }), '(click)'],
    [of('Paint', { clip }), '(50\u2009×\u200910)'],
    [of('Paint', { width: 5, height: 0 }), ''],
    [of('EvaluateScript', { url: scriptURL, lineNumber: 3 }), '(app.js:3)'],
    [of('XHRLoad', { url: 'http://shop.test/api/cart' }), '(/api/cart)'],
    [of('Time', { message: '<b>' }), '(<b>)'],
    [of('Novelty', script), '(app.js:12)'],
  ])('text and node agree, case %#', (raw, expected) => {
    const shown = show(raw);
    expect(shown.detailsText()).toBe(expected);
    // Where no text is expected there must be no node at all, not an empty one.
    expect(shown.detailsNode()?.textContent).toBe(expected || undefined);
    // The node is made once and handed out again, so a link in it can be updated in place.
    expect(shown.detailsNode()).toBe(shown.detailsNode());
  });

  // The hundred calls take turns at two lines. Only the first text for each line may make a link;
  // the others share it.
  test('the texts of many records cost one link for each place', () => {
    const linkify = vi.spyOn(Linkifier.prototype, 'linkifyLocation');
    const calls = Array.from({ length: 100 }, (_, index) =>
      show(
        record('FunctionCall', index * 10, undefined, { data: { ...script, scriptLine: 1 + (index % 2) } }),
      ),
    );
    expect(new Set(calls.map(call => call.detailsText()))).toEqual(new Set(['(app.js:1)', '(app.js:2)']));
    expect(linkify).toHaveBeenCalledTimes(2);
    // The spy sits on the prototype that all linkifiers share, so it has to come off again for the
    // tests that follow.
    linkify.mockRestore();
  });

  // One record is read through its node and the other through its text alone, since the two must
  // both follow the script.
  test('a link that was made before its script has come follows it from then on', () => {
    const url = 'http://shop.test/late.js';
    const [drawn, searched] = [5, 6].map(scriptLine =>
      show(of('FunctionCall', { scriptName: url, scriptLine })),
    );
    const link = () => drawn.detailsNode()!.querySelector<ResourceLink>('a')!;
    // Reading the link here draws it before the script is there. The order matters: after the
    // parsing there would be nothing left to update.
    expect([link().uiSourceCode, searched.detailsText()]).toEqual([undefined, '(/late.js:6)']);
    parseScript(backend, '2', url);
    expect([link().uiSourceCode?.originURL(), link().tabIndex]).toEqual([url, -1]);
    expect([drawn.detailsNode()!.textContent, searched.detailsText()]).toEqual([
      '(late.js:5)',
      '(late.js:6)',
    ]);
  });

  test('text and link follow a mapping until the reset, and keep their parentheses', () => {
    const shown = show(of('FunctionCall', script));
    const read = () => [shown.detailsText(), shown.detailsNode()?.textContent];
    const mapped = Velsor.debuggerModel.scriptForId('1')!;
    const { uiSourceCode } = mapped.rawLocationToUILocation(0, 0)!;
    // Sends each place in the script to one line. Lines of a location count from 0 and are shown
    // from 1, so 40 reads as 41.
    const moveTo = (line: number) => {
      const place = new UILocation(uiSourceCode, line, 0);
      mapped.pushSourceMapping({ rawLocationToUILocation: () => place, uiLocationToRawLocation: () => null });
    };
    // Makes text and node before the mapping changes, so that the check below sees an update and
    // not a first drawing.
    read();
    moveTo(40);
    expect(read()).toEqual(['(app.js:41)', '(app.js:41)']);
    expect(shown.detailsNode()?.querySelector('a')?.tabIndex).toBe(-1);

    const link = shown.detailsNode();
    model.reset();
    moveTo(50);
    expect(link?.textContent).toBe('(app.js:41)');
  });
});

describe('the details of a selected record', () => {
  const install = of(
    'TimerInstall',
    { timerId: 3, timeout: 1500, singleShot: false },
    { stackTrace: stackAt('') },
  );
  const request = of('ResourceSendRequest', { requestId: 1, url: scriptURL, requestMethod: 'GET' });
  const socket = of('WebSocketCreate', { identifier: 1, url: 'ws://shop.test/', webSocketProtocol: 'chat' });

  // Rows are those of the last record. A timer shows the timeout and place of its installation,
  // while its removal shows the id alone. The response has its resource from the request with the
  // same id, and a closed socket its address and protocol from its creation. Rasterizing shows the
  // heap size only when it comes with a change, but a function call shows it without one.
  test.each([
    [
      [install, of('TimerFire', { timerId: 3, ...script })],
      [
        'Timer ID: 3',
        'Timeout: 1.50_s',
        'Repeats: true',
        'Function Call: app.js:12',
        'Timer installed: (anonymous function) @ app.js:1',
      ],
    ],
    [[install, of('TimerRemove', { timerId: 3 })], ['Timer ID: 3']],
    [[of('FunctionCall', script, { usedHeapSize: 1024 })], ['Location: app.js:12', 'Used Heap Size: 1.0_KB']],
    [[of('Rasterize', {}, { usedHeapSize: 1024 })], []],
    [
      [of('Rasterize', {}, { usedHeapSize: 1024, usedHeapSizeDelta: -2048 })],
      ['Used Heap Size: 1.0_KB (-2.0_KB)'],
    ],
    [[of('Paint', { clip })], ['Location: (10, 20)', 'Dimensions: 50 × 10']],
    [[of('Paint', { x: 0, y: 1, width: 2, height: 3 })], ['Location: (0, 1)', 'Dimensions: 2_×_3']],
    [
      [
        of(
          'Layout',
          { dirtyObjects: 0, totalObjects: 9, partialLayout: false },
          { stackTrace: stackAt('measure') },
        ),
      ],
      [
        'Layout tree size: 9',
        'Layout scope: Whole document',
        'Layout forced: measure @ app.js:1',
        'Warning: Forced synchronous layout is a possible performance bottleneck.',
      ],
    ],
    [
      [
        request,
        of('ResourceReceiveResponse', {
          requestId: 1,
          statusCode: 200,
          mimeType: 'a/b',
          encodedDataLength: 7,
        }),
      ],
      ['Resource: app.js', 'Status Code: 200', 'MIME Type: a/b', 'Encoded Data Length: 7 Bytes'],
    ],
    [
      [socket, of('WebSocketDestroy', { identifier: 1 })],
      ['URL: ws://shop.test/', 'WebSocket Protocol: chat'],
    ],
    [
      [of('Time', { message: 'm' }), record('TimeEnd', 30, 30, { data: { message: 'm' } })],
      ['Message: m', 'Interval Duration: 30.000_ms'],
    ],
    [[of('EventDispatch', { type: 'click' })], ['Details: click']],
  ])('rows, case %#', (records, expected) => {
    // Expects a single content: with no node to look up, there is one call back, and it comes at
    // once.
    expect(contentsOf(show(...records)).map(facts)).toEqual([expected]);
  });

  // The layout keeps 10 - 3 = 7 ms for itself. The second layout follows 1 ms later and joins the
  // first in a group, whose rendering is 7 + 1 = 8.
  test('the legend begins with the self time and the own category; a group has nothing but its chart', () => {
    const [layout] = contentsOf(show(record('Layout', 0, 10, { children: [record('ParseHTML', 1, 4)] })));
    expect(legend(layout)).toEqual(['7.000_ms Rendering (Self)', '7.000_ms Rendering', '3.000_ms Loading']);
    const [group] = contentsOf(show(record('Layout', 11, 12)).parent!);
    expect([legend(group), group.childElementCount]).toEqual([['8.000_ms Rendering', '3.000_ms Loading'], 1]);
  });

  // The first content comes without the node, and a second one follows if the backend finds it.
  test('they do not wait for the node, and have it from its arrival on', () => {
    const page = new TestPage(backend, '<div id="main"></div>');
    page.load(5);
    const shown = show(of('Layout', { rootNode: 77 }));
    // A refused request brings no second call back, so the single content stays without the row.
    const refused = contentsOf(shown);
    backend.answer('DOM.pushNodeByBackendIdToFrontend', 'No such node');
    expect(refused.map(facts)).toEqual([[]]);

    // A refusal is not remembered, so the same record asks the backend again.
    const contents = contentsOf(shown);
    expect(contents.length).toBe(1);
    expect(backend.sent('DOM.pushNodeByBackendIdToFrontend')[0].params).toEqual({ backendNodeId: 77 });
    backend.answer('DOM.pushNodeByBackendIdToFrontend', { nodeId: page.node('div').id });
    expect(contents.map(facts)).toEqual([[], ['Layout root: div#main']]);
    // The node that was found is kept: the row is in the first content, and no further request
    // goes out.
    expect(contentsOf(shown).map(facts)).toEqual([['Layout root: div#main']]);
    expect(backend.sent('DOM.pushNodeByBackendIdToFrontend')).toEqual([]);
  });

  test('no member of the wrong kind throws, shows as an object or makes a time that is no number', () => {
    const names =
      `type timerId timeout id url lineNumber requestId requestMethod statusCode mimeType encodedDataLength
      x y width height elementCount dirtyObjects message identifier usedHeapSizeDelta rootNode`.split(/\s+/);
    // Gives each name a plain value, so that there is something to replace with a wrong kind.
    const data = { ...Object.fromEntries(names.map(name => [name, 1])), ...script, clip };
    const members = { endTime: 2, data, frameId: 'f', usedHeapSize: 1, stackTrace: stackAt('run') };
    const wrong = [...mutationsOf(members)];
    // With gluing on, the wrong values also go through the search for causes.
    model.setGlueRecords(true);
    for (const [index, mutated] of wrong.entries()) {
      // The first mutations are of whole members and go to every type; the others to every fifth, in turn.
      const types = Object.values(RecordType).filter((_, place) => index < 36 || place % 5 === index % 5);
      // The type and the start come last, so they replace whatever the mutation has made of them.
      const raw = task(0, 9, ...types.map(type => ({ ...(mutated as object), type, startTime: 1 })));
      // The guard lets these records through, so code behind it cannot count on the kinds of their
      // members.
      expect(isTimelineEvent(raw)).toBe(true);
      // Keeps causes and groups of one mutation from reaching the next.
      model.reset();
      model.addRecord(raw);
      forAllRecords(model.rootRecord().children, shown => {
        // The CPU time is read along with the texts, since a wrong end time could make it NaN
        // without showing in a row.
        const text = `${shown.title} ${shown.detailsText()} ${contentsOf(shown)[0].textContent} ${shown.cpuTime}`;
        // Throws by hand, so that the message names the mutation that led to the text.
        if (/\[object |NaN|undefined/.test(text)) throw new Error(`${text} from ${JSON.stringify(mutated)}`);
      });
    }
  });
});

describe('summaries', () => {
  // Durations are in seconds. The second argument of the frame is what the table shows as "at 1.00
  // s".
  const frameOf = (duration: number) =>
    Object.assign(new TimelineFrame(0, 1, false), {
      endTime: duration,
      duration,
      timeByCategory: { other: 0.001 },
    });
  const cells = (table: HTMLElement) => texts(table, 'td').join('|');

  // Both round the same 62.5 frames per second, 1 / 0.016: the single frame says 62, the average
  // of 0 and 32 ms says 63. A time of 0 has no rate beside it. Both frames lie 16 ms from the
  // average, which is the deviation.
  test('a frame rounds its rate down, statistics round theirs to the nearest', () => {
    expect(cells(generatePopupContentForFrame(frameOf(0.016)))).toBe(
      'Frame - Details|Duration|16.000_ms (at 1.00_s)|FPS|62|CPU time|0|Thread|main|Aggregated Time|1.000_ms',
    );
    const statistics = new FrameStatistics([frameOf(0), frameOf(0.032)]);
    expect(facts(generatePopupContentForFrameStatistics(statistics))).toEqual([
      'Minimum Time: 0',
      'Average Time: 16.000_ms (63 FPS)',
      'Maximum Time: 32.000_ms (31 FPS)',
      'Standard Deviation: 16.000_ms',
    ]);
  });

  // Both indexes are included, so the bar covers the tasks from 110 to 120. That is 10 ms, of
  // which 2 + 1 + 2 = 5 were spent in tasks.
  test("a bar's CPU time leaves out the gaps between its tasks", () => {
    const tasks = [task(100, 101), task(110, 112), task(115, 116), task(118, 120), task(200, 201)];
    // Empty tasks add no rows, but the earliest one sets the zero of the recording: the bar begins
    // at 110 - 100 = 10 ms.
    for (const added of tasks) model.addRecord(added);
    expect(
      cells(
        model.generateMainThreadBarPopupContent({ name: 'CPU', tasks, firstTaskIndex: 1, lastTaskIndex: 3 }),
      ),
    ).toBe('CPU - Details|Duration|10.000_ms (at 10.000_ms)|CPU time|5.000_ms|Message Count|3');
  });

  // The self category has its line even at 0, while another category without time gets neither a
  // line nor a slice.
  test('a chart of no time has a legend and no slice', () => {
    const { element, pieChart } = generatePieChart({ painting: 0 }, 'scripting');
    expect([legend(element), pieChart.element.childElementCount]).toEqual([['0 Scripting'], 0]);
  });
});
