import type { ConsoleEntry } from './messages/console-entry.ts';

/** A message that holds those after it, until the group is ended. Groups lie inside one another. */
export class ConsoleGroup {
  readonly depth: number;

  constructor(
    readonly parentGroup: ConsoleGroup | undefined,
    public isCollapsed: boolean,
  ) {
    this.depth = (parentGroup?.depth ?? 0) + 1;
  }

  /** Whether its messages can be seen: the group and all around it are open. */
  isOpen(): boolean {
    return !this.isCollapsed && (this.parentGroup?.isOpen() ?? true);
  }

  /** Opens it and all around it. */
  open(): void {
    this.isCollapsed = false;
    this.parentGroup?.open();
  }
}

/** The height of a row that was never drawn, in px: that of one line. */
const estimatedHeight = 20;

/** What the console keeps for every entry, drawn or not. */
export class ConsoleRow {
  /** As it was when the row was last in the page. */
  height = estimatedHeight;
  /** Only while the row is in the page. */
  element: HTMLElement | undefined;
  /** The group that the entry begins. */
  ownGroup: ConsoleGroup | undefined;

  constructor(
    readonly entry: ConsoleEntry,
    readonly group: ConsoleGroup | undefined,
  ) {}
}
