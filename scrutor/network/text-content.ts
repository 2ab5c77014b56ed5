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

const fileExtensions = new Map([
  ['ecmascript', 'js'],
  ['javascript', 'js'],
  ['octet-stream', 'bin'],
  ['plain', 'txt'],
  ['svg+xml', 'svg'],
  ['x-javascript', 'js'],
  ['xhtml+xml', 'xhtml'],
]);

/** By which programs know a file of this type, without the dot: most types end in it. None without a type. */
export function fileExtensionFor(mimeType: string | undefined): string | undefined {
  const [, subtype = ''] = essenceOf(mimeType).split('/');
  return fileExtensions.get(subtype) ?? /[a-z\d]+$/.exec(subtype)?.[0];
}
