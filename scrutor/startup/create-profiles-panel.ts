/*
 * Collects the profile types that suit this window and hands them to a new Profiles panel.
 */
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { HeapSnapshotProfileType } from '../heap/heap-snapshot-profile-type.ts';
import { TrackingHeapSnapshotProfileType } from '../heap/tracking/tracking-profile-type.ts';
import { isWorkerFrontend } from '../host/worker-frontend.ts';
import { CanvasProfileType } from '../profiles/canvas/canvas-profile-type.ts';
import { CPUProfileType } from '../profiles/cpu/cpu-profile-type.ts';
import type { ProfileType } from '../profiles/profile-type.ts';
import { ProfilesPanel } from '../profiles/profiles-panel.ts';

/** The one place that knows all types of profiles. Only reached by `import()`, as the Profiles panel's piece. */
export function createProfilesPanel(): ProfilesPanel {
  // Each call makes new instances, so two panels would not share the state of their types.
  const types: ProfileType[] = [
    new CPUProfileType(),
    new HeapSnapshotProfileType(),
    new TrackingHeapSnapshotProfileType(),
  ];
  // The canvas type comes last, and only outside a worker's frontend with its experiment enabled;
  // for a worker the experiment is not even asked about.
  if (!isWorkerFrontend() && experimentsSettings.canvasInspection.isEnabled())
    types.push(new CanvasProfileType());
  return new ProfilesPanel(types);
}
