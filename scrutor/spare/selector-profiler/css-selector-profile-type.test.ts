/*
 * Drives the selector profiles through a real panel and a test backend: clicks send the requests,
 * `backend.answer` replies to them by method name, and the checks read the sidebar, the grid and
 * the button. A new panel and profile type are made before each test. `record` runs a complete
 * recording, while the tests of refusals give the answers themselves to control their order.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { nextFrame, textsOf } from '../../grids/table/testing.ts';
import type { TestBackend } from '../../network/testing.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { launcherButton, showProfiles, sidebarRows } from '../../profiles/testing.ts';
import { CSSSelectorProfileType } from './css-selector-profile-type.ts';
import type { CSSSelectorProfileView } from './css-selector-profile-view.ts';

const start = 'CSS.startSelectorProfiler';
const stop = 'CSS.stopSelectorProfiler';

const shop = {
  totalTime: 40,
  data: [
    { selector: '.cart li', url: 'http://shop.test/b.css', lineNumber: 9, time: 10, matchCount: 300 },
    { selector: 'a:hover', url: 'http://shop.test/a.css', lineNumber: 40, time: 25.5, matchCount: 20 },
    { selector: 'DIV', url: '', lineNumber: 0, time: 0.5, matchCount: 1000 },
    { selector: '#top', url: 'http://shop.test/b.css', lineNumber: 10, time: 4, matchCount: 1 },
  ],
};

let panel: ProfilesPanel;
let backend: TestBackend;
let type: CSSSelectorProfileType;

beforeEach(() => {
  // Set back explicitly because a test below switches it, and a new view takes its mode from it.
  settings.createSetting('selectorProfilerShowTimeAsPercent', true).set(true);
  // The callback keeps the very type that the panel uses, so the tests can ask it directly. The
  // outer parentheses make this an assignment to the variables above rather than a block.
  ({ panel, backend } = showProfiles(() => {
    type = new CSSSelectorProfileType();
    return [type];
  }));
});

const view = () => panel.visibleView as CSSSelectorProfileView;
const click = () => panel.recordButton.element.click();

function record(profile: object): void {
  click();
  backend.answer(start);
  click();
  backend.answer(stop, { profile });
}

async function column(id: string): Promise<string[]> {
  // The cells are read a frame later, when the grid has had time to draw its rows. The thin space
  // between number and unit then becomes an ordinary one, to keep the expected texts readable.
  await nextFrame();
  return textsOf(view().dataGrid, id).map(text => text.replace('\u2009', ' '));
}

test('a profile is listed when it has come, and sorts by each column', async () => {
  await userEvent.click(launcherButton()!);
  expect([panel.recordButton.title, sidebarRows()]).toEqual(['Stop CSS selector profiling.', []]);
  backend.answer(start);
  await userEvent.click(launcherButton()!);
  backend.answer(stop, { profile: shop });
  expect(sidebarRows()).toEqual(['[Profile 1 (40\u2009ms)]']);
  expect(await column('selector')).toEqual(['a:hover', '.cart li', '#top', 'DIV']);
  // Line numbers count from 0 in the data and from 1 on screen, so 40 appears as 41.
  expect(await column('source')).toEqual(['/a.css:41', '/b.css:10', '/b.css:11', '']);

  for (const [id, ascending] of Object.entries({
    selector: ['#top', '.cart li', 'DIV', 'a:hover'],
    source: ['DIV', 'a:hover', '.cart li', '#top'],
    matches: ['#top', 'a:hover', '.cart li', 'DIV'],
    time: ['DIV', '#top', '.cart li', 'a:hover'],
  })) {
    // The first click on a header must sort upwards and the second one downwards.
    for (const order of [ascending, ascending.toReversed()]) {
      await userEvent.click(view().dataGrid.headerTableHeader(id)!.firstElementChild!);
      expect(await column('selector'), id).toEqual(order);
    }
  }
});

test('the button and a double click on a time switch this view, and those that open later', async () => {
  const percentages = ['63.8%', '25.0%', '10.0%', '1.3%'];
  const times = ['25.500 ms', '10.000 ms', '4.000 ms', '0.500 ms'];
  const cell = (id: string) => view().element.querySelector(`.revealed .${id}-column`)!;
  for (let uid = 1; uid <= 3; uid++) record(shop);
  panel.showProfile('SELECTOR', '2');
  expect(await column('time')).toEqual(percentages);
  await userEvent.click(view().percentButton.element);
  expect([await column('time'), view().percentButton.title]).toEqual([times, 'Show times as percentages.']);
  panel.showProfile('SELECTOR', '3');
  // This view was opened after the switch, so it starts with the new setting.
  expect(await column('time')).toEqual(times);

  panel.showProfile('SELECTOR', '1');
  // Profile 1 was shown as soon as it had been recorded, so its view dates from before the switch
  // and still has percentages.
  expect(await column('time')).toEqual(percentages);
  await userEvent.dblClick(cell('matches'));
  expect(await column('time')).toEqual(percentages);
  await userEvent.dblClick(cell('time'));
  expect(await column('time')).toEqual(times);
});

// A total of 0 must not lead to a division that shows NaN. Of the two damaged entries the null is
// dropped, and the other, whose `url` cannot even be turned into a string, still makes a row with
// a share of 0.
test.each([
  ['a total of 0', { totalTime: 0, data: [{ selector: 'a', time: 0 }] }, ['0.0%']],
  ['no entries', { totalTime: 3 }, []],
  ['damaged entries', { totalTime: {}, data: [null, { url: { toString: 0 }, time: 'x' }] }, ['0.0%']],
])('a profile with %s is shown', async (_, profile, shares) => {
  record(profile);
  expect(await column('time')).toEqual(shares);
});

test.each<[string, () => void]>([
  ['start', () => backend.answer(start, 'No')],
  ['stop', () => [backend.answer(start), click(), backend.answer(stop, 'No')]],
  ['stop, by an empty reply,', () => [backend.answer(start), click(), backend.answer(stop)]],
  ['start and stop', () => [click(), backend.answer(start, 'No'), backend.answer(stop, 'No')]],
])('a refused %s ends in one error and a free button, and uses no number', (_, refuse) => {
  click();
  refuse();
  expect(Velsor.showErrorMessage).toHaveBeenCalledOnce();
  expect([panel.recordButton.toggled, launcherButton()!.textContent, sidebarRows()]).toEqual([
    false,
    'Start',
    [],
  ]);
  // The failed run took no number, so the next good one is still profile 1.
  record(shop);
  expect(type.getProfiles().map(header => header.uid)).toEqual([1]);
});

test('a refusal that comes late leaves the next recording on', () => {
  // Start, stop and start again, with no reply in between: the refusals below belong to the first
  // run, while the second is recording.
  for (let clicks = 0; clicks < 3; clicks++) click();
  backend.answer(start, 'No');
  backend.answer(stop, 'No');
  expect([panel.recordButton.toggled, type.buttonTooltip]).toEqual([true, 'Stop CSS selector profiling.']);
});

test('clearing the panel ends a recording and keeps the numbers, which only `reset` starts again', () => {
  record(shop);
  click();
  backend.answer(start);
  panel.clearResultsButton.element.click();
  // The profile of the cleared recording arrives but must not be listed: the next one gets number
  // 2, and after `reset` the numbers begin at 1 again.
  backend.answer(stop, { profile: shop });
  record(shop);
  type.reset();
  record(shop);
  expect(type.getProfiles().map(header => header.uid)).toEqual([2, 1]);
});
