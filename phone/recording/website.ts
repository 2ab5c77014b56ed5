import type { Initiator } from '../traffic/exchange-events.ts';
import type { Product } from './catalogue.ts';
import { dotFont } from './font.ts';
import { bagAt, drawing, gif, icon, jpeg, png, webp } from './images.ts';
import type { RecordedExchange, Recorder } from './recorder.ts';

const home = 'https://shop.test/en/';
const assets = 'https://cdn.shop.test/assets';
const script = `${assets}/app.8f3a.js`;

const browser = [
  'User-Agent',
  'Mozilla/5.0 (Linux; Android 14; Phone) Mobile',
  'Accept-Language',
  'en-GB,en;q=0.8,de;q=0.5',
  'Accept-Encoding',
  'gzip, deflate, br',
  'Cookie',
  'visitor=7f3c21; theme=light; last-seen="1041,1044"',
];

/** Somebody opens the shop in a browser and looks around. */
export function visitWebsite(recorder: Recorder, products: Product[]): void {
  const { random } = recorder;
  recorder.client = browser;
  const load = (exchange: RecordedExchange, initiator?: Initiator) => {
    recorder.exchange({ documentURL: home, initiator, ...exchange });
    recorder.pause(random.between(2, 25));
  };
  const fromPage = (lineNumber: number): Initiator => ({ type: 'parser', url: home, lineNumber });

  load({
    url: home,
    redirects: [
      { url: 'http://shop.test/', status: 301, location: 'https://shop.test/' },
      { url: 'https://shop.test/', status: 302, location: '/en/' },
    ],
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
    body: homePage(products),
    wait: 180,
  });
  recorder.pause(220);

  load({ url: `${assets}/main.css`, contentType: 'text/css', encoding: 'gzip', body: styles }, fromPage(4));
  load({
    url: `${assets}/print.css`,
    contentType: 'text/css',
    encoding: 'deflate',
    body: '@page { margin: 2cm }\n',
  });
  load(
    { url: script, contentType: 'text/javascript; charset=utf-8', encoding: 'br', body: application(900) },
    fromPage(5),
  );
  load(
    {
      url: `${assets}/vendor.js`,
      contentType: 'application/javascript',
      encoding: 'gzip',
      body: application(4000),
    },
    fromPage(6),
  );
  load({
    url: 'https://metrics.example/tag.js?site=shop',
    contentType: 'text/plain',
    type: 'Script',
    body: 'window.metrics = [];\n',
  });
  const inStyles: Initiator = { type: 'parser', url: `${assets}/main.css`, lineNumber: 3 };
  load(
    { url: 'https://cdn.shop.test/fonts/dots.ttf', contentType: 'font/ttf', body: dotFont('Shop Dots') },
    inStyles,
  );
  load(
    {
      url: 'https://cdn.shop.test/fonts/dots-bold.woff2',
      status: 404,
      contentType: 'text/html',
      type: 'Font',
      body: '<h1>Not found</h1>',
    },
    inStyles,
  );

  const red = products[0].color;
  const pictures: [path: string, contentType: string, body: string | Buffer][] = [
    ['logo.svg', 'image/svg+xml', drawing(red)],
    ['hero@2x.webp', 'image/webp', webp],
    ['story.jpg', 'image/jpeg', jpeg],
    ['waiting.gif', 'image/gif', gif(48)],
    [
      'favicon.ico',
      'image/x-icon',
      icon(
        png(32, 32, (x, y) => bagAt(x, y, red)),
        32,
      ),
    ],
  ];
  for (const [path, contentType, body] of pictures)
    load({ url: `https://img.shop.test/c/${path}`, contentType, body }, fromPage(random.between(12, 40)));
  load({
    url: 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=',
    contentType: 'image/gif',
    end: 'cached',
  });
  for (const [index, { id, slug, color }] of products.entries()) {
    const size = random.of([80, 120, 160]);
    load(
      {
        url: `https://img.shop.test/p/${id}/${slug}.png?w=${size}`,
        headers: ['Cache-Control', 'public, max-age=604800', 'ETag', `"${id}-${size}"`],
        contentType: 'image/png',
        body: png(size, size, (x, y) => bagAt(x, y, color)),
        end: index % 4 === 3 ? 'cached' : undefined,
      },
      fromPage(50 + index),
    );
  }

  const fromScript = (functionName: string): Initiator => ({
    type: 'script',
    stackTrace: [
      { functionName, url: script, lineNumber: random.between(1, 900), columnNumber: 3 },
      { functionName: '', url: home, lineNumber: 88, columnNumber: 9 },
    ],
  });
  load({
    url: 'https://shop.test/en/newsletter',
    method: 'POST',
    requestHeaders: ['Content-Type', 'application/x-www-form-urlencoded'],
    postData: 'email=ada%40example.test&topics=new&topics=sale&name=Ada+Lovelace',
    status: 303,
    headers: ['Location', '/en/thanks'],
  });
  load({
    url: 'https://shop.test/en/thanks',
    contentType: 'text/html',
    body: '<!doctype html><h1>Thank you</h1>',
  });
  load({
    url: 'https://shop.test/impressum',
    contentType: 'text/html; charset=iso-8859-1',
    body: Buffer.from('<h1>Über uns</h1><p>Grüße aus Köln', 'latin1'),
  });
  load({
    url: 'https://shop.test/ja/',
    contentType: 'text/html; charset=shift_jis',
    body: Buffer.from('3c68313e8aea82ad3c2f68313e', 'hex'),
  });
  for (const event of ['pageview', 'scroll', 'click'])
    load(
      {
        url: `https://metrics.example/collect?v=1&t=${event}`,
        method: 'POST',
        requestHeaders: ['Content-Type', 'text/ping'],
        postData: 'PING',
        status: 204,
      },
      fromScript('send'),
    );
  load({
    url: 'https://ads.example/banner.js',
    end: { failed: 'The name ads.example could not be resolved' },
  });
  load({
    url: 'https://old.shop.test/feed',
    end: { failed: 'The certificate expired on 1 March' },
    wait: 90,
  });
  load(
    {
      url: 'https://video.shop.test/workshop.mp4',
      status: 206,
      contentType: 'video/mp4',
      headers: ['Content-Range', 'bytes 0-262143/9437184'],
      body: Buffer.alloc(256 * 1024, 'frame'),
      end: 'canceled',
    },
    fromPage(44),
  );
  load(
    {
      url: 'https://api.shop.test/v2/live/visitors',
      requestHeaders: ['Accept', 'text/event-stream'],
      contentType: 'text/event-stream',
      body: 'data: 12\n\ndata: 13\n\n',
      end: 'open',
    },
    fromScript('follow'),
  );
}

