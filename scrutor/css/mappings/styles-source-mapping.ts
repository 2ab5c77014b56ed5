import { Velsor } from '../../foundation/velsor.ts';
import { bodyTextProvider } from '../../network/body/body-text.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { resourceForURL } from '../../network/page/url-display.ts';
import { type SourceMapping, UILocation } from '../../workspace/locations.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import type { SimpleWorkspaceProvider } from '../../workspace/providers/simple-workspace-provider.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { CSSStyleModel, StyleSheetChange } from '../css-style-model.ts';
import { CSSLocation } from '../records/css-location.ts';
import type { CSSStyleSheetHeader } from '../records/css-style-sheet-header.ts';
import { StyleFile } from './style-file.ts';

/**
 * Shows a style sheet as the file of its address, and keeps the two in step: edits of the file are pushed to the
 * page, and after edits made elsewhere in the front-end the sheet is read into the file again.
 */
export class StylesSourceMapping implements SourceMapping {
  /** From the last of a stream of small changes to the reread. */
  static readonly MinorChangeUpdateTimeoutMs = 1000;
  /** From a change by the page to the reread, which the changes that follow meanwhile share. */
  static readonly PageChangeUpdateTimeoutMs = 200;

  private readonly _styleFiles = new Map<UISourceCode, StyleFile>();
  /** What a folder has under the address of a sheet that was compiled from it. */
  private readonly _sourceFiles = new Set<UISourceCode>();
  /** By the sheet's id. */
  private readonly _rereadTimers = new Map<string, number>();
  /** Ids of the sheets whose file has got a text that is only tried out. */
  private readonly _tried = new Set<string>();

