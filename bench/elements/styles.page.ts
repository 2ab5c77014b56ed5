import { PaneFixture } from '../../scrutor/styles/testing.ts';
import { timeNextFrame } from '../frame-cost.ts';
import { median } from '../timing.ts';

const getMatched = 'CSS.getMatchedStylesForNode';

let panes: PaneFixture | undefined;

/** From the last reply to the painted pane, in ms of the main thread: the median of some rounds. */
export async function paintRules(count: number): Promise<number> {
  const fixture = open(count);
  const times: number[] = [];
  for (let round = 0; round < 5; round++) {
    fixture.pane.update(undefined);
    await timeNextFrame();
    fixture.pane.update(fixture.page.node('p'), true);
    while (fixture.backend.commands[0].method !== getMatched) fixture.answerNext();
    const frame = timeNextFrame();
    const start = performance.now();
    fixture.answerNext();
    times.push(performance.now() - start + (await frame));
  }
  return median(times);
}

/** How often the pane is rebuilt while an ancestor's style changes 50 times a second. */
export async function rebuildsUnderAnimation(count: number, duration: number): Promise<number> {
  const fixture = open(count);
  fixture.answered.length = 0;
  const timer = setInterval(() => {
    fixture.page.setAttribute('div', 'style', `left: ${performance.now()}px`);
    fixture.answerAll();
  }, 20);
  await new Promise(resolve => setTimeout(resolve, duration));
  clearInterval(timer);
  return fixture.answered.filter(method => method === getMatched).length;
}

function open(count: number): PaneFixture {
  const rule = (_: unknown, index: number) =>
    `.card-${index} > p { color: #${100 + index}; background: url(${index}.png) red; margin: ${index}px; width: 50%; display: block; }`;
  panes?.dispose();
  panes = new PaneFixture(...Array.from({ length: count }, rule));
  return panes;
}
