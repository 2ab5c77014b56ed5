import { remove } from '../../../foundation/lists.ts';
import type { Setting } from '../../../foundation/settings/settings.ts';
import { Linkifier } from '../../../ui/link/linkifier.ts';
import type { MeasuredProfile } from '../../model/measured-profile.ts';
import type { ProfileDataGridNode } from './profile-data-grid-node.ts';
import { type RowComparator, type RowParent, sortBelow } from './row-operations.ts';

/** What the rows read of their view. */
export interface PercentChoices {
  readonly showSelfTimeAsPercent: Setting<boolean>;
  readonly showTotalTimeAsPercent: Setting<boolean>;
}

export type SortProperty = 'selfTime' | 'totalTime' | 'functionName';

/** A link that has more characters than this is cut in the middle. */
const maxLinkLength = 30;

/**
 * The top level of a call tree; its view puts these rows into the grid. They are out of it while the tree is
 * sorted, focused or has a function left out.
 */
export abstract class ProfileDataGridTree implements RowParent {
  /** Descending, then ascending. */
  private static readonly propertyComparators = [
    new Map<SortProperty, RowComparator>(),
    new Map<SortProperty, RowComparator>(),
  ];

  children: ProfileDataGridNode[] = [];
  /** What 100 % stands for. */
  totalTime = 0;
  /** The order that all rows are in, or will be when they are opened. */
  lastComparator: RowComparator | undefined;
  /** Whether there is something to restore. */
  isChanged = false;
  readonly linkifier = new Linkifier(new Linkifier.DefaultFormatter(maxLinkLength));

  constructor(
    readonly profileView: PercentChoices,
    protected readonly _profile: MeasuredProfile,
  ) {
    this.restore();
  }

  /** The same function for the same question, so that a row can tell that it is in that order already. */
  static propertyComparator(property: SortProperty, isAscending: boolean): RowComparator {
    const known = ProfileDataGridTree.propertyComparators[Number(isAscending)];
    const sign = isAscending ? 1 : -1;
    if (!known.has(property))
      known.set(property, (a, b) =>
        a[property] < b[property] ? -sign : a[property] > b[property] ? sign : 0,
      );
    return known.get(property)!;
  }

  percentOf(time: number): number {
    return this.totalTime && (time / this.totalTime) * 100;
  }

  sort(comparator: RowComparator): void {
    sortBelow(this, comparator);
  }

  /** Shows only this row's share. The tree has to be sorted again. */
  focus(row: ProfileDataGridNode): void {
    this.isChanged = true;
    this.lastComparator = undefined;
    const top = this._focus(row);
    top.parent?.removeChild(top);
    this.children = [top];
    this.totalTime = row.totalTime;
  }

  /** Leaves the row's function out, wherever it stands. The tree has to be sorted again. */
  exclude(row: ProfileDataGridNode): void {
    this.isChanged = true;
    this.lastComparator = undefined;
    this._exclude(row.callUID);
  }

  /** Builds the tree anew, unsorted. */
  restore(): void {
    this.linkifier.reset();
    this.isChanged = false;
    this.lastComparator = undefined;
    this.totalTime = this._profile.head.totalTime;
    this.children = [];
    this._sharedPopulate();
  }

  /** The top level is always there. */
  populate(): void {}

  appendChild(child: ProfileDataGridNode): void {
    this.children.push(child);
  }

  removeChild(child: ProfileDataGridNode): void {
    remove(this.children, child, true);
  }

  absorb(): void {}

  protected abstract _sharedPopulate(): void;

  /** Answers the row that is to be the only one of the top level. */
  protected abstract _focus(row: ProfileDataGridNode): ProfileDataGridNode;

  protected abstract _exclude(callUID: number): void;
}
