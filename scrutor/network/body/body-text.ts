import type { ContentProvider } from '../content-provider.ts';
import { type Body, encodedBytes } from './body.ts';
import { declaredCharset } from './charset.ts';

/**
 * The text of a body that has been fetched. The phone sends as base64 whatever it does not recognise as text, even
 * if only the charset differs or a single byte is off; that is decoded here. A body with a zero character really is
 * binary, and stays as it came.
 */
export function bodyText(body: Body): string {
  const bytes = encodedBytes(body);
  const text = bytes && decoderFor(bytes, body.declaredContentType()).decode(bytes);
  return text === undefined || text.includes('\0') ? (body.content ?? '') : text;
}

/** The body as a provider whose content is `bodyText`. */
export function bodyTextProvider(body: Body): ContentProvider {
  return {
    contentURL: () => body.contentURL(),
    contentType: () => body.contentType(),
    requestContent: callback =>
      body.requestContent((content, refusal) => callback(content && bodyText(body), refusal)),
    searchInContent: (...query) => body.searchInContent(...query),
  };
}

/** What names the charset, the strongest first, as in a browser. One that the browser does not know is no answer. */
function decoderFor(bytes: Uint8Array, contentType: string | undefined): TextDecoder {
  for (const charset of [charsetOfMark(bytes), declaredCharset(contentType), charsetInText(bytes)]) {
    try {
      if (charset) return new TextDecoder(charset);
    } catch {
      // The next one may be known.
    }
  }
  return new TextDecoder();
}

/** By the byte order mark that the text begins with, if it does. */
function charsetOfMark([first, second, third]: Uint8Array): string | undefined {
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  return first === 0xef && second === 0xbb && third === 0xbf ? 'utf-8' : undefined;
}

/** As far as a browser looks for a charset in a text, in bytes. */
const searchedBytes = 1024;

/** What an old page, a style sheet or an XML file says about itself. */
function charsetInText(bytes: Uint8Array): string | undefined {
  const start = new TextDecoder('latin1')
    .decode(bytes.subarray(0, searchedBytes))
    .replace(/<!--.*?-->/gs, '');
  const declaration =
    /^@charset "([\w.:-]+)"|^<\?xml[^>]*\sencoding\s*=\s*["']([\w.:-]+)|<meta[^>]*[\s;"']charset\s*=\s*["']?([\w.:-]+)/i;
  const charset = declaration.exec(start)?.slice(1).find(Boolean);
  // It could be read byte by byte, so that it is none of these.
  return charset?.toLowerCase().startsWith('utf-16') ? undefined : charset;
}
