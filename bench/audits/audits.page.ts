/*
 * Sets up an Audits panel on a test backend and offers the steps that the bench calls from
 * outside, which share the panel, the backend and the captured requests. A run is started by
 * clicks, as a user would, and is over when the report is found in the document and a frame has
 * passed. Steps therefore depend on order: a rule can be opened only while a report is shown, and
 * the selectors need the replies that addPageWithCookies puts in place.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/icons.css';
import { AuditsPanel } from '../../scrutor/audits/audits-panel.ts';
import { rulePayload } from '../../scrutor/css/testing.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../scrutor/host/frontend-host.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { installFocusTracking } from '../../scrutor/ui/input/focus.ts';
import { loadPage, startWorkspace } from '../../scrutor/workspace/testing.ts';
import { timeNextFrame } from '../frame-cost.ts';
import { heapSize } from '../heap-size.ts';
import { LongestTask } from '../longest-task.ts';

const backend = startWorkspace();
/** What the page answers, by command; all else gets an empty result. */
const results = new Map<string, object>();
/**
 * In milliseconds, and read anew for each command; runOverSelectors raises it and does not set it
 * back.
 */
let replyDelay = 0;
/**
 * Also numbers the new requests, so it is never reset: their ids stay unique from one run to the
 * next.
 */
let arrivals = 0;

installFocusTracking();
const panel = new AuditsPanel();
panel.markAsRoot();
panel.show(document.body);
click('#audit-category-NetworkUtilization');

/** Returns what parsing the messages alone takes, in milliseconds. */
export function capture(lines: string): number {
  // Parsing has a loop of its own, so that the time holds none of the work that dispatching the
  // same messages causes.
  const messages = lines.split('\n');
  const start = performance.now();
  for (const message of messages) JSON.parse(message);
  const parsing = performance.now() - start;
  for (const message of messages) ScrutorBackend.dispatch(message);
  return parsing;
}

/**
 * Thirty hosts with ten cookies each give 300 cookies. From here on commands are answered from
 * results, under the id they came with, instead of by the test backend.
 */
export function addPageWithCookies(hosts: string[], perHost: number): void {
  loadPage(backend);
  const cookies = hosts.flatMap(host =>
    Array.from({ length: perHost }, (_, index) => ({
      name: `c${index}`,
      domain: `.${host}`,
      path: '/',
      size: 500,
    })),
  );
  results.set('Page.getCookies', { cookies });
  ScrutorFrontendHost.sendMessageToBackend = message => {
    const { id, method } = JSON.parse(message);
    setTimeout(() => ScrutorBackend.dispatch({ id, result: results.get(method) ?? {} }), replyDelay);
  };
}

/** Fifty exchanges a second begin meanwhile. */
export async function runOverTraffic() {
  const arrivedBefore = arrivals;
  const traffic = setInterval(() => {
    const request = { url: 'https://shop-0.test/new' };
    backend.report('Network.requestWillBeSent', { requestId: `new-${++arrivals}`, request });
  }, 20);
  const tasks = new LongestTask();
  // Lets the run begin in a task of its own, apart from the one that called this function.
  await pause(0);
  const time = await run();
  clearInterval(traffic);
  const longestTask = tasks.take();
  tasks.stop();
  return {
    time,
    longestTask,
    arrived: arrivals - arrivedBefore,
    elements: document.querySelectorAll('.audit-result-view *').length,
  };
}

/**
 * Needs the report of a finished run on screen. The script time is worked out before the frame is
 * awaited, so the wait is not counted twice: 12 ms of script and a frame of 20 ms give 32 ms.
 */
export async function openLargestRule(): Promise<number> {
  const lines = [...document.querySelectorAll<HTMLElement>('.audit-result')];
  const line = lines.find(({ textContent }) => textContent.includes('browser caching'))!;
  const frame = timeNextFrame();
  const start = performance.now();
  line.click();
  return performance.now() - start + (await frame);
}

/** From the moment at which the press is due: it has to wait for its turn. */
export async function stopRun(): Promise<number> {
  panel.auditsItemTreeElement.select();
  click('.audit-run-button');
  // If the run holds the thread and the timer fires 30 ms late, those 30 ms are part of the
  // result, as they would be for a user's press.
  const due = performance.now() + 100;
  await pause(100);
  // Throws when no button carries the running class, so a run that is already over cannot pass for
  // one that was stopped.
  click('.audit-run-button.running');
  await timeNextFrame();
  return performance.now() - due;
}

/** In MB, with a report that the user has looked into, and after "Clear". */
export async function memoryOfRun(): Promise<{ held: number; left: number }> {
  // Used before and after the run, so that both sizes are taken in the same state, with the
  // launcher selected and the results cleared.
  const afterClear = async () => {
    panel.auditsItemTreeElement.select();
    click('.audit-clear-button');
    await pause(200);
    return heapSize();
  };
  const before = await afterClear();
  await run();
  document.querySelector<HTMLElement>('.audit-result-tree > ol')!.focus();
  await openLargestRule();
  // Taken while the report is still shown with its largest rule open, and before afterClear
  // removes it.
  const held = heapSize();
  return { held: (held - before) / 1e6, left: ((await afterClear()) - before) / 1e6 };
}

export async function runOverSelectors(
  count: number,
  delay: number,
): Promise<{ time: number; body: number }> {
  replyDelay = delay;
  const rules = Array.from({ length: count }, (_, index) => rulePayload(`.item-${index}:hover { top: 0; }`));
  results.set('CSS.getAllStyleSheets', { headers: [{ styleSheetId: 'main' }] });
  results.set('CSS.getStyleSheet', { styleSheet: { rules } });
  results.set('DOM.getDocument', { root: { nodeId: 1, nodeType: 9, nodeName: '#document' } });
  // A nodeId of 0 means that no element matches, so every selector that is asked about ends up
  // among the findings, which the count at the end relies on.
  results.set('DOM.querySelector', { nodeId: 0 });
  panel.auditsItemTreeElement.select();
  // This category was clicked once when the module loaded, so this is its second click, while the
  // next line is the first for the other.
  click('#audit-category-NetworkUtilization');
  click('#audit-category-PagePerformance');
  const running = run();
  // Puts the request for the body into the middle of the run, which is awaited only after the body
  // has come.
  await pause(1000);
  const asked = performance.now();
  await new Promise(resolve => Velsor.networkLog.requests[0].requestContent(resolve));
  const body = performance.now() - asked;
  const time = await running;
  if (!panel.element.textContent.includes(`(${count})`)) throw new Error('Not every selector was tested');
  return { time, body };
}

/** Milliseconds from the click to the painted report. */
async function run(): Promise<number> {
  // The loop below ends at the first report in the document, so an earlier one must no longer be
  // shown when it starts. It looks every 5 ms, which is also about how much it can add to the
  // time.
  panel.auditsItemTreeElement.select();
  const start = performance.now();
  click('.audit-run-button');
  while (!document.querySelector('.audit-result-view')) await pause(5);
  await timeNextFrame();
  return performance.now() - start;
}

/**
 * A scripted click does not move the focus as a real press does, hence the call before it. A
 * selector that matches nothing throws here.
 */
function click(selector: string): void {
  const control = document.querySelector<HTMLElement>(selector)!;
  control.focus();
  control.click();
}

function pause(milliseconds: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds));
}
