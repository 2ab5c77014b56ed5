import { ParsedURL } from '../foundation/text/parsed-url.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { type FileSystemMapping, fileSystemProjectId } from './folders/file-system-mapping.ts';
import { Project } from './project.ts';
import { type ProjectDelegate, type ProjectType, projectTypes } from './project-delegate.ts';
import { StoredRevisions } from './revisions/stored-revisions.ts';
import type { UISourceCode } from './ui-source-code.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    workspace: Workspace;
  }
}

export interface WorkspaceEvents {
  UISourceCodeAdded: UISourceCode;
  UISourceCodeRemoved: UISourceCode;
  /**
   * Its committed text is another one, whoever has changed it. The file's own listeners hear of it next. `before` is null
   * when nobody had asked for that text. It `mayReturn` when it stays as the unsaved one, and when another program has
   * written the file, which may have come only half way.
   */
  SavedTextChanged: { uiSourceCode: UISourceCode; before: string | null; mayReturn: boolean };
  UISourceCodeContentCommitted: { uiSourceCode: UISourceCode; content: string };
  /** Its files are still listed. They leave without `UISourceCodeRemoved`. */
  ProjectWillReset: Project;
}

/** Every source file that the front-end knows, in projects. */
export class Workspace extends VelsorObject<WorkspaceEvents> {
  static readonly Events = {
    UISourceCodeAdded: 'UISourceCodeAdded',
    UISourceCodeRemoved: 'UISourceCodeRemoved',
    SavedTextChanged: 'SavedTextChanged',
    UISourceCodeContentCommitted: 'UISourceCodeContentCommitted',
    ProjectWillReset: 'ProjectWillReset',
  } as const;

  readonly storedRevisions = new StoredRevisions();
  private readonly _projects = new Map<string, Project>();

  constructor(private readonly _fileSystemMapping: FileSystemMapping) {
    super();
  }

  /** Takes the place of a project with the same id, which is neither disposed nor told. */
  addProject(delegate: ProjectDelegate): Project {
    const project = new Project(this, delegate);
    this._projects.set(delegate.id(), project);
    return project;
  }

  removeProject(projectId: string): void {
    this._projects.get(projectId)?.dispose();
    this._projects.delete(projectId);
  }

  project(projectId: string): Project | undefined {
    return this._projects.get(projectId);
  }

  /** In the order in which their ids first came. */
  projects(): Project[] {
    return [...this._projects.values()];
  }

  projectsForType(type: ProjectType): Project[] {
    return this.projects().filter(project => project.type() === type);
  }

  uiSourceCodes(): UISourceCode[] {
    return this.projects().flatMap(project => project.uiSourceCodes());
  }

  uiSourceCodesForProjectType(type: ProjectType): UISourceCode[] {
    return this.projectsForType(type).flatMap(project => project.uiSourceCodes());
  }

  unsavedSourceCodes(): UISourceCode[] {
    return this.uiSourceCodes().filter(uiSourceCode => uiSourceCode.isUnsaved());
  }

  uiSourceCode(projectId: string, path: string): UISourceCode | null {
    return this._projects.get(projectId)?.uiSourceCode(path) ?? null;
  }

  /** Walks through all network files; `uiSourceCodeForURL` takes constant time. */
  uiSourceCodeForOriginURL(originURL: string): UISourceCode | null {
    for (const project of this.projectsForType(projectTypes.Network)) {
      const uiSourceCode = project.uiSourceCodeForOriginURL(originURL);
      if (uiSourceCode) return uiSourceCode;
    }
    return null;
  }

  /** Whether a folder of the user's machine serves the URL. */
  hasMappingForURL(url: string): boolean {
    return ScrutorFrontendHost.supportsFileSystems() && this._fileSystemMapping.hasMappingForURL(url);
  }

  /** For a URL that is mapped to a folder, only that folder is asked. */
  uiSourceCodeForURL(url: string): UISourceCode | null {
    const file = ScrutorFrontendHost.supportsFileSystems() && this._fileSystemMapping.fileForURL(url);
    if (file) return this.uiSourceCode(fileSystemProjectId(file.fileSystemPath), file.filePath);
    const [origin, ...path] = ParsedURL.splitURL(url);
    return this.uiSourceCode(origin, path.join('/'));
  }

  /** Empty for a file that no mapping covers. */
  urlForPath(fileSystemPath: string, filePath: string): string {
    return this._fileSystemMapping.urlForPath(fileSystemPath, filePath);
  }

  /** From the next start on, the file of the folder stands for the network file, and so do their neighbours. */
  addMapping(
    networkUISourceCode: UISourceCode,
    uiSourceCode: UISourceCode,
    provider: { fileSystemPath(uiSourceCode: UISourceCode): string },
  ): void {
    const fileSystemPath = provider.fileSystemPath(uiSourceCode);
    this._fileSystemMapping.addMappingForResource(
      networkUISourceCode.url,
      fileSystemPath,
      uiSourceCode.path(),
    );
    Velsor.suggestReload();
  }

  removeMapping(uiSourceCode: UISourceCode): void {
    this._fileSystemMapping.removeMappingForURL(uiSourceCode.url);
    Velsor.suggestReload();
  }
}
