import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import { trimURL } from '../../foundation/text/text.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Resource } from './resource.ts';

/** The resource of the inspected page with exactly this address. */
export function resourceForURL(url: string): Resource | undefined {
  return Velsor.resourceTreeModel?.resourceForURL(url);
}

/** Visits the inspected page's resources until the callback returns true. */
export function forAllResources(callback: (resource: Resource) => unknown): void {
  Velsor.resourceTreeModel?.forAllResources(callback);
}

/** A short name: relative to the inspected page where the address lies beside it, else without the scheme. */
export function displayNameForURL(url: string): string {
  if (!url) return '';
  const resource = resourceForURL(url);
  if (resource) return resource.displayName;
  const uiSourceCode = Velsor.workspace?.uiSourceCodeForURL(url);
  if (uiSourceCode) return uiSourceCode.displayName();
  const { inspectedPageURL } = Velsor;
  if (!inspectedPageURL) return trimURL(url);
  const page = asParsedURL(inspectedPageURL);
  if (!page) return url;
  const { host, lastPathComponent } = page;
  const base = lastPathComponent && inspectedPageURL.split(lastPathComponent, 1)[0];
  if (base && base + lastPathComponent === inspectedPageURL && url !== base && url.startsWith(base)) {
    return url.slice(base.length);
  }
  const name = trimURL(url, host);
  return name === '/' ? `${host}/` : name;
}

/** How a place in a resource is written; the line counts from 0 and is shown from 1. */
export function formatLinkText(url: string, lineNumber?: number): string {
  const name = url ? displayNameForURL(url) : '(program)';
  return lineNumber === undefined ? name : `${name}:${lineNumber + 1}`;
}
