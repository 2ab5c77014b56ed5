import type { Body } from './body/body.ts';

const textualMimeType =
  /^(text\/.*|.*\+(json|xml|yaml)|application\/(x-)?(json|ndjson|xml|yaml|(java|ecma)script|www-form-urlencoded))$/i;

/**
 * Whether the content can be read as text. Content that came unencoded can. For other content, and before it has
 * come, the type of resource or the MIME type tells: the requests of apps have no type of their own.
 */
export function hasTextContent(body: Body): boolean {
  if (body.content && !body.contentEncoded) return true;
  return body.contentType().isTextType() || textualMimeType.test(essenceOf(body.mimeType));
}

/** The MIME type without its parameters, in small letters. */
export function essenceOf(mimeType = ''): string {
  return mimeType.split(';', 1)[0].trim().toLowerCase();
}