  constructor(
    private readonly _cssModel: CSSStyleModel,
    private readonly _workspace: Workspace,
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
  ) {
    _workspace.addEventListener('UISourceCodeAdded', ({ data }) => this._uiSourceCodeAddedToWorkspace(data));
    _workspace.addEventListener('UISourceCodeRemoved', ({ data }) => this._unbind(data));
    _workspace.addEventListener('ProjectWillReset', ({ data: project }) => {
      for (const file of this._styleFiles.keys()) if (file.project() === project) this._unbind(file);
    });
    _cssModel.addEventListener('StyleSheetChanged', ({ data }) => this._styleSheetChanged(data));
    _cssModel.addEventListener('StyleCommitted', ({ data: { styleSheetId: id, isTakenBack } }) => {
      // The last of the small changes may have brought the text that is now committed.
      if (this._rereadTimers.has(id) || this._tried.has(id)) this._reread(id, isTakenBack);
      if (isTakenBack) this._tried.delete(id);
    });
    _cssModel.addEventListener('StyleSheetChangedByPage', ({ data }) => this._styleSheetChangedByPage(data));
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => {
      for (const file of this._styleFiles.keys()) this._unbind(file);
      this._sourceFiles.clear();
      for (const id of this._rereadTimers.keys()) this._cancelReread(id);
    });
  }

  rawLocationToUILocation({ url, lineNumber, columnNumber }: CSSLocation): UILocation | null {
    const uiSourceCode = this._fileAt(url);
    return uiSourceCode && new UILocation(uiSourceCode, lineNumber, columnNumber);
  }

  uiLocationToRawLocation({ url }: UISourceCode, lineNumber: number, columnNumber: number): CSSLocation {
    return new CSSLocation(url, lineNumber, columnNumber);
  }

  addHeader(header: CSSStyleSheetHeader): void {
    if (!header.resourceURL()) return;
    header.pushSourceMapping(this);
    const file = this._fileOf(header);
    if (file) this._bind(file, header);
  }

  /** The file stays bound while any sheet has its address. */
  removeHeader(header: CSSStyleSheetHeader): void {
    this._cancelReread(header.id);
    const file = this._fileOf(header);
    if (!file || this._styleFiles.get(file)?.sheet !== header) return;
    this._unbind(file);
    const [other] = this._cssModel.styleSheetHeadersForURL(header.resourceURL());
    const resource = resourceForURL(file.url);
    if (resource && isOfPage(file)) this._readFrom(file, bodyTextProvider(resource));
    if (other) this._bind(file, other);
  }

  /** For a file that has the source of the sheet of its address: the two must not get each other's text. */
  leaveToSource(url: string): void {
    const file = this._workspace.uiSourceCodeForURL(url);
    if (!file) return;
    this._sourceFiles.add(file);
    this._unbind(file);
  }

  private _fileOf(header: CSSStyleSheetHeader | undefined): UISourceCode | null {
    const url = header?.resourceURL();
    return url ? this._fileAt(url) : null;
  }

  private _fileAt(url: string): UISourceCode | null {
    const file = this._workspace.uiSourceCodeForURL(url);
    return file && !this._sourceFiles.has(file) ? file : null;
  }

  private _uiSourceCodeAddedToWorkspace(file: UISourceCode): void {
    const headers = file.url ? this._cssModel.styleSheetHeadersForURL(file.url) : [];
    if (headers.length) this._bind(file, headers[0]);
    for (const header of headers) header.updateLocations();
  }

  /** The file of a sheet inside a document is the document: its text is not the sheet's. */
  private _bind(file: UISourceCode, header: CSSStyleSheetHeader): void {
    if (header.isInline || this._styleFiles.has(file)) return;
    this._styleFiles.set(file, new StyleFile(file, this._cssModel, header));
  }

  private _unbind(file: UISourceCode): void {
    this._styleFiles.get(file)?.dispose();
    this._styleFiles.delete(file);
  }

  private _styleSheetChanged({ styleSheetId: id, majorChange }: StyleSheetChange): void {
    // What has been pushed is not read back.
    const styleFile = this._styleFileOf(id);
    if (styleFile?.isPushing) return;
    styleFile?.markOutdated();
    if (majorChange) {
      this._reread(id);
      return;
    }
    this._rereadSoon(id);
  }

  private _rereadSoon(id: string): void {
    this._cancelReread(id);
    const timer = window.setTimeout(
      () => this._reread(id, true),
      StylesSourceMapping.MinorChangeUpdateTimeoutMs,
    );
    this._rereadTimers.set(id, timer);
  }

  /**
   * A text that nobody has looked at yet will come from the sheet; one that is there follows, lest typing takes
   * back what the page has done. Files on a disk are the user's, not the page's.
   */
  private _styleSheetChangedByPage(id: string): void {
    const header = this._cssModel.styleSheetHeaderForId(id);
    const file = this._fileOf(header);
    const styleFile = file && this._styleFiles.get(file);
    if (!header || !styleFile || styleFile.sheet !== header || !isOfPage(file)) return;
    this._readFrom(file, header);
    if (!file.contentLoaded()) return;
    styleFile.markOutdated();
    if (!this._rereadTimers.has(id)) this._followPageSoon(id, styleFile);
  }

  private _followPageSoon(id: string, styleFile: StyleFile): void {
    const timer = window.setTimeout(() => {
      this._rereadTimers.delete(id);
      if (styleFile.isPushing) this._followPageSoon(id, styleFile);
      else styleFile.follow('page');
    }, StylesSourceMapping.PageChangeUpdateTimeoutMs);
    this._rereadTimers.set(id, timer);
  }

  private _readFrom(file: UISourceCode, contentProvider: ContentProvider): void {
    this._networkWorkspaceProvider.addFileForURL(file.url, contentProvider, file.isEditable());
  }

  private _reread(id: string, isTrial = false): void {
    this._cancelReread(id);
    if (isTrial) this._tried.add(id);
    else this._tried.delete(id);
    const styleFile = this._styleFileOf(id);
    if (styleFile) styleFile.follow(isTrial ? 'trial' : 'edit', id);
    // Who follows its text need not show it as a file.
    else this._cssModel.getStyleSheetText(id);
  }

  private _styleFileOf(styleSheetId: string): StyleFile | undefined {
    const file = this._fileOf(this._cssModel.styleSheetHeaderForId(styleSheetId));
    return file ? this._styleFiles.get(file) : undefined;
  }

  private _cancelReread(id: string): void {
    clearTimeout(this._rereadTimers.get(id));
    this._rereadTimers.delete(id);
  }
}

function isOfPage(file: UISourceCode): boolean {
  return file.project().type() === projectTypes.Network;
}
