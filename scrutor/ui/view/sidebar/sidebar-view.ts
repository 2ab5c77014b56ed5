import { SplitView } from '../split-view.ts';

/** Where the sidebar lies: before or after the main pane. */
export type SidebarPosition = 'Start' | 'End';
export const SidebarPosition = { Start: 'Start', End: 'End' } as const;

export interface SidebarViewEvents {
  /** The sidebar's width in px, after every resize. */
  Resized: number;
}

/** A split view side by side whose panes are shown and hidden by name. */
export class SidebarView extends SplitView<SidebarViewEvents> {
  static readonly EventTypes = { Resized: 'Resized' } as const;
  static readonly SidebarPosition = SidebarPosition;

  constructor(
    position: SidebarPosition,
    sidebarWidthSettingName?: string,
    defaultSidebarWidth?: number,
    defaultSidebarHeight?: number,
  ) {
    super(true, sidebarWidthSettingName, defaultSidebarWidth, defaultSidebarHeight);
    this.setSecondIsSidebar(position === SidebarPosition.End);
  }

  setSidebarWidth(width: number): void {
    this.setSidebarSize(width);
  }

  sidebarWidth(): number {
    return this.sidebarSize();
  }

  override onResize(): void {
    super.onResize();
    this.dispatchEventToListeners('Resized', this.sidebarWidth());
  }

  hideMainElement(): void {
    if (this.isSidebarSecond()) this.showOnlySecond();
    else this.showOnlyFirst();
  }

  showMainElement(): void {
    this.showBoth();
  }

  hideSidebarElement(): void {
    if (this.isSidebarSecond()) this.showOnlyFirst();
    else this.showOnlySecond();
  }

  showSidebarElement(): void {
    this.showBoth();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.mainElement, this.sidebarElement];
  }
}
