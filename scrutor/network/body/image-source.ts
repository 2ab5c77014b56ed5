import { type Body, encodedBytes } from './body.ts';
import { contentAsDataURL, utf8MimeType } from './data-url.ts';

/** Decoding megabytes takes longer than a frame, and a row asks whenever it scrolls into view. */
const blobs = new WeakMap<Body, Blob>();

/**
 * Shows the body, once it has come. The browser never asks the server for it: without a body the image fires
 * "error", unless the address itself holds the picture.
 */
export function populateImageSource(body: Body, image: HTMLImageElement): void {
  body.requestContent(content => {
    const url = body.contentURL();
    if (!content) image.src = /^data:/i.test(url) ? url : '';
    else image.src = contentAsDataURL(content, body.mimeType, body.contentEncoded) ?? lendBlob(body, image);
  });
}

/** The address lasts until the image has read it; from then on the picture lives as long as its element. */
function lendBlob(body: Body, image: HTMLImageElement): string {
  const blob = blobs.get(body) ?? blobOf(body);
  blobs.set(body, blob);
  const url = URL.createObjectURL(blob);
  for (const type of ['load', 'error']) {
    image.addEventListener(type, () => URL.revokeObjectURL(url), { once: true });
  }
  return url;
}

function blobOf(body: Body): Blob {
  const bytes = encodedBytes(body);
  if (bytes) return new Blob([bytes], { type: body.mimeType });
  return new Blob([body.content!], { type: utf8MimeType(body.mimeType) });
}
