import { Preferences } from './preferences.ts';
import { queryParamsObject } from './query-parameters.ts';
import { type Settings, settings } from './settings.ts';

export class Experiment {
  constructor(
    /** The name under which the user's choice is stored. */
    readonly name: string,
    /** A format for `UIString`. */
    readonly title: string,
    private readonly _owner: ExperimentsSettings,
  ) {}

  isEnabled(): boolean {
    return this._owner.isEnabled(this.name);
  }

  setEnabled(enabled: boolean): void {
    this._owner.setEnabled(this.name, enabled);
  }
}

/**
 * Features that are off until the user switches each on, and only on pages that allow experiments: the
 * address has a parameter `experiments`, or `Preferences` say so. Choices outlast pages that do not.
 */
export class ExperimentsSettings {
  private readonly _setting;
  private readonly _experiments: Experiment[] = [];

  readonly fileSystemInspection = this._create('fileSystemInspection', 'FileSystem inspection');
  // The blank belongs to the name: stored choices have it.
  readonly canvasInspection = this._create('canvasInspection ', 'Canvas inspection');
  readonly cssRegions = this._create('cssRegions', 'CSS Regions Support');
  readonly frameworksDebuggingSupport = this._create(
    'frameworksDebuggingSupport',
    'Enable frameworks debugging support',
  );
  readonly layersPanel = this._create('layersPanel', 'Show Layers panel');
  readonly stepIntoSelection = this._create('stepIntoSelection', 'Show step-in candidates while debugging.');
  readonly doNotOpenDrawerOnEsc = this._create('doNotOpenDrawerWithEsc', 'Do not open drawer on Esc');
  readonly showEditorInDrawer = this._create('showEditorInDrawer', 'Show editor in drawer');
  readonly gpuTimeline = this._create('gpuTimeline', 'Show GPU data on timeline');
  readonly applyCustomStylesheet = this._create('applyCustomStylesheet', 'Allow custom UI themes');

  constructor(registry: Settings = settings) {
    this._setting = registry.createSetting<Record<string, boolean>>('experiments', {});
    this._forgetUnknownAndDisabled();
  }

  /** In the order in which the settings screen lists them. */
  experiments(): Experiment[] {
    return [...this._experiments];
  }

  experimentsEnabled(): boolean {
    return Preferences.experimentsEnabled || 'experiments' in queryParamsObject;
  }

  isEnabled(experimentName: string): boolean {
    return this.experimentsEnabled() && this._setting.get()[experimentName] === true;
  }

  setEnabled(experimentName: string, enabled: boolean): void {
    const choices = this._setting.get();
    choices[experimentName] = enabled;
    this._setting.set(choices);
  }

  private _create(name: string, title: string): Experiment {
    const experiment = new Experiment(name, title, this);
    this._experiments.push(experiment);
    return experiment;
  }

  private _forgetUnknownAndDisabled(): void {
    const stored = this._setting.get();
    const chosen = this._experiments.filter(experiment => stored[experiment.name] === true);
    this._setting.set(Object.fromEntries(chosen.map(experiment => [experiment.name, true])));
  }
}

export const experimentsSettings = new ExperimentsSettings();
