import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { DeviceMetrics } from '../model/device-metrics.ts';
import { startEmulation, takeCommands } from '../model/testing.ts';
import { DeviceTab } from './device-tab.ts';
import type { OverridesTab } from './overrides-tab.ts';
import { phones, tablets } from './presets/devices.ts';
import { userAgents } from './presets/user-agents.ts';
import { SensorsTab } from './sensors/sensors-tab.ts';
import { UserAgentTab } from './user-agent-tab.ts';
import { ViewportTab } from './viewport-tab.ts';

/** One tab on screen over a fresh engine. `prepare` stores what the tab is to find. */
function showTab(Tab: new () => OverridesTab, { isOnDevice = false, prepare = () => {} } = {}) {
  const backend = startEmulation({ isOnDevice });
  prepare();
  const tab = new Tab();
  tab.markAsRoot();
  tab.show(document.body);
  onTestFinished(() => tab.detach());
  takeCommands(backend);
  const field = (idEnd: string) => tab.element.querySelector<HTMLInputElement>(`[id$="${idEnd}"]`)!;
  const all = <Found extends HTMLElement>(selector: string) => [
    ...tab.element.querySelectorAll<Found>(selector),
  ];
  return {
    field,
    all,
    list: all<HTMLSelectElement>('select')[0],
    box: (title: string) => all<HTMLInputElement>(`input[name^="${title}"]`)[0],
    type: (idEnd: string, text: string) => edit(field(idEnd), text, 'input'),
    marked: () => all('.error-input').map(({ id }) => id.split('-').at(-1)),
    sent: () => takeCommands(backend),
  };
}

function edit(control: HTMLInputElement | HTMLSelectElement, value: string, type: 'input' | 'change'): void {
  control.value = value;
  control.dispatchEvent(new Event(type));
}

function useFakeTimers(): void {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
}

test('presets can be told apart, and lie as their kind does', () => {
  const devices = [...phones, ...tablets];
  expect(new Set(devices.map(([name]) => name)).size).toBe(devices.length);
  expect(new Set(userAgents.map(([, text]) => text)).size).toBe(userAgents.length);
  for (const device of devices) {
    const metrics = DeviceMetrics.parseSetting(device[2]);
    expect([metrics.isValid(), metrics.width < metrics.height], device[0]).toEqual([
      true,
      phones.includes(device),
    ]);
  }
});

describe('the Device tab', () => {
  const chosenDevice = settings.createSetting('emulatedDevice', phones[0][0]);

  test('remembers a choice without emulating it; Enter does', () => {
    const { list, all, sent } = showTab(DeviceTab);
    const [name, userAgent, metrics] = tablets[0];
    edit(list, name, 'change');
    expect(all('.overrides-device-value').map(value => value.textContent)).toEqual([
      '2160 × 1620, devicePixelRatio = 2',
      userAgent,
    ]);
    expect([chosenDevice.get(), sent()]).toEqual([name, []]);
    list.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    expect([settings.deviceMetrics.get(), settings.userAgent.get()]).toEqual([metrics, userAgent]);
  });

  test('lists longer names first, and takes the last for a name that has gone', () => {
    const { list } = showTab(DeviceTab, { prepare: () => chosenDevice.set('Gone') });
    const names = [...list.options].map(({ text }) => text);
    expect(names.indexOf('Google Pixel 4') - names.indexOf('Google Pixel 4 XL')).toBe(1);
    expect(list.value).toBe(names.at(-1));
  });
});

describe('the Screen tab', () => {
  const prepare = () => Velsor.overridesSupport.emulateDevice('320x480x2', '');

  test('switched on with nothing stored, emulates the size that it shows', () => {
    const { box, field, sent } = showTab(ViewportTab);
    expect([field('width').value, settings.deviceMetrics.get()]).toEqual([String(screen.width), '']);
    box('Emulate screen').click();
    expect(sent().at(-1)).toContain(`setDeviceMetricsOverride(${screen.width}, ${screen.height}, 1,`);
  });

  test('stores a burst of edits once, and leaves the typed texts alone', () => {
    const { type, field, all, box, sent } = showTab(ViewportTab, { prepare });
    useFakeTimers();
    type('width', '0600');
    type('height', ' 900');
    vi.runAllTimers();
    expect([sent().length, settings.deviceMetrics.get(), field('width').value]).toEqual([
      1,
      '600x900x2x1',
      '0600',
    ]);

    const [slider] = all<HTMLInputElement>('[type="range"]');
    expect(slider.value).toBe('600');
    edit(slider, '700', 'input');
    all('.overrides-swap')[0].click();
    box('Enable text autosizing').click();
    vi.runAllTimers();
    expect([settings.deviceMetrics.get(), slider.value]).toEqual(['900x700x2x0', '900']);
  });

  test.for([
    ['width', '0', ['width']],
    ['scale', '', ['scale']],
    ['height', '', ['width', 'height', 'scale']],
  ] as const)('a %s of %j is marked and not stored', ([name, text, expected]) => {
    const { type, marked, sent } = showTab(ViewportTab, { prepare });
    useFakeTimers();
    type(name, text);
    vi.runAllTimers();
    expect([marked(), sent()]).toEqual([expected, []]);
    type(name, '3');
    vi.runAllTimers();
    expect([marked(), sent().length]).toEqual([[], 1]);
  });

  test('follows a reset', () => {
    const { box, field, list } = showTab(ViewportTab, { prepare });
    box('CSS media').click();
    edit(list, 'tv', 'change');
    expect(settings.emulatedCSSMedia.get()).toBe('tv');
    Velsor.overridesSupport.reset();
    expect([box('CSS media').checked, box('Emulate screen').checked]).toEqual([false, false]);
    expect([field('width').value, field('scale').value]).toEqual([String(screen.width), '1']);
    expect(list.matches(':disabled')).toBe(true);
  });
});

