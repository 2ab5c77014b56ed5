import { assets, home } from './home-page/addresses.ts';
import { browserHeaders, recordHomePage } from './home-page/loading.ts';
import type { RecordedExchange, Recorder } from './recorder.ts';

/** Somebody opens the shop in a browser, and some of its other pages in tabs that nobody inspects. */
export function visitWebsite(recorder: Recorder): void {
  recordHomePage(recorder, 1);

  recorder.client = browserHeaders;
  const load = (exchange: RecordedExchange) => {
    recorder.exchange({ documentURL: home, ...exchange });
    recorder.pause(recorder.random.between(2, 25));
  };
  load({
    url: 'https://shop.test/en/newsletter',
    method: 'POST',
    requestHeaders: ['Accept', 'text/html,*/*;q=0.8', 'Content-Type', 'application/x-www-form-urlencoded'],
    postData: 'email=ada%40example.test&topics=new&topics=sale&name=Ada+Lovelace',
    status: 303,
    headers: ['Location', '/en/thanks'],
  });
  load({
    url: 'https://shop.test/en/thanks',
    contentType: 'text/html',
    body: '<!doctype html><h1>Thank you</h1>',
  });
  // With these the shop has spread itself over more files and hosts than an audit lets pass.
  load({ url: `${assets}/forms.css`, contentType: 'text/css', body: 'input { font: inherit }\n' });
  load({ url: `${assets}/thanks.css`, contentType: 'text/css', body: 'h1 { text-align: center }\n' });
  load({
    url: `${assets}/thanks.js`,
    contentType: 'text/javascript',
    body: 'history.replaceState(null, "");\n',
  });
  load({ url: 'https://mail.example/subscribed?list=bags', status: 204 });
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
}
