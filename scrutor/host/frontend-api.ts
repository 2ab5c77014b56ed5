import { Velsor } from '../foundation/velsor.ts';
import type { DockSide } from '../shell/dock-controller.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    ScrutorFrontendAPI: typeof ScrutorFrontendAPI & Partial<FolderAnswers>;
  }
}

/** How a host answers about folders of the user's machine. Whoever asks for folders adds these. */
interface FolderAnswers {
  fileSystemsLoaded(fileSystems: object[]): void;
  fileSystemAdded(errorMessage: string, fileSystem?: object): void;
  fileSystemRemoved(fileSystemPath: string): void;
  searchCompleted(requestId: number, files: string[]): void;
  indexingTotalWorkCalculated(requestId: number, totalWork: number): void;
  indexingWorked(requestId: number, worked: number): void;
  indexingDone(requestId: number): void;
}

const dockSides: readonly string[] = ['bottom', 'right', 'undocked'] satisfies DockSide[];

/** How a host answers the front-end. */
export const ScrutorFrontendAPI = {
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

  savedURL(url: string): void {
    Velsor.fileManager.savedURL(url);
  },

  canceledSaveURL(url: string): void {
    Velsor.fileManager.canceledSaveURL(url);
  },

  appendedToURL(url: string): void {
    Velsor.fileManager.appendedToURL(url);
  },
};
