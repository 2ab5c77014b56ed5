/*
 * Tests the registry of settings together with the page's `localStorage`: round trips, unusable or
 * refused storage, merging between windows, the backend's consent, experiments and migration. Each
 * `reload()` builds a new registry over the same storage. Used one after the other, registries act
 * as one page reloaded; side by side, they act as two windows, each with its own idea of what is
 * stored.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Velsor } from '../velsor.ts';
import { ExperimentsSettings } from './experiments.ts';
import { Preferences } from './preferences.ts';
import { type BackendSetter, type Setting, Settings } from './settings.ts';
import { VersionController } from './settings-migration.ts';

/** A new registry reads what earlier ones have stored, as a reloaded page does. */
const reload = () => new Settings();

/**
 * The array goes on filling after it was returned, so a test can look at it later.
 */
function changesOf<T>(setting: Setting<T>): T[] {
  const values: T[] = [];
  setting.addChangeListener(event => values.push(event.data));
  return values;
}

beforeEach(() => localStorage.clear());
// The spy that makes `localStorage` throw would otherwise break the `clear` before the next test.
afterEach(() => vi.restoreAllMocks());

test('values outlast the page, under their key and as JSON', () => {
  const first = reload();
  // The registry has created this name already, with true as the default. The call gives back that
  // object and ignores its own false.
  expect(first.createSetting('domWordWrap', false)).toBe(first.domWordWrap);
  expect(first.domWordWrap.get()).toBe(true);
  expect(localStorage).toHaveLength(0);

  const changes = changesOf(first.domWordWrap);
  first.domWordWrap.set(true);
  first.textEditorIndent.set('    ');
  // Field and key differ here. The stored choice hangs on the key, so changing that would lose it.
  first.jsSourceMapsEnabled.set(false);
  expect(changes).toEqual([true]);
  expect(localStorage.getItem('textEditorIndent')).toBe('"    "');
  expect(localStorage.getItem('sourceMapsEnabled')).toBe('false');
  expect(reload().jsSourceMapsEnabled.get()).toBe(false);
});

test('what cannot be read is dropped, what cannot be written stays in memory', () => {
  localStorage.setItem('userAgent', 'abc');
  const { userAgent, watchExpressions } = reload();
  expect(userAgent.get()).toBe('');
  expect(localStorage.getItem('userAgent')).toBeNull();

  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The spy sits on the prototype, because a `setItem` assigned to `localStorage` itself would be
  // stored as an item.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const changes = changesOf(watchExpressions);
  expect(watchExpressions.set(['a'])).toBe(false);
  expect(error).toHaveBeenCalledWith('Error saving setting with name:watchExpressions');
  expect(watchExpressions.get()).toEqual(['a']);
  expect(changes).toEqual([['a']]);
});

// All these texts are valid JSON but of the wrong kind. Which kind is right follows from the
// default value.
test.each(['null', '7', '"a"'])('%s does not pass for a list or a record, nor one for the other', text => {
  localStorage.setItem('consoleHistory', text);
  localStorage.setItem('savedURLs', text);
  localStorage.setItem('breakpoints', '{}');
  const { consoleHistory, savedURLs, breakpoints } = reload();
  expect([consoleHistory.get(), savedURLs.get(), breakpoints.get()]).toEqual([[], {}, []]);
});

test.each(['null', '7', '{}'])('%s does not pass for a text', text => {
  localStorage.setItem('deviceMetrics', text);
  expect(reload().deviceMetrics.get()).toBe('');
});

test('without storage the settings live as long as the page', () => {
  // This has to come before `reload`, as a registry looks for its storage once, while it is built.
  // Without one, `refresh` has nothing to read again and keeps the 2.
  vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('denied', 'SecurityError');
  });
  const { zoomLevel } = reload();
  zoomLevel.set(2);
  expect([zoomLevel.get(), zoomLevel.refresh()]).toEqual([2, 2]);
});

