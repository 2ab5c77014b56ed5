import { settings } from '../foundation/settings/settings.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** The front-end's own zoom, 1 at level 0 and wherever the browser zooms. */
    zoomFactor(): number;
  }
}

const factors = [0.25, 0.33, 0.5, 0.66, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5];
const defaultPosition = factors.indexOf(1);

/** Whether the zoom is the front-end's own. */
export function isZoomedByHost(): boolean {
  return !ScrutorFrontendHost.isStub && ScrutorFrontendHost.setZoomFactor !== undefined;
}

export function zoomFactor(): number {
  if (!isZoomedByHost()) return 1;
  return factors[defaultPosition + settings.zoomLevel.get()] ?? 1;
}

export function applyStoredZoom(): void {
  if (settings.zoomLevel.get()) ScrutorFrontendHost.setZoomFactor?.(zoomFactor());
}

/** One step in or out, or back to 1. */
export function zoom(step: 1 | -1 | 'reset'): void {
  const level = step === 'reset' ? 0 : settings.zoomLevel.get() + step;
  if (!(defaultPosition + level in factors)) return;
  settings.zoomLevel.set(level);
  ScrutorFrontendHost.setZoomFactor?.(zoomFactor());
}
