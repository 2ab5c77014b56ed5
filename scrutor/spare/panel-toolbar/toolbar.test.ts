/*
 * Checks the bar in a laid-out page, since which buttons wrap is read from their measured places.
 * One test narrows the bar and follows the wrapped buttons into the drop-down and back, the next
 * follows the mark of the selected panel through bar and context menu, and the last table drags
 * the bar towards another edge. The toolbar learns of widths and selections from the tests, which
 * act as its owner.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Piece } from '../../foundation/piece.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { Panel } from '../../shell/panel.ts';
import { PanelDescriptor } from '../../shell/panel-descriptor.ts';
import { elementWith, textsOf } from '../../sources/panes/testing.ts';
import { startWindow } from '../../sources/testing.ts';
import { Toolbar } from './toolbar.ts';

const titles = ['Network', 'Connections', 'Logs', 'Timeline', 'Console'];
const arrow = () => document.querySelector<HTMLElement>('.toolbar-dropdown-arrow')!;
const listed = () => textsOf('.toolbar-dropdown .toolbar-label');
const barButton = (title: string) => elementWith(title, '.panel-toolbar > .toggleable');

afterEach(() => {
  vi.restoreAllMocks();
  document.querySelector('.panel-toolbar')?.remove();
});

/** Over the tabs of a main window whose panels are still to be fetched. */
function showToolbar(): Toolbar {
  startWindow();
  const toolbar = new Toolbar(Velsor.scrutorView);
  document.body.append(toolbar.element);
  for (const title of titles) {
    const name = title.toLowerCase();
    // The panel comes from an async piece, so a click shows it only later; that is why the tests
    // poll for the current panel.
    const descriptor = new PanelDescriptor(name, title, new Piece(async () => () => new Panel(name)));
    Velsor.scrutorView.addPanel(descriptor);
    toolbar.addPanel(descriptor);
  }
  return toolbar;
}

function setWidth(toolbar: Toolbar, width: number): void {
  toolbar.element.style.width = `${width}px`;
  toolbar.resize();
}

test('a narrow bar lists exactly its wrapped buttons, and shows the chosen panel', async () => {
  const toolbar = showToolbar();
  // With the padding of the empty controls at the right.
  const fullWidth = Math.ceil(barButton('Console').getBoundingClientRect().right) + 4;
  expect(arrow().checkVisibility()).toBe(false);
  // Two px short, so that the last button alone wraps.
  setWidth(toolbar, fullWidth - 2);
  await userEvent.click(arrow());
  expect(listed()).toEqual(['Console']);
  // The list is still open here. A resize closes it before it measures, and at the full width the
  // arrow goes too.
  setWidth(toolbar, fullWidth);
  expect([arrow().checkVisibility(), listed()]).toEqual([false, []]);

  // The bar now ends 50 px into Logs, so that button and the two after it wrap.
  setWidth(toolbar, barButton('Logs').offsetLeft + 50);
  await userEvent.click(arrow());
  expect(listed()).toEqual(['Logs', 'Timeline', 'Console']);
  const list = document.querySelector('.toolbar-dropdown')!.getBoundingClientRect();
  const { bottom, right } = arrow().getBoundingClientRect();
  expect([list.top, Math.round(list.right)]).toEqual([bottom, Math.round(right)]);
  await userEvent.keyboard('{Escape}');
  expect([listed(), arrow().matches('.dropdown-visible')]).toEqual([[], false]);

  await userEvent.click(arrow());
  await userEvent.click(elementWith('Timeline', '.toolbar-dropdown .toggleable'));
  await expect.poll(() => Velsor.scrutorView.currentPanel()?.name).toBe('timeline');
  expect(listed()).toEqual([]);
});

test('the selected panel has the one mark, in the bar and in the menu of the wrapped ones', async () => {
  const toolbar = showToolbar();
  const widths = () => titles.map(title => barButton(title).offsetWidth);
  const before = widths();
  for (const title of ['Network', 'Timeline']) {
    await userEvent.click(barButton(title));
    await expect.poll(() => Velsor.scrutorView.currentPanel()?.name).toBe(title.toLowerCase());
    // Nothing here passes the selection on, so the test tells the bar itself.
    toolbar.panelSelected(Velsor.scrutorView.currentPanel()!);
  }
  // The widths are compared because a mark that widened its button could make others wrap.
  expect([textsOf('.panel-toolbar .toggled-on'), widths()]).toEqual([['Timeline'], before]);

  setWidth(toolbar, barButton('Timeline').offsetLeft + 50);
  await userEvent.click(arrow(), { button: 'right' });
  const items = textsOf('.soft-context-menu-item');
  expect(items.map(text => /\w+/.exec(text)![0])).toEqual(['Timeline', 'Console']);
  const ticks = document.querySelectorAll('.soft-context-menu-item-checkmark');
  // Each item has a tick element, so the test asks whether it can be seen, opacity included.
  expect([...ticks].map(tick => tick.checkVisibility({ opacityProperty: true }))).toEqual([true, false]);
  await userEvent.click(elementWith(items[1], '.soft-context-menu-item'));
  await expect.poll(() => Velsor.scrutorView.currentPanel()?.name).toBe('console');
});

// Columns: the docked side, what is grabbed, the last distance from the far edge, and the sides
// asked for. The distance runs to the right edge, or to the bottom one when docked right. So 199
// px asks for a move and 201 px does not, nor does a drag by a button or in an undocked window.
test.for([
  ['bottom', 'bar', 199, ['right']],
  ['bottom', 'bar', 201, []],
  ['right', 'bar', 199, ['bottom']],
  ['bottom', 'button', 199, []],
  ['undocked', 'bar', 199, []],
] as const)(
  'docked to %s, a drag of the %s from 300 px before the edge to %d px',
  ([side, handle, left, asked]) => {
    const toolbar = showToolbar();
    Velsor.dockController.setDockSide(side);
    const request = vi.spyOn(ScrutorFrontendHost, 'requestSetDockSide').mockReturnValue();
    const send = (type: string, distance: number) => {
      const place =
        side === 'right' ? { clientY: innerHeight - distance } : { clientX: innerWidth - distance };
      const target = handle === 'bar' ? toolbar.element : barButton('Logs');
      target.dispatchEvent(new PointerEvent(type, { ...place, bubbles: true }));
    };
    send('pointerdown', 300);
    send('pointermove', left);
    send('pointerup', left);
    expect(request.mock.calls.flat()).toEqual(asked);
  },
);
