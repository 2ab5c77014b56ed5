/*
 * Builds a small table that shows an image resource of the page and, on request, its size in
 * pixels, and hands it to a callback. An address without a resource is answered before the
 * function returns. Otherwise the answer comes with the load or error event of a fresh img
 * element, whose source the resource fills in.
 */
import './image-preview.css';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';

/** Of an image element in the page: the picture's own size, and the one at which it is shown there. */
export interface ImageDimensions {
  naturalWidth: number;
  naturalHeight: number;
  offsetWidth: number;
  offsetHeight: number;
}

/** Answers once the picture is loaded; without an element where the page has no such picture. */
export function buildImagePreviewContents(
  imageURL: string,
  showDimensions: boolean,
  userCallback: (preview?: HTMLElement) => void,
  precomputedDimensions?: ImageDimensions,
): void {
  const resource = Velsor.resourceTreeModel.resourceForURL(imageURL);
  if (!resource) {
    userCallback();
    return;
  }
  const image = document.createElement('img');
  image.addEventListener('error', () => userCallback());
  image.addEventListener('load', () => {
    const table = createElementWithClass('table', 'image-preview-container');
    createChild(table.insertRow(), 'td', 'image-container').append(image);
    if (showDimensions) {
      const description = createChild(table.insertRow().insertCell(), 'span', 'description');
      description.textContent = describe(precomputedDimensions ?? ownDimensions(image));
    }
    userCallback(table);
  });
  // Comes last, so that both listeners are in place before the source is set.
  resource.populateImageSource(image);
}

function ownDimensions({ naturalWidth, naturalHeight }: HTMLImageElement): ImageDimensions {
  return { naturalWidth, naturalHeight, offsetWidth: naturalWidth, offsetHeight: naturalHeight };
}

function describe({ naturalWidth, naturalHeight, offsetWidth, offsetHeight }: ImageDimensions): string {
  // Both sides must agree. A natural 4 × 2 shown at 8 × 4 gives "8 × 4 pixels (Natural: 4 × 2
  // pixels)".
  if (offsetWidth === naturalWidth && offsetHeight === naturalHeight) {
    return UIString('%d × %d pixels', offsetWidth, offsetHeight);
  }
  return UIString(
    '%d × %d pixels (Natural: %d × %d pixels)',
    offsetWidth,
    offsetHeight,
    naturalWidth,
    naturalHeight,
  );
}
