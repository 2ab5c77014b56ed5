/** What a Content-Type names as its charset, which need not be one. */
export function declaredCharset(contentType = ''): string | undefined {
  return /;\s*charset\s*=\s*["']?([\w.:-]+)/i.exec(contentType)?.[1];
}

/** Whether a text that was sent as this type had the bytes that it has in UTF-8. */
export function isSentAsUTF8(text: string, contentType: string | undefined): boolean {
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
