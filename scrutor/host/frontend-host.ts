import { Preferences } from '../foundation/settings/preferences.ts';
import { asParsedURL } from '../foundation/text/parsed-url.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { ContextMenuDescriptor } from '../ui/menu/menu-choice.ts';
import { copyText } from './copy-text.ts';
import { useMessages } from './embedder.ts';
import { Download } from './files/download.ts';
import type { FolderHandle } from './folder-handle.ts';
import { ScrutorFrontendAPI } from './frontend-api.ts';
import { openInNewTab } from './links.ts';
import { runInSlices } from './slices.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Tells the user that the browser refused to copy the text, and offers to try again. */
    showClipboardAccessDeniedScreen(text: string): void;
  }
}

/**
 * What the front-end asks of the world outside its page. A browser that embeds it sets `ScrutorFrontendHost` before the
 * page's scripts run. That needs `sendMessageToEmbedder`; what else it lacks is done as in an ordinary page, or not at
 * all.
 */
export interface ScrutorFrontendHostAPI {
  /** Set where no browser embeds the front-end. */
  readonly isStub?: boolean;
  getSelectionBackgroundColor(): string;
  getSelectionForegroundColor(): string;
  platform(): string;
  port(): string;

  bringToFront(): void;
  closeWindow(): void;
  requestSetDockSide(side: string): void;
  setContentsInsets(top: number, left: number, bottom: number, right: number): void;
  moveWindowBy(x: number, y: number): void;
  /** Absent in a host that leaves zooming to the browser, as an ordinary page does. */
  setZoomFactor?(zoom: number): void;

  /** Start-up is complete. */
  loaded(): void;
  isUnderTest(): boolean;
  localizedStringsURL(): string | undefined;
  inspectedURLChanged(url: string): void;
  /**
   * The script is a function. Each page of the origin has to call it before its own scripts run, with an identifier that
   * no other page has.
   */
  setInjectedScriptForOrigin(origin: string, script: string): void;

  copyText(text: string): void;
  openInNewTab(url: string): void;
  /** Begins a file; `append` and `close` go on with it. Answers come through `ScrutorFrontendAPI`. */
  save(url: string, content: string, forceSaveAs: boolean): void;
  append(url: string, content: string): void;
  /** Ends the file. The extension is for a page without a name, if the host chooses names by addresses. */
  close(url: string, extension?: string): void;
  /** Ends a file as if it had never been begun. Absent in a host that has written to it already. */
  discard?(url: string): void;
  /**
   * Absent in a host that draws no menus: the page then draws them. The choice comes through `ScrutorFrontendAPI`.
   */
  showContextMenu?(event: MouseEvent, items: ContextMenuDescriptor[]): void;

  /** Start-up points this at the socket; until then messages are lost. */
  sendMessageToBackend(message: string): void;
  /**
   * Takes `{id, method, params}` as JSON. The operations that `embedder.ts` lists, such as `save`, come only this way.
   * Absent in hosts that are too old for this front-end, which does not start there.
   */
  sendMessageToEmbedder?(message: string): void;

  recordActionTaken(actionCode: number): void;
  recordPanelShown(panelCode: number): void;
  recordSettingChanged(settingCode: number): void;

  supportsFileSystems(): boolean;
  requestFileSystems(): void;
  addFileSystem(): void;
  removeFileSystem(fileSystemPath: string): void;
  /** The root of a granted folder. */
  isolatedFileSystem?(fileSystemName: string, rootURL: string): FolderHandle | undefined;
  upgradeDraggedFileSystemPermissions(domFileSystem: FileSystem): void;
  indexPath(requestId: number, fileSystemPath: string): void;
  stopIndexing(requestId: number): void;
  searchInPath(requestId: number, fileSystemPath: string, query: string): void;
}

/** In ms, between two looks at whether the page is hidden. */
const hiddenCheckInterval = 60_000;

/** Lets an ordinary browser page be the front-end. */
export class ScrutorFrontendHostStub implements ScrutorFrontendHostAPI {
  readonly isStub = true;
  private readonly _downloads = new Map<string, Download>();

  getSelectionBackgroundColor(): string {
    return '#6e86ff';
  }

  getSelectionForegroundColor(): string {
    return '#ffffff';
  }

