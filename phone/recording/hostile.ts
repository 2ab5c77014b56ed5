/*
 * Records a series of exchanges whose addresses, headers, types and bodies hold text that means
 * something to a browser, a shell, a spreadsheet or a JavaScript object. The client headers are
 * set first, then the exchanges are handed to the recorder one by one, with a pause after each.
 */
import type { RecordedExchange, Recorder } from './recorder.ts';

/**
 * The picture `x` is not meant to load, so wherever this becomes real markup, `onerror` changes
 * the page's title and gives it away.
 */
const markup = '<img src=x onerror="document.title=\'hacked\'">';

/**
 * Any site on the way can put these into the traffic. They are there to be shown as texts; whoever turns one
 * into markup, a link that runs, a format or a table's own member finds the page's title changed or broken.
 */
export function meetHostileServer(recorder: Recorder): void {
  const site = 'http://evil.example';
  // URL parsers drop tabs, so `java`, a tab and `script:` still make a `javascript:` address,
  // though a plain search for that word misses it.
  const tab = '\t';
  const exchanges: RecordedExchange[] = [
    { url: `${site}/${markup}?q=${markup}#${markup}`, contentType: 'text/html', body: markup },
    {
      url: `${site}/header`,
      headers: ['X-Note', markup, 'Set-Cookie', `${markup}=${markup}; Path=/`],
      statusText: markup,
    },
    { url: `${site}/type`, contentType: `text/${markup}`, body: 'A type that is none' },
    {
      url: `${site}/members`,
      method: 'constructor',
      headers: ['constructor', 'a', '__proto__', 'b', 'hasOwnProperty', 'c'],
      contentType: 'application/json',
      body: '{"__proto__":{"polluted":true},"constructor":1,"toString":"x"}',
    },
    {
      url: 'http://constructor/__proto__?__proto__=1&constructor=2',
      contentType: 'text/plain',
      body: '__proto__',
    },
    { url: `java${tab}script:document.title='hacked'`, contentType: 'text/html', body: 'No such scheme' },
    { url: `${site}/away`, status: 302, headers: ['Location', `java${tab}script:document.title='hacked'`] },
    {
      url: `${site}/links`,
      contentType: 'text/html',
      body: `<a href="java${tab}script:alert(1)">go</a><base target=_top><meta http-equiv=refresh content="0;url=http://evil.example/">`,
    },
    { url: `${site}/%s%d%o%c%`, contentType: 'text/css', type: 'Script', body: '%s %d %o %c' },
    {
      url: `${site}/cells`,
      method: 'POST',
      postData: '=HYPERLINK("http://evil.example")',
      requestHeaders: ['Content-Type', 'application/x-www-form-urlencoded'],
      contentType: 'text/csv',
      body: '=1+1,@SUM(1)',
    },
    { url: `${site}/\u202egnp.exe`, contentType: 'image/png', body: Buffer.from('not a picture') },
    { url: `${site}/broken.json`, contentType: 'application/json', body: '{"open":[1,2,' },
    {
      url: `${site}/long?${'path=%2F..%2F&'.repeat(5000)}`,
      contentType: 'text/plain',
      body: 'x'.repeat(300_000),
    },
    {
      url: `${site}/headers`,
      headers: Array.from({ length: 300 }, (_, index) => [`X-${index}`, 'v'.repeat(200)]).flat(),
    },
    { url: `${site}/`, status: 0, statusText: '' },
  ];
  // The first value closes a single-quoted shell string; the second tries double quotes, both
  // forms of command substitution and a trailing backslash. They stay set on the recorder
  // afterwards.
  recorder.client = [
    'User-Agent',
    "shell'; touch /tmp/hacked; echo '",
    'X-Quote',
    '"$(touch /tmp/hacked)`id`\\',
  ];
  for (const exchange of exchanges) {
    recorder.exchange(exchange);
    recorder.pause(30);
  }
}
