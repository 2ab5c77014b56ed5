/*
 * Checks the controller against a mocked host: the test calls setDockSide in the host's place and
 * reads from the mock what a click asks for.
 */
import { expect, test, vi } from 'vitest';
import { settings } from '../foundation/settings/settings.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { DockController, type DockSide } from './dock-controller.ts';

// Has to come before the constructor, which already reads this setting to choose what the buttons
// offer.
settings.lastDockState.set('');
const controller = new DockController();
const request = vi.spyOn(ScrutorFrontendHost, 'requestSetDockSide').mockImplementation(() => {});
const bodyClasses = ['dock-to-bottom', 'dock-to-right', 'undocked'];

/** The side that a click on the dock button asks for. */
function offered(): string {
  controller.element.click();
  return request.mock.lastCall![0];
}

test('the button leads back to the side before, and the host decides', () => {
  const changes: DockSide[] = [];
  controller.addEventListener('DockSideChanged', ({ data }) => changes.push(data));
  // Columns: side reported, side then stored as the previous one, side offered, body class. The
  // repeated 'right' keeps 'bottom' stored and sends no event, so five steps give four changes.
  const steps: [DockSide, string, string, string][] = [
    ['bottom', '', 'undocked', 'dock-to-bottom'],
    ['right', 'bottom', 'bottom', 'dock-to-right'],
    ['right', 'bottom', 'bottom', 'dock-to-right'],
    ['undocked', 'right', 'right', 'undocked'],
    ['bottom', 'undocked', 'undocked', 'dock-to-bottom'],
  ];
  for (const [side, before, next, bodyClass] of steps) {
    controller.setDockSide(side);
    expect([settings.lastDockState.get(), offered(), controller.dockSide()]).toEqual([before, next, side]);
    expect(bodyClasses.filter(name => document.body.classList.contains(name))).toEqual([bodyClass]);
  }
  expect(changes).toEqual(['bottom', 'right', 'undocked', 'bottom']);
});
