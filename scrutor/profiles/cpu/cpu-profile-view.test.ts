/*
 * Drives the view of a CPU profile in a real browser: both trees with focus, exclude and restore,
 * the cells, the chart and the search. Profiles are written as lists of stacks, each stack
 * counting for about 1 ms in its last function. show builds a panel with one such profile and puts
 * its view into a shared variable that the helpers read, so it has to run before them. Rows are
 * compared as text made of indentation, function name, self time and total time.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Random } from '../../../phone/recording/random.ts';
import { parseScript } from '../../debugger/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { stopClock } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import type { CPUProfile } from '../model/cpu-profile.ts';
import { showProfiles } from '../testing.ts';
import { CPUProfileType } from './cpu-profile-type.ts';
import type { CPUProfileView } from './cpu-profile-view.ts';
import { profileOf, times } from './testing.ts';
import type { ProfileDataGridNode } from './trees/profile-data-grid-node.ts';
import { allRowsBelow } from './trees/row-operations.ts';

/** `parse` is reached from two places, and `walk` calls itself. */
const sample = profileOf([
  ...times(1, 'main'),
  ...times(2, 'main load'),
  ...times(4, 'main load parse'),
  ...times(3, 'main parse'),
  ...times(5, 'main walk'),
  ...times(5, 'main walk walk'),
]);

/**
 * Replaced by each call of show, and once by hand where a test opens a second profile.
 */
let view: CPUProfileView;

// Some tests switch these columns to percent, and the next test would then read shares where it
// expects times.
beforeEach(() => {
  for (const column of ['Self', 'Total'])
    settings.createSetting(`cpuProfilerShow${column}TimeAsPercent`, false).set(false);
});

function show(profile: CPUProfile, presentation: string) {
  const { panel, backend, types } = showProfiles(() => [new CPUProfileType()]);
  parseScript(backend, '7', 'http://shop.test/a.js');
  // Has to be set before the view is made, because the view opens in the presentation it finds
  // here.
  settings.createSetting('cpuProfilePresentation', '').set(presentation);
  // Takes the way of a console profile, which needs no recording and no replies from the backend.
  types[0].consoleProfileFinished({ uid: 1, title: 'one', profile });
  view = types[0].getProfile(1)!.view(panel);
  return panel;
}

function present(value: string): void {
  view.viewSelectComboBox.selectElement.value = value;
  // Setting the value from a script fires no event, so the view would not notice the choice.
  view.viewSelectComboBox.selectElement.dispatchEvent(new Event('change'));
}

/**
 * One space for each level, then for example "main 1/20" for 1 ms of its own and 20 ms in total.
 */
const lineOf = (row: ProfileDataGridNode) =>
  `${' '.repeat(row.depth)}${row.functionName} ${Math.round(row.selfTime)}/${Math.round(row.totalTime)}`;

/** Opens every row as a user would, and reads the grid. */
function allRows(): string[] {
  for (const row of view.dataGrid.rootNode.children) row.expandRecursively();
  return displayed();
}

/**
 * Reads only the rows that are open at the moment, without opening others.
 */
const displayed = () => [...view.dataGrid.displayedNodes()].map(row => lineOf(row as ProfileDataGridNode));

/**
 * Goes down by function names from the top of the tree that is shown. "main load parse" follows
 * calls in the top-down tree, while "parse load" leads from a function to its caller in the
 * bottom-up one.
 */
function rowAt(path: string): ProfileDataGridNode {
  let rows = view.profileDataGridTree!.children;
  let row: ProfileDataGridNode | undefined;
  for (const name of path.split(' ')) {
    // The children of a row that was never opened don't exist yet, and the search by name would
    // miss them.
    row?.populate();
    rows = row?.children ?? rows;
    row = rows.find(child => child.functionName === name);
  }
  return row!;
}

function press(button: StatusBarButton, path?: string): void {
  // Focus and exclude act on the selected row, so it is selected first.
  if (path) rowAt(path).revealAndSelect();
  button.element.click();
}

/**
 * The columns are self time, total time and function.
 */
const cellsOf = (path: string) => [...rowAt(path).element!.cells].slice(0, 3).map(cell => cell.textContent);
const sortBy = (column: string) => view.dataGrid.headerTableHeader(column)!.click();

