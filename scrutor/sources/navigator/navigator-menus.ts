import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { menuTitle } from '../../host/platform.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { endBatchUpdate, startBatchUpdate } from '../../ui/text/batch-update.ts';
import type { Project } from '../../workspace/project.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { mayExcludeFolder } from '../../workspace/unsaved-edits.ts';

/** The user wants a new file, and will name it. */
export interface CreationRequest {
  project: Project;
  /** Of the folder. */
  path: string;
  /** The file that it begins as a copy of. */
  uiSourceCode?: UISourceCode;
}

type CreationHandler = (request: CreationRequest) => void;

/** Every file has them all; a project that cannot do a thing does nothing. */
export function appendFileItems(
  menu: ContextMenu,
  uiSourceCode: UISourceCode,
  create: CreationHandler,
): void {
  const project = uiSourceCode.project();
  const path = uiSourceCode.parentPath();
  menu.appendItem(menuTitle('Refresh Parent', 'Refresh parent'), () => project.refresh(path));
  menu.appendItem(menuTitle('Duplicate File', 'Duplicate file'), () =>
    create({ project, path, uiSourceCode }),
  );
  menu.appendItem(menuTitle('Exclude Parent Folder', 'Exclude parent folder'), () =>
    excludeFolder(project, folderForm(path)),
  );
  menu.appendItem(menuTitle('Delete File', 'Delete file'), () => {
    if (window.confirm(UIString('Are you sure you want to delete this file?')))
      project.deleteFile(uiSourceCode.path());
  });
  appendAddFolderItem(menu);
}

/** An empty path means the project itself. */
export function appendFolderItems(
  menu: ContextMenu,
  project: Project,
  folderPath: string,
  create: CreationHandler,
): void {
  if (project.type() !== projectTypes.FileSystem) {
    appendAddFolderItem(menu);
    return;
  }
  const path = folderForm(folderPath);
  menu.appendItem(UIString('Refresh'), () => project.refresh(path));
  menu.appendItem(menuTitle('New File', 'New file'), () => create({ project, path }));
  menu.appendItem(menuTitle('Exclude Folder', 'Exclude folder'), () => excludeFolder(project, path));
  appendAddFolderItem(menu);
  if (folderPath) return;
  menu.appendItem(menuTitle('Remove Folder from Workspace', 'Remove folder from workspace'), () => {
    if (window.confirm(UIString('Are you sure you want to remove this folder?'))) project.remove();
  });
}

/** Only where the host can hand out folders. */
export function appendAddFolderItem(menu: ContextMenu): void {
  if (!Velsor.isolatedFileSystemManager.supportsFileSystems()) return;
  menu.appendSeparator();
  menu.appendItem(menuTitle('Add Folder to Workspace', 'Add folder to workspace'), () =>
    Velsor.isolatedFileSystemManager.addFileSystem(),
  );
}

function excludeFolder(project: Project, path: string): void {
  const question = UIString('Are you sure you want to exclude this folder?');
  if (!window.confirm(question) || !mayExcludeFolder(project, path)) return;
  startBatchUpdate();
  project.excludeFolder(path);
  endBatchUpdate();
}

/** Projects compare folders as text: without the last "/", excluding "/lib" would take "library" too. */
function folderForm(folderPath: string): string {
  return folderPath ? `/${folderPath}/` : '/';
}
