import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { ScriptFile, ScriptFileEvents } from '../../workspace/script-file.ts';

/** A script file that changes its state without a passage and has nothing to compare. */
export abstract class BaseScriptFile extends VelsorObject<ScriptFileEvents> implements ScriptFile {
  abstract hasDivergedFromVM(): boolean;

  runsOtherText(): boolean {
    return this.hasDivergedFromVM();
  }

  runningText(): null {
    return null;
  }

  isDivergingFromVM(): boolean {
    return false;
  }

  isMergingToVM(): boolean {
    return false;
  }

  checkMapping(): void {}

  textCommitted(_before: string | null): void {}
}
