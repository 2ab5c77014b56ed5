import { describe, expect, test } from 'vitest';
import { DeviceMetrics } from './device-metrics.ts';
import { DeviceOrientation } from './device-orientation.ts';
import { GeolocationPosition } from './geolocation-position.ts';

describe('a screen', () => {
  test.for([
    ['1024x768x2', '1024x768x2x1'],
    ['1024x768x1.325x0', '1024x768x1.325x0'],
    ['1024x768x2x1.0', '1024x768x2x1'],
    ['1024x768x2x0x0', '1024x768x2x1'],
    ['1024x768', ''],
    ['1024x0x2', ''],
    ['1024x768x0', ''],
    ['1024x768xInfinity', ''],
    ['axbx2', ''],
  ])('stored as %j is written back as %j', ([stored, written]) => {
    expect(DeviceMetrics.parseSetting(stored).toSetting()).toBe(written);
  });

  test.for([
    ['007', '480', '.5', [7, 480, 0.5]],
    ['', '', '2', [0, 0, 2]],
    ['0', '48x', '1.25', [-1, -1, 1.25]],
    ['320', '480', '1.', [320, 480, -1]],
    ['320', '480', '', [320, 480, Number.NaN]],
    ['320', '', '2', null],
    ['abc', 'abc', 'abc', null],
  ] as const)('typed as %j × %j at %j', ([width, height, factor, expected]) => {
    const metrics = DeviceMetrics.parseUserInput(width, height, factor, true);
    expect(metrics && [metrics.width, metrics.height, metrics.deviceScaleFactor]).toEqual(expected);
  });

  test('enlarges text by its shorter side', () => {
    const factors = ['', '320x480x1', '1280x768x2', '2560x1600x2', '4000x4000x1', '1x1x0'].map(text =>
      DeviceMetrics.parseSetting(text).fontScaleFactor().toFixed(4),
    );
    expect(factors).toEqual(['1.0500', '1.0500', '1.0833', '1.3000', '1.3000', '1.0000']);
  });
});

test('a stored position or orientation that is none reads as the default', () => {
  const position = (text: string) => GeolocationPosition.parseSetting(text).toSetting();
  expect(position('51.5@-1e-7:PositionUnavailable')).toBe('51.5@-1e-7:PositionUnavailable');
  for (const text of ['', '1@2', '1@2@3:x', '1@2:x:y', 'NaN@NaN:', '1@x:'])
    expect(position(text)).toBe('0@0:');

  const angles = (text: string) => Object.values(DeviceOrientation.parseSetting(text));
  expect(angles('{"gamma":-10,"alpha":400,"beta":45}')).toEqual([400, 45, -10]);
  for (const text of [
    '',
    '{',
    'null',
    '{"alpha":1,"beta":null,"gamma":null}',
    '{"alpha":"1","beta":2,"gamma":3}',
  ])
    expect(angles(text)).toEqual([0, 0, 0]);
});

test('typed degrees are numbers only when the whole text is one', () => {
  const latitude = (text: string) => GeolocationPosition.parseUserInput(text, '3', false).latitude;
  expect(['-1', '.5', '5.', '700'].map(latitude)).toEqual([-1, 0.5, 5, 700]);
  for (const text of ['12a', '-', '-.', '', '+1', '1e2']) expect(latitude(text)).toBeNaN();
  expect(DeviceOrientation.parseUserInput('1', '', '').isValid()).toBe(false);
});
