import type { VelsorObject } from '../foundation/velsor-object.ts';
import type { UISourceCode } from './ui-source-code.ts';

export interface ScriptFileEvents {
  DidMergeToVM: UISourceCode;
  DidDivergeFromVM: UISourceCode;
}

/** Tracks whether the text of a file is still that of the script which the page runs. */
export interface ScriptFile extends VelsorObject<ScriptFileEvents> {
  hasDivergedFromVM(): boolean;
  /** Unlike `hasDivergedFromVM`, false while the saved text runs, whatever has been typed since. */
  runsOtherText(): boolean;
  /** What the file's text would be to be the one that runs; null while that is not known. */
  runningText(): string | null;
  /** True only during the passage from being in step to having diverged. */
  isDivergingFromVM(): boolean;
  /** True only during the passage back. */
  isMergingToVM(): boolean;
  checkMapping(): void;
  /** Called for each commit of the file, before its listeners hear of it, with the committed text from before. */
  textCommitted(before: string | null): void;
}

/** Whether places of running code can be shown in the file: not while it has another text than the one that runs. */
export function showsRunningCode(file: ScriptFile | null): boolean {
  if (!file) return true;
  return !file.isDivergingFromVM() && (!file.hasDivergedFromVM() || file.isMergingToVM());
}

export const ScriptFile = {
  Events: { DidMergeToVM: 'DidMergeToVM', DidDivergeFromVM: 'DidDivergeFromVM' },
} as const;
