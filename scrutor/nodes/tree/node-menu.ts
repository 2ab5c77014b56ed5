/*
 * Fills the context menu of a row according to what was clicked: text, a pseudo element, a tag or
 * a comment. populate() picks the case and the helpers append their groups in display order.
 * Nothing happens to the node until an item is chosen; then the row's editor, the node itself, the
 * page or the console takes over. The two optional callbacks let the tree's owner add items and
 * force pseudo classes.
 */
import type { DOMNode } from '../../dom/dom-node.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { menuTitle } from '../../host/platform.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { cssPath, xPath } from '../node-paths.ts';
import type { ElementsTreeElement } from './elements-tree-element.ts';
import { scrollIntoViewInPage } from './page-actions.ts';
import { PseudoStateDecorator } from './title/decoration.ts';
import { attributeNameAt, isInText } from './title/markup.ts';

/** Adds the owner's items to the menu of an element. */
export type ContextMenuCallback = (contextMenu: ContextMenu, node: DOMNode) => void;
/** The pseudo class comes without its colon. */
export type SetPseudoClassCallback = (nodeId: number, pseudoClass: string, enable: boolean) => void;

const textTypes: number[] = [Node.TEXT_NODE, Node.CDATA_SECTION_NODE];
const forceablePseudoClasses = ['active', 'hover', 'focus', 'visited'];

/** What a right click offers for each part of a row. */
export class NodeMenu {
  constructor(
    private readonly _contextMenuCallback: ContextMenuCallback | undefined,
    private readonly _setPseudoClassCallback: SetPseudoClassCallback | undefined,
  ) {}

  populate(menu: ContextMenu, clickedRow: ElementsTreeElement, clicked: Element): void {
    const { node } = clickedRow;
    // A closing tag stands for its opening row.
    const row = clickedRow.treeOutline?.getCachedTreeElement(node) ?? clickedRow;
    menu.appendApplicableItems(clicked);
    menu.appendSeparator();
    // The order of the cases matters. An element can show its only text in its own row, so a click
    // on that text must be caught before the element case; the node items below then still act on
    // the element. A node that fits no case, such as a doctype, keeps only the applicable items
    // from above.
    if (isInText(clicked) || textTypes.includes(node.nodeType())) {
      menu.appendItem(menuTitle('Edit Text', 'Edit text'), () => row.editor.editText());
      appendNodeItems(menu, row);
    } else if (node.pseudoType()) {
      appendScrollItem(menu, node);
    } else if (node.nodeType() === Node.ELEMENT_NODE) {
      this._appendTagItems(menu, row, clicked);
    } else if (node.nodeType() === Node.COMMENT_NODE) {
      appendNodeItems(menu, row);
    }
  }

  private _appendTagItems(menu: ContextMenu, row: ElementsTreeElement, clicked: Element): void {
    menu.appendItem(menuTitle('Add Attribute', 'Add attribute'), () => row.editor.addAttribute());
    if (attributeNameAt(clicked) !== undefined) {
      // The clicked element is passed on because the editor needs to know which part of the row to
      // open.
      menu.appendItem(menuTitle('Edit Attribute', 'Edit attribute'), () => row.editor.editPartAt(clicked));
    }
    menu.appendSeparator();
    this._appendForcedStateItems(menu, row.node);
    appendNodeItems(menu, row);
    this._contextMenuCallback?.(menu, row.node);
    appendScrollItem(menu, row.node);
  }

  /**
   * Without a callback nobody could apply the state, so neither the submenu nor its separator
   * appears.
   */
  private _appendForcedStateItems(menu: ContextMenu, node: DOMNode): void {
    const setPseudoClass = this._setPseudoClassCallback;
    if (!setPseudoClass) return;
    const subMenu = menu.appendSubMenuItem(menuTitle('Force Element State', 'Force element state'));
    for (const name of forceablePseudoClasses) {
      // Read once, while the menu is built, and used for both the check mark and the action. If
      // the property includes "hover", then ":hover" is checked and choosing it calls the callback
      // with "hover" and false.
      const isForced = Boolean(node.getUserProperty(PseudoStateDecorator.PropertyName)?.includes(name));
      subMenu.appendCheckboxItem(`:${name}`, () => setPseudoClass(node.id, name, !isForced), isForced);
    }
    menu.appendSeparator();
  }
}

/**
 * Shared by text, elements and comments; a CSS path can only address an element, so the others get
 * just the XPath. Editing and deleting go through the row, copying through the node.
 */
function appendNodeItems(menu: ContextMenu, row: ElementsTreeElement): void {
  const { node } = row;
  menu.appendItem(UIString('Edit as HTML'), () => row.editor.editAsHTML());
  menu.appendItem(UIString('Copy as HTML'), () => node.copyNode());
  if (node.nodeType() === Node.ELEMENT_NODE) {
    menu.appendItem(menuTitle('Copy CSS Path', 'Copy CSS path'), () =>
      ScrutorFrontendHost.copyText(cssPath(node, true)),
    );
  }
  menu.appendItem(UIString('Copy XPath'), () => ScrutorFrontendHost.copyText(xPath(node, true)));
  menu.appendItem(menuTitle('Delete Node', 'Delete node'), () => row.remove());
  menu.appendItem(menuTitle('Inspect DOM Properties', 'Inspect DOM properties'), () => showInConsole(node));
}

function appendScrollItem(menu: ContextMenu, node: DOMNode): void {
  menu.appendSeparator();
  menu.appendItem(menuTitle('Scroll into View', 'Scroll into view'), () => scrollIntoViewInPage(node));
}

/**
 * The answer comes through a callback, and the console opens only then. If the node could not be
 * resolved, nothing is logged and the console stays as it was. The "dir" type asks for a listing
 * of properties, as console.dir does, instead of markup.
 */
function showInConsole(node: DOMNode): void {
  RemoteObject.resolveNode(node, 'console', object => {
    if (!object) return;
    Velsor.console.addMessage(ConsoleMessage.create('console-api', 'log', '', 'dir', '', 0, 0, 1, [object]));
    Velsor.showConsole();
  });
}
