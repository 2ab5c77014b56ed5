/*
 * Tests how folder mappings and exclusions are looked up, changed and stored. Each test starts
 * with the empty folders `/one` and `/two`. A mapping reads its settings only while it is
 * constructed, so the tests build a second one wherever they check what survives a restart or how
 * odd stored data is read.
 */
import { beforeEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { FileSystemMapping } from './file-system-mapping.ts';

const mappingSetting = settings.createSetting<object>('fileSystemMapping', {});
const excludedSetting = settings.createSetting<object>('excludedFolders', {});
let mapping: FileSystemMapping;

// The settings have to be filled before the mapping is constructed, or it would start from what
// the previous test left.
beforeEach(() => {
  mappingSetting.set({ '/one': [], '/two': [] });
  excludedSetting.set({});
  settings.workspaceFolderExcludePattern.set('');
  mapping = new FileSystemMapping();
});

const prefixesOf = (folder: string) =>
  mapping.mappingEntries(folder).map(entry => [entry.urlPrefix, entry.pathPrefix]);

test('the longest prefix holds in both directions, and of equal ones the last', () => {
  mapping.addFileMapping('/one', 'U/app/', '/src/lib/');
  mapping.addFileMapping('/two', 'U/', '/');
  mapping.addFileMapping('/one', 'U/', '/src/');
  mapping.addFileMapping('/unknown', 'V/', '/');
  // Reading the entries back shows that they were stored. The one for `/unknown` was dropped,
  // which is why `V/y.js` finds nothing below.
  mapping = new FileSystemMapping();
  expect(['U/app/x.js?v', 'U/y.js', 'V/y.js'].map(url => mapping.fileForURL(url))).toEqual([
    { fileSystemPath: '/one', filePath: 'src/lib/x.js?v' },
    { fileSystemPath: '/two', filePath: 'y.js' },
    null,
  ]);
  expect(['src/lib/a', 'src/b', 'c'].map(path => mapping.urlForPath('/one', path))).toEqual([
    'U/app/a',
    'U/b',
    '',
  ]);
  // Both folders map `U/`, and `/two` comes later in the list, so its entry goes first. The next
  // lookup falls back to `/one`, where `U/` stands for `/src/`.
  mapping.removeMappingForURL('U/y.js');
  expect(mapping.fileForURL('U/y.js')?.filePath).toBe('src/y.js');
});

// In the first row the URL and the path share `doc/page.txt` after their last common slash;
// cutting it off leaves `U/app/` and `/src/`. In the last two rows no slash is shared, so the
// whole URL maps to the whole file.
test.each([
  ['U/app/doc/page.txt', 'src/doc/page.txt', 'U/app/', '/src/'],
  ['U/src/doc/page.txt', 'src/doc/page.txt', 'U/', '/'],
  ['U/a.txt', 'b.txt', 'U/a.txt', '/b.txt'],
  ['a.txt', 'doc/a.txt', 'a.txt', '/doc/a.txt'],
])('%s as the file %s maps %s to %s', (url, path, ...prefixes) => {
  mapping.addMappingForResource(url, '/one', path);
  expect([prefixesOf('/one'), mapping.urlForPath('/one', path)]).toEqual([[prefixes], url]);
});

test('of two mappings to one path, the one that is named goes', () => {
  // Both entries have the path prefix `/`, so a removal that compared only paths would take the
  // one for `U/`.
  for (const origin of ['U', 'V']) mapping.addMappingForResource(`${origin}/a.js`, '/one', 'a.js');
  mapping.removeFileMapping('/one', 'V/', '/');
  expect(prefixesOf('/one')).toEqual([['U/', '/']]);
});

test('excludes exact paths, and from the next start what the pattern finds', () => {
  const excluded = () =>
    ['/build/', '/build', '/a/node_modules/'].filter(path => mapping.isFileExcluded('/one', path));
  mapping.addExcludedFolder('/one', '/build');
  mapping.addExcludedFolder('/two', '/build/');
  settings.workspaceFolderExcludePattern.set('node_modules');
  // `/build/` stays in: the entry of `/one` lacks the final slash, and the one that has it belongs
  // to `/two`.
  expect(excluded()).toEqual(['/build']);
  mapping = new FileSystemMapping();
  expect(excluded()).toEqual(['/build', '/a/node_modules/']);
  mapping.removeFileSystem('/one');
  // This is no valid regular expression, and counts as no pattern instead of making the
  // constructor throw.
  settings.workspaceFolderExcludePattern.set('(');
  mapping = new FileSystemMapping();
  expect([excluded(), mapping.fileSystemPaths()]).toEqual([[], ['/two']]);
});

test('what is stored in another shape is skipped', () => {
  const sound = { fileSystemPath: '/one', urlPrefix: 'U/', pathPrefix: '/' };
  // One bad record costs only itself, but a folder whose value is no list is not known at all.
  mappingSetting.set({ '/one': [null, { ...sound, urlPrefix: 3 }, sound], '/two': null });
  excludedSetting.set({ '/one': [null, {}], '/two': 'text' });
  mapping = new FileSystemMapping();
  expect([mapping.fileSystemPaths(), prefixesOf('/one'), mapping.excludedFolders('/one')]).toEqual([
    ['/one'],
    [['U/', '/']],
    [],
  ]);
});
