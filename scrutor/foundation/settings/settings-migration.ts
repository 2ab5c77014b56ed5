import { type Settings, settings } from './settings.ts';

/** More breakpoints than this are no choice of a user but copies of copies, and they slow everything down. */
const MAX_BREAKPOINTS = 500_000;

/**
 * The step at index v leads from version v of the stored settings to v + 1. These are the first to create their
 * settings, so the fields that they name have to be those of the owner.
 */
const steps: ((registry: Settings) => void)[] = [
  ({ breakpoints }) => {
    if (breakpoints.get().length > MAX_BREAKPOINTS) breakpoints.set([]);
  },
  registry => registry.createSetting<{ url: string }[]>('previouslyViewedFiles', [], ['url']).set([]),
  registry => {
    registry
      .createSetting<Record<string, { urlPrefix: string; pathPrefix: string }[]>>('fileSystemMapping', {}, [
        'urlPrefix',
        'pathPrefix',
      ])
      .set({});
    registry.storage?.removeItem('fileMappingEntries');
  },
  registry => {
    // The misspelt name is the one that was in use.
    const former = registry.createSetting('showHeaSnapshotObjectsHiddenProperties', false);
    registry.showAdvancedHeapSnapshotProperties.set(former.get());
  },
];

/** Brings what an older front-end has stored up to the present layout. Runs before any model reads it. */
export class VersionController {
  static readonly currentVersion = steps.length;

  constructor(private readonly _settings: Settings = settings) {}

  updateVersion(): void {
    const version = this._settings.createSetting('scrutorVersion', 0);
    for (const step of steps.slice(firstStep(version.get()))) step(this._settings);
    version.set(VersionController.currentVersion);
  }
}

/** A version that somebody edited into nonsense counts as none. */
function firstStep(version: unknown): number {
  return Number.isInteger(version) && (version as number) > 0 ? (version as number) : 0;
}
