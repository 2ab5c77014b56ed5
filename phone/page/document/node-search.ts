import { isSelector, selectAll } from '../styles/selectors.ts';
import { type DocumentNode, dataOf, isElement, type PageNode, subtreeOf } from './markup.ts';

/** The nodes that hold the query in a text, a tag or an attribute, and those that it selects, in document order. */
export function searchNodes(root: DocumentNode, query: string): PageNode[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  const selected = new Set<PageNode>(isSelector(query) ? selectAll(query, root) : []);
  return [...subtreeOf(root)].filter(
    node => selected.has(node) || textsOf(node).some(text => text.toLowerCase().includes(wanted)),
  );
}

function textsOf(node: PageNode): string[] {
  if (!isElement(node)) return [dataOf(node) ?? ''];
  return [`<${node.name}>`, ...Object.entries(node.attribs).map(([name, value]) => `${name}="${value}"`)];
}
