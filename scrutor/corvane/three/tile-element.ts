/*
 * Builds the element of a tile and rewrites its contents when the request has changed.
 * `createTileElement` sets what stays the same, the id and the opacity, and leaves the rest to
 * `writeTile`, which can therefore run again on the same element. Image requests show their
 * picture, others an icon for their type.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { fillImage } from './tile-image.ts';
import type { Tile } from './tile-list.ts';

/** Characters of a name that fit into the width of a tile. */
const maxNameLength = 20;

export function tileId({ index }: Tile): string {
  return String(index);
}

export function createTileElement(tile: Tile): HTMLElement {
  const element = createElementWithClass('div', 'request');
  element.id = tileId(tile);
  // From 0.25 up to just below 0.75, chosen once, so that rewriting does not make the tile
  // flicker.
  element.style.setProperty('--opacity', String(0.25 + Math.random() / 2));
  writeTile(element, tile);
  return element;
}

/** Shows the request as it is now. */
export function writeTile(element: HTMLElement, { request, index }: Tile): void {
  element.title = request.url;
  // Without this a second call would append the parts again.
  element.replaceChildren();
  // People count from 1: the tile with id 0 shows 1.
  createChild(element, 'div', 'data').textContent = String(index + 1);
  createChild(element, 'div', 'content').append(createPicture(request));
  const details = createChild(element, 'div', 'details');
  for (const line of [nameOf(request), request.domain, sizeOf(request)])
    createChild(details, 'div').textContent = line;
}

function createPicture(request: NetworkRequest): HTMLElement {
  if (request.type !== resourceTypes.Image) return createIcon(request.type);
  const image = createElementWithClass('img', 'image-network-icon-preview');
  // The browser would carry the picture away when somebody turns the scene by it.
  image.draggable = false;
  image.addEventListener('error', () => image.replaceWith(createIcon(resourceTypes.Other)));
  // Until then the image has no source; the end of the request makes the tile stale, and it is
  // written anew.
  if (request.finished) fillImage(image, request);
  return image;
}

const typesWithIcon = new Set([resourceTypes.Document, resourceTypes.Script, resourceTypes.Stylesheet]);

function createIcon(type: ResourceType): HTMLElement {
  const drawn = typesWithIcon.has(type) ? type : resourceTypes.Other;
  return createElementWithClass('div', `network-type-${drawn.name()} icon`);
}

function nameOf({ parsedURL }: NetworkRequest): string {
  const name = parsedURL.lastPathComponent;
  // A name of 20 characters stays whole; one of 21 becomes its first 20 and three dots.
  return name.length > maxNameLength ? `${name.slice(0, maxNameLength)}...` : name;
}

/** Not known before the end, when the tile is written again. */
function sizeOf({ finished, transferSize }: NetworkRequest): string {
  return finished ? bytesToString(transferSize) : '?';
}
