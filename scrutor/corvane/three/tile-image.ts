import { longestFetch } from '../../network/body/body.ts';
import { smallPicture } from '../../network/body/small-picture.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';

/** Bodies on their way at a time. The line to the phone also carries the traffic. */
const maxFetches = 6;

const waiting: (() => void)[] = [];
let fetchCount = 0;

/** Shows the picture of a finished request, when its turn has come. Without one the image fires "error". */
export function fillImage(image: HTMLImageElement, request: NetworkRequest): void {
  const picture = smallPicture(request);
  const fill = (address = '') => {
    image.src = address;
  };
  if (picture.answer !== undefined || request.content !== undefined) {
    picture.ask((_refusal, address) => fill(address));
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
    picture.ask((_refusal, address) => {
      fill(address);
      goOn();
    });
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
