/*
 * Tells whether content of some MIME type is plausible for the kind of resource it was requested
 * as. The table is built once, when the module loads, from lists separated by spaces; the check
 * then looks for the resource type's name in the set found there.
 */
import { type ResourceType, resourceTypes } from '../resource-type.ts';

/** For each MIME type the kinds of resource that it suits, by their names. */
export const mimeTypes: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ...suiting('document', 'text/html text/xml text/plain application/xhtml+xml'),
  ...suiting('stylesheet', 'text/css text/xsl'),
  ...suiting(
    'image',
    'image/jpg image/jpeg image/pjpeg image/png image/gif image/bmp image/vnd.microsoft.icon image/webp ' +
      'image/x-icon image/x-xbitmap',
  ),
  ...suiting('image font document', 'image/svg+xml'),
  ...suiting(
    'font',
    'font/ttf font/otf font/woff font/woff2 font/truetype font/opentype application/font-woff ' +
      'application/x-font-woff application/x-font-type1 application/x-font-ttf application/x-truetype-font',
  ),
  ...suiting('font image', 'application/octet-stream'),
  ...suiting(
    'script',
    'text/javascript text/ecmascript application/javascript application/ecmascript ' +
      'application/x-javascript application/json text/javascript1.1 text/javascript1.2 text/javascript1.3 ' +
      'text/jscript text/livescript',
  ),
]);

/**
 * Has to stay a hoisted function declaration, as the table above calls it while the module is
 * still loading.
 */
function suiting(kinds: string, types: string): [string, ReadonlySet<string>][] {
  const names = new Set(kinds.split(' '));
  return types.split(' ').map(type => [type, names]);
}

/** Whether a browser would take the content for what it was asked for. Compares the exact text. */
export function mimeTypeSuits(mimeType: string | undefined, type: ResourceType): boolean {
  if (!mimeType || type === resourceTypes.Other) return true;
  if (type === resourceTypes.XHR || type === resourceTypes.WebSocket) return true;
  // A type that the table lacks gives false, and so does `text/html; charset=utf-8`, since
  // parameters are not cut off. `image/svg+xml` suits an image but not a script.
  return mimeTypes.get(mimeType)?.has(type.name()) ?? false;
}
