import { trimMiddle } from '../../foundation/text/text.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { sanitizeHref } from '../../host/links.ts';
import { formatLinkText, resourceForURL } from '../../network/page/url-display.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { setWholeText } from '../text/whole-text.ts';
import { urlsInText } from './urls-in-text.ts';

/** What a link says to those who follow it. Line and column count from 0. */
export interface ResourceLink extends HTMLAnchorElement {
  lineNumber?: number;
  columnNumber?: number;
  /** The panel that should show the link first. */
  preferredPanel?: string;
  requestId?: string;
  /** Follow on a single click only. */
  preventFollowOnDoubleClick?: boolean;
  /** The file to which line and column refer, where the address alone does not tell. */
  uiSourceCode?: UISourceCode;
}

export type CustomLinkifier = (
  title: string,
  url: string,
  lineNumber?: number,
  columnNumber?: number,
) => Node;

/** Longer addresses are cut in the middle, where they say least. */
export const maxLengthForDisplayedURLs = 150;

export function linkifyStringAsFragmentWithCustomLinkifier(
  text: string,
  linkifier: CustomLinkifier,
): DocumentFragment {
  const fragment = document.createDocumentFragment();
  let end = 0;
  const found = urlsInText(text, url => !isExternalURL(url));
  for (const { start, title, url, lineNumber, columnNumber } of found) {
    fragment.append(text.slice(end, start), linkifier(title, url, lineNumber, columnNumber));
    end = start + title.length;
  }
  if (end < text.length) fragment.append(text.slice(end));
  return fragment;
}

/** Addresses that were captured, that the inspected page has loaded or that are a file open inside the tools. */
export function isExternalURL(url: string): boolean {
  const { networkLog, workspace } = Velsor;
  return !resourceForURL(url) && !workspace?.uiSourceCodeForURL(url) && !networkLog?.requestForURL(url);
}

export function linkifyStringAsFragment(text: string): DocumentFragment {
  return linkifyStringAsFragmentWithCustomLinkifier(text, (title, url, lineNumber, columnNumber) => {
    const link = linkifyURLAsNode(url, title, undefined, isExternalURL(url));
    if (lineNumber !== undefined) {
      link.lineNumber = lineNumber;
      link.preferredPanel = 'sources';
      if (columnNumber !== undefined) link.columnNumber = columnNumber;
    }
    return link;
  });
}

/** Text and tooltip are the address unless they are given; an empty tooltip means none. */
export function linkifyURLAsNode(
  url: string,
  linkText?: string,
  classes?: string,
  isExternal?: boolean,
  tooltipText?: string,
): ResourceLink {
  const link: ResourceLink = document.createElement('a');
  const href = sanitizeHref(url);
  if (href) link.setAttribute('href', href);
  const kind = isExternal ? 'gravik-html-external-link' : 'gravik-html-resource-link';
  link.className = classes ? `${classes} ${kind}` : kind;
  if (tooltipText !== '') link.title = tooltipText ?? url;
  link.textContent = trimMiddle(linkText || url, maxLengthForDisplayedURLs);
  setWholeText(link, linkText || url);
  // For any other scheme the browser would start whatever program is registered for it.
  if (isExternal && /^https?:/i.test(url)) {
    link.target = '_blank';
    link.rel = 'noopener';
  }
  return link;
}

/** A link to a line, which counts from 0, or to the whole resource. Unless it is given, the tooltip has the same place. */
export function linkifyResourceAsNode(
  url: string,
  lineNumber?: number,
  classes?: string,
  tooltipText = lineNumber === undefined ? url : `${url}:${lineNumber + 1}`,
): ResourceLink {
  const link = linkifyURLAsNode(url, formatLinkText(url, lineNumber), classes, false, tooltipText);
  if (lineNumber !== undefined) link.lineNumber = lineNumber;
  return link;
}

export function linkifyRequestAsNode(request: NetworkRequest): ResourceLink {
  const link = linkifyURLAsNode(request.url);
  link.preferredPanel = 'network';
  link.requestId = request.requestId;
  return link;
}
