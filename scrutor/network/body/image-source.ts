import { type Body, encodedBytes } from './body.ts';
import { contentAsDataURL, utf8MimeType } from './data-url.ts';

/** A body that has been fetched, as it was then. */
export interface KnownBody extends Pick<Body, 'mimeType' | 'contentEncoded'> {
  content: string;
}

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
    answered?.(refusal);
    const { mimeType, contentEncoded } = body;
    if (content)
      image.src =
        contentAsDataURL(content, mimeType, contentEncoded) ??
        lendBlob({ content, mimeType, contentEncoded }, image);
    else image.src = addressWithPicture(body);
  });
}

/** The body's own address, if that holds the picture; else nothing. */
export function addressWithPicture(body: Body): string {
  const url = body.contentURL();
  return /^data:/i.test(url) ? url : '';
}

/** The address lasts until the image has read it; from then on the picture lives as long as its element. */
function lendBlob(body: KnownBody, image: HTMLImageElement): string {
  const url = URL.createObjectURL(blobOf(body));
  for (const type of ['load', 'error']) {
    image.addEventListener(type, () => URL.revokeObjectURL(url), { once: true });
  }
  return url;
}

export function blobOf(body: KnownBody): Blob {
  const bytes = encodedBytes(body);
  if (bytes) return new Blob([bytes], { type: body.mimeType });
  return new Blob([body.content], { type: utf8MimeType(body.mimeType) });
}
