import type { ContentProvider } from '../content-provider.ts';
import { type Body, encodedBytes } from './body.ts';

/**
 * A body that has been fetched, for reading. The phone sends as base64 what it does not take for text, be it for
 * another charset or one stray byte. What holds a zero character is none indeed, and stays as it came.
 */
export function bodyText(body: Body): string {
  const bytes = encodedBytes(body);
  const text = bytes && decoderFor(body.declaredContentType()).decode(bytes);
  return text === undefined || text.includes('\0') ? (body.content ?? '') : text;
}

/** The body, with that text as its content. */
export function bodyTextProvider(body: Body): ContentProvider {
  return {
    contentURL: () => body.contentURL(),
    contentType: () => body.contentType(),
    requestContent: callback => body.requestContent(content => callback(content && bodyText(body))),
    searchInContent: (...query) => body.searchInContent(...query),
  };
}

/** For UTF-8 unless the type names a charset that the browser knows. */
function decoderFor(contentType = ''): TextDecoder {
  try {
    return new TextDecoder(/;\s*charset\s*=\s*["']?([\w.:-]+)/i.exec(contentType)?.[1]);
  } catch {
    return new TextDecoder();
  }
}
