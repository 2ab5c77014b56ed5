import { UIString } from '../../foundation/text/ui-string.ts';
import { UserActionNames, userMetrics } from '../../foundation/user-metrics.ts';
import { notifications } from '../../foundation/velsor-object.ts';
import { StatusBarComboBox } from '../../ui/bar/status-bar-item.ts';
import type { NodeIdRange } from '../channel/records.ts';
import type { HeapProfileHeader } from '../heap-profile-header.ts';

/** Chooses the snapshot to compare with. The choice stays with its header while others come and go. */
export class BaseSelector {
  readonly comboBox = new StatusBarComboBox(() => this._choose(), 'heap-base-select');
  private _headers: HeapProfileHeader[] = [];
  private _chosen: HeapProfileHeader | undefined;

  constructor(
    private readonly _profile: HeapProfileHeader,
    private readonly _changed: () => void,
  ) {}

  /** Until the user chooses: the snapshot before this one, and the first other one for a file. */
  get base(): HeapProfileHeader | undefined {
    const { _profile: profile } = this;
    const related = relatedTo(profile, this._headers);
    const other = profile.fromFile()
      ? related.find(header => header !== profile)
      : related[related.indexOf(profile) - 1];
    return this._chosen ?? other ?? related[0];
  }

  /** Takes the finished headers of the type. */
  setHeaders(headers: HeapProfileHeader[]): void {
    this._headers = headers;
    if (this._chosen && !headers.includes(this._chosen)) this._chosen = undefined;
    const titles = headers.map(header => header.title);
    setOptions(this.comboBox, titles, this.base ? headers.indexOf(this.base) : -1);
  }

  private _choose(): void {
    this._chosen = this._headers[this.comboBox.selectedIndex()];
    this._changed();
  }
}

/** Chooses the objects that were allocated between two snapshots, or all of them. */
export class AllocationFilterSelector {
  readonly comboBox = new StatusBarComboBox(() => this._choose(), 'heap-filter-select');
  private _headers: HeapProfileHeader[] = [];
  /** The later of the two snapshots. */
  private _chosen: HeapProfileHeader | undefined;
  /** Chosen in the strip above the summary, and has an option of its own while it holds. */
  private _window: NodeIdRange | undefined;

  /** `chosenHere` tells that an option has taken the place of a window elsewhere. */
  constructor(
    private readonly _profile: HeapProfileHeader,
    private readonly _changed: (range: NodeIdRange | undefined) => void,
    private readonly _chosenHere: () => void,
  ) {}

  /** Takes the finished headers of the type. The choice may have gone, or have another snapshot at its other end now. */
  setHeaders(headers: HeapProfileHeader[]): void {
    this._headers = relatedTo(this._profile, headers);
    if (this._chosen && !headers.includes(this._chosen)) this._chosen = undefined;
    this._updateOptions();
    this._changed(this._range());
  }

  /** None for a window over everything, which leaves another choice as it is. */
  setWindow(range: NodeIdRange | undefined): void {
    const hadWindow = this._window !== undefined;
    if (!range && !hadWindow) return;
    this._window = range;
    this._chosen = undefined;
    // While a recording goes on this comes often, and the list may be open.
    if (!range || !hadWindow) this._updateOptions();
    this._changed(range);
  }

  /** Goes back to all objects when the choice leaves this one out. */
  include(objectId: number): void {
    const range = this._range();
    if (!range || (objectId > range.minNodeId && objectId <= range.maxNodeId)) return;
    this._show(undefined);
  }

  private _updateOptions(): void {
    const { _headers: headers } = this;
    const labels = headers.map(({ title }, index) =>
      index
        ? UIString('Objects allocated between %s and %s', headers[index - 1].title, title)
        : UIString('Objects allocated before %s', title),
    );
    labels.unshift(UIString('All objects'));
    if (this._window) labels.push(UIString('Objects allocated in the selected time'));
    setOptions(this.comboBox, labels, this._window ? labels.length - 1 : this._index() + 1);
  }

  private _choose(): void {
    const { text } = this.comboBox.selectedOption()!;
    this._show(this._headers[this.comboBox.selectedIndex() - 1]);
    notifications.dispatchEventToListeners(userMetrics.UserAction, {
      action: UserActionNames.HeapSnapshotFilterChanged,
      label: text,
    });
  }

  private _show(chosen: HeapProfileHeader | undefined): void {
    this._chosen = chosen;
    this._window = undefined;
    this._updateOptions();
    this._changed(this._range());
    this._chosenHere();
  }

  private _index(): number {
    return this._chosen ? this._headers.indexOf(this._chosen) : -1;
  }

  private _range(): NodeIdRange | undefined {
    if (!this._chosen) return this._window;
    const previous: HeapProfileHeader | undefined = this._headers[this._index() - 1];
    // Of two files the newer one may have been opened first.
    const ends = [previous, this._chosen].map(header => header?.maxJSObjectId ?? 0);
    return { minNodeId: Math.min(...ends), maxNodeId: Math.max(...ends) };
  }
}

/**
 * Ids of objects tell their age only within one session of the backend. What it has taken is of one; which one a file
 * is from nobody knows, so files are related to files.
 */
function relatedTo(profile: HeapProfileHeader, headers: HeapProfileHeader[]): HeapProfileHeader[] {
  return headers.filter(header => header.fromFile() === profile.fromFile());
}

function setOptions(comboBox: StatusBarComboBox, labels: string[], selectedIndex: number): void {
  comboBox.removeOptions();
  for (const label of labels) comboBox.createOption(label);
  comboBox.setSelectedIndex(selectedIndex);
}
