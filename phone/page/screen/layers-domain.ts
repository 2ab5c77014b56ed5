/*
 * Reports a fixed set of composited layers and replays or times what they paint. Enabling sends
 * the whole tree and starts a repeating paint of one layer, which goes on until it is disabled. A
 * snapshot is just a box remembered under an id; its strokes are gathered when it is replayed or
 * profiled. Layer ids are positions in the list of layers, so parents, paints and lookups all
 * depend on its order.
 */
import { type Commands, type Domain, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import type { Cancel } from '../timers.ts';
import { type Box, boxes, cards, header, list, page as pageBox, type Stroke, story } from './boxes.ts';
import { Picture } from './picture.ts';

interface Layer {
  box: Box;
  reasons: string[];
  /** What the report says of it beyond place and size. */
  extras?: object;
}

/**
 * A turn by 0.07 radians, about 4 degrees, in the plane of the page.
 */
const [cos, sin] = [Math.cos(0.07), Math.sin(0.07)];
const tilted = {
  transform: [cos, sin, 0, 0, -sin, cos, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
  anchorX: 0.5,
  anchorY: 0.5,
};

/** The boxes that are composited, each after its parent. A layer's id is its place here. */
const layers: Layer[] = [
  { box: pageBox, reasons: ['root'] },
  { box: header, reasons: ['positionSticky'] },
  { box: list, reasons: ['overflowScrollingTouch', 'clipsCompositingDescendants'] },
  { box: cards[0], reasons: ['animation'] },
  { box: cards[3], reasons: ['transform3D', 'animation'], extras: tilted },
  { box: cards[4], reasons: ['overlap'] },
  { box: cards[5], reasons: ['assumedOverlap'] },
  { box: story, reasons: ['backfaceVisibilityHidden'], extras: { invisible: true } },
];

/** The picture of the first card is painted again and again. */
const paint = { layerId: '3', clip: { x: 9, y: 9, width: 142, height: 120 } };
const paintInterval = 1000;

/** The page's composited layers, and snapshots of what they paint. */
export class LayersDomain implements Domain {
  readonly #snapshots = new Map<string, Box>();
  #snapshotCount = 0;
  /**
   * Starts at 1 like the fixed count of the other layers, and keeps its value when the domain is
   * disabled and enabled again.
   */
  #paintCount = 1;
  #cancelPaint: Cancel | undefined;

  readonly commands: Commands = {
    'LayerTree.enable': () => {
      this.page.send('LayerTree.layerTreeDidChange', {
        layers: layers.map((layer, index) => this.#payloadOf(layer, String(index))),
      });
      this.#paintLater();
    },
    'LayerTree.disable': () => this.#cancelPaint?.(),
    'LayerTree.compositingReasons': ({ layerId }) => ({ compositingReasons: layerWith(layerId).reasons }),

    'LayerTree.makeSnapshot': ({ layerId }) => {
      const snapshotId = String(++this.#snapshotCount);
      this.#snapshots.set(snapshotId, layerWith(layerId).box);
      return { snapshotId };
    },
    'LayerTree.releaseSnapshot': ({ snapshotId }) => void this.#snapshots.delete(snapshotId),
    'LayerTree.replaySnapshot': ({ snapshotId, fromStep, toStep }) => {
      const box = this.#snapshot(snapshotId);
      // Without steps all strokes are painted. The end is exclusive: from 0 to 2, a card shows
      // just its border colour and its white ground.
      const picture = new Picture(strokesOf(box).slice(fromStep, toStep), box, 1);
      return { dataURL: `data:image/png;base64,${picture.png().toString('base64')}` };
    },
    'LayerTree.profileSnapshot': ({ snapshotId }) => {
      const times = strokesOf(this.#snapshot(snapshotId)).map(secondsFor);
      // Five runs, each with one time per stroke in seconds; the first is the slowest, at 1.2
      // times the estimate.
      return { timings: [1.2, 1, 0.95, 1, 0.9].map(factor => times.map(time => time * factor)) };
    },
  };

  constructor(private readonly page: ShopPage) {}

  /**
   * Offsets count from the parent's box: the first card at 12, 76 in the list at 0, 64 gets 12,
   * 12. The root has no parent and keeps its own place.
   */
  #payloadOf({ box, extras }: Layer, layerId: string): object {
    const { mirror, tree } = this.page.document;
    const element = tree.find(box.selector);
    return {
      layerId,
      parentLayerId: box.parent && String(layers.findIndex(layer => layer.box === box.parent)),
      nodeId: element && mirror.push(element),
      offsetX: box.x - (box.parent?.x ?? 0),
      offsetY: box.y - (box.parent?.y ?? 0),
      width: box.width,
      height: box.height,
      paintCount: layerId === paint.layerId ? this.#paintCount : 1,
      ...extras,
    };
  }

  #paintLater(): void {
    // Enabling twice must not leave two timers running, so the pending one goes first.
    this.#cancelPaint?.();
    this.#cancelPaint = this.page.timers.after(paintInterval, () => {
      this.#paintCount++;
      // The message names layer 3, the place of the first card in the list of layers; a layer
      // inserted before it would shift that id.
      this.page.send('LayerTree.layerPainted', paint);
      // Each paint arms the next, so cancelling the one pending timer ends the whole series.
      this.#paintLater();
    });
  }

  #snapshot(snapshotId: string): Box {
    return this.#snapshots.get(snapshotId) ?? refuse('No snapshot with this id');
  }
}

function layerWith(layerId: string): Layer {
  // An id that is no number or is out of range finds nothing and is refused.
  return layers[Number(layerId)] ?? refuse('No layer with this id');
}

/** A layer also paints those of its boxes that have no layer of their own. */
function strokesOf(layerBox: Box): Stroke[] {
  // Looks one level down only. For the list this adds cards such as the second and third, which
  // are not composited themselves.
  const isPaintedHere = (box: Box) => box.parent === layerBox && !layers.some(layer => layer.box === box);
  // The layer's own box comes first, so that its children are painted over it.
  return [layerBox, ...boxes.filter(isPaintedHere)].flatMap(box => box.strokes);
}

/** By the area; a picture costs more than a plain colour. */
function secondsFor({ width, height, color }: Stroke): number {
  // A card's picture of 142 by 120 takes about 0.11 ms, a plain colour of that size about 0.04 ms.
  return 1e-5 + width * height * (typeof color === 'function' ? 6e-9 : 2e-9);
}