describe('two windows share what is stored', () => {
  interface Note {
    id: number;
    text: string;
    place?: number[];
  }
  const stored = (name: string) => JSON.parse(localStorage[name]);
  const notesOf = (registry: Settings) => registry.createSetting<Note[]>('notes', [], ['id']);

  /** The setting as two windows know it that were opened one after the other. */
  function openTwice<T>(settingOf: (registry: Settings) => Setting<T>, value: T): Setting<T>[] {
    const windows = [settingOf(reload()), settingOf(reload())];
    windows[0].set(value);
    // Settings read lazily. Without this `get` the second window would first read after the
    // other's change, and a list without "c" would then mean that "c" was removed.
    windows[1].get();
    return windows;
  }

  // A change is measured against what its window knew. In the second case "a" is merely handed
  // back, so its removal by the first window holds, while "c" is new and is added. In the fifth
  // the second "a" counts as an item of its own.
  test.each([
    { before: ['a', 'b'], first: ['a', 'b', 'c'], second: ['d', 'a', 'b'], after: ['d', 'a', 'b', 'c'] },
    { before: ['a', 'b'], first: ['b'], second: ['a', 'b', 'c'], after: ['b', 'c'] },
    { before: ['a', 'b'], first: ['b'], second: ['a'], after: [] },
    { before: ['a', 'b'], first: ['a', 'c'], second: ['b', 'a'], after: ['a', 'c'] },
    { before: ['a'], first: ['a', 'a'], second: ['a', 'b'], after: ['a', 'a', 'b'] },
    { before: [], first: ['a'], second: ['a', 'b'], after: ['a', 'b'] },
  ])('of $before one makes $first, then the other $second', ({ before, first, second, after }) => {
    const windows = openTwice(({ watchExpressions }) => watchExpressions, before);
    windows[0].set(first);
    windows[1].set(second);
    expect(stored('watchExpressions')).toEqual(after);
    // Merging concerns the storage alone; each window keeps showing what it has set itself.
    expect(windows.map(setting => setting.get())).toEqual([first, second]);
  });

  test('each changes the fields that it means, also of what the other has removed', () => {
    const [one, other] = openTwice(
      notesOf,
      [1, 2, 3].map(id => ({ id, text: 'old', place: [id, id] })),
    );
    one.set([{ id: 1, text: 'new', place: [1, 1] }, one.get()[2]]);
    const [first, second, third] = other.get();
    // Note 1 gets its text from one window and its place from the other, the array as a whole.
    // Note 2 was removed, but a changed item outweighs its removal and comes back complete.
    other.set([{ ...first, place: [1, 7] }, { ...second, text: 'kept' }, third]);
    expect(stored('notes')).toEqual([
      { id: 1, text: 'new', place: [1, 7] },
      { id: 2, text: 'kept', place: [2, 2] },
      { id: 3, text: 'old', place: [3, 3] },
    ]);
  });

  test('lists in a record are no whole values either', () => {
    const foldersOf = (registry: Settings) =>
      registry.createSetting<Record<string, Note[]>>('folders', {}, ['id']);
    const [one, other] = openTwice(foldersOf, { a: [], b: [] });
    one.set({ a: [{ id: 1, text: '' }], c: [{ id: 2, text: '' }] });
    // `b` is handed back unchanged, so its removal holds. `c` is new in both windows, and its two
    // lists are joined.
    other.set({ a: [{ id: 3, text: '' }], b: [], c: [{ id: 4, text: '' }] });
    expect(stored('folders')).toMatchObject({ a: [{ id: 1 }, { id: 3 }], c: [{ id: 2 }, { id: 4 }] });
    // `toMatchObject` ignores surplus keys, so the absence of `b` needs its own check.
    expect(stored('folders').b).toBeUndefined();
  });

  // Text that is no list cannot be merged and is replaced. In the last case 7 stands behind "a" in
  // the storage and stays there, so "b" follows it.
  test.each([
    { written: 'no JSON', after: ['a', 'b'] },
    { written: '{"0":"x"}', after: ['a', 'b'] },
    { written: '[null,{"a":[]},"a",7]', after: [null, { a: [] }, 'a', 7, 'b'] },
  ])('over $written a window stores what it knows', ({ written, after }) => {
    const [setting] = openTwice(({ watchExpressions }) => watchExpressions, ['a']);
    localStorage.watchExpressions = written;
    setting.set(['a', 'b']);
    expect(stored('watchExpressions')).toEqual(after);
  });

  test('a change that the storage has refused comes with the next', () => {
    const [one, other] = openTwice(({ watchExpressions }) => watchExpressions, ['a']);
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    one.set(['a', 'refused']);
    full.mockRestore();
    other.set(['a', 'b']);
    // The refused write must leave ["a"] as the known state, so that "refused" still counts as
    // new. Were it taken for stored, its absence would look like a removal by the other window.
    one.set(['a', 'refused', 'c']);
    expect(stored('watchExpressions')).toEqual(['a', 'b', 'refused', 'c']);
  });

  test('a change that was overwritten at the same moment is stored again, later it counts as removed', () => {
    // With a faked clock the test sets the age of each change: the first list is stored at 5000
    // ms, both changes follow at 10,000, and the last foreign write comes at 12,000.
    const now = vi.spyOn(performance, 'now').mockReturnValue(5000);
    const [setting] = openTwice(registry => registry.createSetting<string[]>('words', []), ['a', 'b']);
    now.mockReturnValue(10_000);
    const writtenElsewhere = (...words: string[]) => {
      localStorage.words = JSON.stringify(words);
      // Browsers send this event only to the other windows, so it is made by hand. Its listeners
      // have run when `dispatchEvent` returns, and the corrected text can be read at once.
      window.dispatchEvent(new StorageEvent('storage', { key: 'words' }));
      return stored('words');
    };
    setting.set(['b', 'c']);
    setting.set(['b', 'd']);
    // The foreign text has "a" again and lacks "d": both changes are redone, and "x" stays. The
    // next one brings back "c", which was there only between the two sets, and it goes again.
    expect(writtenElsewhere('a', 'b', 'x')).toEqual(['b', 'd', 'x']);
    expect(writtenElsewhere('b', 'c', 'y')).toEqual(['b', 'd', 'y']);
    // "d" is there, and neither set had added "b", so its removal stands.
    expect(writtenElsewhere('d', 'x', 'y')).toEqual(['d', 'x', 'y']);
    now.mockReturnValue(12_000);
    expect(writtenElsewhere('x')).toEqual(['x']);
  });

  test('a number goes on from the one that the other has stored', () => {
    const [one, other] = openTwice(registry => registry.createSetting('count', 0), 4);
    one.set(one.refresh() + 1);
    // The order counts: after `refresh` has replaced the kept 4, `get` would give 5 too.
    expect([other.get(), other.refresh()]).toEqual([4, 5]);
  });
});

