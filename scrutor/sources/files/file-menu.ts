/*
 * Adds a file's revision history to its context menu and, where file systems are supported, at
 * most one item that maps the file to a counterpart or removes such a mapping. The project's type
 * and the file's URL decide which item that is. A file picked in the dialog is handed to the
 * workspace together with the one the menu was opened for.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { menuTitle } from '../../host/platform.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { RevisionHistoryView } from '../history/revision-history-view.ts';
import { SelectUISourceCodeForProjectTypeDialog } from '../quick-open/select-for-project-type-dialog.ts';

/** The file's history, and what ties it to a folder or to the page. Dialogs open over the element. */
export function appendFileItems(menu: ContextMenu, file: UISourceCode, dialogAnchor: HTMLElement): void {
  menu.appendItem(menuTitle('Local Modifications…', 'Local modifications…'), () =>
    RevisionHistoryView.showHistory(file),
  );
  if (Velsor.isolatedFileSystemManager.supportsFileSystems()) appendMappingItem(menu, file, dialogAnchor);
}

function appendMappingItem(menu: ContextMenu, file: UISourceCode, dialogAnchor: HTMLElement): void {
  const { workspace, fileSystemWorkspaceProvider } = Velsor;
  const { FileSystem, Network } = projectTypes;
  const pick = SelectUISourceCodeForProjectTypeDialog.show;
  // The network file comes first, whichever side the menu was opened on, so the two callers below
  // pass the picked file in opposite positions.
  const map = (networkFile: UISourceCode, folderFile: UISourceCode) =>
    workspace.addMapping(networkFile, folderFile, fileSystemWorkspaceProvider);

  const type = file.project().type();
  // A folder's file that has a URL counts as mapped already. One with an empty URL falls through
  // to the offer to map it.
  if (type === FileSystem && file.url) {
    menu.appendItem(menuTitle('Remove Network Mapping', 'Remove network mapping'), () => {
      if (window.confirm(UIString('Are you sure you want to remove network mapping?')))
        workspace.removeMapping(file);
    });
  } else if (type === FileSystem) {
    menu.appendItem(menuTitle('Map to Network Resource…', 'Map to network resource…'), () =>
      pick(file.name(), Network, picked => map(picked, file), dialogAnchor),
    );
  } else if (
    type === Network &&
    workspace.projectsForType(FileSystem).length &&
    workspace.uiSourceCodeForURL(file.url) === file
  ) {
    // Offered only if some folder project exists to pick from, and if the workspace finds this
    // very object under the file's URL.
    menu.appendItem(menuTitle('Map to File System Resource…', 'Map to file system resource…'), () =>
      pick(file.name(), FileSystem, picked => map(file, picked), dialogAnchor),
    );
  }
}
