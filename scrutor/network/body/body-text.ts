import type { ContentProvider } from '../content-provider.ts';
import { type Body, encodedBytes } from './body.ts';

/**
 * The text of a body that has been fetched. The phone sends as base64 whatever it does not recognise as text, even
 * if only the charset differs or a single byte is off; that is decoded here. A body with a zero character really is
 * binary, and stays as it came.
 */
export function bodyText(body: Body): string {
  const bytes = encodedBytes(body);
  const text = bytes && decoderFor(body.declaredContentType()).decode(bytes);
  return text === undefined || text.includes('\0') ? (body.content ?? '') : text;
}

/** The body as a provider whose content is `bodyText`. */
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
