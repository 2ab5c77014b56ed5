/*
 * Describes the network traffic of the home page as data: a main frame and a reviews frame, each
 * with its document and the exchanges that follow it. `recordHomePage` walks `frames` in order and
 * hands each entry to the recorder, so the order of the arrays is the order of the recording. The
 * bodies come from the neighbouring modules, and the initiators are worked out by searching those
 * same texts, which keeps line and column numbers in step with the markup and scripts. The lists
 * are built while the module loads.
 */
import type { Initiator } from '../../traffic/exchange-events.ts';
import { products } from '../catalogue.ts';
import { dotFont } from '../font.ts';
import { bagAt, drawing, gif, icon, jpeg, png, webp } from '../images.ts';
import type { RecordedExchange } from '../recorder.ts';
import * as address from './addresses.ts';
import { homeMarkup, lineInHome, reviewsMarkup } from './markup.ts';
import { appSource, cartSource, placeInApp, reviewsSource, tagSource, vendorSource } from './scripts.ts';
import { mainStyles, printStyles, reviewsStyles } from './styles.ts';

/** A frame of the home page, with everything that it asks the network for. */
export interface Frame {
  id: string;
  /**
   * Absent for the main frame, which has no parent.
   */
  parentId?: string;
  name?: string;
  /**
   * Kept apart from `exchanges`, because it is recorded first and its end is the moment at which
   * the frame commits.
   */
  document: RecordedExchange;
  /** In the order in which they begin. */
  exchanges: RecordedExchange[];
}

const inStyles: Initiator = { type: 'parser', url: address.mainSheet, lineNumber: 3 };

export const mainFrame: Frame = {
  id: 'shop',
  document: {
    url: address.home,
    headers: [
      'Set-Cookie',
      'session=b2a9e0; Path=/; Secure; HttpOnly; SameSite=Lax',
      'Set-Cookie',
      'currency=EUR; Domain=.shop.test; Max-Age=31536000',
      'Cache-Control',
      'no-store',
    ],
    contentType: 'text/html; charset=utf-8',
    encoding: 'br',
    body: homeMarkup,
    wait: 180,
  },
  exchanges: [...sheetsAndScripts(), ...fonts(), ...pictures(), ...laterExchanges()],
};

/**
 * Must follow `mainFrame`, whose id it reads.
 */
export const reviewsFrame: Frame = {
  id: 'reviews',
  parentId: mainFrame.id,
  name: 'reviews',
  document: {
    url: address.reviews,
    contentType: 'text/html; charset=utf-8',
    body: reviewsMarkup,
    initiator: fromMarkup('<iframe'),
  },
  exchanges: [
    { url: address.reviewsSheet, contentType: 'text/css', body: reviewsStyles },
    { url: address.reviewsScript, contentType: 'text/javascript', body: reviewsSource },
  ],
};

/**
 * The parent comes first, so all exchanges of the main frame are recorded before the document of
 * the reviews.
 */
export const frames = [mainFrame, reviewsFrame];

function sheetsAndScripts(): RecordedExchange[] {
  const named = (url: string) => ({ url, initiator: fromMarkup(url) });
  return [
    { ...named(address.mainSheet), contentType: 'text/css', encoding: 'gzip', body: mainStyles },
    { ...named(address.printSheet), contentType: 'text/css', encoding: 'deflate', body: printStyles },
    {
      ...named(address.appScript),
      contentType: 'text/javascript; charset=utf-8',
      encoding: 'br',
      body: appSource,
    },
    {
      ...named(address.vendorScript),
      contentType: 'application/javascript',
      encoding: 'gzip',
      body: vendorSource,
    },
    { ...named(address.cartScript), contentType: 'text/javascript', encoding: 'gzip', body: cartSource },
    { url: address.tagScript, contentType: 'text/plain', type: 'Script', body: tagSource },
  ];
}

/**
 * One font arrives and one ends in a 404 with an HTML body; there `type` still tells that a font
 * was asked for.
 */
