/*
 * Shows two editable lists for one folder and keeps them in step with the stored mapping. Data
 * goes round in a circle: a list validates and commits a row, the commit changes the mapping, and
 * the mapping's events add or remove the rows through the handlers at the end of the class. The
 * constructor fills the lists through those same handlers before it starts to listen, and willHide
 * stops the listening. Texts are brought to one form, with a slash at the end, before they are
 * compared or stored.
 */
import './workspace-settings.css';
import { createChild } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { VelsorEvent } from '../../../foundation/velsor-object.ts';
import { Dialog, DialogDelegate } from '../../../ui/dialogs/dialog.ts';
import { setCurrentFocusElement } from '../../../ui/input/focus.ts';
import { createTextButton } from '../../../ui/widgets/text-button.ts';
import type {
  ExcludedFolderEntry,
  FileMappingEntry,
} from '../../../workspace/folders/file-system-mapping.ts';
import { EditableSettingsList, type SettingsListData } from '../editable-settings-list.ts';
import type { SettingsListItemId } from '../settings-list.ts';

/** In px. */
const width = 540;
const minHeight = 150;
const verticalMargin = 10;

/**
 * Edits the URL mappings and the excluded folders of one folder. Every change is stored at once, and the lists
 * follow what is stored.
 */
export class EditFileSystemDialog extends DialogDelegate {
  private readonly _mapping = Velsor.isolatedFileSystemManager.mapping();
  /** By URL prefix, which is also the id of the row. */
  private readonly _entries = new Map<string, FileMappingEntry>();
  /**
   * The path column is read from _entries when a row is drawn, so an entry has to be in the map
   * before its row is added.
   */
  private readonly _mappingsList = new EditableSettingsList(
    ['url', 'path'],
    (urlPrefix, columnId) => (columnId === 'url' ? urlPrefix : this._entries.get(urlPrefix)!.pathPrefix),
    (itemId, data) => this._validateMapping(itemId, data),
    (itemId, data) => this._commitMapping(itemId, data),
  );
  /** The id of a row is its path. */
  private readonly _excludedList: EditableSettingsList = new EditableSettingsList(
    ['path'],
    path => path,
    (itemId, { path }) => (!path || (path !== itemId && this._excludedList.itemForId(path)) ? ['path'] : []),
    (itemId, { path }) => {
      // An edited row gives up its old path before the new one is added. For a newly typed folder
      // the id is null and nothing is removed.
      this._removeExcludedFolder(itemId);
      this._mapping.addExcludedFolder(this._fileSystemPath, path);
    },
  );
  private _dialogElement?: HTMLElement;
  private _relativeToElement?: HTMLElement;

  private constructor(private readonly _fileSystemPath: string) {
    super();
    this._build();
    // What is already stored takes the same way as later events, so the checks for the folder and
    // for doubles hold here too.
    for (const entry of this._mapping.mappingEntries(_fileSystemPath)) this._mappingAdded({ data: entry });
    for (const entry of this._mapping.excludedFolders(_fileSystemPath))
      this._excludedFolderAdded({ data: entry });
    // The list reports a removal by the user, and the mapping is changed to match. The mapping's
    // own event then reaches the handler that clears _entries.
    this._mappingsList.addEventListener('Removed', ({ data }) => this._removeMapping(data));
    this._excludedList.addEventListener('Removed', ({ data }) => this._removeExcludedFolder(data));
    this._follow('addEventListener');
  }

  /** Centred over the element, above the settings screen. */
  static show(element: HTMLElement, fileSystemPath: string): void {
    // While a dialog is open a further call does nothing, so a second double click cannot stack
    // another one.
    if (Dialog.currentInstance()) return;
    Dialog.show(element, new EditFileSystemDialog(fileSystemPath));
    // Looked up after Dialog.show, since the pane belongs to the dialog that is being shown.
    document.getElementById('glass-pane')?.classList.add('settings-glass-pane');
  }

  override show(dialogElement: HTMLElement): void {
    super.show(dialogElement);
    dialogElement.classList.add('settings-dialog', 'settings-tab');
    // Kept because _resize runs again whenever a mapping comes or goes, long after this call.
    this._dialogElement = dialogElement;
  }

  override position(_dialogElement: HTMLElement, relativeToElement: HTMLElement): void {
    // Remembered for the same later calls of _resize, which have no arguments to take it from.
    this._relativeToElement = relativeToElement;
    this._resize();
  }

  override focus(): void {
    setCurrentFocusElement(this.element);
  }

  /** A row that is being edited is committed as its field loses the focus. */
  override onEnter(): void {
    this.focus();
  }

  override willHide(): void {
    // The mapping outlives the dialog. Without this its events would go on changing the lists of a
    // closed dialog.
    this._follow('removeEventListener');
  }

  private _build(): void {
    this.element = document.createElement('div');
    this.element.tabIndex = 0;
    const header = createChild(this.element, 'header');
    createChild(header, 'h3').textContent = UIString('Edit folder');
    createChild(header, 'span', 'file-system-path').textContent = this._fileSystemPath;
    const blocks = createChild(this.element, 'div', 'settings-dialog-blocks');
    createChild(blocks, 'div', 'help-section-title').textContent = UIString('Mappings');
    blocks.append(this._mappingsList.element);
    createChild(blocks, 'div', 'help-section-title').textContent = UIString('Excluded folders');
    blocks.append(this._excludedList.element);
    createChild(this.element, 'div', 'settings-button-row').append(
      createTextButton(UIString('Done'), Dialog.hide),
    );
  }

