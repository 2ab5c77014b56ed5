/*
 * Exercises the tabbed pane in a real browser page, because its results hang on rendered widths,
 * focus and mouse input. Each test gets a fresh pane inside a root view 600 px wide, and the
 * pane's events are logged as strings so that order and user gesture can be compared at once.
 * Small helpers read the strip and the drop-down back as strings of tab letters. The width
 * arithmetic is also tested by itself, with plain numbers.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { dragBy } from '../../input/testing.ts';
import { endBatchUpdate, startBatchUpdate } from '../../text/batch-update.ts';
import { View } from '../view.ts';
import { calculateMaxWidth, countFittingTabs } from './tab-widths.ts';
import { TabbedPane } from './tabbed-pane.ts';

let root: View;
let pane: TabbedPane;
let events: string[];

beforeEach(() => {
  root = new View();
  root.markAsRoot();
  root.element.style.cssText = 'position: absolute; left: 0; top: 0; width: 600px; height: 200px';
  pane = new TabbedPane();
  pane.element.classList.add('fill');
  events = [];
  for (const type of ['TabSelected', 'TabClosed'] as const)
    pane.addEventListener(type, ({ data }) => {
      events.push(`${type} ${data.tabId}${data.isUserGesture ? ' by user' : ''}`);
    });
  root.show(document.body);
  pane.show(root.element);
});

afterEach(() => root.detach());

/**
 * One tab per character: 'ABC' appends A, B and C, and into an empty pane A is selected at once.
 */
function append(ids: string, isCloseable = true): void {
  for (const id of ids) pane.appendTab(id, `Title ${id}`, new View(), undefined, undefined, isCloseable);
}

const strip = () => titles(pane.headerElement().querySelectorAll('.tabbed-pane-header-tab'));
const dropDown = () => titles(pane.headerElement().querySelectorAll('option'));
const tab = (id: string) => pane.headerElement().querySelector<HTMLElement>(`#tab-${id}`)!;

/**
 * Keeps the order of the elements, so 'BAC' tells both which tabs are there and how they stand.
 */
function titles(elements: Iterable<Element>): string {
  return [...elements].map(element => element.textContent.replace('Title ', '')).join('');
}

function setWidth(width: number): void {
  root.element.style.width = `${width}px`;
  root.doResize();
}

test('closing the selected tab goes back to the one used before', () => {
  append('ABCD');
  pane.selectTab('C');
  // Selecting the current tab again reports no change and must add no event to the log below.
  expect(pane.selectTab('C')).toBeUndefined();
  pane.closeTab('C');
  // The closing is reported before the selection that follows from it.
  expect(events).toEqual(['TabSelected A', 'TabSelected C', 'TabClosed C', 'TabSelected A']);
  // Selecting C made the history C, A, B, D; without C, A leads.
  expect(pane.lastOpenedTabIds(2)).toEqual(['A', 'B']);
  expect(strip()).toBe('ABD');

  append('E', false);
  // As a user gesture this spares E, which is not closeable; the call without the gesture closes
  // it too.
  pane.closeTabs(pane.allTabs(), true);
  expect(pane.allTabs()).toEqual(['E']);
  pane.closeTabs(pane.allTabs());
  expect(pane.visibleView).toBeUndefined();
});

test('shows the tabs used last and offers the others', async () => {
  append('ABCDEF');
  expect([strip(), dropDown()]).toEqual(['ABCDEF', '']);
  const width = tab('A').getBoundingClientRect().width;
  pane.selectTab('E');
  setWidth(width * 3);
  // With tabs of about equal width, two and the drop-down fit into three widths, but a third tab
  // does not. E and A lead the history, yet stand in display order.
  expect([strip(), dropDown()]).toEqual(['AE', 'BCDF']);

  const select = pane.headerElement().querySelector('select')!;
  select.focus();
  await userEvent.selectOptions(select, 'Title D');
  expect(events.at(-1)).toBe('TabSelected D by user');
  // A choice made while the drop-down has the focus leaves it there, so that the keyboard can go
  // on.
  expect(document.activeElement).toBe(select);
  expect([strip(), dropDown()]).toEqual(['DE', 'ABCF']);
  // With the mouse, which has left it by then.
  select.blur();
  await userEvent.selectOptions(select, 'Title F');
  expect(document.activeElement).toBe(tab('F'));
  pane.selectTab('D');

  // This alone lays nothing out; the resize after it applies the new order.
  pane.setRetainTabsOrder(true);
  setWidth(width * 3.001);
  expect([strip(), dropDown()]).toEqual(['AB', 'CDEF']);
  // The selected tab may now be among the hidden ones, and the drop-down then shows it as its
  // value.
  expect(select.value).toBe('D');

  pane.shrinkableTabs = true;
  setWidth(width * 3);
  // Each tab is cut to about half its width, so that six fill the room of three and none is left
  // for the drop-down.
  expect([strip(), dropDown()]).toEqual(['ABCDEF', '']);
});

