/*
 * Shows the distribution of a captured profile as a grid. The view may be made before or after the
 * distribution comes, so _refreshView is called from the constructor and again by the header, and
 * makes the grid when the data is there.
 */
import './native-memory-snapshot-view.css';
import { settings } from '../../../foundation/settings/settings.ts';
import type { ProfileView } from '../../../profiles/profile-view.ts';
import { View } from '../../../ui/view/view.ts';
import type { NativeMemoryProfileHeader } from '../native-memory-profile-header.ts';
import { NativeSnapshotDataGrid } from './native-snapshot-data-grid.ts';

/** Empty while the capture runs, and its grid from then on. */
export class NativeMemorySnapshotView extends View implements ProfileView {
  dataGrid: NativeSnapshotDataGrid | undefined;
  private readonly _showUninstrumentedSize = settings.createSetting(
    'showNativeSnapshotUninstrumentedSize',
    false,
  );

  constructor(readonly profile: NativeMemoryProfileHeader) {
    super();
    this.element.classList.add('native-memory-view', 'vbox');
    settings.showNativeSnapshotUninstrumentedSize = this._showUninstrumentedSize;
    this._refreshView();
  }

  /** For the header, when the distribution has come. */
  _refreshView(): void {
    const { profile } = this;
    // Ends the constructor's call while the capture still runs.
    if (!profile._memoryBlock) return;
    // The grid gets the setting's present value, so a later change does not reach it.
    this.dataGrid = new NativeSnapshotDataGrid(
      profile,
      profile._memoryBlock,
      this._showUninstrumentedSize.get(),
    );
    this.dataGrid.show(this.element);
  }
}
