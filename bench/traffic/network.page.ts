import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { FileManager } from '../../scrutor/host/files/file-manager.ts';
import { FileOutputStream } from '../../scrutor/host/files/output-stream.ts';
import { ScrutorFrontendHost } from '../../scrutor/host/frontend-host.ts';
import { postTask } from '../../scrutor/host/post-task.ts';
import { performSearchInContent } from '../../scrutor/network/content-provider.ts';
import { HARWriter } from '../../scrutor/network/har/har-writer.ts';
import { displayNameForURL } from '../../scrutor/network/page/url-display.ts';
import { startModels } from '../../scrutor/network/testing.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { ProgressIndicator } from '../../scrutor/ui/bar/progress-indicator.ts';
import { urlsInText } from '../../scrutor/ui/link/urls-in-text.ts';
import { timeOf } from '../timing.ts';
import { exchangeMessages } from './traffic-load.ts';

declare const gc: () => void;

/** Exchanges that arrive in one burst: the models' work in all and for the slowest message, in ms. */
export function takeBurst(count: number) {
  startModels();
  const texts = Array.from({ length: count }, (_, index) => exchangeMessages(index)).flat();
  const parse = timeOf(() => {
    for (const { text } of texts) JSON.parse(text);
  });
  let slowest = 0;
  const dispatch = timeOf(() => {
    for (const { text } of texts)
      slowest = Math.max(
        slowest,
        timeOf(() => ScrutorBackend.dispatch(text)),
      );
  });
  return { messages: texts.length, parse, dispatch, slowest };
}

/** Bytes that stay for each request of a long capture, and for the bare messages as objects. */
export function weigh(count: number) {
  startModels();
  const measure = (take: (text: string) => void) => {
    gc();
    const before = performance.memory.usedJSHeapSize;
    for (let index = 0; index < count; index++) for (const { text } of exchangeMessages(index)) take(text);
    gc();
    return (performance.memory.usedJSHeapSize - before) / count;
  };
  const request = measure(text => ScrutorBackend.dispatch(text));
  const kept: unknown[] = [];
  const messages = measure(text => kept.push(JSON.parse(text)));
  return { request, messages: kept.length ? messages : 0 };
}

/**
 * Saves an archive with bodies of that many characters: the time in all and the longest block in ms, and the
 * largest heap on the way in bytes.
 */
export async function saveArchive(count: number, bodyLength: number) {
  startModels();
  Velsor.fileManager = new FileManager();
  for (let index = 0; index < count; index++)
    for (const { text } of exchangeMessages(index)) ScrutorBackend.dispatch(text);
  const line = '{"name":"Walnut shelf","price":"129.00"}\n';
  const body = line.repeat(bodyLength / line.length);
  const result = `"result":${JSON.stringify({ body, base64Encoded: false })}}`;
  ScrutorFrontendHost.sendMessageToBackend = message => {
    const { id } = JSON.parse(message);
    postTask(() => ScrutorBackend.dispatch(`{"id":${id},${result}`));
  };
  const progress = new ProgressIndicator();
  progress.show(document.body);
  const stream = new FileOutputStream();
  gc();
  const start = performance.now();
  stream.open('bench.har', () => new HARWriter().write(stream, Velsor.networkLog.requests, progress));
  let last = start;
  let longest = 0;
  let peak = 0;
  while (progress.element.isConnected) {
    await new Promise<void>(postTask);
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    peak = Math.max(peak, performance.memory.usedJSHeapSize);
  }
  const parse = timeOf(() => {
    for (let id = 0; id < count; id++) JSON.parse(`{"id":${id},${result}`);
  });
  return { save: last - start, longest, parse, peak };
}

/** Links in the slowest of several texts without a blank that only seem to begin one, against its words. */
export function findLinks(length: number) {
  const times = ['a', 'ab://', 'www,', '.', ':1'].map(piece => {
    const text = piece.repeat(length / piece.length);
    return { find: best(() => [...urlsInText(text, () => false)]), match: best(() => text.match(/\w+/g)) };
  });
  return times.reduce((a, b) => (b.find > a.find ? b : a));
}

/** As many names of addresses as there are resources. */
export function nameResources(count: number) {
  const backend = startModels();
  const urls = Array.from({ length: count }, (_, index) => `http://shop.test/assets/${index}.js`);
  const resources = urls.map(url => ({ url, type: 'Script', mimeType: 'text/javascript' }));
  const frame = { id: 'f', loaderId: 'l', url: 'http://shop.test/', securityOrigin: 'http://shop.test' };
  backend.answer('Page.getResourceTree', { frameTree: { frame, resources } });
  const lookup = new Map(urls.map(url => [url, url]));
  return {
    name: best(() => urls.map(displayNameForURL)),
    lookup: best(() => urls.map(url => lookup.get(url))),
  };
}

/** Lines that hold a word, against splitting the text. */
export function searchLines(length: number) {
  const text = '  const shelf = shelves.find(({ price }) => price < 129);\n'.repeat(length / 58);
  return {
    search: best(() => performSearchInContent(text, 'Shelf.', false, false)),
    split: best(() => text.split('\n')),
  };
}

function best(work: () => unknown): number {
  return Math.min(...Array.from({ length: 5 }, () => timeOf(work)));
}
