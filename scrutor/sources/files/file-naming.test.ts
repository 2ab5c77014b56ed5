import { expect, test, vi } from 'vitest';
import { startWorkspaceWithFolder } from '../../workspace/testing.ts';
import type { SourcesNavigator } from '../navigator/sources-navigator.ts';
import { FileNaming } from './file-naming.ts';
import type { SourceEditors } from './source-editors.ts';

test('a copy of a file that is pretty-printed has the text of the file', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'a();b();' });
  const file = project.uiSourceCode('a.js')!;
  const shown = vi.fn();
  file.requestContent(shown);
  await vi.waitFor(() => expect(shown).toHaveBeenCalled());
  file.setFormatted(true);
  await expect.poll(() => file.content()).toBe('a();\nb();\n');

  const editors = { showLocation() {}, navigatorController: { showNavigatorOverlay() {} } };
  const navigator = { rename() {}, updateIcon() {} };
  new FileNaming(navigator as unknown as SourcesNavigator, editors as unknown as SourceEditors).create({
    project,
    path: '',
    uiSourceCode: file,
  });
  await expect.poll(() => folder.files.get('NewFile')).toBe('a();b();');
});
