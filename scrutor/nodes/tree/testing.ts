import { onTestFinished } from 'vitest';
import { startDOMModel, TestPage } from '../../dom/testing.ts';
import { createChild } from '../../foundation/page/elements.ts';
import type { TreeElement } from '../../ui/tree/tree-element.ts';
import type { ElementsTreeElement } from './elements-tree-element.ts';
import { ElementsTreeOutline } from './elements-tree-outline.ts';
import type { ContextMenuCallback, SetPseudoClassCallback } from './node-menu.ts';

interface TreeOptions {
  /** How many levels of the document are loaded at first. */
  depth?: number;
  type?: DOMParserSupportedType;
  contextMenuCallback?: ContextMenuCallback;
  setPseudoClassCallback?: SetPseudoClassCallback;
}

/** A visible tree of the markup that follows the page, in a box that scrolls, as the Elements panel has it. */
export function openTree(markup: string, options: TreeOptions = {}) {
  const backend = startDOMModel();
  const page = new TestPage(backend, markup, options.type);
  const tree = new ElementsTreeOutline(
    true,
    true,
    options.contextMenuCallback,
    options.setPseudoClassCallback,
  );
  const scroller = createChild(document.body, 'div');
  scroller.style.cssText = 'width: 700px; height: 400px; overflow: auto';
  scroller.append(tree.element);
  const updater = tree.wireToDomAgent();
  tree.setVisible(true);
  page.load(options.depth);
  onTestFinished(() => {
    updater.dispose();
    tree.removeChildren();
    scroller.remove();
  });

  type Target = Parameters<TestPage['node']>[0];
  const row = (target: Target): ElementsTreeElement => {
    const found = tree.createTreeElementFor(page.node(target))!;
    found.reveal();
    return found;
  };
  return {
    backend,
    page,
    tree,
    updater,
    row,
    /** Selected, with the focus in the tree. */
    select(target: Target): ElementsTreeElement {
      tree.selectDOMNode(page.node(target));
      tree.element.focus();
      return row(target);
    },
    /** Opens the row and reads what is below it. */
    listed(target: Target): string[] {
      row(target).expand();
      return row(target).children.map(textOf);
    },
  };
}

/** What the row reads, without the places where it may wrap. */
export function textOf(row: TreeElement): string {
  return row.listItemElement!.textContent.replaceAll('\u200b', '');
}

export function partOf(row: TreeElement, selector: string): HTMLElement {
  return row.listItemElement!.querySelector(selector)!;
}
