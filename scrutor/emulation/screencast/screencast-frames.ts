import { EditQueue } from '../../foundation/edit-queue.ts';
import { encodedBytes } from '../../network/body/body.ts';
import { isRecord, numberOf } from '../../protocol/foreign.ts';

/**
 * What a frame shows. Three spaces meet in the mirror: the page's CSS pixels, the screen's pixels (the page's
 * times its scale, counted from the corner of the viewport), and the CSS pixels of the canvas.
 */
export interface Screen {
  /** The visible part of the page, in the page's pixels. */
  viewport: { x: number; y: number; width: number; height: number };
  pageScaleFactor: number;
  /** What the device draws above and below the page, such as a browser's bars, in the screen's pixels. */
  offsetTop: number;
  offsetBottom: number;
}

/** Whoever receives it closes the image. */
export interface ScreencastFrame {
  image: ImageBitmap;
  /** None when the backend has named no viewport. */
  screen: Screen | undefined;
}

interface EncodedFrame {
  data: string;
  screen: Screen | undefined;
}

/** Turns what the backend sends into frames that can be drawn at once. Those that it cannot keep up with are lost. */
export class FrameDecoder {
  private readonly _queue = new EditQueue();

  constructor(private readonly _decoded: (frame: ScreencastFrame) => void) {}

  add(data: unknown, metadata: unknown): void {
    if (!isRecord(metadata) || !numberOf(metadata.deviceScaleFactor, 0)) {
      console.log('A frame of the screencast has no device scale factor and is not shown.');
      return;
    }
    const screen = screenOf(metadata);
    if (typeof data === 'string' && (!screen || hasExtent(screen)))
      this._queue.preview(done => this._decode({ data, screen }).finally(done));
  }

  dropWaiting(): void {
    this._queue.dropPreview();
  }

  private async _decode({ data, screen }: EncodedFrame): Promise<void> {
    const bytes = encodedBytes({ content: data, contentEncoded: true });
    const image = bytes && (await createImageBitmap(new Blob([bytes])).catch(() => undefined));
    if (image) this._decoded({ image, screen });
  }
}

/** In the screen's pixels, with what lies above and below the page. */
export function sizeOf({ viewport, pageScaleFactor, offsetTop, offsetBottom }: Screen) {
  return {
    width: viewport.width * pageScaleFactor,
    height: viewport.height * pageScaleFactor + offsetTop + offsetBottom,
  };
}

function screenOf({
  viewport,
  pageScaleFactor,
  offsetTop,
  offsetBottom,
}: Record<string, unknown>): Screen | undefined {
  if (!isRecord(viewport)) return undefined;
  const [x, y, width, height] = [viewport.x, viewport.y, viewport.width, viewport.height].map(value =>
    numberOf(value, 0),
  );
  return {
    viewport: { x, y, width, height },
    pageScaleFactor: numberOf(pageScaleFactor, 1),
    offsetTop: numberOf(offsetTop, 0),
    offsetBottom: numberOf(offsetBottom, 0),
  };
}

function hasExtent(screen: Screen): boolean {
  const { viewport, pageScaleFactor } = screen;
  return Math.min(viewport.width, viewport.height, pageScaleFactor, sizeOf(screen).height) > 0;
}
