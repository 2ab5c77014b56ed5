import type { BodyRecord } from '../../messages.ts';
import { type Frame, frames, mainFrame } from '../../recording/home-page/frames.ts';
import { loaderIdOf } from '../../recording/home-page/loading.ts';
import type { RecordedExchange } from '../../recording/recorder.ts';
import { bodyRecord, mimeTypeOf, resourceTypeOf } from '../../traffic/content-type.ts';

/** For each frame that is there, the load that its document came with. */
export type ShownFrames = Map<Frame, number>;

export function resourceTree(shown: ShownFrames, frame = mainFrame): object {
  const children = [...shown.keys()].filter(({ parentId }) => parentId === frame.id);
  return {
    frame: framePayload(frame, shown.get(frame)!),
    childFrames: children.map(child => resourceTree(shown, child)),
    resources: frame.exchanges.filter(isResource).map(({ url, type, contentType }) => {
      const mimeType = mimeTypeOf(contentType);
      return { url, type: type ?? resourceTypeOf(mimeType), mimeType };
    }),
  };
}

export function framePayload(frame: Frame, load: number): object {
  const { id, parentId, name, document } = frame;
  return {
    id,
    parentId,
    name,
    loaderId: loaderIdOf(frame, load),
    url: document.url,
    securityOrigin: new URL(document.url).origin,
    mimeType: mimeTypeOf(document.contentType),
  };
}

/** What a frame has loaded from this address, as it came. */
export function contentOf(frameId: string, url: string): BodyRecord | undefined {
  const frame = frames.find(({ id }) => id === frameId);
  const found = frame && [frame.document, ...frame.exchanges].find(exchange => exchange.url === url);
  return found && isResource(found) ? bodyRecord(Buffer.from(found.body!), found.contentType) : undefined;
}

/** A page keeps what has come whole and is no error page. */
function isResource({ body, end, status = 200 }: RecordedExchange): boolean {
  return body !== undefined && status === 200 && (!end || end === 'cached');
}
