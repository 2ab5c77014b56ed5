import type { ContentProvider } from '../../../network/content-provider.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';

/** Throws when the text is no base64. */
export function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  const characters = atob(base64);
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index);
  return bytes;
}

/**
 * A body that has been fetched, for reading. The phone sends as base64 what it does not take for text, be it for
 * one stray byte. What holds a zero byte is none indeed, and stays as it came.
 */
export function bodyText({ content, contentEncoded }: NetworkRequest): string {
  if (!content || !contentEncoded) return content ?? '';
  try {
    const bytes = bytesOf(content);
    return bytes.includes(0) ? content : new TextDecoder().decode(bytes);
  } catch {
    return content;
  }
}

/** The request, with that text as its content. */
export function bodyTextProvider(request: NetworkRequest): ContentProvider {
  return {
    contentURL: () => request.contentURL(),
    contentType: () => request.contentType(),
    requestContent: callback => request.requestContent(() => callback(bodyText(request))),
    searchInContent: (...query) => request.searchInContent(...query),
  };
}
