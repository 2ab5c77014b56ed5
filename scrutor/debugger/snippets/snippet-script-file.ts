import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Breakpoint } from '../breakpoints/breakpoint.ts';
import { BaseScriptFile } from '../mappings/base-script-file.ts';
import { Script } from '../script.ts';
import type { Snippet } from './snippet-storage.ts';

/** Ties the file of a snippet to its latest run. */
export class SnippetScriptFile extends BaseScriptFile {
  /** The number of that run among those of all snippets, until it is released. */
  evaluationIndex: number | undefined;
  /** The text of that run. */
  runText: string | undefined;
  /** What the backend has compiled for that run, once it has said so. */
  script: Script | undefined;
  /** Those of the last run's script, while the text is another one. */
  pastBreakpoints: Breakpoint[] = [];

  constructor(
    readonly snippet: Snippet,
    readonly uiSourceCode: UISourceCode,
  ) {
    super();
  }

  hasDivergedFromVM(): boolean {
    return !this.script;
  }

  /** The address under which the run is compiled. */
  evaluationURL(): string {
    return `${Script.snippetSourceURLPrefix}${this.snippet.id}_${this.evaluationIndex}`;
  }

  endPastRun(): void {
    for (const breakpoint of this.pastBreakpoints) if (!breakpoint.isRemoved()) breakpoint.remove();
    this.pastBreakpoints = [];
  }

  /** The script stays in the page, but is no longer this file's. A run that is still being compiled goes on. */
  release(): void {
    if (!this.script) return;
    this.script = undefined;
    this.evaluationIndex = undefined;
  }
}
