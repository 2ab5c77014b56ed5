import { bytesToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ContentProvider } from '../content-provider.ts';
import { type Body, contentSize, encodedBytes } from './body.ts';
import { declaredCharset } from './charset.ts';

/**
 * The text of a body that has been fetched, or nothing when its bytes are no text. The declared type does not count: it
 * often stands for what the server meant to send. Nor does it matter that the phone sends as base64 whatever it does not
 * recognise as text.
 */
export function bodyText(body: Body): string | undefined {
  const bytes = encodedBytes(body);
  const text = bytes ? decoderFor(bytes, body.declaredContentType()).decode(bytes) : (body.content ?? '');
  return isReadable(text) ? text : undefined;
}

/** One odd character is an accident, in the smallest text too. Beyond that they may be so many of all. */
const mostLost = 1 / 10;
const mostControls = 1 / 100;

/** Within so many characters most binary formats have a control character, if only for the length of what follows. */
const headLength = 4;

/** Whether nearly all characters can be read. A text in another charset than it says has lost some, mostly the accents. */
function isReadable(text: string): boolean {
  let lost = 0;
  let controls = 0;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    if (code === 0xfffd) lost++;
    else if (isControl(code)) {
      controls++;
      if (index < headLength) return false;
    }
  }
  const isWithin = (count: number, share: number) => count <= Math.max(1, text.length * share);
  return isWithin(lost, mostLost) && isWithin(controls, mostControls);
}

/** White space, the colours of a terminal, and the end of a record in a stream. */
const controlsOfTexts = new Set([0x09, 0x0a, 0x0c, 0x0d, 0x1b, 0x1e]);

function isControl(code: number): boolean {
  return code < 0x20 ? !controlsOfTexts.has(code) : code >= 0x7f && code < 0xa0;
}

const binary = UIString('This response is binary');

/** Stands in place of the text of a body that has none. */
export function binaryNotice(body: Body): string {
  return `${binary}: ${bytesToString(contentSize(body))}.`;
}

/** Such a notice comes where content is refused, and says all by itself. */
export function isBinaryNotice(refusal: string): boolean {
  return refusal.startsWith(binary);
}

/** The body as a provider whose content is `bodyText`. For one that is no text, the refusal is its `binaryNotice`. */
export function bodyTextProvider(body: Body): ContentProvider {
  return {
    contentURL: () => body.contentURL(),
    contentType: () => body.contentType(),
    requestContent: callback =>
      body.requestContent((content, refusal) => {
        const text = content && bodyText(body);
        if (text === undefined) callback(null, binaryNotice(body));
        else callback(text, refusal);
      }),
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
