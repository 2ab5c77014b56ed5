import { textOf } from '../../protocol/foreign.ts';

/** A header or a parameter. Records are shared between requests and never changed. */
export interface NameValue {
  readonly name: string;
  readonly value: string;
}

/** Exchanges repeat most of their headers. Equal ones share a record, which nearly halves what a request weighs. */
const sharedHeaders = new Map<string, Map<string, NameValue>>();
let sharedCount = 0;

/** Dates and tags never come back; starting anew now and then keeps them from piling up. */
const maxShared = 5000;

/**
 * One record for each occurrence: the values of a header that came several times are joined by line feeds. The cookies
 * for a server are one header all the same, which HTTP/2 may send in parts.
 */
export function headersFromPayload(headers: unknown): NameValue[] {
  if (typeof headers !== 'object' || !headers) return [];
  const list: NameValue[] = [];
  for (const [name, value] of Object.entries(headers)) {
    const text = textOf(value);
    if (!text.includes('\n')) list.push(sharedHeader(name, text));
    else if (name.toLowerCase() === 'cookie') list.push(sharedHeader(name, text.replaceAll('\n', '; ')));
    else for (const line of text.split('\n')) list.push(sharedHeader(name, line));
  }
  // A list that grew by pushing keeps room for more; its copy does not.
  return list.slice();
}

function sharedHeader(name: string, value: string): NameValue {
  let values = sharedHeaders.get(name);
  const known = values?.get(value);
  if (known) return known;
  if (++sharedCount > maxShared) {
    sharedHeaders.clear();
    sharedCount = 1;
    values = undefined;
  }
  if (!values) {
    values = new Map();
    sharedHeaders.set(name, values);
  }
  const header = { name, value };
  values.set(value, header);
  return header;
}

export function areSame(a: readonly NameValue[], b: readonly NameValue[]): boolean {
  return (
    a.length === b.length &&
    a.every(({ name, value }, index) => name === b[index].name && value === b[index].value)
  );
}

const separators = new Map([
  ['set-cookie', '\n'],
  ['cookie', '; '],
]);

/**
 * The values of every header of that name in any letter case, joined: cookies by line feeds, since a cookie
 * may hold commas, those that go to the server by semicolons, all others by commas.
 */
export function headerValue(headers: readonly NameValue[], name: string): string | undefined {
  const asked = name.toLowerCase();
  let combined: string | undefined;
  for (const header of headers) {
    if (header.name.length !== asked.length || header.name.toLowerCase() !== asked) continue;
    if (combined === undefined) combined = header.value;
    else combined += (separators.get(asked) ?? ', ') + header.value;
  }
  return combined;
}

/** Splits a query or a form body. Names and values stay encoded. */
export function parseParameters(text: string): NameValue[] {
  return text.split('&').map(pair => {
    const equals = pair.indexOf('=');
    return equals < 0
      ? { name: pair, value: '' }
      : { name: pair.slice(0, equals), value: pair.slice(equals + 1) };
  });
}
