import { type Body, encodedBytes } from './body.ts';
import { contentAsDataURL, utf8MimeType } from './data-url.ts';

/** Decoding megabytes takes longer than a frame, and a row asks whenever it scrolls into view. */
const blobs = new WeakMap<Body, Blob>();

/** Those that were not to be had when a picture was last wanted. */
const refused = new WeakSet<Body>();

/**
 * Shows the body, once it has come. The browser never asks the server for it: without a body the image fires
 * "error", unless the address itself holds the picture. Before that `answered` learns why there is none.
 */
export function populateImageSource(
  body: Body,
  image: HTMLImageElement,
  answered?: (refusal?: string | null) => void,
): void {
  body.requestContent((content, refusal) => {
    if (refusal) refused.add(body);
    answered?.(refusal);
    if (content)
      image.src = contentAsDataURL(content, body.mimeType, body.contentEncoded) ?? lendBlob(body, image);
    else showWithoutBody(body, image);
  });
}

function showWithoutBody(body: Body, image: HTMLImageElement): void {
  const url = body.contentURL();
  image.src = /^data:/i.test(url) ? url : '';
}

/** For the small pictures of a list, which are drawn again and again: one that was refused is not asked for anew. */
export function populateThumbnail(body: Body, image: HTMLImageElement, answered?: () => void): void {
  if (body.content === undefined && refused.has(body)) {
    answered?.();
    showWithoutBody(body, image);
  } else populateImageSource(body, image, answered);
}

export function forgetImage(body: Body): void {
  blobs.delete(body);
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
