import { isUtf8 } from 'node:buffer';
import type { Headers } from '../messages.ts';

/** Names and values in turn, as Node gives and takes them. */
export type RawHeaders = readonly string[];

/** Headers that concern one connection only and are not passed on. */
const hopByHop = new Set([
  'connection',
  'keep-alive',
  'proxy-authenticate',
  'proxy-authorization',
  'proxy-connection',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
]);

export function* pairs(raw: RawHeaders): Generator<[name: string, value: string]> {
  for (let index = 0; index < raw.length; index += 2) yield [raw[index], raw[index + 1]];
}

/** The headers that reach the other side. */
export function endToEnd(raw: RawHeaders): string[] {
  const named = new Set<string>();
  for (const [name, value] of pairs(raw)) {
    if (name.toLowerCase() !== 'connection') continue;
    for (const token of value.split(',')) named.add(token.trim().toLowerCase());
  }
  const passed: string[] = [];
  for (const [name, value] of pairs(raw)) {
    const key = name.toLowerCase();
    if (!hopByHop.has(key) && !named.has(key)) passed.push(name, value);
  }
  return passed;
}

/** Node gives each byte of a head as one character. Bytes that are UTF-8 were meant so; others stay Latin-1. */
export function asWritten(field: string): string {
  const bytes = Buffer.from(field, 'latin1');
  return isUtf8(bytes) ? bytes.toString() : field;
}

export function headersRecord(raw: RawHeaders): Headers {
  const found = new Map<string, { name: string; values: string[] }>();
  for (const [name, value] of pairs(raw)) {
    const key = name.toLowerCase();
    const known = found.get(key);
    if (known) known.values.push(value);
    else found.set(key, { name, values: [value] });
  }
  // Not by assignment: a header may be called "__proto__".
  return Object.fromEntries(Array.from(found.values(), ({ name, values }) => [name, values.join('\n')]));
}

/** The text on the wire, the empty line at its end included. */
export function headersText(startLine: string, raw: RawHeaders): string {
  const lines = Array.from(pairs(raw), ([name, value]) => `${name}: ${value}\r\n`);
  return `${startLine}\r\n${lines.join('')}\r\n`;
}

export function headerValue(raw: RawHeaders, wanted: string): string | undefined {
  for (const [name, value] of pairs(raw)) if (name.toLowerCase() === wanted) return value;
  return undefined;
}
