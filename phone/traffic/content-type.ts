import { headersFromPayload } from '../../scrutor/network/request/name-value.ts';
import { requestedType } from '../../scrutor/network/request/requested-type.ts';
import type { Registry } from '../../scrutor/protocol/registry.ts';
import type { BodyRecord, RequestRecord, ResponseRecord } from '../messages.ts';

export type ResourceTypeName = keyof Registry['Page']['enumerations']['ResourceType'];

/** "Text/HTML; charset=utf-8" is the MIME type "text/html". */
export function mimeTypeOf(contentType = ''): string {
  return contentType.split(';', 1)[0].trim().toLowerCase();
}

export function resourceTypeOf(mimeType: string): ResourceTypeName {
  if (/^application\/json$|\+json$/.test(mimeType)) return 'XHR';
  if (/^(text\/(html|plain|xml)|application\/xhtml\+xml)$/.test(mimeType)) return 'Document';
  if (mimeType === 'text/css') return 'Stylesheet';
  if (mimeType.startsWith('image/')) return 'Image';
  if (/^(font\/|application\/(x-)?font-)/.test(mimeType)) return 'Font';
  if (/^(text|application)\/(x-)?(java|ecma)script$/.test(mimeType)) return 'Script';
  return 'Other';
}

/** What an exchange was for. An error, or an answer of no special type, says less about that than the request. */
export function exchangeType(
  { method, headers }: RequestRecord,
  { status, mimeType }: ResponseRecord,
): ResourceTypeName {
  const answered = resourceTypeOf(mimeType);
  const isVague = status >= 400 || answered === 'Document' || answered === 'Other';
  const requested = isVague && requestedType(method, headersFromPayload(headers));
  // What opens as a document may be of any type, such as a PDF.
  return !requested || (requested === 'Document' && mimeType) ? answered : requested;
}

/** The text of a body, a byte order mark included, or undefined for bytes that are no text in their charset. */
export function textOf(bytes: Uint8Array, contentType = ''): string | undefined {
  if (/^(image\/(?!svg)|font\/|audio\/|video\/)/.test(mimeTypeOf(contentType))) return undefined;
  const charset = /;\s*charset="?([^";\s]+)/i.exec(contentType)?.[1] ?? 'utf-8';
  try {
    const decoder = new TextDecoder(charset, { fatal: true, ignoreBOM: true });
    const text = decoder.decode(bytes);
    return decoder.encoding === 'windows-1252' ? withWindowsSigns(text) : text;
  } catch {
    return undefined;
  }
}

/** What windows-1252 has from 0x80 on. */
const windowsSigns = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ';

/** Node.js 20 decodes that charset as ISO-8859-1, which has control characters there. */
function withWindowsSigns(text: string): string {
  return text.replace(/[\u0080-\u009f]/g, sign => windowsSigns[sign.charCodeAt(0) - 0x80]);
}

export function bodyRecord(bytes: Buffer, contentType?: string): BodyRecord {
  const text = textOf(bytes, contentType);
  return text === undefined
    ? { body: bytes.toString('base64'), base64Encoded: true }
    : { body: text, base64Encoded: false };
}
