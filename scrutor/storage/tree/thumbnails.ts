import { createElementWithClass } from '../../foundation/page/elements.ts';
import { smallPicture } from '../../network/body/small-picture.ts';
import type { Resource } from '../../network/page/resource.ts';

const waiting = new WeakMap<Element, () => void>();

const observer = new IntersectionObserver(entries => {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue;
    observer.unobserve(target);
    waiting.get(target)?.();
    waiting.delete(target);
  }
});

/**
 * Puts the picture into the icon once its row comes into view. Rows exist also inside closed folders, and a page
 * may have thousands of pictures. One that cannot be shown leaves the icon as it is.
 */
export function showThumbnailInView(icon: HTMLElement, resource: Resource): void {
  const row = icon.parentElement!;
  waiting.set(row, () => {
    const image = createElementWithClass('img', 'image-resource-icon-preview');
    image.draggable = false;
    image.addEventListener('load', () => icon.replaceChildren(image));
    smallPicture(resource.request ?? resource).ask((_refusal, address) => {
      if (address) image.src = address;
    });
  });
  observer.observe(row);
}
