import { Velsor } from '../foundation/velsor.ts';
import type { Workspace } from './workspace.ts';

/** In ms: whoever only passes through the window causes one walk through the folders, not several. */
const refreshDelay = 1000;

/** Drops the revisions of a page that has gone, and looks for new files when the user comes back. */
export class WorkspaceController {
  private _isRefreshScheduled = false;

  constructor(private readonly _workspace: Workspace) {
    Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', () =>
      _workspace.storedRevisions.filterOutStaleRevisions(),
    );
    window.addEventListener('focus', () => this._scheduleRefresh());
  }

  private _scheduleRefresh(): void {
    if (this._isRefreshScheduled) return;
    this._isRefreshScheduled = true;
    setTimeout(() => {
      this._isRefreshScheduled = false;
      for (const project of this._workspace.projects()) project.refresh('/');
    }, refreshDelay);
  }
}
