import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../velsor.ts';
import { ExperimentsSettings } from './experiments.ts';
import { Preferences } from './preferences.ts';
import { type BackendSetter, type Setting, Settings } from './settings.ts';
import { VersionController } from './settings-migration.ts';

/** A new registry reads what earlier ones have stored, as a reloaded page does. */
const reload = () => new Settings();

function changesOf<T>(setting: Setting<T>): T[] {
  const values: T[] = [];
  setting.addChangeListener(event => values.push(event.data));
  return values;
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

test('values outlast the page, under their key and as JSON', () => {
  const first = reload();
  expect(first.createSetting('domWordWrap', false)).toBe(first.domWordWrap);
  expect(first.domWordWrap.get()).toBe(true);
  expect(localStorage).toHaveLength(0);

  const changes = changesOf(first.domWordWrap);
  first.domWordWrap.set(true);
  first.textEditorIndent.set('    ');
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
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const changes = changesOf(watchExpressions);
  expect(watchExpressions.set(['a'])).toBe(false);
  expect(error).toHaveBeenCalledWith('Error saving setting with name:watchExpressions');
  expect(watchExpressions.get()).toEqual(['a']);
  expect(changes).toEqual([['a']]);
});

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
  vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('denied', 'SecurityError');
  });
  const { zoomLevel } = reload();
  zoomLevel.set(2);
  expect(zoomLevel.get()).toBe(2);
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

  setter.mockClear();
  reload().createBackendSetting('showPaintRects', false, setter);
  expect(setter).toHaveBeenCalledExactlyOnceWith(true, expect.any(Function));
});

test('experiments take effect where they are allowed, and choices wait elsewhere', () => {
  localStorage.setItem('experiments', '{"gone":true,"cssRegions":false,"canvasInspection ":true}');
  const experiments = new ExperimentsSettings(reload());
  expect(localStorage.getItem('experiments')).toBe('{"canvasInspection ":true}');
  expect(experiments.canvasInspection.isEnabled()).toBe(false);

  Preferences.experimentsEnabled = true;
  try {
    expect(experiments.canvasInspection.isEnabled()).toBe(true);
    experiments.canvasInspection.setEnabled(false);
    expect(experiments.canvasInspection.isEnabled()).toBe(false);
  } finally {
    Preferences.experimentsEnabled = false;
  }
});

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
    localStorage.clear();
    const registry = reload();
    registry.breakpoints.get().length = count;
    new VersionController(registry).updateVersion();
    expect(registry.breakpoints.get()).toHaveLength(kept);
  }
});