function homePage(products: Product[]): string {
  const cards = products.map(
    ({ id, name, slug, price }) =>
      `    <a class="card" href="/en/p/${id}"><img src="https://img.shop.test/p/${id}/${slug}.png" alt=""><b>${name}</b> ${price.amount} €</a>`,
  );
  return `<!doctype html>
<html lang="en">
  <head><title>Bags that last</title>
    <link rel="stylesheet" href="${assets}/main.css">
    <script src="${script}" defer></script>
    <script src="${assets}/vendor.js" defer></script>
  </head>
  <body>
    <h1>Bags that last</h1>
${cards.join('\n')}
  </body>
</html>
`;
}

const styles = `@charset "utf-8";
:root { --olive: #6b7a3f; --paper: #f4f5ec }
@font-face { font-family: "Shop Dots"; src: url(../fonts/dots.ttf) }
body { margin: 0; background: var(--paper); font: 16px/1.5 system-ui }
h1 { font-family: "Shop Dots"; color: var(--olive) }
${Array.from({ length: 120 }, (_, index) => `.space-${index} { margin-top: ${index * 4}px }`).join('\n')}
`;

function application(functions: number): string {
  const lines = Array.from(
    { length: functions },
    (_, index) =>
      `function step${index}(cart,item){if(!item)return cart;cart.total+=item.price*${index};return cart}`,
  );
  return `"use strict";${lines.join('')}\n`;
}
