import { type ResourceType, resourceTypes } from './resource-type.ts';

/** The MIME types that suit a kind of resource. Any suits the others. */
const suitable: ReadonlyMap<ResourceType, RegExp> = new Map([
  [resourceTypes.Document, /^(text\/(html|xml|plain)|application\/xhtml\+xml|image\/svg\+xml)$/i],
  [resourceTypes.Stylesheet, /^text\/(css|xsl)$/i],
  [resourceTypes.Image, /^image\/|^application\/octet-stream$/i],
  [resourceTypes.Font, /^font\/|^application\/.*font|^application\/octet-stream$|^image\/svg\+xml$/i],
  [
    resourceTypes.Script,
    /^(text\/(javascript(1\.[123])?|(ecma|j|live)script)|application\/((x-)?javascript|ecmascript|json))$/i,
  ],
]);

/** Whether a browser would take the content for what it was asked for. */
export function mimeTypeSuits(mimeType: string | undefined, type: ResourceType): boolean {
  return !mimeType || (suitable.get(type)?.test(mimeType) ?? true);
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
