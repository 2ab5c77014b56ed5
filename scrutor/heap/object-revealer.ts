import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { menuTitle } from '../host/platform.ts';
import type { ProfilesPanel } from '../profiles/profiles-panel.ts';
import { HeapProfilerAgent } from '../protocol/agents.ts';
import { textOf } from '../protocol/foreign.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import type { ContextMenu, ContextMenuProvider } from '../ui/menu/context-menu.ts';
import type { HeapProfileHeader } from './heap-profile-header.ts';
import type { HeapSnapshotProfileType } from './heap-snapshot-profile-type.ts';

/** The titles of the heap views that can look for an object. */
export type RevealingView = 'Summary' | 'Dominators';

/** Offers to find an object of the inspected page in the snapshots, while their panel is the current one. */
export class HeapObjectRevealer implements ContextMenuProvider {
  constructor(private readonly _type: HeapSnapshotProfileType) {}

  appendApplicableItems(_event: MouseEvent, menu: ContextMenu, target: object): void {
    const objectId = target instanceof RemoteObject ? target.objectId : undefined;
    if (!objectId || !this._isPanelCurrent() || !this._liveSnapshots().length) return;
    for (const view of ['Dominators', 'Summary'] as const) {
      menu.appendItem(revealItemTitle(view), () => this._reveal(objectId, view));
    }
  }

  private _reveal(objectId: string, view: RevealingView): void {
    HeapProfilerAgent.getHeapObjectId(objectId, (error, heapSnapshotObjectId) => {
      if (error || !this._isPanelCurrent()) return;
      const id = Number.parseInt(textOf(heapSnapshotObjectId), 10);
      // Ids rise with time: this is the first snapshot that was taken after the object was made.
      const header = this._liveSnapshots().find(({ maxJSObjectId = 0 }) => maxJSObjectId >= id);
      if (header) showObject(this._type.panel, header, id, view);
    });
  }

  private _isPanelCurrent(): boolean {
    return Velsor.scrutorView.currentPanel() === this._type.panel;
  }

  private _liveSnapshots(): HeapProfileHeader[] {
    return this._type.getProfiles().filter(header => header.backendKnowsObjects());
  }
}

export function revealItemTitle(view: RevealingView): string {
  return view === 'Summary'
    ? menuTitle('Reveal in Summary View', 'Reveal in Summary view')
    : menuTitle('Reveal in Dominators View', 'Reveal in Dominators view');
}

/** Opens that snapshot in that view, and marks the object. */
export function showObject(
  panel: ProfilesPanel,
  header: HeapProfileHeader,
  snapshotObjectId: number,
  viewTitle: RevealingView,
): void {
  if (!header.profileType().holds(header) || !panel._showProfile(header)) return;
  const view = header.view(panel);
  view.changeView(viewTitle, () =>
    view.revealObject(snapshotObjectId, found => {
      if (!found) Velsor.showErrorMessage(UIString('Cannot find corresponding heap snapshot node'));
    }),
  );
}
