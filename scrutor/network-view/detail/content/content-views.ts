import type { Resource } from '../../../network/page/resource.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { resourceTypes } from '../../../network/resource-type.ts';
import { FontView } from './font-view.ts';
import { ImageView } from './image-view.ts';
import type { ResourceView } from './resource-view.ts';

const textualMimeType =
  /^(text\/.*|application\/(.*\+)?(json|xml)|application\/(x-)?(java|ecma)script|application\/x-www-form-urlencoded)$/i;

/**
 * Whether the content is shown as text. Calls of apps have no kind of their own, so for them the MIME type
 * decides. An SVG that was loaded as an image is a picture.
 */
export function hasTextContent({ type, mimeType = '' }: NetworkRequest | Resource): boolean {
  return type.isTextType() || textualMimeType.test(mimeType.split(';', 1)[0].trim());
}

/** A view for content that is no text; none for kinds that only their own programs can show. */
export function nonSourceViewFor(resource: NetworkRequest | Resource): ResourceView | undefined {
  if (resource.type === resourceTypes.Image) return new ImageView(resource);
  if (resource.type === resourceTypes.Font) return new FontView(resource);
  return undefined;
}