  /**
   * One list of events serves both directions. Removal has to name the same function and the same
   * receiver as the adding did, so a new event belongs here and not in the constructor.
   */
  private _follow(operation: 'addEventListener' | 'removeEventListener'): void {
    this._mapping[operation]('FileMappingAdded', this._mappingAdded, this);
    this._mapping[operation]('FileMappingRemoved', this._mappingRemoved, this);
    this._mapping[operation]('ExcludedFolderAdded', this._excludedFolderAdded, this);
    this._mapping[operation]('ExcludedFolderRemoved', this._excludedFolderRemoved, this);
  }

  private _resize(): void {
    const dialog = this._dialogElement;
    const around = this._relativeToElement;
    // The constructor adds the first rows before the dialog has been shown, and there is nothing
    // to measure yet.
    if (!dialog || !around) return;
    dialog.style.width = `${width}px`;
    // Over an element 500 px high the dialog may grow to 490 px; over one of 120 px it still gets
    // 150 px, not 110.
    dialog.style.maxHeight = `${Math.max(around.offsetHeight - verticalMargin, minHeight)}px`;
    // Goes to the base class directly: this.position would call _resize again without end.
    super.position(dialog, around);
  }

  private _validateMapping(itemId: SettingsListItemId, { url, path }: SettingsListData): string[] {
    // The row being edited does not count as its own double, so it can be committed with one
    // column unchanged. With a null id, for a new row, all entries are compared.
    const others = [...this._entries.values()].filter(({ urlPrefix }) => urlPrefix !== itemId);
    const failing: string[] = [];
    // Compares the form that would be stored: "U/app" collides with a stored "U/app/". Both
    // columns are tested, so both can be marked at once.
    if (!url || others.some(({ urlPrefix }) => urlPrefix === asPrefix(url))) failing.push('url');
    if (!path || others.some(({ pathPrefix }) => pathPrefix === asPathPrefix(path))) failing.push('path');
    return failing;
  }

  /** An edited mapping comes back as the last row. */
  private _commitMapping(itemId: SettingsListItemId, { url, path }: SettingsListData): void {
    // The old entry goes first. If the URL is unchanged, old and new share one id, and a removal
    // afterwards would look up the new entry and delete that.
    this._removeMapping(itemId);
    this._mapping.addFileMapping(this._fileSystemPath, asPrefix(url), asPathPrefix(path));
    // The row was made by _mappingAdded in answer to the line above, under the completed prefix,
    // so the typed text would not find it.
    this._mappingsList.selectItem(asPrefix(url));
  }

  private _removeMapping(itemId: SettingsListItemId): void {
    // Null stands for a row that is not stored yet. An id without an entry is passed over in the
    // same way.
    const entry = itemId === null ? undefined : this._entries.get(itemId);
    if (entry) this._mapping.removeFileMapping(this._fileSystemPath, entry.urlPrefix, entry.pathPrefix);
  }

  private _removeExcludedFolder(itemId: SettingsListItemId): void {
    if (itemId !== null) this._mapping.removeExcludedFolder(this._fileSystemPath, itemId);
  }

  /** Of two entries with one URL prefix the later holds, and has the row. */
  private _mappingAdded({ data: entry }: Change<FileMappingEntry>): void {
    // The mapping reports changes of all folders, and this dialog shows one.
    if (entry.fileSystemPath !== this._fileSystemPath) return;
    this._entries.set(entry.urlPrefix, entry);
    // Takes away an earlier row with this prefix, so an id does not occur twice and the replaced
    // mapping moves to the end.
    this._mappingsList.removeItem(entry.urlPrefix);
    this._mappingsList.addItem(entry.urlPrefix, null);
    this._resize();
  }

  private _mappingRemoved({ data: entry }: Change<FileMappingEntry>): void {
    if (entry.fileSystemPath !== this._fileSystemPath) return;
    this._entries.delete(entry.urlPrefix);
    this._mappingsList.removeItem(entry.urlPrefix);
    this._resize();
  }

  private _excludedFolderAdded({ data: { fileSystemPath, path } }: Change<ExcludedFolderEntry>): void {
    // A path that already has a row is left where it is, unlike a mapping, which is replaced.
    if (fileSystemPath === this._fileSystemPath && !this._excludedList.itemForId(path))
      this._excludedList.addItem(path, null);
  }

  private _excludedFolderRemoved({ data: { fileSystemPath, path } }: Change<ExcludedFolderEntry>): void {
    if (fileSystemPath === this._fileSystemPath) this._excludedList.removeItem(path);
  }
}

/**
 * The handlers need no more than the data, which lets the constructor pass a plain object in place
 * of an event.
 */
type Change<Entry> = Pick<VelsorEvent<Entry>, 'data'>;

/**
 * "U/app" becomes "U/app/" and "V/" stays as it is. An empty text would become "/", which is why
 * validation tests for emptiness before it calls this.
 */
function asPrefix(text: string): string {
  return text.endsWith('/') ? text : `${text}/`;
}

/** From the folder's root, whose "/" nobody has to type. */
function asPathPrefix(text: string): string {
  // Leading slashes and backslashes are dropped before one "/" is put in front: "src", "/src" and
  // "/src/" all give "/src/", and "\lib" gives "/lib/". Backslashes further in are kept.
  return asPrefix(`/${text.replace(/^[\\/]+/, '')}`);
}
