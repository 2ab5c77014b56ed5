import type { CSSStyleSheetHeader } from '../../css/records/css-style-sheet-header.ts';
import type { Script } from '../../debugger/script.ts';
import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { bodyTextProvider } from '../../network/body/body-text.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import type { ResourceTreeFrame } from '../../network/page/resource-tree-frame.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { Workspace } from '../workspace.ts';
import type { SimpleWorkspaceProvider } from './simple-workspace-provider.ts';

/**
 * Makes files of the inspected page's documents, scripts and style sheets, and begins anew when the page
 * navigates. A proxy's exchanges belong to no page and never come here.
 */
export class NetworkUISourceCodeProvider {
  private readonly _processedURLs = new Set<string>();

  constructor(
    private readonly _networkWorkspaceProvider: SimpleWorkspaceProvider,
    private readonly _workspace: Workspace,
  ) {
    const { resourceTreeModel } = Velsor;
    resourceTreeModel.addEventListener('ResourceAdded', ({ data }) =>
      this._addFile(data.url, bodyTextProvider(data)),
    );
    resourceTreeModel.addEventListener('MainFrameNavigated', ({ data }) => this._reset(data));
    Velsor.debuggerModel.addEventListener('ParsedScriptSource', ({ data }) => this._scriptParsed(data));
    Velsor.cssModel.addEventListener('StyleSheetAdded', ({ data }) => this._styleSheetAdded(data));
  }

  /** An ordinary sheet comes as a resource. One that names itself in a comment, or was made here, does not. */
  private _styleSheetAdded(header: CSSStyleSheetHeader): void {
    const isOwnFile = (header.hasSourceURL && !header.isInline) || header.origin === 'scrutor';
    if (isOwnFile && header.resourceURL()) this._addFile(header.resourceURL(), header);
  }

  private _scriptParsed(script: Script): void {
    const { sourceURL, isContentScript } = script;
    if (!sourceURL || script.isInlineScript() || script.isSnippet()) return;
    if (isContentScript && !script.hasSourceURL && !asParsedURL(sourceURL)) return;
    this._forgetEarlierRun(sourceURL);
    this._addFile(sourceURL, script, isContentScript);
  }

  /** A page may run an address again with another text. A file that has shown none yet begins with the new one. */
  private _forgetEarlierRun(url: string): void {
    if (Velsor.debuggerModel.scriptsForSourceURL(url).length < 2) return;
    if (!this._workspace.uiSourceCodeForURL(url)?.contentLoaded()) this._processedURLs.delete(url);
  }

  /** The first source of a URL wins. */
  private _addFile(url: string, contentProvider: ContentProvider, isContentScript = false): void {
    if (this._workspace.hasMappingForURL(url)) return;
    const type = contentProvider.contentType();
    const isEditable = type === resourceTypes.Script || type === resourceTypes.Stylesheet;
    if ((!isEditable && type !== resourceTypes.Document) || this._processedURLs.has(url)) return;
    this._processedURLs.add(url);
    this._networkWorkspaceProvider.addFileForURL(url, contentProvider, isEditable, isContentScript);
  }

  private _reset(mainFrame: ResourceTreeFrame): void {
    this._processedURLs.clear();
    this._networkWorkspaceProvider.reset();
    this._addResourcesOf(mainFrame);
  }

  private _addResourcesOf(frame: ResourceTreeFrame): void {
    for (const child of frame.childFrames) this._addResourcesOf(child);
    for (const resource of frame.resources) this._addFile(resource.url, bodyTextProvider(resource));
  }
}
