import type { Body } from './body/body.ts';

const textualMimeType =
  /^(text\/.*|.*\+(json|xml|yaml)|application\/(x-)?(json|ndjson|xml|yaml|(java|ecma)script|www-form-urlencoded))$/i;

/**
 * Whether the content can be read as text: what has come unencoded can. Of all other content, and before it has
 * come, the kind of resource tells, or the MIME type, since calls of apps have no kind of their own.
 */
export function hasTextContent(body: Body): boolean {
  if (body.content && !body.contentEncoded) return true;
  return body.contentType().isTextType() || textualMimeType.test(essenceOf(body.mimeType));
}

/** The MIME type without its parameters, in small letters. */
export function essenceOf(mimeType = ''): string {
  return mimeType.split(';', 1)[0].trim().toLowerCase();
}
