import { AskedOnce, type Reply } from '../../foundation/asked-once.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { type Body, longestFetch } from './body.ts';
import { dataURLOf } from './data-url.ts';
import { addressWithPicture, blobOf, type KnownBody } from './image-source.ts';

/** The largest place for a small picture, in CSS pixels: that on a tile of the 3-D view. */
const maxWidth = 100;
const maxHeight = 80;

/** In characters. A body that takes hardly more room than a copy would is shown as it is, and loses nothing. */
const copySize = 8000;

const pictures = new WeakMap<Body, AskedOnce<string>>();

/** Those that were not to be had when a picture was last wanted. */
const refused = new WeakSet<Body>();

/** Pictures are copied one after the other: decoded, a view full of photographs would take gigabytes. */
let lastCopy: Promise<unknown> = Promise.resolve();

/** Bodies whose copy is yet to be drawn. The one that was asked for last stands last, and is the next. */
const waiting: { body: Body; copy(): Promise<void> }[] = [];

/**
 * The address of a small copy, for places that show many pictures. It lasts when the body is let go, and is empty for
 * what is no picture. A body that was refused is not asked for anew.
 */
export function smallPicture(body: Body): AskedOnce<string> {
  let picture = pictures.get(body);
  if (!picture) {
    picture = new AskedOnce(
      reply => findPicture(body, reply),
      () => longestFetch(0),
    );
    pictures.set(body, picture);
  }
  // Whoever scrolls back asks for it again.
  const place = waiting.findLastIndex(other => other.body === body);
  if (place >= 0) waiting.push(...waiting.splice(place, 1));
  return picture;
}

export function forgetSmallPicture(body: Body): void {
  pictures.delete(body);
}

function findPicture(body: Body, reply: Reply<string>): void {
  const address = addressWithPicture(body);
  if (address) reply(null, address);
  else if (body.content === undefined && refused.has(body)) reply('');
  else
    body.glimpseContent((_content, refusal) => {
      const { content, mimeType, contentEncoded } = body;
      if (content === undefined) {
        refused.add(body);
        reply(refusal ?? '');
      } else if (content.length <= copySize) {
        reply(null, content && dataURLOf(content, mimeType, contentEncoded));
      } else {
        // It may be let go before its turn has come.
        const known = { content, mimeType, contentEncoded };
        waiting.push({ body, copy: async () => reply(null, await drawSmall(known).catch(() => '')) });
        lastCopy = lastCopy.then(copyNext);
      }
    });
}

/** Out here it holds on to no body while it waits. */
function copyNext(): Promise<void> {
  return waiting.pop()!.copy();
}

async function drawSmall(body: KnownBody): Promise<string> {
  const picture = await decode(body);
  const { width, height } = picture;
  const isDrawing = picture instanceof HTMLImageElement;
  const fit = devicePixelRatio * Math.min(maxWidth / width, maxHeight / height);
  // Only a drawing can be enlarged.
  const scale = isDrawing ? fit : Math.min(fit, 1);
  const canvas = createElementWithClass('canvas');
  canvas.width = Math.max(1, Math.round(scale * width));
  canvas.height = Math.max(1, Math.round(scale * height));
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  if (!isDrawing) picture.close();
  return canvas.toDataURL('image/webp');
}

/** Beside the page's own work, but for drawings, for which browsers have no other way than an element. */
async function decode(body: KnownBody): Promise<ImageBitmap | HTMLImageElement> {
  try {
    return await createImageBitmap(blobOf(body));
  } catch {
    const drawing = createElementWithClass('img');
    // A canvas that has shown a blob's drawing does not hand out its picture again.
    drawing.src = dataURLOf(body.content, body.mimeType, body.contentEncoded);
    await drawing.decode();
    return drawing;
  }
}
