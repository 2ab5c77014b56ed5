/*
 * Picks the view by the resource's type and builds a new one on each call. Callers must be ready
 * for undefined, which stands for every type but images and fonts.
 */
import type { Resource } from '../../network/page/resource.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { FontView } from './font-view.ts';
import { ImageView } from './image-view.ts';
import type { ResourceView } from './resource-view.ts';

/** A view for a picture or a font; none for other kinds. */
export function nonSourceViewFor(resource: NetworkRequest | Resource): ResourceView | undefined {
  if (resource.type === resourceTypes.Image) return new ImageView(resource);
  if (resource.type === resourceTypes.Font) return new FontView(resource);
  return undefined;
}
