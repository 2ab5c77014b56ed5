import type { ExtensionDescriptor } from '../extensions/extension-server.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { DockSide } from '../shell/dock-controller.ts';
import type { GrantedFolder } from './folder-handle.ts';
import { postTask } from './post-task.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    ScrutorFrontendAPI: typeof ScrutorFrontendAPI;
  }
}

const dockSides: readonly string[] = ['bottom', 'right', 'undocked'] satisfies DockSide[];

/** The host's calls that came before start-up was complete; undefined from then on. */
let earlyCalls: (() => void)[] | undefined = [];

/**
 * How a host answers the front-end. It may do so before its operation has returned: what nobody is ready to hear by
 * then gets a task of its own.
 */
export const ScrutorFrontendAPI = {
  /** For start-up, when everything has been created. */
  loadCompleted(): void {
    const calls = earlyCalls ?? [];
    earlyCalls = undefined;
    for (const call of calls) call();
  },

  setDockSide(side: string): void {
    if (dockSides.includes(side)) Velsor.dockController.setDockSide(side as DockSide);
  },

  /** Only for a page without a connection: a reload hands the dock side on in its address. */
  dispatchQueryParameters({ dockSide }: { dockSide?: string }): void {
    if (dockSide) this.setDockSide(dockSide);
  },

  /** For a host that delivers the backend's messages itself, without a socket. */
  dispatchMessage(message: string | object): void {
    Velsor.dispatch(message);
  },

  /** At any time: extensions that are named early wait for the end of start-up. */
  addExtensions(descriptors: ExtensionDescriptor[]): void {
    whenLoaded(() => Velsor.extensionServer.addExtensions(descriptors));
  },

  /** Extensions that are added afterwards find it as `tabId` of their `inspectedWindow`. */
  setInspectedTabId(tabId: unknown): void {
    whenLoaded(() => {
      Velsor.extensionServer.inspectedTabId = tabId;
    });
  },

  /** The user has chosen this entry of the menu that `showContextMenu` was given last. */
  contextMenuItemSelected(id: number): void {
    Velsor.contextMenuItemSelected(id);
  },

  /** The menu has closed; a choice may still follow. */
  contextMenuCleared(): void {
    Velsor.contextMenuCleared();
  },

  savedURL(url: string): void {
    postTask(() => Velsor.fileManager.savedURL(url));
  },

  canceledSaveURL(url: string): void {
    postTask(() => Velsor.fileManager.canceledSaveURL(url));
  },

  appendedToURL(url: string): void {
    postTask(() => Velsor.fileManager.appendedToURL(url));
  },

  fileSystemsLoaded(fileSystems: GrantedFolder[]): void {
    postTask(() => Velsor.isolatedFileSystemDispatcher.fileSystemsLoaded(fileSystems));
  },

  /** With an error text, or with the folder that the user has picked. */
  fileSystemAdded(errorMessage: string, fileSystem?: GrantedFolder): void {
    Velsor.isolatedFileSystemDispatcher.fileSystemAdded(errorMessage, fileSystem);
  },

  fileSystemRemoved(fileSystemPath: string): void {
    Velsor.isolatedFileSystemDispatcher.fileSystemRemoved(fileSystemPath);
  },

  /** Takes the full paths of the files, as the user's machine writes them. */
  searchCompleted(requestId: number, files: string[]): void {
    for (const index of folderIndexes()) index.searchCompleted(requestId, files);
  },

  indexingTotalWorkCalculated(requestId: number, totalWork: number): void {
    for (const index of folderIndexes()) index.indexingTotalWorkCalculated(requestId, totalWork);
  },

  indexingWorked(requestId: number, worked: number): void {
    for (const index of folderIndexes()) index.indexingWorked(requestId, worked);
  },

  indexingDone(requestId: number): void {
    for (const index of folderIndexes()) index.indexingDone(requestId);
  },
};

function whenLoaded(call: () => void): void {
  if (earlyCalls) earlyCalls.push(call);
  else call();
}

function folderIndexes() {
  return Velsor.fileSystemWorkspaceProvider.indexes();
}