describe('the trees', () => {
  test('top down lists callees, and bottom up callers, with recursion counted once', () => {
    show(sample, 'Tree');
    // The 20 stacks give main 1 ms of its own and 20 in total. Siblings are in order of falling
    // self time, so parse with 3 stands before load with 2, although load has the larger total.
    expect(allRows()).toEqual([
      'main 1/20',
      ' walk 5/10',
      '  walk 5/5',
      ' parse 3/3',
      ' load 2/6',
      '  parse 4/4',
    ]);
    present('Heavy');
    // walk ends 10 stacks, 5 when called by main and 5 when called by itself. Its total is 10 and
    // not 15, because the inner calls lie within the outer ones.
    expect(allRows()).toEqual([
      ...['walk 10/10', ' main 5/10', ' walk 5/5', '  main 5/5'],
      ...['parse 7/7', ' load 4/4', '  main 4/4', ' main 3/3'],
      ...['load 2/6', ' main 2/6', 'main 1/20'],
    ]);
  });

  test('a presentation that was chosen has the keys', () => {
    show(sample, 'Tree');
    for (const [value, place] of [
      ['Flame', 'overview-grid'],
      ['Heavy', 'data-grid'],
    ]) {
      present(value);
      expect(document.activeElement!.classList).toContain(place);
    }
  });

  test('a row whose first node lies under the root still opens for later callers', () => {
    // No presentation has the name "unknown", and the view falls back to the bottom-up tree. The
    // first stack gives f no caller, so its row is made before main is known as one.
    show(profileOf(['f', 'main f']), 'unknown');
    expect(allRows()).toEqual(['f 2/2', ' main 1/1', 'main 0/1']);
  });

  test('sorting keeps a deep selection, and reaches rows that were closed meanwhile', () => {
    show(sample, 'Tree');
    // Opens the rows above it, which is why the children of load are displayed below.
    rowAt('main load parse').revealAndSelect();
    sortBy('function');
    // Sorted by name now: load, parse, walk.
    expect(displayed()).toEqual(['main 1/20', ' load 2/6', '  parse 4/4', ' parse 3/3', ' walk 5/10']);
    expect([view.dataGrid.selectedNode, view.focusButton.enabled]).toEqual([rowAt('main load parse'), true]);
    // With main closed, the sort happens while its children are out of sight, and they must still
    // be in the new order when it opens.
    rowAt('main').collapse();
    sortBy('total');
    rowAt('main').expand();
    // By rising total: 3, 6 and 10.
    expect(displayed()).toEqual(['main 1/20', ' parse 3/3', ' load 2/6', '  parse 4/4', ' walk 5/10']);
  });

  // Top down, leaving out load gives its 2 ms to main, 1 + 2 = 3, and joins the two rows of parse,
  // 4 + 3 = 7. Leaving out walk takes the recursive call along, so main has 1 + 5 + 5 = 11. Bottom
  // up, the 2 ms of load go with its row: main keeps 1 and becomes the only caller of parse, with
  // 4 + 3 = 7.
  test.each([
    ['Tree', 'focus', 'main load', ['load 2/6', ' parse 4/4']],
    ['Heavy', 'focus', 'parse load', ['parse 4/4', ' load 4/4', '  main 4/4']],
    ['Tree', 'exclude', 'main load', ['main 3/20', ' parse 7/7', ' walk 5/10', '  walk 5/5']],
    ['Tree', 'exclude', 'main walk', ['main 11/20', ' parse 3/3', ' load 2/6', '  parse 4/4']],
    [
      'Heavy',
      'exclude',
      'load',
      ['walk 10/10', ' main 5/10', ' walk 5/5', '  main 5/5', 'parse 7/7', ' main 7/7', 'main 1/20'],
    ],
  ] as const)('%s: %s on "%s", and restore', (presentation, action, path, rows) => {
    show(sample, presentation);
    const atFirst = allRows();
    // A fresh view, since allRows has opened the first one fully. Here the action meets a tree
    // whose rows are mostly not made yet.
    show(sample, presentation);
    press(view[`${action}Button`], path);
    expect(allRows()).toEqual(rows);
    // An excluded row is gone and the selection with it, while a focused row can still be
    // excluded.
    expect(view.excludeButton.enabled).toBe(action === 'focus');
    press(view.resetButton);
    expect([allRows(), view.resetButton.visible]).toEqual([atFirst, false]);
  });

  test('after two focuses restore loses nothing, and its button follows the tree that is shown', () => {
    show(sample, 'Tree');
    const atFirst = allRows();
    press(view.focusButton, 'main load');
    // The path begins at load, because after the first focus that is the top of the tree.
    press(view.focusButton, 'load parse');
    present('Heavy');
    // Each tree has its own focus. The bottom-up one is untouched and has no selected row, so
    // there is nothing to restore or to focus on.
    expect([view.resetButton.visible, view.focusButton.enabled]).toEqual([false, false]);
    present('Tree');
    expect(view.resetButton.visible).toBe(true);
    // One press undoes both focuses.
    press(view.resetButton);
    expect(allRows()).toEqual(atFirst);
  });

  test.each(['Tree', 'Heavy'])(
    '%s without some functions has the self times of a profile without them',
    kind => {
      // A fixed seed, so that a failing round can be repeated.
      const random = new Random(1);
      // Drops the total times and sorts the lines, as rows with equal times may stand in a
      // different order in the two trees.
      const selfTimes = () =>
        allRows()
          .map(line => line.replace(/\/\d+$/, ''))
          .toSorted();
      for (let round = 0; round < 6; round++) {
        const stacks = Array.from({ length: 25 }, () => [
          'main',
          ...Array.from({ length: random.between(1, 5) }, () => random.of([...'abcd'])),
          // Bottom up, a function's own time would go with its row.
          ...(kind === 'Heavy' ? [random.of([...'cd'])] : []),
        ]);
        // The expected tree comes from stacks without a and b, and has to match the one from which
        // both are excluded afterwards.
        show(profileOf(stacks.map(stack => stack.filter(name => !'ab'.includes(name)).join(' '))), kind);
        const expected = selfTimes();

        show(profileOf(stacks.map(stack => stack.join(' '))), kind);
        // Excluding one row leaves out its function in the whole tree, so the first row of each
        // name is enough.
        for (const name of 'ab') {
          // Some rows are made by then, and others not.
          for (const row of allRowsBelow(view.profileDataGridTree!)) {
            if (row.functionName !== name) continue;
            row.revealAndSelect();
            break;
          }
          press(view.excludeButton);
        }
        expect(selfTimes()).toEqual(expected);
      }
    },
  );

  test('a caller that is left out leaves no triangle behind', () => {
    show(sample, 'Heavy');
    press(view.excludeButton, 'main');
    // main was the only caller of load. parse is called by load as well and stays open for it.
    expect(['load', 'parse'].map(name => rowAt(name).hasChildren)).toEqual([false, true]);
  });

  // A depth at which code that calls itself for each frame could run out of stack.
  test('a recursion of 3,000 frames is left out of both', () => {
    show(profileOf([`main ${'f '.repeat(3000)}leaf`]), 'Tree');
    press(view.excludeButton, 'main f');
    expect(allRows()).toEqual(['main 0/1', ' leaf 1/1']);
    // Excluding f in the top-down tree has not changed this one, so it is done again here.
    present('Heavy');
    press(view.excludeButton, 'f');
    expect(allRows()).toEqual(['leaf 1/1', ' main 1/1', 'main 0/1']);
  });

  test('a range is selected in the chart', () => {
    stopClock();
    show(sample, 'Flame');
    view.selectRange(5, 15);
    const { left, width } = view.element.querySelector<HTMLElement>('.overview-grid-window')!.style;
    // The profile lasts 20 ms: 5 of 20 is 25%, and the 10 ms from 5 to 15 are 50%.
    expect([left, width]).toEqual(['25%', '50%']);
  });

  test('the item of a long profile waits with its chart', async () => {
    let now = 0;
    // Each look at the clock finds another 100 ms gone, so work that is done in slices has to
    // pause and the waiting can be observed.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 100));
    onTestFinished(() => clock.mockRestore());
    const panel = show(profileOf(times(5000, 'main')), 'Flame');
    const setWait = vi.spyOn(view.profile.sidebarElement, 'wait', 'set');
    panel.showProfile('CPU', '1');
    // The item waits from the start of the work until the chart is there, and is told so once each
    // time.
    await expect.poll(() => setWait.mock.calls).toEqual([[true], [false]]);
    expect(view.element.querySelector('.chart-container .resources-divider-label')).not.toBeNull();
  });

  test('a node is revealed in its row', () => {
    show(sample, 'Tree');
    const { profileNode } = rowAt('main');
    // The model keeps callees in the order in which the stacks first name them, so this is parse
    // below load below main. The rows are sorted by time and have walk first.
    view._revealProfilerNode({ data: profileNode.children[0].children[0] });
    expect(view.dataGrid.selectedNode).toBe(rowAt('main load parse'));
    expect(displayed()).toContain('  parse 4/4');
  });
});

