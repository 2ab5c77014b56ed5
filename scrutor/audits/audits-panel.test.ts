/*
 * Drives the whole panel through its page elements, from ticking a category to opening the rows of
 * a result. A category that finishes only when told to stands in for real audits, so a test can
 * stop, overlap or complete runs at chosen moments. The backend is simulated: tests report page
 * and network events to it and look at the commands sent. The stored selection is emptied before
 * each test, since the panel reads it while it is being built.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { Progress } from '../foundation/progress.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { hostile, type TestBackend } from '../network/testing.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { loadPage, startWorkspace } from '../workspace/testing.ts';
import type { RunnableCategory } from './audit-category.ts';
import type { RuleResultCallback } from './audit-rule.ts';
import { AuditsPanel } from './audits-panel.ts';
import type { AuditValue } from './results/audit-formatters.ts';
import { AuditRuleResult } from './results/audit-results.ts';

/** Runs for as long as the test likes. */
class HeldCategory implements RunnableCategory {
  /**
   * One entry for each start, in order. Nothing is reported and no run ends until a test calls the
   * callbacks kept here.
   */
  readonly runs: { report: RuleResultCallback; done(): void; progress: Progress }[] = [];

  constructor(
    readonly id = 'held',
    readonly displayName = 'Held',
  ) {}

  run(_requests: unknown, report: RuleResultCallback, done: () => void, progress: Progress): void {
    this.runs.push({ report, done, progress });
  }
}

/**
 * Has the key of the launcher's own setting, which lets tests prepare a stored choice and read
 * what the launcher has made of it.
 */
const selection = settings.createSetting<Record<string, boolean>>('selectedAuditCategories', {});
let backend: TestBackend;
let panel: AuditsPanel;
let held: HeldCategory;

/**
 * The panel's constructor adds the built-in categories, so "Held" always comes after them, though
 * it is sorted in among them.
 */
function openPanel(): void {
  const opened = new AuditsPanel();
  opened.markAsRoot();
  opened.show(document.body);
  onTestFinished(() => opened.detach());
  panel = opened;
  held = new HeldCategory();
  panel.addCategory(held);
}

const all = (selector: string) => [...panel.element.querySelectorAll<HTMLElement>(selector)];
const texts = (selector: string) => all(selector).map(element => element.textContent);
/**
 * Matches the whole text of a label, so it throws if no such choice is on show.
 */
const input = (text: string) =>
  all('label')
    .find(label => label.textContent === text)!
    .querySelector('input')!;
const runButton = () => all('.audit-run-button')[0] as HTMLButtonElement;
const runTitles = () => texts('.audit-result-sidebar-tree-item');

/** From the launcher to the view of a run with these results. */
function showRun(...results: AuditRuleResult[]): void {
  // A finished run leaves its results on show, and the controls are found only while the launcher
  // is.
  panel.auditsItemTreeElement.select();
  // A second click would take the tick away again, so it is clicked just when empty.
  if (!input('Held').checked) input('Held').click();
  runButton().click();
  // The launcher starts on "Audit Present State", and such a run reaches the category within the
  // click.
  const run = held.runs.at(-1)!;
  for (const result of results) run.report(result);
  run.done();
}

/**
 * Without values the result gets one empty line, because a result without children would count as
 * no finding and not be shown. `severity` is unknown so that tests can pass what no rule of the
 * program would.
 */
function ruleResult(name: string, severity?: unknown, ...values: unknown[]): AuditRuleResult {
  const result = Object.assign(new AuditRuleResult(name), { severity });
  for (const value of values.length ? values : ['']) result.addChild(value as AuditValue);
  return result;
}

// The setting must be empty before any panel exists, as boxes take their ticks from it when they
// are added.
beforeEach(() => {
  selection.set({});
  backend = startWorkspace();
});

