/*
 * Lays out split views in a real page and compares pane sizes with the arithmetic of constraints,
 * shares and drags. One root view serves all tests; `show` and `resize` give it its size, and the
 * cleanup empties it and clears the storage, so that no remembered size reaches the next test.
 */
import { afterEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { dragBy } from '../input/testing.ts';
import { SidebarPosition, SidebarView } from './sidebar/sidebar-view.ts';
import { SplitView } from './split-view.ts';
import { View } from './view.ts';

const root = new View();
root.markAsRoot();
root.element.style.cssText = 'position: absolute; left: 0; top: 0';

function show(view: SplitView<never> | SplitView, width: number, height = 100): void {
  // The size must stand before the view is shown, since showing it measures the whole and lays out
  // the panes.
  Object.assign(root.element.style, { width: `${width}px`, height: `${height}px` });
  root.show(document.body);
  (view as SplitView).show(root.element);
}

function resize(width: number): void {
  root.element.style.width = `${width}px`;
  // A changed style alone tells the views nothing; this call makes them measure again.
  root.doResize();
}

afterEach(() => {
  root.detachChildViews();
  root.detach();
  localStorage.clear();
});

test('both panes keep their least sizes', () => {
  // With no constraints each pane keeps 20 px, so 100 px allow 20 to 80. In the last row the main
  // pane's share is 68, leaving 132, but the sidebar's 150 px hold.
  const cases: [
    total: number,
    sidebar: number | undefined,
    main: number | undefined,
    asked: number,
    got: number,
  ][] = [
    [100, undefined, undefined, 10, 20],
    [100, undefined, undefined, 95, 80],
    // The px of the main pane hold against the sidebar's share of 68.
    [200, 0.34, 150, 40, 50],
    [200, 150, 0.34, 160, 150],
  ];
  for (const [total, sidebar, main, asked, got] of cases) {
    const view = new SplitView(true, undefined, 30, 30);
    // The setters do not lay out anything, so the constraints are given before the view is shown.
    view.setSidebarElementConstraints(sidebar);
    view.setMainElementConstraints(main);
    show(view, total);
    view.setSidebarSize(asked);
    expect([view.sidebarSize(), view.sidebarElement.offsetWidth]).toEqual([got, got]);
    view.detach();
  }

  const view = new SplitView(true, undefined, 60);
  show(view, 100);
  // Two panes of at least 20 px do not fit into 30, so the layout is skipped and the old size
  // stays.
  resize(30);
  expect(view.sidebarSize()).toBe(60);
});

test('a sidebar that had to shrink grows back, and comes back after being alone', () => {
  const view = new SplitView(true, undefined, 150);
  show(view, 400);
  resize(120);
  // 120 less the main pane's 20. A layout does not save its outcome, so 150 is still remembered.
  expect(view.sidebarSize()).toBe(100);
  resize(400);
  expect(view.sidebarSize()).toBe(150);

  view.showOnlyFirst();
  // A lone pane makes the view not resizable, and the drag is refused at its start.
  dragBy(view.resizerElement(), -50);
  expect(view.firstElement().offsetWidth).toBe(400);
  view.showBoth();
  expect(view.sidebarElement.offsetWidth).toBe(150);
});

test('remembers each orientation, as a share when the defaults are shares', () => {
  const view = new SplitView(false, 'split-test', 0.5, 0.25);
  show(view, 400, 200);
  expect(view.sidebarElement.offsetHeight).toBe(50);
  // The sidebar lies below, so dragging up by 50 grows it from 50 to 100 of 200 px. Heights are
  // stored under the name with an "H" added.
  dragBy(view.resizerElement(), 0, -50);
  expect(settings.createSetting('split-testH', 0).get()).toBe(0.5);

  view.setVertical(true);
  expect(view.sidebarElement.offsetWidth).toBe(200);
  // Dragging right shrinks the right-hand sidebar from 200 to 100 of 400 px, a share of 0.25; at
  // 800 px that makes 200 again.
  dragBy(view.resizerElement(), 100);
  expect(settings.createSetting('split-test', 0).get()).toBe(0.25);
  resize(800);
  expect(view.sidebarElement.offsetWidth).toBe(200);

  // Hidden by its class the whole has no size, and no share is remembered.
  root.element.style.display = 'none';
  root.doResize();
  // The least sizes cannot fit into 0 px, so 300 is not applied; saving the earlier 200 as a share
  // would divide by zero.
  view.setSidebarSize(300);
  expect(settings.createSetting('split-test', 0).get()).toBe(0.25);
  root.element.style.display = '';
});

test('a sidebar view tells its width and hides its panes by name', () => {
  const widths: number[] = [];
  const view = new SidebarView(SidebarPosition.Start, undefined, 120);
  view.addEventListener('Resized', event => widths.push(event.data));
  show(view, 400);
  expect(view.sidebarElement).toBe(view.firstElement());
  dragBy(view.resizerElement(), 30);
  // Only the last width counts, as every layout pass may report one.
  expect(widths.at(-1)).toBe(150);

  view.hideMainElement();
  expect([view.sidebarElement.offsetWidth, view.mainElement.offsetWidth]).toEqual([400, 0]);
  view.showMainElement();
  view.hideSidebarElement();
  expect([view.sidebarElement.offsetWidth, view.mainElement.offsetWidth]).toEqual([0, 400]);
});
