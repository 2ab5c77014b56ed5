/*
 * Checks how folders granted by the embedding host turn into projects of the workspace, and how
 * their files are read, saved, renamed, deleted, searched and mapped to addresses. A test folder
 * plays the disk: its `files` map holds the texts by path, and its `failures` make a chosen
 * operation fail. The tests speak for the host through `ScrutorFrontendAPI` or by mocking
 * `ScrutorFrontendHost`, then compare the project's list, the folder's map, the logged lines and
 * the messages shown to the user. Folder operations end later than the call that starts them, so a
 * test waits with `answerOf` or `expect.poll` before it looks at the outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendAPI } from '../../host/frontend-api.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import type { Project } from '../project.ts';
import { addFile, folderPath, loadPage, startWorkspace, startWorkspaceWithFolder } from '../testing.ts';
import { FolderIndex } from './folder-index.ts';
import { IsolatedFileSystem } from './isolated-file-system.ts';
import { createTestFolder } from './testing.ts';

const mappingSetting = settings.createSetting<object>('fileSystemMapping', {});
/**
 * The names carry the edge cases: extensions in capitals or mixed case, a name without an
 * extension, and a10 beside a9, which plain text order and number order sort differently. The
 * empty text can match no query.
 */
const texts = {
  'APP.JS': 'cart shelf',
  'src/a10.ts': 'cart',
  'src/a9.Less': 'shelf cart',
  'src/b/.profile': '',
};
const mapped = {
  [folderPath]: [{ fileSystemPath: folderPath, urlPrefix: 'http://shop.test/', pathPrefix: '/src/' }],
};
let logged: string[];

// The settings outlive a workspace, so both are emptied before each test. `showErrorMessage` is
// assigned rather than spied on, which means that restoring mocks does not bring it back; a new
// function each time keeps the call counts apart. Failures of folder operations reach
// `console.error`, and `logged` collects their lines.
beforeEach(() => {
  mappingSetting.set({});
  settings.createSetting('excludedFolders', {}).set({});
  Velsor.showErrorMessage = vi.fn();
  logged = [];
  vi.spyOn(console, 'error').mockImplementation(line => logged.push(line));
});

afterEach(() => vi.restoreAllMocks());

/**
 * Sorted by character code, so that expectations don't depend on the order in which the folder was
 * listed.
 */
const pathsOf = (project: Project) =>
  project
    .uiSourceCodes()
    .map(file => file.path())
    .sort();
/**
 * Keeps the first argument of the first call only. A callback that is called once for each file
 * therefore resolves with the first file, and later calls change nothing.
 */
const answerOf = <Answer>(ask: (callback: (answer: Answer) => void) => void) =>
  new Promise<Answer>(resolve => ask(resolve));
/**
 * A separate object for the same folder. The manager finds the handle by path, so the empty name
 * and root address don't matter here, but the queue of operations is its own and does not wait for
 * those of the project.
 */
const fileSystem = () => new IsolatedFileSystem(Velsor.isolatedFileSystemManager, folderPath, '', '');

test('a host that lists its folders at once is heard when the start-up is through', async () => {
  const folder = createTestFolder(() => ScrutorFrontendAPI, folderPath, texts);
  const granted = { fileSystemPath: folderPath, fileSystemName: 'test', rootURL: '' };
  // The answer comes inside the request itself, which the manager starts from its constructor, and
  // not at some later time.
  folder.host.requestFileSystems = () => ScrutorFrontendAPI.fileSystemsLoaded([granted]);
  startWorkspace(folder);
  await expect.poll(() => Velsor.workspace.uiSourceCodes().length).toBe(folder.files.size);
});

test("a folder's files get their types and addresses, and stand in for those of the page", async () => {
  mappingSetting.set(mapped);
  const { backend, project } = await startWorkspaceWithFolder(texts);
  expect([project.id(), project.displayName()]).toEqual(['filesystem:/home/u/site', 'site']);
  expect(
    Object.keys(texts)
      .map(path => project.uiSourceCode(path)!)
      .map(file => `${file.contentType()} ${file.url}`),
  ).toEqual([
    'script ',
    'script http://shop.test/a10.ts',
    'stylesheet http://shop.test/a9.Less',
    'other http://shop.test/b/.profile',
  ]);
  // The page loads a script that the folder also has and one that it hasn't. Only the second is
  // listed under the network, and the shared address leads to the file on disk.
  loadPage(backend, 'http://shop.test/', ['http://shop.test/a10.ts', 'http://cdn.test/a.js']);
  expect(Velsor.workspace.uiSourceCodesForProjectType('network').map(file => file.url)).toEqual([
    'http://cdn.test/a.js',
  ]);
  expect(Velsor.workspace.uiSourceCodeForURL('http://shop.test/a10.ts')?.originURL()).toBe(
    'file:///home/u/site/src/a10.ts',
  );
});