describe('the launcher', () => {
  test('remembers categories by name, also those that come later, until the user chooses anew', () => {
    selection.set({ Held: true, Absent: true });
    openPanel();
    // "constructor" is also a property that every plain object inherits; it must not pass for a
    // stored tick.
    panel.addCategory(new HeldCategory('other', 'constructor'));
    expect(texts('fieldset label')).toEqual([
      'constructor',
      'Held',
      'Network Utilization',
      'Web Page Performance',
    ]);
    expect(texts('fieldset label:has(:checked)')).toEqual(['Held']);
    // Adding categories stores the selection again, yet must not lose a name that is not listed at
    // the time.
    expect(selection.get().Absent).toBe(true);

    // This unticks the only ticked box: nothing is left to run, and the user's new choice drops
    // the absent name.
    input('Held').click();
    expect([runButton().disabled, selection.get().Absent]).toEqual([true, undefined]);
    // All four boxes are empty by now, so one click each ticks them all and "Select All" follows.
    for (const box of all('fieldset input')) box.click();
    expect(input('Select All').checked).toBe(true);
    panel.addCategory(new HeldCategory('late', 'Late'));
    expect(input('Late').checked).toBe(true);
  });

  test('offers the reload once there is a page, counts its requests, and starts at its load', () => {
    openPanel();
    const reload = input('Reload Page and Audit on Load');
    expect(reload.disabled).toBe(true);
    loadPage(backend);
    for (const control of [reload, input('Held'), runButton()]) control.click();
    expect(backend.sent('Page.reload')).toHaveLength(1);
    // Two requests start and one finishes, hence "1 of 2", while the category still waits for the
    // load.
    for (const requestId of ['1', '2'])
      backend.report('Network.requestWillBeSent', { requestId, request: { url: 'http://a/' } });
    backend.report('Network.loadingFinished', { requestId: '1' });
    expect([texts('.progress-indicator'), held.runs.length]).toEqual([['Loading (1 of 2)'], 0]);

    backend.report('Page.loadEventFired', { timestamp: 1 });
    // Neither a second load nor a late request may count any more: one run, and the title stays
    // that of the audit.
    backend.report('Page.loadEventFired', { timestamp: 2 });
    backend.report('Network.loadingFinished', { requestId: '2' });
    expect([texts('.progress-indicator'), held.runs.length]).toEqual([['Running audit'], 1]);
  });

  test.for(['refuses', 'is lost'])('a page that %s ends the run that waits for it', reason => {
    Velsor.showErrorMessage = vi.fn();
    // Records the callbacks registered for the loss of the connection; calling them later plays
    // that loss.
    const whenClosed = vi.spyOn(ScrutorBackend, 'whenClosed');
    onTestFinished(() => whenClosed.mockRestore());
    loadPage(backend);
    openPanel();
    for (const control of [input('Reload Page and Audit on Load'), input('Held'), runButton()])
      control.click();
    if (reason === 'refuses') backend.refuse('Page.reload', 'Busy');
    else for (const [close] of whenClosed.mock.calls) close();
    // The run is over, so a load that comes after all must not start the category.
    backend.report('Page.loadEventFired', { timestamp: 1 });
    expect([runButton().textContent, all('.progress-indicator'), held.runs]).toEqual(['Run', [], []]);
  });

  test.for(['.audit-run-button', '.progress-indicator-stop'])('%s stops a run for good', stop => {
    loadPage(backend);
    openPanel();
    for (const control of [input('Reload Page and Audit on Load'), input('Held'), runButton()])
      control.click();
    all(stop)[0].click();
    // Stopped while still waiting for the page, the run must not begin with this load.
    backend.report('Page.loadEventFired', { timestamp: 1 });
    expect([runButton().textContent, all('.progress-indicator'), held.runs]).toEqual(['Run', [], []]);

    // Now the category has started when it is stopped, and a second run begins before the first
    // has reported its end.
    for (const control of [input('Audit Present State'), runButton()]) control.click();
    all(stop)[0].click();
    runButton().click();
    expect(held.runs.map(({ progress }) => progress.isCanceled())).toEqual([true, false]);
    // The end of the stopped run must neither end the second one nor add an entry to the list.
    held.runs[0].done();
    expect([runButton().textContent, runTitles()]).toEqual(['Stop', []]);
    held.runs[1].done();
    expect(runTitles()).toEqual(['http://shop.test/ (1)']);
  });
});