describe('the cells', () => {
  test('show times, or shares of what is in focus', () => {
    show(sample, 'Tree');
    expect(cellsOf('main')).toEqual(['1.0\u2009ms', '20.0\u2009ms', 'main']);
    // A mousedown whose detail is 2 is the second press of a double click.
    const doubleClick = (cell: number) =>
      rowAt('main').element!.cells[cell].dispatchEvent(
        new MouseEvent('mousedown', { bubbles: true, detail: 2 }),
      );
    // Only the self column changes to percent, 1 of 20 ms being 5%. The double click on the
    // function cell after it changes nothing, and the button is not toggled while one column still
    // shows times.
    doubleClick(0);
    doubleClick(2);
    expect([...cellsOf('main'), view.percentButton.toggled]).toEqual([
      '5.00%',
      '20.0\u2009ms',
      'main',
      false,
    ]);
    // The button switches both columns. With walk in focus the whole is 10 ms, so its own 5 are
    // 50% and its total is 100%.
    press(view.percentButton);
    press(view.focusButton, 'main walk');
    expect([...cellsOf('walk'), view.percentButton.toggled]).toEqual(['50.00%', '100.00%', 'walk', true]);
  });

  test('say of a function without a name that it has none', () => {
    show(profileOf(['f'], { f: { functionName: '' } }), 'Tree');
    expect(view.dataGrid.rootNode.children[0].element!.textContent).toContain('(anonymous function)');
  });

  test('of a row that stays follow what is left out, and what is in focus', () => {
    show(sample, 'Tree');
    // Reads the cell before the change, so that it is already made and would show an old value if
    // it were not refreshed.
    expect(cellsOf('main')[0]).toBe('1.0\u2009ms');
    press(view.excludeButton, 'main load');
    expect(cellsOf('main')[0]).toBe('3.0\u2009ms');
    present('Heavy');
    press(view.percentButton);
    // 7 of 20 ms. With parse in focus below, the whole shrinks to those 7.
    expect(cellsOf('parse')[1]).toBe('35.00%');
    press(view.focusButton, 'parse');
    expect(cellsOf('parse')[1]).toBe('100.00%');
  });

  test('are 0 in a profile without hits', () => {
    // Without hits the shares would be 0 divided by 0, and the cells must not show NaN.
    show({ head: { children: [{ functionName: 'f' } as never] }, startTime: 1, endTime: 2 }, 'Heavy');
    expect(cellsOf('f')).toEqual(['0.0\u2009ms', '0.0\u2009ms', 'f']);
    press(view.percentButton);
    expect(cellsOf('f')).toEqual(['0.00%', '0.00%', 'f']);
  });

  test('link to the source once, by address where the id is that of another script, and warn within 16 px', () => {
    // Script 7 is a.js. The first function agrees with that, while the second names the same id
    // with another address and has to be linked by the address.
    const members = {
      own: { scriptId: '7', url: 'http://shop.test/a.js', lineNumber: 5, deoptReason: 'eval' },
      other: { scriptId: '7', url: 'http://old.test/b.js', lineNumber: 9, deoptReason: 'no reason' },
    };
    show(profileOf(['own', 'other'], members), 'Tree');
    const find = (name: string, selector: string) =>
      rowAt(name).element!.querySelector<HTMLElement>(selector);
    const link = find('own', 'a')!;
    expect([link.textContent, find('other', 'a')!.textContent]).toEqual([
      'a.js:5',
      expect.stringMatching(/b\.js:9$/),
    ]);
    // The text "no reason" counts as none and brings no marker.
    expect([find('own', '.profile-warn-marker')!.title, find('other', '.profile-warn-marker')]).toEqual([
      'Not optimized: eval',
      null,
    ]);
    // The marker must not make its row taller than the others.
    expect(rowAt('own').element!.offsetHeight).toBe(16);
    sortBy('function');
    // Sorting keeps the element that was made, instead of adding a second link or a new one.
    expect(find('own', 'a')).toBe(link);
    // In copied text the link stands before the function name.
    expect(rowAt('own').cellsToCopy().at(-1)).toBe(`${link.textContent} own`);
  });
});

