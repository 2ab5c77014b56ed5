/** What a Content-Type names as its charset, which need not be one. */
export function declaredCharset(contentType = ''): string | undefined {
  return /;\s*charset\s*=\s*["']?([\w.:-]+)/i.exec(contentType)?.[1];
}

/**
 * Whether a text that was sent as this type, with so many bytes, had those that it has in UTF-8. U+FFFD mostly stands for
 * what was no text, as of a picture, and is believed only when the size is right. That may be unknown.
 */
export function isSentAsUTF8(text: string, contentType: string | undefined, size: number): boolean {
  if (text.includes('\ufffd') && new TextEncoder().encode(text).length !== size) return false;
  const charset = declaredCharset(contentType);
  if (!charset) return true;
  const bytes = new TextEncoder().encode(text);
  try {
    return new TextDecoder(charset, { ignoreBOM: true }).decode(bytes) === text.toWellFormed();
  } catch {
    // Nearly every charset has the plain letters in common, each in one byte.
    return bytes.length === text.length;
  }
}
