/*
 * Builds each of the three panels alone in the page, against a backend whose answers the tests
 * give by hand. The CPU test goes through a whole recording and its clearing, the heap test looks
 * at the state right after construction, and the canvas test follows the launcher button from
 * disabled to enabled.
 */
import { expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { showGrid } from '../../grids/table/testing.ts';
import { HeapProfilerDispatcher } from '../../heap/model/heap-profiler-dispatcher.ts';
import { profileOf } from '../../profiles/cpu/testing.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { launcherButton, sidebarRows, startProfilerModels } from '../../profiles/testing.ts';
import { CanvasProfilerPanel, CPUProfilerPanel, HeapProfilerPanel } from './profiler-panels.ts';

function show(PanelClass: new () => ProfilesPanel) {
  const backend = startProfilerModels();
  Velsor.scrutorView.detach();
  Velsor.heapProfilerDispatcher = new HeapProfilerDispatcher();
  const panel = new PanelClass();
  showGrid(panel);
  return { panel, backend };
}

const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(element => element.textContent);
const sections = () => textsOf('.sidebar-tree-section:not(.hidden)');

test('the CPU panel offers no choice, shows its own recording, and keeps its section', () => {
  const { panel, backend } = show(CPUProfilerPanel);
  expect([panel.name, textsOf('label input[type=radio]'), textsOf('h1')]).toEqual([
    'cpu-profiler',
    [],
    [panel.getProfileType('CPU')!.description],
  ]);
  // The first click starts a recording and the second stops it; the profile itself arrives with
  // the answer to Profiler.stop.
  launcherButton()!.click();
  launcherButton()!.click();
  backend.answer('Profiler.stop', { profile: profileOf(['main']) });
  // The launcher button is gone once the recording is listed.
  expect([sidebarRows(), launcherButton()]).toEqual([['[Profile 1]'], null]);
  panel.clearResultsButton.element.click();
  expect([sidebarRows(), sections()]).toEqual([[], ['CPU PROFILES']]);
});

test('the heap panel has both heap types, and starts with snapshots whatever was stored', () => {
  show(HeapProfilerPanel);
  expect([textsOf('input[type=radio]').length, sections(), launcherButton()!.textContent]).toEqual([
    2,
    ['HEAP SNAPSHOTS'],
    'Take Snapshot',
  ]);
  // The constructor's choice must reach the stored setting too, not just the sidebar and the
  // launcher.
  expect(settings.createSetting('selectedProfileType', '').get()).toBe('HEAP');
});

test('the canvas panel can capture once its switch is on', () => {
  const { panel, backend } = show(CanvasProfilerPanel);
  expect(launcherButton()!.disabled).toBe(true);
  panel.element.querySelector<HTMLElement>('.profile-canvas-decoration button')!.click();
  // The switch sends a command, and the launcher can be used after the backend has agreed.
  backend.answer('Canvas.enable');
  expect(launcherButton()!.disabled).toBe(false);
});