describe('the User Agent tab', () => {
  test('switched on with nothing stored, sends the browser that it shows', () => {
    const { box, sent } = showTab(UserAgentTab);
    box('Spoof').click();
    expect(sent().at(-1)).toBe(`setUserAgentOverride(${userAgents[0][1]})`);
  });

  test('a double click frees the text; a changed one is stored and finds its browser', () => {
    const { box, list, all } = showTab(UserAgentTab);
    const [field] = all<HTMLInputElement>('[type="text"]');
    const state = () => [list.selectedOptions[0].text, field.readOnly, settings.userAgent.get()];
    const retype = (text: string) => {
      field.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
      expect(field.readOnly).toBe(false);
      field.value = text;
      // A browser reports the change also when the user has only turned to another window.
      field.dispatchEvent(new Event('change'));
      expect(settings.userAgent.get()).not.toBe(text);
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    };
    box('Spoof').click();
    retype(' Mine/1');
    expect(state()).toEqual(['Other', false, ' Mine/1']);
    const [title, text] = userAgents[3];
    retype(text);
    expect(state()).toEqual([title, true, text]);
    retype('');
    box('Spoof').click();
    box('Spoof').click();
    expect(state()).toEqual(['Other', false, '']);
  });

  test('shows what is stored again when it goes from under a half typed text', async () => {
    const { box, all } = showTab(UserAgentTab);
    const [field] = all<HTMLInputElement>('[type="text"]');
    box('Spoof').click();
    const stored = settings.userAgent.get();
    field.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
    field.value = 'half';
    field.hidden = true;
    await expect.poll(() => field.value).toBe(stored);
  });
});

describe('the Sensors tab', () => {
  test('stores a position only of numbers, yet makes it unavailable whatever is typed', () => {
    const { box, type, marked, sent } = showTab(SensorsTab);
    box('Emulate geolocation').click();
    type('longitude', '-1');
    expect(sent().at(-1)).toBe('setGeolocationOverride(0, -1, 150)');
    for (const text of ['12a', '-', '']) {
      type('latitude', text);
      expect([marked(), sent()]).toEqual([['latitude'], []]);
    }
    box('Emulate position unavailable').click();
    box('Emulate position unavailable').click();
    expect(sent()).toEqual(['setGeolocationOverride()', 'setGeolocationOverride(0, -1, 150)']);
  });

  test('stores an orientation only of numbers; Reset mends the fields', () => {
    const prepare = () => settings.deviceOrientationOverride.set('{"alpha":1e-7,"beta":2,"gamma":3}');
    const { box, type, field, all, marked, sent } = showTab(SensorsTab, { prepare });
    box('Accelerometer').click();
    sent();
    type('beta', 'x');
    type('gamma', '');
    type('beta', '');
    expect([marked(), sent()]).toEqual([['beta', 'gamma'], []]);
    all('.accelerometer-reset-button')[0].click();
    expect([marked(), field('beta').value, sent()]).toEqual([
      [],
      '0',
      ['setDeviceOrientationOverride(0, 0, 0)'],
    ]);
  });
});

test.for([
  [DeviceTab, ['Reset']],
  [ViewportTab, ['CSS media']],
  [UserAgentTab, []],
  [SensorsTab, ['Emulate geolocation coordinates']],
] as const)('for a page on a device, tab %# offers only what works there', ([Tab, expected]) => {
  const { all } = showTab(Tab, { isOnDevice: true });
  const offered = all<HTMLInputElement>(':is(input, select, button):enabled');
  expect(offered.map(control => control.name || control.textContent)).toEqual(expected);
});
