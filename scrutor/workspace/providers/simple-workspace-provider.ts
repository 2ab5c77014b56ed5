import { asParsedURL, ParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { joinPath } from '../paths.ts';
import { type ProjectType, projectTypes } from '../project-delegate.ts';
import type { UISourceCode } from '../ui-source-code.ts';
import type { Workspace } from '../workspace.ts';
import { ContentProviderBasedProjectDelegate } from './content-provider-based-project-delegate.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    networkWorkspaceProvider: SimpleWorkspaceProvider;
  }
}

/** Of texts that only a source map has: the server gives another one under their address. */
export const mappedSourcesScheme = 'source-map';

type NewFile = [
  url: string,
  contentProvider: ContentProvider,
  isEditable: boolean,
  isContentScript?: boolean,
];

/** Files content providers by their URL, into one project for each origin. */
export class SimpleWorkspaceProvider {
  private readonly _delegates = new Map<string, SimpleProjectDelegate>();

  constructor(
    private readonly _workspace: Workspace,
    private readonly _type: ProjectType,
  ) {}

  /** Answers the earlier file where the URL has one. */
  addFileForURL(...file: NewFile): UISourceCode {
    return this._addFile(false, file);
  }

  /** Where the URL has a file already, the new one gets a number after its name. */
  addUniqueFileForURL(...file: NewFile): UISourceCode {
    return this._addFile(true, file);
  }

  /** The emptied projects stay in the workspace until a file of their origin brings a new one. */
  reset(): void {
    for (const delegate of this._delegates.values()) delegate.reset();
    this._delegates.clear();
  }

  private _addFile(forceUnique: boolean, file: NewFile): UISourceCode {
    const [origin, ...folders] = ParsedURL.splitURL(file[0]);
    const name = folders.pop()!;
    const delegate = this._delegate(origin);
    const path = delegate.addFile(folders.join('/'), name, forceUnique, ...file);
    return this._workspace.uiSourceCode(delegate.id(), path)!;
  }

  private _delegate(origin: string): SimpleProjectDelegate {
    let delegate = this._delegates.get(origin);
    if (!delegate) {
      delegate = new SimpleProjectDelegate(origin, this._type);
      this._delegates.set(origin, delegate);
      this._workspace.addProject(delegate);
    }
    return delegate;
  }
}

/** The files of one origin. URLs that do not parse have the empty origin. */
export class SimpleProjectDelegate extends ContentProviderBasedProjectDelegate {
  private _lastUniqueSuffix = 0;

  constructor(
    private readonly _name: string,
    type: ProjectType,
  ) {
    super(type);
  }

  static projectId(name: string, type: ProjectType): string {
    return type === projectTypes.Network ? name : `${type}:${name}`;
  }

  override id(): string {
    return SimpleProjectDelegate.projectId(this._name, this.type());
  }

  override displayName(): string {
    if (!this._name) return this.type() === projectTypes.Snippets ? '' : UIString('(no domain)');
    const { scheme, host = '', port = '' } = asParsedURL(this._name) ?? {};
    const site = host + (port && `:${port}`) || this._name;
    return scheme === mappedSourcesScheme ? UIString('%s (source map)', site) : site;
  }

  /** Answers the path. */
  addFile(parentPath: string, name: string, forceUnique: boolean, ...file: NewFile): string {
    return this.addContentProvider(
      parentPath,
      forceUnique ? this._uniqueName(parentPath, name) : name,
      ...file,
    );
  }

  private _uniqueName(parentPath: string, name: string): string {
    let candidate = name;
    while (this.contentProviders().has(joinPath(parentPath, candidate)))
      candidate = `${name} (${++this._lastUniqueSuffix})`;
    return candidate;
  }
}