test("a folder's file is saved in its folder, and elsewhere under an address of its own", async () => {
  const { folder, project } = await startWorkspaceWithFolder(texts);
  const saved = vi.spyOn(ScrutorFrontendHost, 'save').mockImplementation(() => {});
  const [first, second] = ['APP.JS', 'src/a10.ts'].map(path => project.uiSourceCode(path)!);
  first.setWorkingCopy('box');
  // Without the argument set, the edited text goes into the folder and the host's own saving is
  // not used.
  for (const file of [first, second]) file.saveToFileSystem(false);
  await expect.poll(() => folder.files.get('APP.JS')).toBe('box');
  expect(saved).not.toHaveBeenCalled();

  first.setWorkingCopy('bag');
  for (const file of [first, second]) file.saveToFileSystem(true);
  await expect
    .poll(() => saved.mock.calls)
    .toEqual([
      [`file://${folderPath}/APP.JS`, 'bag', true],
      [`file://${folderPath}/src/a10.ts`, 'cart', true],
    ]);
  // Saving elsewhere hands out the working copy 'bag' but commits nothing: the file stays dirty,
  // and its content is still the 'box' of the first save.
  expect([first.isDirty(), first.plainContent()]).toEqual([true, 'box']);
});

test("a folder's file goes back to what it was before its first revision", async () => {
  const { folder, project } = await startWorkspaceWithFolder(texts);
  const file = project.uiSourceCode('APP.JS')!;
  const stored = (text: string) => expect.poll(() => folder.files.get('APP.JS')).toBe(text);
  await answerOf<string | null>(callback => file.requestContent(callback));
  for (const text of ['box', 'bag']) {
    // Each revision is written to the folder, and the test waits for it before adding the next.
    // Reverting must then skip 'box' and go straight to the text from before both.
    file.addRevision(text);
    await stored(text);
  }
  file.revertToOriginal();
  await stored('cart shelf');
  file.addRevision('bag');
  await stored('bag');
  await answerOf(callback => file.revertAndClearHistory(callback));
  await stored('cart shelf');
  expect(file.history).toEqual([]);
});

// The manager drops mappings when a host lists its folders or takes one back. Neither happens
// here, so the setting must come through unchanged although no address is mapped.
test('under a host without folders the stored mappings stay, and have no effect', () => {
  mappingSetting.set(mapped);
  startWorkspace();
  const file = addFile('http://shop.test/a10.ts');
  expect([Velsor.workspace.hasMappingForURL(file.url), mappingSetting.get()]).toEqual([false, mapped]);
  expect(Velsor.workspace.uiSourceCodeForURL(file.url)).toBe(file);
});

test('folders come and go as the host says', async () => {
  mappingSetting.set({ '/gone': [] });
  startWorkspace(createTestFolder(() => ScrutorFrontendAPI, folderPath, texts));
  const manager = Velsor.isolatedFileSystemManager;
  // Reading waits for the host's list, and the folder is not granted yet, so the answer is null.
  // Mappings of unlisted folders are dropped before the waiting requests are answered, which is
  // why '/gone' has to be absent by the next line.
  expect(await answerOf(answer => fileSystem().requestFileContent('APP.JS', answer))).toBeNull();
  expect(manager.mapping().fileSystemPaths()).toEqual([]);
  ScrutorFrontendAPI.fileSystemAdded('Not allowed');
  expect(Velsor.showErrorMessage).toHaveBeenCalledWith('Not allowed');

  const [added, listed] = [vi.fn(), vi.fn()];
  manager.addEventListener('FileSystemAdded', added);
  Velsor.workspace.addEventListener('UISourceCodeAdded', listed);
  // Takes the folder away again while it is being listed.
  listed.mockImplementationOnce(() => ScrutorFrontendAPI.fileSystemRemoved(folderPath));
  // The second grant finds the path known and replaces the entry without announcing it. Listing
  // then reports one file, whose announcement removes the folder; the step down into '/src' gets
  // no handle and logs the line awaited below. Hence one folder and one file announced, and no
  // project left.
  manager.addFileSystem();
  manager.addFileSystem();
  await expect.poll(() => logged.join()).toContain("when requesting entry '/src'");
  expect([added.mock.calls.length, listed.mock.calls.length, Velsor.workspace.projects()]).toEqual([
    1,
    1,
    [],
  ]);
});

