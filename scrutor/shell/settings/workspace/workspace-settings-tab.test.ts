/*
 * Drives the real tab and its dialog in a browser, with a test folder in place of the host's. Each
 * test starts from emptied settings and a new tab, adds the folder through the button, and then
 * checks both what is on the screen and what the workspace or the mapping holds. The helpers look
 * elements up in the whole document at each call, because rows are replaced as the stored data
 * changes.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { settings } from '../../../foundation/settings/settings.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { ScrutorFrontendAPI } from '../../../host/frontend-api.ts';
import { Dialog } from '../../../ui/dialogs/dialog.ts';
import { installFocusTracking } from '../../../ui/input/focus.ts';
import { createTestFolder } from '../../../workspace/folders/testing.ts';
import { startWorkspace } from '../../../workspace/testing.ts';
import type { ScrutorView } from '../../scrutor-view.ts';
import { WorkspaceSettingsTab } from './workspace-settings-tab.ts';

installFocusTracking();

/**
 * 70 characters in all, with a name of 40, so both the path and the name exceed their limits in
 * the list.
 */
const path = `/${'f'.repeat(28)}/${'n'.repeat(40)}`;
let tab: WorkspaceSettingsTab;

beforeEach(() => {
  // Emptied before the workspace starts, so that no folder or exclusion of an earlier test is read
  // back.
  for (const name of ['fileSystemMapping', 'excludedFolders']) settings.createSetting(name, {}).set({});
  startWorkspace(createTestFolder(() => ScrutorFrontendAPI, path, { 'notes.js': '' }));
  tab = new WorkspaceSettingsTab();
  tab.markAsRoot();
  tab.show(document.body);
  // Only what the tab and the dialog ask of the view: the element to centre over, and a focus
  // method.
  Velsor.scrutorView = { mirvashElement: () => tab.element, focus() {} } as unknown as ScrutorView;
});

afterEach(() => {
  // The dialog lies over the tab's element, so it is closed before that element goes.
  Dialog.hide();
  tab.detach();
});

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const button = (name: string) => page.getByRole('button', { name });

async function addFolder(): Promise<HTMLElement> {
  await button('Add folder…').click();
  // The row appears some time after the click, hence the polling. The count of one also requires
  // that the list was empty before.
  await expect.poll(() => all('.file-system-path')).toHaveLength(1);
  return all('.file-system-path')[0];
}

test('lists the folders that the host grants, and gives them back', async () => {
  await expect.element(page.getByText('You have no file systems added.')).toBeVisible();
  const row = await addFolder();
  // The name is cut from 40 to 30 characters, which leaves 55 - 30 = 25 for the 30 characters in
  // front of it. The title keeps the whole path.
  expect([row.textContent.length, row.lastChild?.textContent?.length, row.title]).toEqual([55, 30, path]);
  await expect.element(button('Edit…')).toBeDisabled();
  await userEvent.click(row);
  await expect.element(button('Edit…')).toBeEnabled();
  await button('Remove').click();
  await expect.element(page.getByText('You have no file systems added.')).toBeVisible();
  await expect.element(button('Edit…')).toBeDisabled();
  expect(Velsor.workspace.projects()).toEqual([]);
});

test('a folder with unsaved text goes only when the user agrees', async () => {
  const row = await addFolder();
  const notes = () => Velsor.workspace.uiSourceCodes()[0];
  await expect.poll(notes).toBeDefined();
  notes().setWorkingCopy('typed');
  // The first question is answered with no, the second with yes.
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
  onTestFinished(() => confirm.mockRestore());

  await userEvent.click(row);
  await button('Remove').click();
  expect([all('.file-system-path').length, notes().workingCopy()]).toEqual([1, 'typed']);
  // Looked up again, since the refused removal may have put a new row in place of the first.
  await userEvent.click(all('.file-system-path')[0]);
  await button('Remove').click();
  await expect.poll(notes).toBeUndefined();
  expect(confirm).toHaveBeenCalledTimes(2);
});

test('the dialog stores mappings and exclusions at once, and refuses doubles', async () => {
  await userEvent.dblClick(await addFolder());
  const mapping = Velsor.isolatedFileSystemManager.mapping();
  // Mappings come first and exclusions after them, in one array, as they do on the screen.
  const stored = () => [
    ...mapping.mappingEntries(path).map(entry => `${entry.urlPrefix} ${entry.pathPrefix}`),
    ...mapping.excludedFolders(path).map(entry => entry.path),
  ];
  const shown = () => all('.list-column-text').map(text => text.textContent);
  const leave = () => userEvent.click(page.getByText('Edit folder'));
  // The values go by position to the inputs for new rows: 0 is the URL, 1 the path, 2 the excluded
  // folder. An undefined value leaves its input alone.
  const enter = async (...values: (string | undefined)[]) => {
    for (const [index, value] of values.entries())
      if (value) await userEvent.fill(all('.add-list-item input')[index], value);
    // A click on the heading takes the focus out of the field, and that commits the row.
    await leave();
  };

  await enter('U/app', '/src');
  // The URL is new, but "/src/" is what "/src" was stored as, so one field is marked and nothing
  // is stored. "src" below fails for the same reason.
  await enter('V/', '/src/');
  expect([stored(), all('.editable-item-error').length]).toEqual([['U/app/ /src/'], 1]);
  await enter('V/', 'src');
  expect([stored(), all('.editable-item-error').length]).toEqual([['U/app/ /src/'], 1]);
  await enter('V/', '\\lib');
  await enter(undefined, undefined, '/build');
  // Opens the first mapping for editing. The typed letter replaces its URL, and the row comes back
  // behind "V/" with its path kept.
  await userEvent.click(all('.list-column-text')[0]);
  await userEvent.keyboard('W');
  await leave();
  expect([stored(), shown()]).toEqual([
    ['V/ /lib/', 'W/ /src/', '/build'],
    ['V/', '/lib/', 'W/', '/src/', '/build'],
  ]);

  // From the back to the front: the buttons are counted anew each time, and removing row 0 first
  // would leave no index 2.
  for (const index of [2, 0])
    all('.settings-dialog .settings-list-item:not(.add-list-item) button')[index].click();
  await userEvent.fill(all('.add-list-item input')[2], '/build');
  await userEvent.keyboard('{Enter}');
  // Enter has both stored the typed folder and closed the dialog, which no longer listens to the
  // mapping.
  expect([stored(), Dialog.currentInstance(), mapping.hasEventListeners('FileMappingAdded')]).toEqual([
    ['W/ /src/', '/build'],
    undefined,
    false,
  ]);
});
