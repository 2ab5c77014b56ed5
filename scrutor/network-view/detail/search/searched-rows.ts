import type { DataGrid } from '../../../grids/table/data-grid.ts';
import { wholeTextOf } from '../../../ui/text/whole-text.ts';
import type { TreeElement } from '../../../ui/tree/tree-element.ts';
import type { TreeNode } from '../../../ui/tree/tree-node.ts';

/** A part of a tab with a text of its own. It need not be in the page. */
export interface SearchedRow {
  /** As the user reads it. */
  readonly text: string;
  /** The same one each time the rows are listed, if they can come and go. */
  readonly identity?: object;
  /** Opens what the row lies in, and calls back with the element that holds its text, unless it has gone. */
  show(callback: (element: Element) => void): void;
}

/** Cells, titles and paragraphs that can be seen in the element. */
export function* blocksIn(element: Element): Generator<SearchedRow> {
  const hasText = [...element.childNodes].some(
    node => node.nodeType === Node.TEXT_NODE && /\S/.test(node.nodeValue!),
  );
  if (hasText) yield { text: element.textContent, show: callback => callback(element) };
  else for (const child of element.children) if (child.checkVisibility()) yield* blocksIn(child);
}

/** The rows of a tree, also of what is closed. */
export function* treeRows(node: TreeNode): Generator<SearchedRow> {
  for (const row of node.children) {
    yield rowOfTree(row);
    if (row.hasChildren) row.onpopulate();
    yield* treeRows(row);
  }
}

export function rowOfTree(row: TreeElement): SearchedRow {
  return {
    text: wholeTextOf(row.listItemElement!),
    show(callback) {
      row.reveal();
      callback(row.listItemElement!);
    },
  };
}

/** The rows of a table, also of what is closed. */
export function* tableRows({ rootNode }: DataGrid): Generator<SearchedRow> {
  for (let row = rootNode.traverseNextNode(); row; row = row.traverseNextNode()) {
    const node = row;
    yield {
      text: node.textToCopy(),
      identity: node,
      show(callback) {
        node.reveal();
        if (node.element) callback(node.element);
      },
    };
  }
}
