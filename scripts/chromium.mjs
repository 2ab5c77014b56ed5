import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Names under which the browser is installed. The one without a window comes first: a page costs it far less. */
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
];

/** Where installers put it on a Mac and on Windows; there it is on no PATH. */
const usualPlaces = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ...['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].flatMap(program =>
    ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].map(name => join(process.env[name] ?? '', program)),
  ),
];

/**
 * The path of the browser that tests run in: the setting `CHROMIUM`, else the first one on PATH or in a usual place.
 * @returns {string | undefined}
 */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const onPath = names.flatMap(name => folders.map(folder => join(folder, name)));
  return [...onPath, ...usualPlaces].find(isProgram);
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
