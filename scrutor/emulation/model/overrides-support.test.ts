import { expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { startEmulation, takeCommands } from './testing.ts';

const screenOff = 'setDeviceMetricsOverride(0, 0, 1, false, true, true, 1.05)';

test('the start and a reset switch everything off, the screen last', () => {
  const backend = startEmulation();
  Velsor.overridesSupport.applyInitialOverrides();
  expect(takeCommands(backend)).toEqual([
    'setUserAgentOverride()',
    'clearDeviceOrientationOverride()',
    'clearGeolocationOverride()',
    'setTouchEmulationEnabled(false)',
    'setEmulatedMedia()',
    screenOff,
  ]);
  settings.userAgent.set('kept');
  takeCommands(backend);
  Velsor.overridesSupport.reset();
  expect(takeCommands(backend)).toEqual([
    'setUserAgentOverride()',
    'setTouchEmulationEnabled(false)',
    'clearDeviceOrientationOverride()',
    'clearGeolocationOverride()',
    'setEmulatedMedia()',
    screenOff,
  ]);
  expect(settings.userAgent.get()).toBe('kept');
});

test('a device sends its screen once, in whole device-independent pixels', () => {
  const backend = startEmulation();
  Velsor.overridesSupport.emulateDevice('481x800x2', 'Pocket/1');
  expect(takeCommands(backend)).toEqual([
    'setUserAgentOverride()',
    'setUserAgentOverride(Pocket/1)',
    expect.stringContaining('addScriptToEvaluateOnLoad'),
    'setTouchEmulationEnabled(true)',
    'setDeviceMetricsOverride(241, 400, 2, true, true, true, 1.05)',
  ]);
  settings.deviceMetrics.set('481x800x0');
  expect(takeCommands(backend)).toEqual([]);
});

test('position, orientation and media follow their settings', () => {
  const backend = startEmulation();
  let mediaChanges = 0;
  Velsor.cssModel.addEventListener('MediaQueryResultChanged', () => void mediaChanges++);
  settings.overrideGeolocation.set(true);
  settings.geolocationOverride.set('51.5@-0.12:');
  settings.geolocationOverride.set('51.5@-0.12:PositionUnavailable');
  settings.overrideDeviceOrientation.set(true);
  settings.deviceOrientationOverride.set('{"alpha":1,"beta":2,"gamma":3}');
  settings.overrideCSSMedia.set(true);
  expect(takeCommands(backend)).toEqual([
    'setGeolocationOverride(0, 0, 150)',
    'setGeolocationOverride(51.5, -0.12, 150)',
    'setGeolocationOverride()',
    'setDeviceOrientationOverride(0, 0, 0)',
    'setDeviceOrientationOverride(1, 2, 3)',
    'setEmulatedMedia(print)',
  ]);
  expect(mediaChanges).toBe(1);
});

test('a reload is suggested when the accepted screen comes, goes or changes its viewport', () => {
  const backend = startEmulation();
  const warningAfter = (change: () => void, reply?: string) => {
    change();
    backend.answer('Page.setDeviceMetricsOverride', reply);
    return Velsor.overridesSupport.warningMessage();
  };
  const [none, reload, refused] = [
    '',
    expect.stringContaining('reload the page'),
    'Screen emulation is not available on this page.',
  ];
  expect([
    warningAfter(() => settings.deviceMetrics.set('320x480x1')),
    warningAfter(() => settings.overrideDeviceMetrics.set(true), 'no'),
    warningAfter(() => settings.deviceMetrics.set('320x500x1')),
    warningAfter(() => settings.deviceMetrics.set('320x600x1')),
    warningAfter(() => settings.emulateViewport.set(true)),
    warningAfter(() => settings.overrideDeviceMetrics.set(false)),
    warningAfter(() => settings.emulateViewport.set(false)),
  ]).toEqual([none, refused, reload, none, reload, reload, none]);

  const navigate = () => {
    Velsor.resourceTreeModel.dispatchEventToListeners('MainFrameNavigated', {
      childFrames: [],
      resources: [],
    } as never);
    return Velsor.overridesSupport.warningMessage();
  };
  expect(warningAfter(() => settings.overrideDeviceMetrics.set(true))).toEqual(reload);
  expect(navigate()).toBe(none);
  expect(warningAfter(() => settings.deviceMetrics.set('320x700x1'), 'no')).toBe(refused);
  expect(navigate()).toBe(refused);
});

test('a page on a device is told only what switches off', () => {
  const backend = startEmulation({ isOnDevice: true });
  Velsor.overridesSupport.emulateDevice('320x480x1', 'Pocket/1');
  settings.overrideDeviceOrientation.set(true);
  expect(takeCommands(backend)).toEqual([]);
  expect(Velsor.overridesSupport.warningMessage()).toBe('Screen emulation on the device is not available.');
  Velsor.overridesSupport.reset();
  expect(takeCommands(backend)).toEqual([
    'setTouchEmulationEnabled(false)',
    'clearDeviceOrientationOverride()',
    'clearGeolocationOverride()',
    'setEmulatedMedia()',
    screenOff,
  ]);
});

test('what the backend refuses is said for as long as it holds, and not while nothing is emulated', () => {
  const backend = startEmulation();
  const warning = () => Velsor.overridesSupport.warningMessage();
  Velsor.overridesSupport.applyInitialOverrides();
  for (const { method } of [...backend.commands])
    if (!method.includes('DeviceMetrics')) backend.answer(method, 'No page');
  expect(warning()).toBe('');
  backend.commands.length = 0;

  settings.userAgent.set('Pocket/1');
  settings.overrideUserAgent.set(true);
  settings.overrideGeolocation.set(true);
  backend.answer('Network.setUserAgentOverride');
  backend.answer('Network.setUserAgentOverride', 'Busy');
  backend.answer('Page.setGeolocationOverride', 'No sensor');
  expect(warning()).toBe(
    'The user agent could not be changed: Busy ❘ The position could not be changed: No sensor',
  );
  settings.overrideGeolocation.set(false);
  backend.answer('Page.clearGeolocationOverride', 'No sensor');
  settings.userAgent.set('Pocket/2');
  backend.answer('Network.setUserAgentOverride');
  expect(warning()).toBe('');
  settings.overrideUserAgent.set(false);
  backend.answer('Network.setUserAgentOverride', 'Busy');
  expect(warning()).toContain('Busy');
});

test('only the answer for the latest screen counts', () => {
  const backend = startEmulation();
  Velsor.overridesSupport.emulateDevice('400x800x2', 'Pocket/1');
  settings.deviceMetrics.set('500x800x2');
  const [, { id }] = backend.commands.filter(({ method }) => method === 'Page.setDeviceMetricsOverride');
  ScrutorBackend.dispatch({ id, result: {} });
  backend.answer('Page.setDeviceMetricsOverride', 'Busy');
  expect(Velsor.overridesSupport.warningMessage()).toContain('reload the page');
});