describe('the search', () => {
  // Writes into the search field of the panel and reports the input, as typing would.
  function type(query: string): void {
    Velsor.scrutorView.currentPanel()!.searchableView()!.showSearchField();
    const field = document.querySelector<HTMLInputElement>('.profiles .search-replace')!;
    field.value = query;
    field.dispatchEvent(new Event('input'));
  }
  const counter = () => document.querySelector('.profiles .search-results-matches')!.textContent;

  // Walks through the whole tree, closed rows too, and names only the columns that matched.
  function marks(): string[] {
    return [...allRowsBelow(view.profileDataGridTree!)].flatMap(row =>
      Object.entries(row.searchMarks ?? {}).flatMap(([column, isMarked]) =>
        isMarked ? `${row.functionName}.${column}` : [],
      ),
    );
  }

  // a5 has 500 ms of its own and 2000 in total, or 25% and 100%; items has 1500 ms or 75% in both.
  // A number without a unit is sought as text only, so "5" finds the name a5 and ">500" finds
  // nothing. Units are in small letters: "MS" is text as well, and is found inside the name items.
  test.each([
    ['>1000ms', ['a5.total', 'items.self', 'items.total']],
    ['>=500ms', ['a5.self', 'a5.total', 'items.self', 'items.total']],
    ['1.5s', ['items.self', 'items.total']],
    [' =1.5 s ', ['items.self', 'items.total']],
    ['<75%', ['a5.self']],
    ['<=75%', ['a5.self', 'items.self', 'items.total']],
    ['5', ['a5.function']],
    ['MS', ['items.function']],
    ['b.js', ['items.function']],
    ['>500', []],
    ['  ', []],
  ])('for %j marks %j', async (query, expected) => {
    show(profileOf([...times(500, 'a5'), ...times(1500, 'a5 items')], { items: { url: 'b.js' } }), 'Tree');
    type(query);
    await expect.poll(marks).toEqual(expected);
  });

  test('goes round its results, follows the presentation, and ends with its bar', async () => {
    const panel = show(sample, 'Flame');
    const bar = panel.searchableView();
    type('parse');
    // The chart has no rows to search, so the answer is there at once.
    expect(counter()).toBe('0 of 0');
    present('Tree');
    // Choosing the tree starts the search again with the same text and goes to the first result.
    await expect.poll(counter).toBe('1 of 2');
    expect(rowAt('main parse').element!.querySelector('.highlight')!.textContent).toBe('parse');
    // Going back from the first of two wraps to the last: (0 - 1 + 2) % 2 = 1, shown as 2 of 2.
    bar.handleFindPreviousShortcut();
    expect([counter(), view.dataGrid.selectedNode]).toEqual(['2 of 2', rowAt('main load parse')]);
    bar.handleFindNextShortcut();
    expect(counter()).toBe('1 of 2');
    // Joins the two rows of parse into one, so the old results no longer hold and the search runs
    // anew.
    press(view.excludeButton, 'main load');
    await expect.poll(counter).toBe('1 of 1');

    present('Flame');
    type('walk');
    expect(counter()).toBe('0 of 0');
    bar.cancelSearch();
    present('Tree');
    // Ending the search while the chart is shown must also leave no marks in the tree.
    expect(marks()).toEqual([]);
  });

  test('begins anew in another profile, with Enter', async () => {
    const panel = show(sample, 'Tree');
    const profiles = view.profile.profileType() as CPUProfileType;
    type('parse');
    await expect.poll(counter).toBe('1 of 2');
    profiles.consoleProfileFinished({ uid: 2, title: 'two', profile: profileOf(['parse', 'load']) });
    view = profiles.getProfile(2)!.view(panel);
    panel.showView(view);
    // The text is still in the field, but nothing has been searched in this view yet.
    expect(counter()).toBe('');
    await userEvent.type(document.querySelector('.profiles .search-replace')!, '{Enter}');
    await expect.poll(counter).toBe('1 of 1');
    expect(view.dataGrid.selectedNode).toBe(rowAt('parse'));
  });

  test('of a large tree rests in between, and the next letter cancels it', async () => {
    // Bottom up, each function has a row with its callers below it, which makes 1 + 2 + … + 400 =
    // 80,200 rows, enough for a search to need more than one slice.
    const stack = Array.from({ length: 400 }, (_, index) => `f${index}`).join(' ');
    show(profileOf([stack]), 'Heavy');
    const [first, second] = [vi.fn(), vi.fn()];
    view.performSearch('f', first);
    // Begins while the first search is unfinished and cancels it, so first is never called.
    view.performSearch('f399', second);
    // Results don't come within the call itself, since the rows are visited in slices.
    expect(second).not.toHaveBeenCalled();
    await expect.poll(() => second.mock.calls).toEqual([[view, 1]]);
    expect(first).not.toHaveBeenCalled();
    // f399 is the innermost function and nobody's caller, so it has a single row. Marks that the
    // cancelled search may have set are gone.
    expect(marks()).toEqual(['f399.function']);

    // Nobody knows yet whether it is in there.
    type('f399');
    expect(counter()).toBe('');
    await expect.poll(counter).toBe('1 of 1');
    present('Flame');
    type('f399');
    expect(counter()).toBe('0 of 0');
    present('Heavy');
    // Back in the tree the search starts over, and the 0 of 0 of the chart must not remain while
    // it runs.
    expect(counter()).toBe('');
    await expect.poll(counter).toBe('1 of 1');
  });
});
