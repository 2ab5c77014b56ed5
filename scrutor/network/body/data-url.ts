/** In characters. Longer ones would only slow the page down. */
const maxContentLength = 1024 * 1024;

/** An address that holds the content itself; nothing when there is no content or too much of it. */
export function contentAsDataURL(
  content: string | null | undefined,
  mimeType?: string,
  contentEncoded = false,
): string | undefined {
  if (content === null || content === undefined || content.length > maxContentLength) return undefined;
  return dataURLOf(content, mimeType, contentEncoded);
}

/** Of any length. */
export function dataURLOf(content: string, mimeType = '', contentEncoded = false): string {
  if (contentEncoded) return `data:${mimeType};base64,${content}`;
  return `data:${utf8MimeType(mimeType)},${encodeURIComponent(content.toWellFormed())}`;
}

/** A text was decoded on its way here, so what the server said about its charset no longer holds. */
export function utf8MimeType(mimeType = ''): string {
  return `${mimeType.replace(/;\s*charset=[^;]*/i, '').trimEnd()};charset=utf-8`;
}
