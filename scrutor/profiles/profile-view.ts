import type { ContextMenu } from '../ui/menu/context-menu.ts';
import type { View } from '../ui/view/view.ts';
import type { ProfileHeader } from './profile-header.ts';

/**
 * Takes the number of matches, at once or later. A view whose content changes under a search reports its former
 * number negated, and then searches again with the same query and callback.
 */
export type SearchCallback = (view: ProfileView, matchCount: number) => void;

export interface ProfileViewSearch {
  /** Written by the panel before a search, and taken away when that is cancelled. */
  currentQuery?: string;
  performSearch(query: string, finishedCallback: SearchCallback): void;
  searchCanceled(): void;
  jumpToFirstSearchResult(): void;
  jumpToNextSearchResult(): void;
  jumpToPreviousSearchResult(): void;
  /** Counts from 0; -1 while no result is current. */
  currentSearchResultIndex(): number;
}

/** What the panel shows for one profile; its element fills the view area. The search is there whole, or not at all. */
export interface ProfileView extends View, Partial<ProfileViewSearch> {
  readonly profile: ProfileHeader;
  /** Stand in the panel's bar while the view is shown. */
  readonly statusBarItems?: HTMLElement[];
  populateContextMenu?(menu: ContextMenu, event: MouseEvent): void;
  /** Called once, when the profile is removed or has failed to load. The view is detached by then. */
  dispose?(): void;
}
