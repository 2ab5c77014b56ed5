import type { resourceTypes } from '../resource-type.ts';
import { headerValue, type NameValue } from './name-value.ts';

type TypeName = keyof typeof resourceTypes;

/** By "Sec-Fetch-Dest". */
const destinations = new Map<string, TypeName>([
  ['document', 'Document'],
  ['iframe', 'Document'],
  ['frame', 'Document'],
  ['empty', 'XHR'],
  ['font', 'Font'],
  ['image', 'Image'],
  ['script', 'Script'],
  ['style', 'Stylesheet'],
]);

/** What a request says itself about what it is for; nothing where only the answer can tell. */
export function requestedType(method: string, headers: readonly NameValue[]): TypeName | undefined {
  const destination = headerValue(headers, 'Sec-Fetch-Dest');
  if (destination) return destinations.get(destination);
  const accept = headerValue(headers, 'Accept') ?? '';
  if (accept.startsWith('image/')) return 'Image';
  if (accept.startsWith('text/css')) return 'Stylesheet';
  const isCall =
    accept.includes('json') ||
    // Some apps write their own name here, for pages too.
    headerValue(headers, 'X-Requested-With') === 'XMLHttpRequest' ||
    // A browser that sends a form wants to show a page.
    (/^(POST|PUT|PATCH|DELETE|OPTIONS)$/.test(method) && !accept.includes('text/html'));
  return isCall ? 'XHR' : undefined;
}
