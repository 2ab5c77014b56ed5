import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { populateThumbnail } from '../../../network/body/image-source.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { resourceTypes } from '../../../network/resource-type.ts';

/**
 * How long a row stays in view before its picture is fetched, in milliseconds; longer than the time between two
 * refreshes. While a list rushes by, the phone need not send pictures that nobody sees.
 */
const restBeforeFetch = 600;

/** Whose picture an icon shows, or will. */
const requests = new WeakMap<Element, NetworkRequest>();

/** Lets the icon of an image show the image itself, as soon as it is there. */
export function showPreview(icon: HTMLElement, request: NetworkRequest): void {
  if (requests.get(icon) !== request) {
    requests.delete(icon);
    icon.replaceChildren();
  }
  if (request.type !== resourceTypes.Image || requests.has(icon)) return;
  requests.set(icon, request);
  const isWanted = () => icon.isConnected && requests.get(icon) === request;
  const image = createElementWithClass('img', 'image-network-icon-preview');
  if (request.content) {
    // In place at once: the icon would flash up whenever the rows are drawn anew.
    image.addEventListener('error', () => image.remove());
    icon.replaceChildren(image);
    request.populateImageSource(image);
    return;
  }
  image.addEventListener('load', () => {
    if (isWanted()) icon.replaceChildren(image);
  });
  setTimeout(() => {
    if (isWanted()) populateThumbnail(request, image);
  }, restBeforeFetch);
}
