import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { smallPicture } from '../../../network/body/small-picture.ts';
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
  // The row is written again when the exchange has ended.
  if (request.type !== resourceTypes.Image || !request.finished || requests.has(icon)) return;
  requests.set(icon, request);
  const { answer } = smallPicture(request);
  // In place at once: the icon would flash up whenever the rows are drawn anew.
  if (answer !== undefined) putPicture(icon, answer);
  else setTimeout(awaitPicture, request.content ? 0 : restBeforeFetch, new WeakRef(icon), request);
}

/** The phone may take long to answer, or never do so. The row that was in view then is not kept for it. */
function awaitPicture(place: WeakRef<HTMLElement>, request: NetworkRequest): void {
  const wantedIcon = () => {
    const icon = place.deref();
    return icon?.isConnected && requests.get(icon) === request ? icon : undefined;
  };
  if (!wantedIcon()) return;
  smallPicture(request).ask((_refusal, address) => {
    const icon = wantedIcon();
    if (icon) putPicture(icon, address);
  });
}

function putPicture(icon: HTMLElement, address?: string): void {
  if (!address) return;
  const image = createElementWithClass('img', 'image-network-icon-preview');
  image.addEventListener('error', () => image.remove());
  image.src = address;
  icon.replaceChildren(image);
}