test('a listing that is under way brings no file of a removed folder back', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ a: '' });
  project.refresh('/');
  // Started after the refresh and before the removal, so both listings already hold a handle and
  // run to their end. Once this one has answered 'a', the refresh has had its chance to add the
  // file again. The file itself stays on disk.
  const witness = answerOf(answer => fileSystem().requestFilesRecursive('/', answer));
  ScrutorFrontendAPI.fileSystemRemoved(folderPath);
  expect([await witness, pathsOf(project), folder.files.size]).toEqual(['a', [], 1]);
});

test('a refresh finds new files, but none of an excluded folder', async () => {
  const { folder, project } = await startWorkspaceWithFolder(texts);
  // Directories are tested against the exclusions with a slash at the end, so '/src/' stops the
  // listing before it goes down into src.
  project.excludeFolder('/src/');
  folder.files.set('z/y/x/new', '');
  project.refresh('/');
  await expect.poll(() => project.uiSourceCode('z/y/x/new')).toBeTruthy();
  expect(pathsOf(project)).toEqual(['APP.JS', 'z/y/x/new']);
});

test('new files take the first free name', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a/NewFile': 'old', 'a/NewFile2': '' });
  const create = (path: string, name: string | null, content = '') =>
    answerOf(answer => project.createFile(path, name, content, answer));
  // The bare name counts as number 1, so with NewFile and NewFile2 taken the third attempt
  // succeeds. A taken name is no failure and is not logged, whereas a missing directory ends the
  // attempt with null, one logged line and one message.
  expect([await create('/a/', null, 'new'), await create('', 'b.js'), await create('missing', null)]).toEqual(
    ['a/NewFile3', 'b.js', null],
  );
  expect(Object.fromEntries(folder.files)).toEqual({
    'a/NewFile': 'old',
    'a/NewFile2': '',
    'a/NewFile3': 'new',
    'b.js': '',
  });
  expect(pathsOf(project)).toHaveLength(4);
  expect(logged).toEqual([
    "File system error: NOT_FOUND_ERR when getting content for file '/home/u/site/missing'",
  ]);
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(
    'No file could be created in /home/u/site.',
  );
});

test('a renaming gives new addresses and a new type, and never overwrites', async () => {
  mappingSetting.set(mapped);
  const { folder, project } = await startWorkspaceWithFolder(texts);
  const file = project.uiSourceCode('src/a10.ts')!;
  const rename = (name: string) => answerOf(answer => file.rename(name, answer));
  // Refused in turn for being empty after trimming, for holding a slash, for belonging to another
  // file and for being the file's present name. None of these is logged; only the refused move
  // below is.
  for (const name of [' ', 'b/c', 'a9.Less', ' a10.ts']) expect(await rename(name)).toBe(false);
  folder.failures.moveTo = 'security';
  expect(await rename('c.css')).toBe(false);
  expect(logged).toEqual([
    "File system error: SECURITY_ERR when renaming file '/home/u/site//src/a10.ts' to 'c.css'",
  ]);
  folder.failures = {};
  expect(await rename(' c.css ')).toBe(true);
  expect([file.url, file.originURL(), file.contentType().name(), folder.files.get('src/c.css')]).toEqual([
    'http://shop.test/c.css',
    'file:///home/u/site/src/c.css',
    'stylesheet',
    'cart',
  ]);

  // The name of a file that somebody else has deleted is free.
  folder.files.delete('src/a9.Less');
  // The project still lists the deleted a9.Less at this point. Afterwards there must be one entry
  // of that name, and it must be the renamed object.
  await rename('a9.Less');
  expect(pathsOf(project)).toEqual(['APP.JS', 'src/a9.Less', 'src/b/.profile']);
  expect(project.uiSourceCode('src/a9.Less')).toBe(file);
});

