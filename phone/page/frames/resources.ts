import type { BodyRecord } from '../../messages.ts';
import { cartScript } from '../../recording/home-page/addresses.ts';
import { type Frame, frames, mainFrame } from '../../recording/home-page/frames.ts';
import { cartMapFiles } from '../../recording/home-page/scripts.ts';
import type { RecordedExchange } from '../../recording/recorder.ts';
import { bodyRecord, mimeTypeOf, resourceTypeOf } from '../../traffic/content-type.ts';
import { refuse } from '../domain.ts';

/** For each frame that is there, the loader of its document. */
export type ShownFrames = Map<Frame, string>;

export function resourceTree(shown: ShownFrames, listsFiles: boolean, frame = mainFrame): object {
  const files = listsFiles ? frame.exchanges.filter(isResource) : [];
  const children = [...shown.keys()].filter(({ parentId }) => parentId === frame.id);
  return {
    frame: framePayload(frame, shown.get(frame)!),
    childFrames: children.map(child => resourceTree(shown, listsFiles, child)),
    resources: files.map(({ url, type, contentType }) => {
      const mimeType = mimeTypeOf(contentType);
      return { url, type: type ?? resourceTypeOf(mimeType), mimeType };
    }),
  };
}

export function framePayload(frame: Frame, loaderId: string): object {
  const { id, parentId, name, document } = frame;
  return {
    id,
    parentId,
    name,
    loaderId,
    url: document.url,
    securityOrigin: new URL(document.url).origin,
    mimeType: mimeTypeOf(document.contentType),
  };
}

/** What a frame has loaded from this address, as it came. */
export function contentOf(frameId: string, url: string): BodyRecord {
  const frame = frames.find(({ id }) => id === frameId);
  const { body, contentType } = (frame && resourceOf(frame, url)) ?? refuse('No resource with this address');
  return bodyRecord(Buffer.from(body!), contentType);
}

/** A text that the shop's servers have, whether the page asks for it or not. The network is never asked. */
export function textAt(url: string): string | undefined {
  for (const [path, text] of cartMapFiles) if (url === new URL(path, cartScript).href) return text;
  const body = frames.map(frame => resourceOf(frame, url)).find(Boolean)?.body;
  return typeof body === 'string' ? body : undefined;
}

/** Width and height of a PNG of the home page, which stand at a fixed place of the file. */
export function pictureSize(url: string): [number, number] | undefined {
  const { body, contentType } = resourceOf(mainFrame, url) ?? {};
  return contentType === 'image/png' && Buffer.isBuffer(body)
    ? [body.readUInt32BE(16), body.readUInt32BE(20)]
    : undefined;
}

function resourceOf({ document, exchanges }: Frame, url: string): RecordedExchange | undefined {
  return [document, ...exchanges].find(exchange => exchange.url === url && isResource(exchange));
}

/** A page keeps what has come whole and is no error page. */
function isResource({ body, end, status = 200 }: RecordedExchange): boolean {
  return body !== undefined && status === 200 && (!end || end === 'cached');
}
