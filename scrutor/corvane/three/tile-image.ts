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
  waiting.push(() =>
    populateThumbnail(request, image, () => {
      fetchCount--;
      fetchNext();
    }),
  );
  fetchNext();
}

function fetchNext(): void {
  if (fetchCount === maxFetches) return;
  const fetch = waiting.shift();
  if (!fetch) return;
  fetchCount++;
  fetch();
}
