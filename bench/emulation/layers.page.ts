/*
 * Shows a list with a layer for each item, then times two kinds of steps on the panel: reports in
 * which one layer has grown, and moves of a drag. Both go through timeRounds, which takes one step
 * a frame and gathers the changes that the step makes to the panel's elements.
 */
import { layer, showLayers } from '../../scrutor/emulation/layers/testing.ts';
import { pressAndMove } from '../../scrutor/ui/input/testing.ts';
import { median } from '../timing.ts';

/**
 * An odd number, so that the median is a time that was really measured.
 */
const rounds = 21;

/** A list whose items all have a layer, one of which grows with each report. Times are milliseconds of script. */
export async function measure(count: number) {
  // One item fewer than asked for, since the list itself is a layer too.
  const { backend, page, panel } = showLayers(`<ul>${'<li class="item"></li>'.repeat(count - 1)}</ul>`);
  // Rows of 25 at a distance of 110, so index 26 lies at 110, 110. The 499 items of the large case
  // fill 20 rows, which is the 2750 by 2200 of the list.
  const items = [...page.source.querySelectorAll('li')].map((item, index) =>
    layer(`item ${index}`, 'list', {
      nodeId: page.id(item),
      offsetX: 110 * (index % 25),
      offsetY: 110 * Math.floor(index / 25),
    }),
  );
  const list = layer('list', undefined, { nodeId: page.id('ul'), width: 2750, height: 2200 });
  const report = (round: number) =>
    backend.report('LayerTree.layerTreeDidChange', {
      layers: [list, ...items.with(0, { ...items[0], width: 50 + round })],
    });
  // Brings the layers in before the clock runs. Item 0 is 50 wide here and 51 in the first timed
  // round, so each timed report does change something.
  report(0);

  const reports = await timeRounds(panel.element, report);
  const move = pressAndMove(panel.element.querySelector('.layers-3d-view')!);
  const moves = await timeRounds(panel.element, round => move('pointermove', { x: 5 * round, y: round }));
  panel.detach();
  return { reports, moves };
}

/** One step in each frame. */
async function timeRounds(watched: Element, step: (round: number) => void) {
  const observer = new MutationObserver(() => {});
  observer.observe(watched, { subtree: true, childList: true, attributes: true });
  const times: number[] = [];
  const changes: MutationRecord[] = [];
  for (let round = 1; round <= rounds; round++) {
    // The timer is set within the frame's callback and fires after it, so a step does not share
    // its task with that callback.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    const start = performance.now();
    step(round);
    times.push(performance.now() - start);
    // Collects the records at once, before the empty callback would get them. Changes that the
    // panel makes later, outside the step, are therefore not counted.
    changes.push(...observer.takeRecords());
  }
  observer.disconnect();
  const added = changes.flatMap(change => [...change.addedNodes]);
  return {
    time: median(times),
    changesEach: changes.length / rounds,
    elements: added.filter(node => node instanceof Element).length,
  };
}
