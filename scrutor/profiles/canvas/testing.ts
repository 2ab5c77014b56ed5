import type { TestBackend } from '../../network/testing.ts';
import { showProfiles } from '../testing.ts';
import { CanvasProfileType } from './canvas-profile-type.ts';

/** The panel with the canvas type alone, which has been enabled. */
export function showCanvasProfiler() {
  const { panel, backend, types } = showProfiles(() => [new CanvasProfileType()]);
  switchButton(types[0]).click();
  backend.answer('Canvas.enable');
  backend.answer('Canvas.hasUninstrumentedCanvases', { result: false });
  return { panel, backend, type: types[0] };
}

export function switchButton(type: CanvasProfileType): HTMLButtonElement {
  return type.decorationElement().querySelector('button')!;
}

/** The view of a capture whose first question has been answered with this log. */
export function showTraceLog(traceLog: unknown): TestBackend {
  const { panel, backend } = showCanvasProfiler();
  panel.toggleRecordButton();
  backend.answer('Canvas.captureFrame', { traceLogId: 'log' });
  backend.answer('Canvas.getTraceLog', { traceLog });
  return backend;
}

/** The methods and parameters of the canvas commands that wait for an answer, as texts. */
export function waiting(backend: TestBackend): string[] {
  return backend.commands
    .filter(({ method }) => method.startsWith('Canvas.'))
    .map(
      ({ method, params }) => `${method.slice('Canvas.'.length)}(${Object.values(params ?? {}).join(', ')})`,
    );
}

export function find<Found extends HTMLElement = HTMLElement>(selector: string): Found {
  return document.querySelector<Found>(selector)!;
}

export function choose(select: HTMLSelectElement, label: string): void {
  select.selectedIndex = [...select.options].findIndex(option => option.text === label);
  select.dispatchEvent(new Event('change'));
}
