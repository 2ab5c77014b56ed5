import type { Resource } from './page/resource.ts';
import type { NetworkRequest } from './request/network-request.ts';

const textualMimeType =
  /^(text\/.*|application\/(json|xml)|.*\+(json|xml)|application\/(x-)?(java|ecma)script|application\/x-www-form-urlencoded)$/i;

/**
 * Whether the content can be read as text. Calls of apps have no kind of their own, so for them the MIME type
 * decides.
 */
export function hasTextContent({ type, mimeType = '' }: NetworkRequest | Resource): boolean {
  return type.isTextType() || textualMimeType.test(mimeType.split(';', 1)[0].trim());
}
