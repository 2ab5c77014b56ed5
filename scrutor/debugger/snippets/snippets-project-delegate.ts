/*
 * Lets the workspace treat stored snippets as editable files. Requests to write, rename, create or
 * delete go straight to the model, which changes the storage and comes back to this delegate to
 * add or remove the file. Text takes another path: each file has a provider that asks the model
 * for the stored content whenever it is read or searched.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ContentCallback, ContentProvider, SearchCallback } from '../../network/content-provider.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { projectTypes, type WriteCallback } from '../../workspace/project-delegate.ts';
import { ContentProviderBasedProjectDelegate } from '../../workspace/providers/content-provider-based-project-delegate.ts';
import { StaticContentProvider } from '../../workspace/providers/static-content-provider.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { RenameSnippetCallback, ScriptSnippetModel } from './script-snippet-model.ts';
import type { Snippet } from './snippet-storage.ts';

export function isSnippet(uiSourceCode: UISourceCode): boolean {
  return uiSourceCode.project().type() === projectTypes.Snippets;
}

/** The snippets as a project without folders: a file's path is the name of its snippet. */
export class SnippetsProjectDelegate extends ContentProviderBasedProjectDelegate {
  /**
   * The model passes itself in while its own fields are still being set up, so this constructor
   * keeps it and calls nothing on it.
   */
  constructor(private readonly _model: ScriptSnippetModel) {
    super(projectTypes.Snippets);
  }

  override id(): string {
    return 'snippets:';
  }

  /** Answers the path. */
  addSnippet(snippet: Snippet): string {
    // The function holds the snippet itself and not its name, so it still finds the text after a
    // rename. Reading at request time brings in what other windows have saved.
    const provider = new SnippetContentProvider(() => this._model._storedContent(snippet));
    return this.addContentProvider('', snippet.name, snippet.name, provider, true);
  }

  override canSetFileContent(): boolean {
    return true;
  }

  override setFileContent(path: string, newContent: string, callback: WriteCallback): void {
    // The model answers with an error text, and the empty one means that the content was stored.
    callback(this._model._setScriptSnippetContent(path, newContent));
  }

  override canRename(): boolean {
    return true;
  }

  override performRename(path: string, newName: string, callback: RenameSnippetCallback): void {
    // The callback has to move the file before it returns: the model takes the breakpoints off
    // beforehand and puts them back right after it.
    this._model.renameScriptSnippet(path, newName, callback);
  }

  /** The file gets a default name. */
  override createFile(
    _folderPath: string,
    _name: string | null,
    content: string,
    callback: (path: string) => void,
  ): void {
    callback(this._model.createScriptSnippet(content));
  }

  override deleteFile(path: string): void {
    this._model.deleteScriptSnippet(path);
  }
}

class SnippetContentProvider implements ContentProvider {
  /** @param _content Null once it has been deleted. */
  constructor(private readonly _content: () => string | null) {}

  contentURL(): string {
    return '';
  }

  contentType(): ResourceType {
    return resourceTypes.Script;
  }

  requestContent(callback: ContentCallback): void {
    const content = this._content();
    // Compared with null, because the text of a new snippet may be empty and is still a valid
    // answer.
    if (content === null) callback(null, UIString('It was deleted in another window.'));
    else callback(content);
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    // A snippet deleted elsewhere is searched as empty text, so the search still gets its callback
    // without an error.
    const provider = new StaticContentProvider(this.contentType(), this._content() ?? '');
    provider.searchInContent(query, caseSensitive, isRegex, callback);
  }
}