test('a backend setting keeps only what the backend accepts', () => {
  const log = vi.fn();
  Velsor.log = log;
  const setter = vi.fn<BackendSetter<boolean>>();
  const setting = reload().createBackendSetting('showPaintRects', false, setter);
  expect(setter).not.toHaveBeenCalled();

  const changes = changesOf(setting);
  setting.set(true);
  expect(setting.get()).toBe(false);
  setter.mock.lastCall![1]('no painting');
  expect(log).toHaveBeenCalledWith('Error applying setting showPaintRects: no painting');
  expect(changes).toEqual([false]);
  expect(localStorage).toHaveLength(0);

  setting.set(true);
  setter.mock.lastCall![1]();
  expect(changes).toEqual([false, true]);

  // Wishes 3 and 4 are open together and answered in reverse. When `off` is granted, 3 is below
  // the 4 granted before, so it is ignored and true stays.
  const [off, on] = [false, true].map(value => {
    setting.set(value);
    return setter.mock.lastCall![1];
  });
  on();
  off();
  expect(setting.get()).toBe(true);

  setter.mockClear();
  // The stored true differs from the default, so the constructor sends it to the backend without
  // any `set` from outside.
  reload().createBackendSetting('showPaintRects', false, setter);
  expect(setter).toHaveBeenCalledExactlyOnceWith(true, expect.any(Function));
});

test('experiments take effect where they are allowed, and choices wait elsewhere', () => {
  localStorage.setItem('experiments', '{"gone":true,"cssRegions":false,"canvasInspection ":true}');
  const experiments = new ExperimentsSettings(reload());
  expect(localStorage.getItem('experiments')).toBe('{"canvasInspection ":true}');
  // This relies on a test page whose address has no `experiments` parameter, since that alone
  // would allow them.
  expect(experiments.canvasInspection.isEnabled()).toBe(false);

  // The object is shared by the whole module graph, hence the reset in `finally`.
  Preferences.experimentsEnabled = true;
  try {
    expect(experiments.canvasInspection.isEnabled()).toBe(true);
    experiments.canvasInspection.setEnabled(false);
    expect(experiments.canvasInspection.isEnabled()).toBe(false);
  } finally {
    Preferences.experimentsEnabled = false;
  }
});

// Version 2 skips the first two steps, so the viewed files survive. The text "two" counts as 0 and
// runs all of them. Version 7 runs none, yet is set to 4.
test.each([
  { stored: undefined, files: '[]', mapping: '{}', advanced: 'true' },
  { stored: '2', files: '["a"]', mapping: '{}', advanced: 'true' },
  { stored: '"two"', files: '[]', mapping: '{}', advanced: 'true' },
  { stored: '7', files: '["a"]', mapping: '{"a":[]}', advanced: null },
])('version $stored of the stored settings becomes 4', ({ stored, files, mapping, advanced }) => {
  if (stored) localStorage.setItem('scrutorVersion', stored);
  localStorage.setItem('previouslyViewedFiles', '["a"]');
  localStorage.setItem('fileSystemMapping', '{"a":[]}');
  localStorage.setItem('showHeaSnapshotObjectsHiddenProperties', 'true');
  new VersionController(reload()).updateVersion();
  expect(localStorage.getItem('scrutorVersion')).toBe('4');
  expect(localStorage.getItem('previouslyViewedFiles')).toBe(files);
  expect(localStorage.getItem('fileSystemMapping')).toBe(mapping);
  expect(localStorage.getItem('showAdvancedHeapSnapshotProperties')).toBe(advanced);
});

test('only an absurd number of breakpoints is dropped', () => {
  for (const [count, kept] of [
    [500_000, 500_000],
    [500_001, 0],
  ]) {
    // Otherwise the first round's stored version 4 would make the second skip the step under test.
    localStorage.clear();
    const registry = reload();
    // `get` gives the kept array itself, so stretching it is enough: the step looks only at the
    // length.
    registry.breakpoints.get().length = count;
    new VersionController(registry).updateVersion();
    expect(registry.breakpoints.get()).toHaveLength(kept);
  }
});
