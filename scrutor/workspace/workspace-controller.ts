import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { OldTexts } from './folders/old-texts.ts';
import { unsavedEditsWarning } from './unsaved-edits.ts';
import type { Workspace } from './workspace.ts';

/** In ms: whoever only passes through the window causes one walk through the folders, not several. */
const refreshDelay = 1000;

/** Drops the revisions of a page that has gone. When the user comes back, looks for what has changed in the folders. */
export class WorkspaceController {
  private _isRefreshScheduled = false;

  constructor(private readonly _workspace: Workspace) {
    Velsor.resourceTreeModel.addEventListener('InspectedURLChanged', () =>
      _workspace.storedRevisions.filterOutStaleRevisions(),
    );
    const oldTexts = new OldTexts(_workspace);
    window.addEventListener('focus', () => {
      oldTexts.readAgain();
      this._scheduleRefresh();
    });
    // Where Sources is there, it asks itself, and shows the files. An edit in Elements may be written without it.
    window.addEventListener('beforeunload', event => {
      if (Velsor.panels?.has('sources') || !_workspace.unsavedSourceCodes().length) return;
      event.preventDefault();
      event.returnValue = UIString(unsavedEditsWarning);
    });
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
