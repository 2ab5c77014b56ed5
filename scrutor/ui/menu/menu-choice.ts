declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** For hosts that draw the menus. */
    contextMenuItemSelected: typeof contextMenuItemSelected;
    contextMenuCleared: typeof contextMenuCleared;
  }
}

/** What a drawer of menus needs to know of one entry. Submenus are never reported as chosen. */
export type ContextMenuDescriptor =
  | { type: 'item'; id: number; label: string; enabled: boolean }
  | { type: 'checkbox'; id: number; label: string; checked: boolean; enabled: boolean }
  | { type: 'subMenu'; label: string; enabled: boolean; subItems: ContextMenuDescriptor[] }
  | { type: 'separator' };

/** By entry id. */
export type ContextMenuHandlers = ReadonlyMap<number, () => void>;

let currentHandlers: ContextMenuHandlers | undefined;

/** Choices are reported to the menu that was shown last. */
export function setCurrentMenu(handlers: ContextMenuHandlers): void {
  currentHandlers = handlers;
}

/** Called by whoever draws the menu. */
export function contextMenuItemSelected(id: number): void {
  currentHandlers?.get(id)?.();
}

/** The menu stays current: a drawer may report it closed before it reports the chosen entry. */
export function contextMenuCleared(): void {}
