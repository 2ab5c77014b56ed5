/*
 * Checks that a copy is made from a file's plain text, and that a refused copy leaves a message
 * and no file. Each test starts a workspace with a folder and calls `duplicate`, which runs
 * `create` against stubs. The copy arrives asynchronously, so the tests poll the folder and the
 * messages.
 */
import { expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { startWorkspaceWithFolder } from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { SourcesNavigator } from '../navigator/sources-navigator.ts';
import { FileNaming } from './file-naming.ts';
import type { SourceEditors } from './source-editors.ts';

/**
 * The stubbed `rename` never calls back, so the naming is neither committed nor given up, and the
 * new file stays in the folder under its first name.
 */
function duplicate(file: UISourceCode): void {
  const editors = { showLocation() {}, navigatorController: { showNavigatorOverlay() {} } };
  const navigator = { rename() {}, updateIcon() {} };
  new FileNaming(navigator as unknown as SourcesNavigator, editors as unknown as SourceEditors).create({
    project: file.project(),
    path: '',
    uiSourceCode: file,
  });
}

test('a copy of a file that is pretty-printed has the text of the file', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'a();b();' });
  const file = project.uiSourceCode('a.js')!;
  const shown = vi.fn();
  file.requestContent(shown);
  await vi.waitFor(() => expect(shown).toHaveBeenCalled());
  file.setFormatted(true);
  // Until the shown content differs from the stored text, a copy could not tell which of the two
  // it was made from.
  await expect.poll(() => file.content()).toBe('a();\nb();\n');

  duplicate(file);
  await expect.poll(() => folder.files.get('NewFile')).toBe('a();b();');
});

test('a file whose text is not to be had, or lacks characters, is not copied, and the user is told', async () => {
  const told: string[] = [];
  Velsor.showErrorMessage = text => told.push(text);
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'a();', 'b.js': 'M\ufffdller' });
  const [locked, latin] = ['a.js', 'b.js'].map(path => project.uiSourceCode(path)!);
  folder.failures.readText = 'other';
  duplicate(locked);
  await expect.poll(() => told).toEqual(['Could not copy a.js: The file could not be read.']);
  delete folder.failures.readText;

  // Six is the length of the name at one byte per character, while the text with its replacement
  // character takes eight bytes in UTF-8.
  vi.spyOn(latin, 'requestMetadata').mockImplementation(callback => callback(new Date(0), 'Müller'.length));
  duplicate(latin);
  await expect.poll(() => told[1]).toMatch(/^b\.js was not copied/);
  duplicate(locked);
  await expect.poll(() => folder.files.get('NewFile')).toBe('a();');
  expect([...folder.files.keys()]).toEqual(['a.js', 'b.js', 'NewFile']);
});
