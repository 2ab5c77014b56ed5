/** In characters. Longer ones would only slow the page down; previews use the live address instead. */
const maxContentLength = 1024 * 1024;

/** An address that holds the content itself; nothing when there is no content or too much of it. */
export function contentAsDataURL(
  content: string | null | undefined,
  mimeType = '',
  contentEncoded = false,
): string | undefined {
  if (content === null || content === undefined || content.length > maxContentLength) return undefined;
  if (contentEncoded) return `data:${mimeType};base64,${content}`;
  // The text was decoded on its way here, so what the server said about its charset no longer holds.
  const type = mimeType.replace(/\s*;\s*charset=[^;]*/i, '');
  return `data:${type};charset=utf-8,${encodeURIComponent(content.toWellFormed())}`;
}