function fonts(): RecordedExchange[] {
  return [
    {
      url: 'https://cdn.shop.test/fonts/dots.ttf',
      contentType: 'font/ttf',
      body: dotFont('Shop Dots'),
      initiator: inStyles,
    },
    {
      url: 'https://cdn.shop.test/fonts/dots-bold.woff2',
      status: 404,
      contentType: 'text/html',
      type: 'Font',
      body: '<h1>Not found</h1>',
      initiator: inStyles,
    },
  ];
}

function pictures(): RecordedExchange[] {
  const red = products[0].color;
  // The side of 32 is given again to `icon`, whose header has to agree with the PNG inside it.
  const smallBag = png(32, 32, (x, y) => bagAt(x, y, red));
  const common: [path: string, contentType: string, body: string | Buffer][] = [
    ['logo.svg', 'image/svg+xml', drawing(red)],
    ['hero@2x.webp', 'image/webp', webp],
    ['story.jpg', 'image/jpeg', jpeg],
    ['waiting.gif', 'image/gif', gif(48)],
    ['favicon.ico', 'image/x-icon', icon(smallBag, 32)],
  ];
  return [
    ...common.map(([path, contentType, body]) => ({
      url: `https://img.shop.test/c/${path}`,
      contentType,
      body,
      initiator: fromMarkup('<img'),
    })),
    {
      url: 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=',
      contentType: 'image/gif',
      end: 'cached',
    },
    ...products.map(({ id, slug, color }, index): RecordedExchange => {
      // Sizes go round in threes and every fourth picture comes from the cache. Index 3, with the
      // id 1044, is 80 pixels wide, cached and tagged `"1044-80"`.
      const size = [80, 120, 160][index % 3];
      return {
        url: `https://img.shop.test/p/${id}/${slug}.png`,
        headers: ['Cache-Control', 'public, max-age=604800', 'ETag', `"${id}-${size}"`],
        contentType: 'image/png',
        body: png(size, size, (x, y) => bagAt(x, y, color)),
        end: index % 4 === 3 ? 'cached' : undefined,
        initiator: fromMarkup(`/p/${id}/`),
      };
    }),
  ];
}

function laterExchanges(): RecordedExchange[] {
  // Covers the ways in which an exchange can end other than with a full body: no content, failure,
  // a canceled download and a stream still open. The video's 256 × 1024 bytes match its range of 0
  // to 262143; change both together.
  return [
    ...['pageview', 'scroll', 'click'].map(event => ({
      url: `https://metrics.example/collect?v=1&t=${event}`,
      method: 'POST',
      requestHeaders: ['Content-Type', 'text/ping'],
      postData: 'PING',
      status: 204,
      initiator: fromScript('step412'),
    })),
    { url: 'https://ads.example/banner.js', end: { failed: 'The name ads.example could not be resolved' } },
    { url: 'https://old.shop.test/feed', end: { failed: 'The certificate expired on 1 March' }, wait: 90 },
    {
      url: 'https://video.shop.test/workshop.mp4',
      status: 206,
      contentType: 'video/mp4',
      headers: ['Content-Range', 'bytes 0-262143/9437184'],
      body: Buffer.alloc(256 * 1024, 'frame'),
      end: 'canceled',
      initiator: fromMarkup('<h1'),
    },
    {
      url: 'https://api.shop.test/v2/live/visitors',
      requestHeaders: ['Accept', 'text/event-stream'],
      contentType: 'text/event-stream',
      body: 'data: 12\n\ndata: 13\n\n',
      end: 'open',
      initiator: fromScript('step730'),
    },
  ];
}

function fromMarkup(text: string): Initiator {
  // The text must occur in the home page, and its first occurrence counts.
  return { type: 'parser', url: address.home, lineNumber: lineInHome(text) };
}

function fromScript(functionName: string): Initiator {
  // The innermost call comes first in the trace: a function of the app script, called from the
  // page's inline script. Column 9 is where `const shop` begins on the line with `openCart(`,
  // behind eight spaces.
  const caller = {
    functionName: '',
    url: address.home,
    lineNumber: lineInHome('openCart('),
    columnNumber: 9,
  };
  return { type: 'script', stackTrace: [placeInApp(functionName), caller] };
}
