import { UIString } from '../foundation/text/ui-string.ts';
import { ScrutorFrontendHost } from './frontend-host.ts';

/** "windows", "mac" or "linux". */
export function platform(): string {
  return ScrutorFrontendHost.platform();
}

export function isMac(): boolean {
  return platform() === 'mac';
}

export function isWin(): boolean {
  return platform() === 'windows';
}

export function port(): string {
  return ScrutorFrontendHost.port();
}

export const PlatformFlavor = {
  WindowsVista: 'windows-vista',
  MacTiger: 'mac-tiger',
  MacLeopard: 'mac-leopard',
  MacSnowLeopard: 'mac-snowleopard',
  MacLion: 'mac-lion',
  MacMountainLion: 'mac-mountain-lion',
} as const;

const macFlavors = new Map([
  ['4', PlatformFlavor.MacTiger],
  ['5', PlatformFlavor.MacLeopard],
  ['6', PlatformFlavor.MacSnowLeopard],
  ['7', PlatformFlavor.MacLion],
  ['8', PlatformFlavor.MacMountainLion],
]);

/** What the browser says about the version; the empty text for a version of Mac OS without a name here. */
export function platformFlavor(): string | undefined {
  const { userAgent } = navigator;
  if (isWin()) {
    const major = /Windows NT (\d+)\.\d+/.exec(userAgent)?.[1];
    return Number(major) >= 6 ? PlatformFlavor.WindowsVista : undefined;
  }
  if (!isMac()) return undefined;
  const [, major, minor = ''] = /Mac OS X\s*(?:(\d+)_(\d+))?/.exec(userAgent) ?? [];
  if (major !== '10') return PlatformFlavor.MacSnowLeopard;
  return macFlavors.get(minor) ?? '';
}

/** The page's style sheets know the platform by classes of the body. */
export function installPortStyles(): void {
  const names = [platform(), platformFlavor()].filter(Boolean).map(name => `platform-${name}`);
  document.body.classList.add(...names, `port-${port()}`);
}

/** Whether menus write "Open link" rather than "Open Link". */
function useLowerCaseMenuTitles(): boolean {
  return isWin();
}

/** The title of a menu item, written as the platform's menus write theirs. Both texts are templates of `UIString`. */
export function menuTitle(titleCase: string, lowerCase: string, ...substitutions: unknown[]): string {
  return UIString(useLowerCaseMenuTitles() ? lowerCase : titleCase, ...substitutions);
}

export function openLinkExternallyLabel(): string {
  return menuTitle('Open Link in New Tab', 'Open link in new tab');
}

export function copyLinkAddressLabel(): string {
  return menuTitle('Copy Link Address', 'Copy link address');
}
