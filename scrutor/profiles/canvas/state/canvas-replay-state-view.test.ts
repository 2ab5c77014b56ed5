/*
 * Drives the state view through a real player and a backend whose answers the tests give by hand.
 * Each test starts with a log that names a few resources. The helpers turn plain objects into
 * states and table rows into short texts, so that a test can compare what is shown after each
 * replay or choice.
 */
import { beforeEach, expect, test } from 'vitest';
import { nextFrame, showGrid } from '../../../grids/table/testing.ts';
import { TestBackend } from '../../../network/testing.ts';
import { choose, find, waiting } from '../testing.ts';
import { CanvasTraceLogPlayerProxy } from '../trace-log-player.ts';
import { CanvasReplayStateView } from './canvas-replay-state-view.ts';

let backend: TestBackend;
let player: CanvasTraceLogPlayerProxy;
let view: CanvasReplayStateView;

beforeEach(() => {
  backend = new TestBackend();
  player = new CanvasTraceLogPlayerProxy('log');
  view = new CanvasReplayStateView(player);
  showGrid(view);
  view.element.parentElement!.style.position = 'relative';
  // The log has to be answered first: a resource's kind comes from its description, and these give
  // Buffer9 and Buffer10 the kind Buffer and Context1 the kind Context.
  player.getTraceLog(0, undefined, () => {});
  backend.answer('Canvas.getTraceLog', {
    traceLog: {
      calls: [
        { arguments: [resource('Buffer10')], result: resource('Buffer9') },
        { value: resource('!Pen') },
      ],
      contexts: [resource('Context1'), { resourceId: 'Buffer9', description: 'Another name' }],
    },
  });
});

function resource(name: string): object {
  return { resourceId: name, description: name };
}

/** Records become rows with children, lists arrays. */
function descriptorsOf(members: object): object[] {
  // A list has its positions as names: list: [1, 2] gives a descriptor list with the values 0 and
  // 1 under it.
  return Object.entries(members).map(([name, value]) =>
    typeof value === 'object'
      ? { name, values: descriptorsOf(value), isArray: Array.isArray(value) }
      : { name, value: { description: value } },
  );
}

/**
 * Nothing has to be chosen for the view to follow, since its first option stands for the resource
 * replayed last.
 */
function replay(id: string, members: object): void {
  player.replayTraceLog(0, () => {});
  backend.answer('Canvas.replayTraceLog', { resourceState: { id, descriptors: descriptorsOf(members) } });
}

async function rows(): Promise<string[]> {
  await nextFrame();
  return [...view.element.querySelectorAll<HTMLTableRowElement>('tr.revealed')].map(row => {
    const text = [...row.cells].map(cell => cell.textContent).join(' ');
    // A marked row ends in a star, as in b 2 *.
    return `${text.trim()}${row.matches('.canvas-grid-node-highlighted') ? ' *' : ''}`;
  });
}

const select = () => find<HTMLSelectElement>('select');

test('resources of the log and of states are listed once, in natural order', () => {
  player.replayTraceLog(0, () => {});
  // Buffer2 is named only inside a nested value. Buffer9 comes twice in the log and keeps its
  // first description, not Another name.
  const descriptors = [{ name: 'a', values: [{ name: 'b', value: resource('Buffer2') }] }];
  backend.answer('Canvas.replayTraceLog', { resourceState: { id: 'Context1', descriptors } });
  expect([...select().options].map(({ text }) => text).join(' ')).toBe(
    '<auto> !Pen Buffer2 Buffer9 Buffer10 Context1',
  );
});

test('what differs from the former state of that kind is marked and revealed', async () => {
  replay('Buffer9', { list: [1, 2], z10: 1, z9: 1, deep: { er: { a: 1, b: 1 } } });
  // Nothing was shown before, so nothing is marked, and groups start closed.
  expect(await rows()).toEqual(['z9 1', 'z10 1', 'deep', 'list[2]']);
  replay('Buffer10', { list: [1], z10: 1, z9: 1, added: 1, deep: { er: { a: 1, b: 2 } } });
  // The marked b opens deep and er above it, which brings the unchanged a into view too. The list
  // is marked for its length, 2 before and 1 now.
  expect(await rows()).toEqual(['added 1 *', 'z9 1', 'z10 1', 'deep', 'er', 'a 1', 'b 2 *', 'list[1] *']);
  replay('Context1', { z9: 5, deep: { er: 1 } });
  // z9 went from 1 to 5, but a Context is not compared with a Buffer.
  expect(await rows()).toEqual(['z9 5', 'deep']);
  replay('Buffer9', { deep: { er: { a: 7 } } });
  // The groups that were open for Buffer10 open again for Buffer9. The new value of a has no mark
  // because a Context was shown in between.
  expect(await rows()).toEqual(['deep', 'er', 'a 7']);

  find('.canvas-replay-state-refresh').click();
  // An answer without a state empties the grid.
  backend.answer('Canvas.getResourceState', 'Gone');
  expect(await rows()).toEqual([]);
});

test('a change out of view is marked, and each kind keeps its scroll offset', async () => {
  const many = (last: number) =>
    Object.fromEntries(Array.from({ length: 200 }, (_, at) => [at, at < 199 ? 0 : last]));
  const scroller = find('.data-container');
  replay('Buffer9', many(0));
  await nextFrame();
  scroller.scrollTop = 320;
  await nextFrame();
  replay('Context1', { a: 1 });
  await nextFrame();
  replay('Buffer9', many(0));
  // No frame passes between these two replays, so the offset saved by the second is right only if
  // the first has already scrolled back to 320.
  replay('Buffer9', many(1));
  await expect.poll(rows).toContain('20 0');
  expect(scroller.scrollTop).toBe(320);
  scroller.scrollTop = 10_000;
  await expect.poll(async () => (await rows()).slice(-2)).toEqual(['198 0', '199 1 *']);
});

test('back and forward walk through the choices, and only the answer for the last one is shown', async () => {
  const [back, forward] = ['prev', 'next'].map(name =>
    find<HTMLButtonElement>(`.canvas-replay-state-${name}`),
  );
  const where = () => [select().value, back.disabled, forward.disabled];
  // Choosing the current resource again, or an unknown one, sends no request and adds no step.
  view.selectResource('Buffer9');
  view.selectResource('Buffer9');
  view.selectResource('Unknown');
  choose(select(), 'Context1');
  back.click();
  expect(waiting(backend)).toEqual(
    ['Buffer9', 'Context1', 'Buffer9'].map(id => `getResourceState(log, ${id})`),
  );
  // Context1 is answered last but is no longer chosen, so its state must not appear.
  for (const id of ['Buffer9', 'Context1'])
    backend.answer('Canvas.getResourceState', { resourceState: { id, descriptors: [{ name: id }] } });
  expect(await rows()).toEqual(['Buffer9']);

  back.click();
  expect(where()).toEqual(['', true, false]);
  forward.click();
  // A fresh choice drops the way forward, which still held Context1.
  view.selectResource('!Pen');
  expect(where()).toEqual(['!Pen', false, true]);

  // The ids alternate because a repeated choice would not count.
  for (let round = 0; round < 300; round++) view.selectResource(round % 2 ? 'Buffer9' : 'Buffer10');
  let steps = 0;
  for (; !back.disabled; steps++) back.click();
  // Two steps from before and 300 new ones make 302, of which the oldest 46 have been dropped.
  expect(steps).toBe(256);
});
