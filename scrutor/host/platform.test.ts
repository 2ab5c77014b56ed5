/*
 * Replaces the browser's user agent and checks what follows from it: platform, flavor, body
 * classes and the case of menu texts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ScrutorFrontendHost } from './frontend-host.ts';
import { copyLinkAddressLabel, installPortStyles, platformFlavor } from './platform.ts';

afterEach(() => {
  vi.restoreAllMocks();
  // `installPortStyles` only adds classes, so they would stay for the next test.
  document.body.removeAttribute('class');
});

function pretend(userAgent: string) {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent);
}

// `10_15` is missing from the map, hence the empty text; `10.9` has a dot where the pattern wants
// `_`, so no version is read and the fallback applies.
test.each<[string, string, string | undefined]>([
  ['Windows NT 10.0; like Mac OS X', 'windows', 'windows-vista'],
  ['Windows NT 5.1', 'windows', undefined],
  ['Intel Mac OS X 10_8_2', 'mac', 'mac-mountain-lion'],
  ['Intel Mac OS X 10_15', 'mac', ''],
  ['Intel Mac OS X 10.9', 'mac', 'mac-snowleopard'],
  ['X11; Linux x86_64', 'linux', undefined],
])('%s', (userAgent, platform, flavor) => {
  pretend(userAgent);
  expect(ScrutorFrontendHost.platform()).toBe(platform);
  expect(platformFlavor()).toBe(flavor);
});

test('the body tells the platform, and menus follow its case', () => {
  pretend('Windows NT 10.0');
  installPortStyles();
  expect(document.body.className).toBe('platform-windows platform-windows-vista port-unknown');
  expect(copyLinkAddressLabel()).toBe('Copy link address');
  pretend('Linux');
  expect(copyLinkAddressLabel()).toBe('Copy Link Address');
});
