import { HeapSnapshotProfileType } from '../../heap/heap-snapshot-profile-type.ts';
import { TrackingHeapSnapshotProfileType } from '../../heap/tracking/tracking-profile-type.ts';
import { CanvasProfileType } from '../../profiles/canvas/canvas-profile-type.ts';
import { CPUProfileType } from '../../profiles/cpu/cpu-profile-type.ts';
import type { MultiProfileLauncherView } from '../../profiles/launcher-views.ts';
import { ProfilesPanel } from '../../profiles/profiles-panel.ts';

// The Profiles panel split into one tab for each profiler. Links to profiles lead to the panel "profiles" alone.

export class CPUProfilerPanel extends ProfilesPanel {
  constructor() {
    super([new CPUProfileType()], 'cpu-profiler');
  }
}

/** Starts with snapshots chosen, and stores that choice. */
export class HeapProfilerPanel extends ProfilesPanel {
  declare protected readonly _launcherView: MultiProfileLauncherView;

  constructor() {
    const snapshots = new HeapSnapshotProfileType();
    super([snapshots, new TrackingHeapSnapshotProfileType()], 'heap-profiler');
    snapshots.treeElement.hidden = false;
    this._launcherView._profileTypeChanged(snapshots);
  }
}

/** Needs no experiment. */
export class CanvasProfilerPanel extends ProfilesPanel {
  constructor() {
    super([new CanvasProfileType()], 'canvas-profiler');
  }
}
