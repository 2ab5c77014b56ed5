import { describe, expect, test as plainTest } from 'vitest';
import type { BodyRecord, ResponseRecord } from '../phone/messages.ts';
import { recordShop } from '../phone/recording/shop.ts';
import { test } from './browser.ts';

interface RecordedParams {
  requestId: string;
  timestamp: number;
  dataLength: number;
  type: string;
  response: ResponseRecord;
}

const messages: { method: string; params: RecordedParams; result: BodyRecord }[] = recordShop().map(line =>
  JSON.parse(line),
);
const named = (name: string) => messages.filter(({ method }) => method === `Network.${name}`);

describe('recording', () => {
  plainTest('tells of every kind of resource, and of bodies as long as their data events say', () => {
    const lengths = new Map<string, number>();
    for (const { params } of named('dataReceived'))
      lengths.set(params.requestId, (lengths.get(params.requestId) ?? 0) + params.dataLength);
    const bodies = new Map(named('getResponseBody').map(({ params, result }) => [params.requestId, result]));
    const types = new Set<string>();
    for (const { params } of named('responseReceived')) {
      types.add(params.type);
      const { body, base64Encoded } = bodies.get(params.requestId) ?? {};
      const isUnicode = !params.response.headers['Content-Type']?.match(/iso|jis/);
      if (body !== undefined && isUnicode)
        expect(Buffer.byteLength(body, base64Encoded ? 'base64' : 'utf8')).toBe(
          lengths.get(params.requestId),
        );
    }
    expect([...types].sort()).toEqual(['Document', 'Font', 'Image', 'Other', 'Script', 'Stylesheet', 'XHR']);
  });

  test('holds pictures and a font that a browser can show', async ({ open }) => {
    const page = await open('');
    const files = named('responseReceived').flatMap(({ params: { requestId, type, response } }) => {
      const found = named('getResponseBody').find(({ params }) => params.requestId === requestId);
      const isFine = response.status === 200 && response.url.includes('shop.test');
      if (!found || !isFine || !['Image', 'Font'].includes(type) || !found.result.body) return [];
      const { body, base64Encoded } = found.result;
      const base64 = base64Encoded ? body : Buffer.from(body).toString('base64');
      return { type, name: response.url, address: `data:${response.mimeType};base64,${base64}` };
    });
    expect(new Set(files.map(({ type }) => type))).toEqual(new Set(['Image', 'Font']));
    const broken = await page.evaluate(async files => {
      const show = async (type: string, address: string) => {
        if (type === 'Font') return void (await new FontFace('test', `url(${address})`).load());
        const image = new Image();
        image.src = address;
        await image.decode();
      };
      const names: string[] = [];
      for (const { type, name, address } of files) await show(type, address).catch(() => names.push(name));
      return names;
    }, files);
    expect(broken).toEqual([]);
  });
});