  platform(): string {
    if (navigator.userAgent.includes('Windows NT')) return 'windows';
    return navigator.userAgent.includes('Mac OS X') ? 'mac' : 'linux';
  }

  port(): string {
    return 'unknown';
  }

  requestSetDockSide(side: string): void {
    ScrutorFrontendAPI.setDockSide(side);
  }

  isUnderTest(): boolean {
    return false;
  }

  localizedStringsURL(): undefined {}

  inspectedURLChanged(url: string): void {
    document.title = UIString(Preferences.applicationTitle, url);
  }

  copyText(text: string): void {
    if (!copyText(text)) Velsor.showClipboardAccessDeniedScreen(text);
  }

  openInNewTab(url: string): void {
    openInNewTab(url);
  }

  save(url: string, content: string, _forceSaveAs: boolean): void {
    if (this._downloads.has(url)) throw new Error('Concurrent file modification denied.');
    const download = new Download();
    download.append(content);
    this._downloads.set(url, download);
    ScrutorFrontendAPI.savedURL(url);
  }

  append(url: string, content: string): void {
    const download = this._downloads.get(url);
    if (!download) throw new Error('File is not open for write yet.');
    download.append(content);
    runInSlices(download.handOver(), () => ScrutorFrontendAPI.appendedToURL(url));
  }

  close(url: string, extension?: string): void {
    const download = this._downloads.get(url);
    this._downloads.delete(url);
    download?.save(fileName(url, extension));
  }

  discard(url: string): void {
    this._downloads.delete(url);
  }

  /**
   * To save memory, browsers throw away pages that have been hidden for hours, and the capture with them. They spare
   * those whose title changes meanwhile.
   */
  loaded(): void {
    setInterval(() => {
      if (!document.hidden) return;
      const { title } = document;
      document.title = '';
      document.title = title;
    }, hiddenCheckInterval);
  }

  supportsFileSystems(): boolean {
    return false;
  }

  isolatedFileSystem(): undefined {}

  // A browser page can do nothing about the rest: its window, its folders and its statistics are its own.
  bringToFront(): void {}
  closeWindow(): void {}
  setContentsInsets(): void {}
  moveWindowBy(): void {}
  setZoomFactor(): void {}
  setInjectedScriptForOrigin(): void {}
  sendMessageToBackend(_message: string): void {}
  sendMessageToEmbedder(): void {}
  recordActionTaken(): void {}
  recordPanelShown(): void {}
  recordSettingChanged(): void {}
  requestFileSystems(): void {}
  addFileSystem(): void {}
  removeFileSystem(): void {}
  upgradeDraggedFileSystemPermissions(): void {}
  indexPath(): void {}
  stopIndexing(): void {}
  searchInPath(): void {}
}

/** The last part of the path. A query would spoil the extension; a page without a name is saved under its host. */
export function fileName(url: string, extension = 'html'): string {
  const address = asParsedURL(url);
  if (!address) return url.slice(url.lastIndexOf('/') + 1);
  return address.lastPathComponent || `${address.host}.${extension}`;
}

/** Of these operations the absence itself says something. */
const meantToBeAbsent = ['sendMessageToEmbedder', 'setZoomFactor', 'discard', 'showContextMenu'];

/** A browser that embeds the front-end provides its own host before the page's scripts run. */
export const ScrutorFrontendHost: ScrutorFrontendHostAPI = installHost(
  (globalThis as { ScrutorFrontendHost?: ScrutorFrontendHostAPI }).ScrutorFrontendHost,
);

function installHost(provided: ScrutorFrontendHostAPI | undefined): ScrutorFrontendHostAPI {
  const plainPage = new ScrutorFrontendHostStub();
  if (!provided) return plainPage;
  Object.assign(globalThis, { ScrutorFrontendAPI });
  completeHost(provided, plainPage);
  // Without this operation the host is too old; start-up tells the user.
  return provided.sendMessageToEmbedder ? useMessages(provided) : provided;
}

/** A host may have what it likes. What it lacks is done as without a host, or not at all. */
function completeHost(host: ScrutorFrontendHostAPI, plainPage: ScrutorFrontendHostStub): void {
  for (const name of Object.getOwnPropertyNames(ScrutorFrontendHostStub.prototype)) {
    if (name in host || meantToBeAbsent.includes(name)) continue;
    Reflect.set(host, name, Reflect.get(plainPage, name).bind(plainPage));
  }
}
