/**
 * The target that a link to a captured address may have: none for addresses that run a script. Every other
 * address comes back as it is, since panels find resources by it.
 */
export function sanitizeHref(href: string | null | undefined): string | undefined {
  // Browsers ignore white space and control characters in a scheme: "java\tscript:" runs as well.
  if (!href || /^(?:java|vb)script:/i.test(href.replace(/[\s\x00-\x1f\x7f-\x9f]/g, ''))) return undefined;
  return href;
}

/** Only web addresses are opened, and the new page gets no handle on this window. */
export function openInNewTab(url: string): void {
  if (isWebAddress(url)) window.open(url, '_blank', 'noopener');
}

export function isWebAddress(url: string): boolean {
  return URL.canParse(url) && ['http:', 'https:'].includes(new URL(url).protocol);
}
