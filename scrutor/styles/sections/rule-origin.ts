/*
 * Builds what a section shows and copies about the origin of its rule: a link or a few words, a
 * line for each media query, and the braces that close those queries. The media lines and their
 * end rely on the same test for what opens a block, so they have to be made from the same queries,
 * or the braces in the copied text do not match. Links come from the linkifier that the caller
 * passes in.
 */
import { CSSLocation } from '../../css/records/css-location.ts';
import type { CSSMedia } from '../../css/records/css-media.ts';
import type { CSSRule } from '../../css/records/css-rule.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Linkifier } from '../../ui/link/linkifier.ts';
import { linkifyResourceAsNode, type ResourceLink } from '../../ui/link/links.ts';
import type { UILocation } from '../../workspace/locations.ts';
import { createClipboardText } from '../rows/clipboard-text.ts';

/** Where a rule comes from: a link to its first matching selector, or a few words, or nothing. */
export function createRuleOrigin(rule: CSSRule | undefined, linkifier: Linkifier): Node | string {
  if (!rule) return '';
  const url = rule.resourceURL();
  if (url) {
    // For `a, b` with matching selectors [1], the link leads to `b`. When none is known to match,
    // it leads to the first.
    const index = rule.matchingSelectors?.[0] ?? 0;
    const location = new CSSLocation(url, rule.lineNumberInSource(index), rule.columnNumberInSource(index));
    // A rule with a URL ends here: if the linkifier gives no link, the origin is empty, and the
    // words below are not tried.
    return linkifier.linkifyCSSLocation(rule.id?.styleSheetId ?? null, location) ?? '';
  }
  if (rule.isUserAgent) return UIString('user agent stylesheet');
  if (rule.isUser) return UIString('user stylesheet');
  return rule.isViaScrutor ? UIString('via scrutor') : '';
}

/** The line above a rule that names one of its media queries. Copied, it opens a block, or is a remark. */
export function createMediaElement(media: CSSMedia, linkifier: Linkifier): HTMLElement {
  const element = createElementWithClass('div', 'media');
  if (media.sourceURL) {
    const link = linkifyMedia(media, linkifier);
    link.preferredPanel = 'sources';
    createChild(element, 'div', 'subtitle').append(link);
  }
  const text = createChild(element, 'span');
  text.textContent = mediaTextOf(media);
  text.title = media.text;
  if (!isBlock(media)) text.before(createClipboardText('/* '));
  element.append(createClipboardText(isBlock(media) ? ' {' : ' */'));
  return element;
}

/** Closes in the copied text what the lines above the rule have opened. */
export function createMediaEnd(media: readonly CSSMedia[]): HTMLElement {
  // Two media rules and a linked sheet give ` } }`, since the sheet has opened nothing.
  return createClipboardText(' }'.repeat(media.filter(isBlock).length));
}

export function showInSources(uiLocation: UILocation | null | undefined): void {
  // Without a location the panel stays as it is.
  if (uiLocation) Velsor.scrutorView.showPanel('sources', panel => panel.showUILocation(uiLocation));
}

function linkifyMedia(media: CSSMedia, linkifier: Linkifier): ResourceLink {
  const { sourceURL } = media;
  const lineNumber = media.lineNumberInSource();
  // Compared with undefined because 0 is a valid line, which a test for truth would drop.
  const location =
    lineNumber !== undefined && new CSSLocation(sourceURL, lineNumber, media.columnNumberInSource());
  const liveLink = location && linkifier.linkifyCSSLocation(media.parentStyleSheetId ?? null, location);
  // Reached both without a line number and when the linkifier has no link to give; the sheet is
  // then linked as a whole.
  return liveLink || linkifyResourceAsNode(sourceURL, undefined, 'subtitle', sourceURL);
}

function isBlock({ source }: CSSMedia): boolean {
  return source === 'mediaRule';
}

function mediaTextOf({ source, text }: CSSMedia): string {
  switch (source) {
    case 'linkedSheet':
    case 'inlineSheet':
      return `media="${text}"`;
    case 'mediaRule':
      return `@media ${text}`;
    case 'importRule':
      return `@import ${text}`;
    // Any other source shows its text without a prefix, and is copied as a remark.
    default:
      return text;
  }
}