describe('runs', () => {
  beforeEach(openPanel);

  test('are numbered by address, and from 1 again after "Clear"', () => {
    // No page is loaded yet, so the traffic gets a title of its own, with a count apart from that
    // of the shop.
    showRun();
    loadPage(backend);
    showRun();
    showRun();
    expect(runTitles()).toEqual(['Recorded traffic (1)', 'http://shop.test/ (1)', 'http://shop.test/ (2)']);
    panel.auditsItemTreeElement.select();
    all('.audit-clear-button')[0].click();
    // The earlier runs have left the list, and the numbers come from what is listed.
    showRun();
    expect(runTitles()).toEqual(['http://shop.test/ (1)']);
  });

  test('show the severe results first, unknown severities last, and no result without findings', () => {
    // Covers severities that could mislead: one with a space, which would make two class names,
    // and one that objects inherit. Both end up last and without a severity mark. Among equals "d"
    // precedes "E", so case does not decide.
    showRun(
      ruleResult('A', 'x hidden'),
      ruleResult('B', 'constructor'),
      ruleResult('C', 'info'),
      ruleResult('E', 'warning'),
      Object.assign(ruleResult('d', 'warning'), { violationCount: 4 }),
      ruleResult('Z', 'severe'),
      new AuditRuleResult('Empty'),
    );
    expect(
      all('.audit-result').map(line => `${line.textContent} ${line.firstElementChild?.className}`),
    ).toEqual([
      'Z severity-severe',
      'd (4) severity-warning',
      'E severity-warning',
      'C severity-info',
      'A undefined',
      'B undefined',
    ]);
  });

  test('show what the formatters reject as such, beside all else', () => {
    // The list contains itself, so formatting it can never come to an end by itself.
    const circle: unknown[] = [];
    circle.push(circle);
    const invalid = '(invalid value)';
    // The second value is a list with one bad part; only that part is replaced, and the text and
    // number around it stay.
    showRun(ruleResult('A', 'info', null, ['a ', { type: 'node', arguments: [] }, 1], hostile, circle, 'b'));
    all('.audit-result')[0].click();
    expect(texts('.children .audit-row')).toEqual([invalid, `a ${invalid}1`, invalid, invalid, 'b']);
  });

  test('have texts to select: a drag over a row opens nothing, but a click does, whatever is selected', () => {
    showRun(ruleResult('A', 'info'));
    const [line] = all('.audit-result');
    // The press is at 0, so `distance` is how far the pointer has moved by the click: 40 makes a
    // drag, 0 a plain click.
    const press = (distance: number) => {
      line.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
      line.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: distance, detail: 1 }));
    };
    // The text stays selected for both presses, which shows that the movement decides and not the
    // selection.
    window.getSelection()!.selectAllChildren(line);
    press(40);
    expect([window.getSelection()!.toString(), all('.audit-row')]).toEqual(['A', [line]]);
    press(0);
    expect(all('.audit-row').length).toBeGreaterThan(1);
    window.getSelection()!.removeAllRanges();
  });

  test('make the rows of a group when it opens, 200 and then 1,000 at a time', () => {
    const result = new AuditRuleResult('Many');
    // 1300 rows take three rounds: 200 at first, then 1000 more to make 1200, then the last 100.
    result.addChild('These:', true).addURLs(Array.from({ length: 1300 }, (_, index) => `http://a/${index}`));
    showRun(result);
    // Before the click only the line of the result itself exists.
    expect(all('.audit-row')).toHaveLength(1);
    all('.audit-result')[0].click();
    expect(texts('.parent-expanded:not(.parent)')).toEqual(['These:']);
    for (const [rows, more] of [
      [200, ['Show more (1100 left)']],
      [1200, ['Show more (100 left)']],
      [1300, []],
    ] as const) {
      expect(texts('.audit-row > a')).toEqual(Array.from({ length: rows }, (_, index) => `a/${index}`));
      expect(texts('.audit-show-more')).toEqual(more);
      // In the last round there is no button left to click.
      all('.audit-show-more')[0]?.click();
    }
  });
});