test('a file leaves the project only when it has left the disk', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ a: '', b: '' });
  folder.failures.remove = 'security';
  project.deleteFile('a');
  // `deleteFile` gives no sign of its end. Operations on one file queue up, so the answer to this
  // later request shows that the deletion is over.
  await answerOf(answer => project.uiSourceCode('a')!.requestMetadata(answer));
  expect([pathsOf(project), logged]).toEqual([
    ['a', 'b'],
    ["File system error: SECURITY_ERR when deleting file '/home/u/site/a'"],
  ]);
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith('a could not be deleted.');
  folder.failures = {};
  // The project doesn't know that b is gone. Deleting a file that is not there counts as success,
  // so b leaves the list like a.
  folder.files.delete('b');
  for (const path of ['a', 'b']) project.deleteFile(path);
  await expect.poll(() => pathsOf(project)).toEqual([]);
  expect(folder.files.size).toBe(0);
});

test('a text with characters that could not be read does not replace their bytes', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a.css': '/* M\ufffdller */' });
  const root = folder.host.isolatedFileSystem!('', '')!;
  // Taken out before `root.getFile` is replaced, since the replacement would otherwise call
  // itself.
  const { getFile } = root;
  // The size in a one-byte encoding, 12. The text as read, with U+FFFD in place of the ü, would
  // take 14 bytes in UTF-8, and this difference gives the lost character away. The variable is
  // read at each request, so a later assignment takes effect.
  let size = '/* Müller */'.length;
  root.getFile = async (...lookup) => ({
    ...(await getFile(...lookup)),
    getMetadata: async () => ({ modificationTime: new Date(0), size }),
  });
  vi.spyOn(ScrutorFrontendHost, 'isolatedFileSystem').mockReturnValue(root);
  const file = project.uiSourceCode('a.css')!;
  await answerOf(answer => file.requestContent(answer));
  const save = (text: string) => {
    file.setWorkingCopy(text);
    return answerOf(answer => file.commitWorkingCopy(answer));
  };
  expect(await save('/* M\ufffdller */ a {}')).toMatch(/^a\.css was not saved: it is not written in UTF-8/);
  expect([file.isDirty(), folder.files.get('a.css')]).toEqual([true, '/* M\ufffdller */']);
  const saveElsewhere = vi.spyOn(Velsor.fileManager, 'save');
  file.saveToFileSystem(true);
  // The message is awaited first, because the check that nothing was saved elsewhere would also
  // pass before anything had happened.
  await expect
    .poll(() => vi.mocked(Velsor.showErrorMessage).mock.lastCall?.[0])
    .toMatch(/^a\.css was not saved/);
  expect(saveElsewhere).not.toHaveBeenCalled();
  // With the sign gone from the new text the encoding is not checked, and the write goes through.
  expect(await save('/* Müller */ a {}')).toBe(null);

  // A file that holds the character itself.
  folder.files.set('a.css', '\ufffd');
  // U+FFFD takes three bytes in UTF-8, so size and text now agree: the character is really in the
  // file, and writing it back loses nothing.
  size = 3;
  expect(await answerOf(answer => fileSystem().setFileContent('a.css', '\ufffd!', answer))).toBe(null);
});

test('a file that holds the sign for lost characters is still saved elsewhere with its next commit', async () => {
  mappingSetting.set(mapped);
  const { folder, project } = await startWorkspaceWithFolder({ 'src/a.css': '/* \ufffd */' });
  const file = project.uiSourceCode('src/a.css')!;
  await answerOf(answer => file.requestContent(answer));
  // Makes the address count as one that has been saved elsewhere before, so that a commit is
  // passed on there as well as written to the folder.
  for (const answer of ['canWriteOver', 'isURLSaved'] as const)
    vi.spyOn(Velsor.fileManager, answer).mockReturnValue(true);
  const saveElsewhere = vi.spyOn(Velsor.fileManager, 'save').mockReturnValue();
  vi.spyOn(Velsor.fileManager, 'close').mockReturnValue();
  file.setWorkingCopy('/* \ufffd */ a {}');
  expect(await answerOf(answer => file.commitWorkingCopy(answer))).toBe(null);
  await expect.poll(() => saveElsewhere.mock.lastCall?.[1]).toBe('/* \ufffd */ a {}');
  expect(folder.files.get('src/a.css')).toBe('/* \ufffd */ a {}');
  expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
});

