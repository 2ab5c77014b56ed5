/*
 * Lists the workspace's folders, with buttons to add and edit them, below a field for the exclude
 * pattern. The rows come from the stored mapping when _reset runs, and between resets from the
 * manager's events. With no folders there is no list at all but a message, so code that touches
 * _list has to allow for its absence. The Edit button depends on the selection and is brought up
 * to date after whatever may change it.
 */
import './workspace-settings.css';
import { createChild } from '../../../foundation/page/elements.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { trimMiddle } from '../../../foundation/text/text.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { isWin } from '../../../host/platform.ts';
import { setWholeText } from '../../../ui/text/whole-text.ts';
import { createTextButton } from '../../../ui/widgets/text-button.ts';
import { SettingsList } from '../settings-list.ts';
import { SettingsTab } from '../settings-tab.ts';
import { regexValidator } from '../validators.ts';
import { EditFileSystemDialog } from './edit-file-system-dialog.ts';

/** In characters: of a folder's whole path in the list, and of its name. */
const maxPathLength = 55;
const maxNameLength = 30;

/** The folders of the user's machine that belong to the workspace. */
export class WorkspaceSettingsTab extends SettingsTab {
  private readonly _manager = Velsor.isolatedFileSystemManager;
  private readonly _listContainer: HTMLElement;
  /**
   * Reads _list at the click, not now: _reset replaces the list, and a captured one would be out
   * of date.
   */
  private readonly _editButton = createTextButton(UIString('Edit…'), () =>
    this._edit(this._list?.selectedId()),
  );
  /** None while there are no folders. */
  private _list?: SettingsList;

  constructor() {
    super(UIString('Workspace'), 'workspace-tab-content');
    const label = UIString('Folder exclude pattern');
    // The 0 sets no limit on the length. A pattern that does not compile is reported below the
    // field but is stored all the same.
    this._appendSection(UIString('Common')).append(
      this._createInputSetting(
        label,
        settings.workspaceFolderExcludePattern,
        false,
        0,
        '270px',
        regexValidator,
      ),
    );
    const folders = this._appendSection(UIString('Folders'));
    this._listContainer = createChild(folders, 'p', 'settings-list-container');
    // Without support for folders the Edit button is created but not attached, so
    // _updateEditButton needs no case of its own.
    if (this._manager.supportsFileSystems()) {
      createChild(folders, 'div', 'settings-button-row').append(
        createTextButton(UIString('Add folder…'), () => this._manager.addFileSystem()),
        this._editButton,
      );
    }
    this._manager.addEventListener('FileSystemAdded', ({ data }) => this._folderAdded(data.path()));
    this._manager.addEventListener('FileSystemRemoved', ({ data }) => this._folderRemoved(data.path()));
    // Comes last, since it fills _listContainer and sets the state of the button.
    this._reset();
  }

  override wasShown(): void {
    // Builds the rows anew at each showing, which also drops the selection.
    this._reset();
  }

  private _reset(): void {
    const paths = this._manager.mapping().fileSystemPaths();
    this._listContainer.replaceChildren();
    // Either the list or the message stands in the container, depending on whether a path is
    // stored.
    this._list = paths.length ? this._createList() : undefined;
    for (const path of paths) this._list?.addItem(path);
    if (!this._list) {
      const message = createChild(this._listContainer, 'div', 'no-file-systems-message');
      message.textContent = UIString('You have no file systems added.');
    }
    this._updateEditButton();
  }

  private _createList(): SettingsList {
    const list = new SettingsList(['path'], (column, _columnId, path) => renderPath(column, path!));
    list.element.classList.add('file-systems-list');
    list.addEventListener('Selected', () => this._updateEditButton());
    list.addEventListener('DoubleClicked', ({ data }) => this._edit(data));
    list.addEventListener('Removed', ({ data }) => {
      // A false result means that the folder stays, for instance because the user refused to lose
      // unsaved text. Its row is then put back.
      if (!this._manager.removeFileSystem(data!)) this._folderAdded(data!);
      this._updateEditButton();
    });
    this._listContainer.append(list.element);
    return list;
  }

  /** A stored folder has its row before the host has reported it. */
  private _folderAdded(path: string): void {
    // The first folder has no list to go into. _reset makes one from the mapping, which must
    // therefore hold the path by now.
    if (!this._list) this._reset();
    else if (!this._list.itemForId(path)) this._list.addItem(path);
  }

  private _folderRemoved(path: string): void {
    this._list?.removeItem(path);
    // With the last row gone, the reset exchanges the empty list for the message.
    if (this._list?.itemIds().length === 0) this._reset();
    this._updateEditButton();
  }

  private _updateEditButton(): void {
    // Without a list the selection is undefined, which disables the button too.
    this._editButton.disabled = !this._list?.selectedItem();
  }

  private _edit(path: string | null | undefined): void {
    // No selection gives null or undefined, and then no dialog opens.
    if (path) EditFileSystemDialog.show(Velsor.scrutorView.mirvashElement(), path);
  }
}

function renderPath(column: HTMLElement, path: string): void {
  // For "/home/app" this is 6, which splits it into "/home/" and "app". Without a separator
  // lastIndexOf gives -1, so the start is 0 and the whole path counts as the name.
  const nameStart = path.lastIndexOf(isWin() ? '\\' : '/') + 1;
  const name = trimMiddle(path.slice(nameStart), maxNameLength);
  const element = createChild(column, 'span', 'file-system-path');
  element.title = path;
  // The folder part gets what the name leaves over: 52 characters beside "app", 25 beside a name
  // of 30. Set before the name is appended, because setting textContent removes the children.
  element.textContent = trimMiddle(path.slice(0, nameStart), maxPathLength - name.length);
  createChild(element, 'span', 'file-system-path-name').textContent = name;
  setWholeText(element, path);
}
