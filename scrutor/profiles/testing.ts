import { startDebugger } from '../debugger/testing.ts';
import { DOMAgent } from '../dom/dom-agent.ts';
import { Piece } from '../foundation/piece.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { FileManager } from '../host/files/file-manager.ts';
import type { TestBackend } from '../network/testing.ts';
import { ProfilesPanelDescriptor } from '../shell/descriptors/profiles-panel-descriptor.ts';
import { DockController } from '../shell/dock-controller.ts';
import { ScrutorView } from '../shell/scrutor-view.ts';
import { CPUProfilerModel } from './model/cpu-profiler-model.ts';
import type { ProfileType } from './profile-type.ts';
import { ProfilesPanel } from './profiles-panel.ts';

/** The models of `startDebugger` and the CPU profiler's, under a new main window without tabs. */
export function startProfilerModels(): TestBackend {
  Velsor.scrutorView?.detach();
  const backend = startDebugger();
  settings.createSetting('selectedProfileType', '').set('CPU');
  Velsor.panels?.clear();
  Velsor.fileManager = new FileManager();
  Velsor.domAgent = new DOMAgent();
  Velsor.dockController = new DockController();
  Velsor.scrutorView = new ScrutorView();
  Velsor.scrutorView.show(document.body);
  Velsor.cpuProfilerModel = new CPUProfilerModel();
  return backend;
}

/**
 * A new panel as the current one of a new main window, with no command waiting. The types are made once the models
 * are there; the first is selected. `Velsor.log` and `Velsor.showErrorMessage` are mocks.
 */
export function showProfiles<const Types extends readonly ProfileType[]>(
  createTypes: () => Types,
): { panel: ProfilesPanel; backend: TestBackend; types: Types } {
  const backend = startProfilerModels();
  const types = createTypes();
  settings.createSetting('selectedProfileType', '').set(types[0].id);
  const panel = new ProfilesPanel(types);
  Velsor.scrutorView.addPanel(new ProfilesPanelDescriptor(Piece.of(() => panel)));
  Velsor.scrutorView.showInitialPanel();
  Velsor.scrutorView.showPanel('profiles');
  backend.commands.length = 0;
  return { panel, backend, types };
}

/**
 * The rows below "Profiles", without the sections' titles, as "title" or "title: subtitle". A busy one ends in
 * " *", the selected one stands in brackets, a run is indented.
 */
export function sidebarRows(): string[] {
  const rows = document.querySelectorAll(
    '.profiles .sidebar-tree-item:not(.profile-launcher-view-tree-item)',
  );
  return [...rows].map(row => {
    const [title, subtitle] = ['.title', '.subtitle'].map(part => row.querySelector(part)!.textContent);
    const text = `${title}${subtitle ? `: ${subtitle}` : ''}${row.matches('.wait') ? ' *' : ''}`;
    return `${row.matches('.small') ? '  ' : ''}${row.matches('.selected') ? `[${text}]` : text}`;
  });
}

/** Null while a profile is shown. */
export function launcherButton(): HTMLButtonElement | null {
  return document.querySelector('.control-profiling');
}

/** Picks a type in the launcher, by the start of its name. */
export function chooseType(name: string): void {
  const labels = [...document.querySelectorAll('.profile-launcher-view label')];
  labels
    .find(label => label.textContent.startsWith(name))!
    .querySelector('input')!
    .click();
}

/** As the user does with "Load…". */
export function loadFile(name: string, text: string): void {
  const input = document.querySelector<HTMLInputElement>('.profiles > input[type=file]')!;
  const transfer = new DataTransfer();
  transfer.items.add(new File([text], name));
  input.files = transfer.files;
  input.dispatchEvent(new Event('change'));
}
