import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { isWorkerFrontend } from '../host/worker-frontend.ts';
import { CanvasProfileType } from '../profiles/canvas/canvas-profile-type.ts';
import { CPUProfileType } from '../profiles/cpu/cpu-profile-type.ts';
import type { ProfileType } from '../profiles/profile-type.ts';
import { ProfilesPanel } from '../profiles/profiles-panel.ts';

/** The piece of the Profiles panel, and the one place that knows all its types. Reached by `import()` alone. */
export function createProfilesPanel(): ProfilesPanel {
  const types: ProfileType[] = [new CPUProfileType()];
  if (!isWorkerFrontend() && experimentsSettings.canvasInspection.isEnabled())
    types.push(new CanvasProfileType());
  return new ProfilesPanel(types);
}
