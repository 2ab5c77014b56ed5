/*
 * Answers which frames have an application cache and what is in it. The list of resources is built
 * once, when the module loads, from the recorded texts, and each reply is made from these
 * constants. Other frames are left out, get an empty manifest address or are refused, depending on
 * the command.
 */
import { appScript, home, mainSheet, vendorScript } from '../../recording/home-page/addresses.ts';
import { mainFrame } from '../../recording/home-page/frames.ts';
import { type Commands, type Domain, refuse } from '../domain.ts';
import { textAt } from '../frames/resources.ts';

const manifestURL = new URL('/offline.appcache', home).href;
const listed = [mainSheet, appScript, vendorScript];
const idle = 1;

/**
 * The manifest's size is that of a text with a heading and one address per line. The home page is
 * the "Master" entry, as it is not among those listed.
 */
const resources = [
  { url: manifestURL, type: 'Manifest', size: ['CACHE MANIFEST', ...listed].join('\n').length },
  ...[home, ...listed].map(url => ({
    url,
    type: url === home ? 'Master' : 'Explicit',
    size: Buffer.byteLength(textAt(url) ?? ''),
  })),
];

/** The main frame has a cache, which never changes. */
export class ApplicationCacheDomain implements Domain {
  readonly commands: Commands = {
    'ApplicationCache.getFramesWithManifests': () => ({
      frameIds: [{ frameId: mainFrame.id, manifestURL, status: idle }],
    }),
    'ApplicationCache.getManifestForFrame': ({ frameId }) => ({
      manifestURL: frameId === mainFrame.id ? manifestURL : '',
    }),
    'ApplicationCache.getApplicationCacheForFrame': ({ frameId }) =>
      frameId === mainFrame.id
        ? { applicationCache: { manifestURL, resources } }
        : refuse('This frame has no cache'),
  };
}
