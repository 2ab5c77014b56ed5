import type { VelsorObject } from '../foundation/velsor-object.ts';
import type { UISourceCode } from './ui-source-code.ts';

export interface ScriptFileEvents {
  DidMergeToVM: UISourceCode;
  DidDivergeFromVM: UISourceCode;
}

/** Tracks whether the text of a file is still that of the script which the page runs. */
export interface ScriptFile extends VelsorObject<ScriptFileEvents> {
  hasDivergedFromVM(): boolean;
  /** True only during the passage from being in step to having diverged. */
  isDivergingFromVM(): boolean;
  /** True only during the passage back. */
  isMergingToVM(): boolean;
  checkMapping(): void;
}

export const ScriptFile = {
  Events: { DidMergeToVM: 'DidMergeToVM', DidDivergeFromVM: 'DidDivergeFromVM' },
} as const;