// While hidden, the tabs measure 0, which counts as not measured, so the resize measures them
// again.
test('tabs that came while the pane was not displayed get their widths afterwards', () => {
  root.element.classList.add('hidden');
  append('AB');
  root.element.classList.remove('hidden');
  root.doResize();
  const title = tab('B').firstElementChild!;
  expect(title.clientWidth).toBeGreaterThan(0);
  // Equal widths mean that the title is not cut off.
  expect(title.scrollWidth).toBe(title.clientWidth);
});

test('cuts the widest tabs first', () => {
  const widths = [80, 120, 50];
  const cases: [number, number][] = [
    [200, 75],
    [250, 120],
    [100, 100 / 3],
  ];
  for (const [total, expected] of cases) expect(calculateMaxWidth(widths, total)).toBeCloseTo(expected);
  expect(calculateMaxWidth([100, 100], 150)).toBe(75);
  // Two tabs and the drop-down take exactly 200. In the next case the third tab ends at 200 and
  // needs no drop-down, so all three fit.
  expect(countFittingTabs([100, 80, 60], 200, 20)).toBe(2);
  expect(countFittingTabs([100, 80, 20], 200, 20)).toBe(3);
});

test('the mouse selects, closes and reorders', async () => {
  append('ABC');
  await userEvent.click(tab('B'));
  expect(events.at(-1)).toBe('TabSelected B by user');

  // Half a width falls short of the 5 px that a change of places needs beyond the neighbour's
  // middle.
  dragBy(tab('A'), tab('A').offsetWidth / 2);
  expect(pane.allTabs().join('')).toBe('ABC');
  dragBy(tab('A'), tab('A').offsetWidth + 10);
  expect([strip(), pane.allTabs().join('')]).toEqual(['BAC', 'BAC']);

  const closed: string[][] = [];
  pane.setTabDelegate({ closeTabs: (_pane, ids) => closed.push(ids) });
  await userEvent.click(tab('C').querySelector('.close-button-gray')!);
  // The delegate took the request and closed nothing, so C is still there for the middle click
  // below.
  expect(closed).toEqual([['C']]);
  expect(pane.selectedTabId).toBe('B');
  pane.setTabDelegate(undefined);
  const field = document.createElement('input');
  pane.visibleView!.element.append(field);
  pane.visibleView!.setDefaultFocusedElement(field);
  await userEvent.click(tab('C'), { button: 'middle' });
  // Closing by mouse passes the focus on to the field in the selected tab's view.
  expect([pane.allTabs().join(''), document.activeElement]).toEqual(['BA', field]);
});

test('title, icon and view of a tab can change', () => {
  append('AB');
  const width = tab('A').offsetWidth;
  pane.changeTabTitle('A', 'A much longer title');
  expect(tab('A').offsetWidth).toBeGreaterThan(width);
  pane.changeTabTitle('A', 'Title A');
  pane.setTabIcon('A', 'one');
  pane.setTabIcon('A', 'two');
  expect(tab('A').querySelectorAll('.tabbed-pane-header-tab-icon')).toHaveLength(1);
  pane.setTabIcon('A', '');
  // Without the icon the tab is measured anew and returns to its first width.
  expect(tab('A').offsetWidth).toBe(width);

  const [old, view] = [pane.visibleView!, new View()];
  pane.changeTabView('A', view);
  expect([old.isShowing(), view.isShowing()]).toEqual([false, true]);
});

test('without tabs the placeholder is shown; a batch lays out once', () => {
  pane.setPlaceholderText('Nothing open');
  // The placeholder is made in a layout pass, which setting the text does not start.
  root.doResize();
  expect(pane.element.textContent).toContain('Nothing open');
  startBatchUpdate();
  append('ABC');
  // Tabs are known to the pane during the batch, but enter the strip when it ends.
  expect(strip()).toBe('');
  endBatchUpdate();
  expect(strip()).toBe('ABC');
  expect(pane.element.textContent).not.toContain('Nothing open');
});