test('operations on one file run in the order of their calls', async () => {
  const { folder } = await startWorkspaceWithFolder({ a: 'old' });
  const disk = fileSystem();
  // All six are asked for before the first has ended. '/a' and 'a' share one queue, and the
  // renaming joins the queues of both names, so the size of b is that of 'a long text', 11. The
  // last reading finds no a and answers null without a logged line.
  const answers = await Promise.all([
    answerOf(answer => disk.setFileContent('/a', 'ü', answer)),
    answerOf(answer => disk.requestFileContent('a', answer)),
    answerOf(answer => disk.setFileContent('a', 'a long text', answer)),
    answerOf(answer => disk.renameFile('/a', 'b', answer)),
    answerOf(answer => disk.requestMetadata('b', (_time, size) => answer(size))),
    answerOf(answer => disk.requestFileContent('a', answer)),
  ]);
  expect([answers, [...folder.files], logged]).toEqual([
    [null, 'ü', null, true, 11, null],
    [['b', 'a long text']],
    [],
  ]);
});

// Queries must all occur in a text, and patterns must match the path regardless of case. The third
// row names an empty file for 'c.*t': a regular expression does not narrow the choice, so the
// result holds candidates rather than proven matches. The first row shows a9 before a10.
test.each([
  [['cart'], [], false, ['APP.JS', 'src/a9.Less', 'src/a10.ts']],
  [['cart', 'shelf'], ['^SRC/'], false, ['src/a9.Less']],
  [['c.*t'], ['b'], true, ['src/b/.profile']],
  [[], ['app'], false, ['APP.JS']],
])("the host's index names the files for %j in %j", async (queries, patterns, isRegex, paths) => {
  const { project } = await startWorkspaceWithFolder(texts);
  const progress = new ProgressIndicator();
  expect(
    await answerOf(answer =>
      project.findFilesMatchingSearchRequest(queries, patterns, false, isRegex, progress, answer),
    ),
  ).toEqual(paths);
});

test.each(['/site', '/'])('what is found in %s is named from there', async folder => {
  const index = new FolderIndex(folder);
  // The host answers before `searchInPath` returns, so the request must be on record before the
  // host is called. Dropping a slash at the end of the path keeps '/' from giving '//src/a.js'.
  vi.spyOn(ScrutorFrontendHost, 'searchInPath').mockImplementation((requestId, path) =>
    index.searchCompleted(requestId, [`${path.replace(/\/$/, '')}/src/a.js`]),
  );
  expect(await answerOf(answer => index.search('a', answer))).toEqual(['src/a.js']);
});

test('a file that is renamed or deleted while the host still writes it leaves nothing at its old place', async () => {
  const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'old', 'b.js': 'old' });
  const [renamed, deleted] = ['a.js', 'b.js'].map(path => project.uiSourceCode(path)!);
  for (const file of [renamed, deleted]) {
    await answerOf(callback => file.requestContent(callback));
    file.setWorkingCopy('new');
  }
  // Not awaited, so that the deletion and the renaming are asked for while the writes are under
  // way. Writing creates a missing file, so a write that ran after them would bring a.js or b.js
  // back.
  const saved = [renamed, deleted].map(file => answerOf(callback => file.commitWorkingCopy(callback)));
  project.deleteFile('b.js');
  expect(await answerOf(callback => renamed.rename('c.js', callback))).toBe(true);
  expect(await Promise.all(saved)).toEqual([null, null]);
  await expect.poll(() => pathsOf(project)).toEqual(['c.js']);
  expect([...folder.files]).toEqual([['c.js', 'new']]);
});

test('a cancelled indexing is stopped and never answers; one of a removed folder ends', async () => {
  const { folder, project } = await startWorkspaceWithFolder(texts);
  // Does nothing, so both indexings stay open until the test ends them.
  const indexPath = vi.spyOn(ScrutorFrontendHost, 'indexPath').mockImplementation(() => {});
  const progress = new ProgressIndicator();
  const [cancelled, orphaned] = [vi.fn(), vi.fn()];
  project.indexContent(progress, cancelled);
  project.indexContent(new ProgressIndicator(), orphaned);
  const [requestId] = indexPath.mock.calls[0];
  progress.cancel();
  // The host's notice can still arrive after the cancelling and must not reach the callback. It
  // must not end the other indexing either, which has a request of its own.
  ScrutorFrontendAPI.indexingDone(requestId);
  expect(orphaned).not.toHaveBeenCalled();
  ScrutorFrontendAPI.fileSystemRemoved(folderPath);
  // Only the cancelled request is stopped at the host. Removing the folder calls the other
  // callback once, without arguments, so whoever waits for it is not left hanging.
  expect([folder.stoppedIndexings, cancelled.mock.calls, orphaned.mock.calls]).toEqual([
    [requestId],
    [],
    [[]],
  ]);
});
