import { longestWait } from '../../foundation/edit-queue.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isUserActing, untilNextStep } from '../../ui/input/user-input.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { SourceEditors } from './source-editors.ts';

/**
 * A page that loads anew takes its files away, and brings the last of them with its source maps. Until then the user may
 * ask for them, by name or by a link, and gets those of the new page.
 */
export class AwaitedFiles {
  /** By address. */
  private readonly _files = new Map<string, UISourceCode>();
  private _timer: number | undefined;

  constructor(private readonly _editors: Pick<SourceEditors, 'isKeptOpen' | 'viewForFile'>) {}

  /** Their page has gone. */
  add(files: readonly UISourceCode[]): void {
    for (const file of files) this._files.set(file.uri(), file);
    clearTimeout(this._timer);
    this._timer = window.setTimeout(() => this._files.clear(), longestWait);
  }

  /** Those that the next page has not brought yet, and may never bring. */
  list(): UISourceCode[] {
    return [...this._files.values()].filter(file => !this._present(file));
  }

  /**
   * Calls back with the file, at once if it is there or kept open. Else with the one that comes in its place, unless the
   * user has done something else by then, or the page has stopped: where it stands is in front then.
   */
  whenPresent(file: UISourceCode, callback: (file: UISourceCode) => void): void {
    const present = this._present(file);
    if (present) {
      callback(present);
      return;
    }
    const { workspace, debuggerModel } = Velsor;
    const isForUser = isUserActing();
    const look = () => {
      const arrived = this._present(file);
      if (!arrived) return;
      end();
      callback(arrived);
      // The editor in front had the focus, and the user has not typed there since.
      if (isForUser) this._editors.viewForFile(arrived).focus();
    };
    const missed = () =>
      Velsor.showErrorMessage(UIString('The file %s has gone, and has not come again.', file.displayName()));
    const timer = setTimeout(missed, longestWait);
    const end = () => {
      clearTimeout(timer);
      workspace.removeEventListener('UISourceCodeAdded', look);
      debuggerModel.removeEventListener('DebuggerPaused', end);
    };
    workspace.addEventListener('UISourceCodeAdded', look);
    debuggerModel.addEventListener('DebuggerPaused', end);
    untilNextStep().addEventListener('abort', end);
  }

  private _present(file: UISourceCode): UISourceCode | null {
    if (this._editors.isKeptOpen(file)) return file;
    return Velsor.workspace.uiSourceCode(file.project().id(), file.path());
  }
}
