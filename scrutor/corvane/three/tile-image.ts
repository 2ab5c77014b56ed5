import { longestFetch } from '../../network/body/body.ts';
import { populateThumbnail } from '../../network/body/image-source.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';

/** Bodies on their way at a time. The line to the phone also carries the traffic. */
const maxFetches = 6;

const waiting: (() => void)[] = [];
let fetchCount = 0;

/** Shows the body of a finished request, when its turn has come. */
export function fillImage(image: HTMLImageElement, request: NetworkRequest): void {
  if (request.content !== undefined) {
    request.populateImageSource(image);
    return;
  }
  waiting.push(() => {
    let isOver = false;
    const goOn = () => {
      if (isOver) return;
      isOver = true;
      clearTimeout(timer);
      fetchCount--;
      fetchNext();
    };
    // A body that never comes holds up no other.
    const timer = setTimeout(goOn, longestFetch(request.bodySize));
    populateThumbnail(request, image, goOn);
  });
  fetchNext();
}

function fetchNext(): void {
  if (fetchCount === maxFetches) return;
  const fetch = waiting.shift();
  if (!fetch) return;
  fetchCount++;
  fetch();
}
