import type { RecordedExchange, Recorder } from '../recorder.ts';
import { type Frame, frames, mainFrame } from './frames.ts';

/** When a frame's new document took the place of the old one, in seconds since 1970. */
export type Commits = Map<Frame, number>;

export const browserHeaders = [
  'User-Agent',
  'Mozilla/5.0 (Linux; Android 14; Phone) Mobile',
  'Accept-Language',
  'en-GB,en;q=0.8,de;q=0.5',
  'Accept-Encoding',
  'gzip, deflate, br',
  'Cookie',
  'visitor=7f3c21; theme=light; last-seen="1041,1044"',
];

/** The first load begins with an address that was typed. */
const wayIn = [
  { url: 'http://shop.test/', status: 301, location: 'https://shop.test/' },
  { url: 'https://shop.test/', status: 302, location: '/en/' },
];

/** Writes down the exchanges of one load of the home page. Loads are counted from 1. */
export function recordHomePage(recorder: Recorder, load: number): Commits {
  recorder.client = browserHeaders;
  const commits: Commits = new Map();
  for (const frame of frames) {
    const origin = { frameId: frame.id, loaderId: loaderIdOf(frame, load), documentURL: frame.document.url };
    const record = (exchange: RecordedExchange) => recorder.exchange({ ...origin, ...exchange });
    const redirects = frame === mainFrame && load === 1 ? wayIn : undefined;
    recorder.time = record({ ...frame.document, redirects });
    commits.set(frame, recorder.time);
    for (const exchange of frame.exchanges) {
      recorder.pause(recorder.random.between(2, 16));
      record(exchange);
    }
  }
  return commits;
}

export function loaderIdOf(frame: Frame, load: number): string {
  return `${frame.id}.${load}`;
}
