/*
 * Registers the Elements panel under its name, describes its keys for the shortcuts screen and
 * adds a menu item that reveals a node. The key table is built on each access and feeds the help
 * in two sections, one for the tree and one for the Styles pane. The menu works with node ids: a
 * DOM node brings its own, while a remote object has to be pushed to the frontend first to get
 * one.
 */
import { DOMNode } from '../../dom/dom-node.ts';
import type { ElementsPanel } from '../../elements/elements-panel.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { menuTitle } from '../../host/platform.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import type { ContextMenu, ContextMenuProvider } from '../../ui/menu/context-menu.ts';
import { PanelDescriptor, type PanelPiece } from '../panel-descriptor.ts';

/** Offers the way to the Elements panel wherever a node is shown, without building the panel. */
export class ElementsPanelDescriptor extends PanelDescriptor<ElementsPanel> implements ContextMenuProvider {
  constructor(piece: PanelPiece<ElementsPanel>) {
    super('elements', UIString('Elements'), piece);
  }

  /** For the help only: the tree and the Styles pane take their keys themselves. */
  static get ShortcutKeys() {
    const { makeDescriptor: key, Keys, Modifiers } = KeyboardShortcut;
    const { Alt, Shift } = Modifiers;
    // Each entry is a list of alternatives, such as PageUp or Shift+Up for a step of 10. A key may
    // stand under two names, as Up does for NavigateUp and IncrementValue, so the table cannot
    // tell a command from a key alone.
    return {
      NavigateUp: [key(Keys.Up)],
      NavigateDown: [key(Keys.Down)],
      Expand: [key(Keys.Right)],
      Collapse: [key(Keys.Left)],
      EditAttribute: [key(Keys.Enter)],
      HideElement: [key('h')],
      ToggleEditAsHTML: [key(Keys.F2)],
      NextProperty: [key(Keys.Tab)],
      PreviousProperty: [key(Keys.Tab, Shift)],
      IncrementValue: [key(Keys.Up)],
      DecrementValue: [key(Keys.Down)],
      IncrementBy10: [key(Keys.PageUp), key(Keys.Up, Shift)],
      DecrementBy10: [key(Keys.PageDown), key(Keys.Down, Shift)],
      IncrementBy100: [key(Keys.PageUp, Shift)],
      DecrementBy100: [key(Keys.PageDown, Shift)],
      IncrementBy01: [key(Keys.Up, Alt)],
      DecrementBy01: [key(Keys.Down, Alt)],
    };
  }

  override registerShortcuts(): void {
    // Read once, because the getter makes a new table on each access.
    const keys = ElementsPanelDescriptor.ShortcutKeys;
    const tree = Velsor.shortcutsScreen.section(UIString('Elements Panel'));
    tree.addRelatedKeys([...keys.NavigateUp, ...keys.NavigateDown], UIString('Navigate elements'));
    tree.addRelatedKeys([...keys.Expand, ...keys.Collapse], UIString('Expand/collapse'));
    tree.addAlternateKeys(keys.EditAttribute, UIString('Edit attribute'));
    tree.addAlternateKeys(keys.HideElement, UIString('Hide element'));
    tree.addAlternateKeys(keys.ToggleEditAsHTML, UIString('Toggle edit as HTML'));

    const styles = Velsor.shortcutsScreen.section(UIString('Styles Pane'));
    // Tab and Shift+Tab are spread into one flat list, so that both directions share a
    // description.
    styles.addRelatedKeys(
      [...keys.NextProperty, ...keys.PreviousProperty],
      UIString('Next/previous property'),
    );
    styles.addRelatedKeys(keys.IncrementValue, UIString('Increment value'));
    styles.addRelatedKeys(keys.DecrementValue, UIString('Decrement value'));
    // The number is passed apart from the text, so the steps of 10, 100 and 0.1 share one
    // translatable string for each direction.
    styles.addAlternateKeys(keys.IncrementBy10, UIString('Increment by %f', 10));
    styles.addAlternateKeys(keys.DecrementBy10, UIString('Decrement by %f', 10));
    styles.addAlternateKeys(keys.IncrementBy100, UIString('Increment by %f', 100));
    styles.addAlternateKeys(keys.DecrementBy100, UIString('Decrement by %f', 100));
    styles.addAlternateKeys(keys.IncrementBy01, UIString('Increment by %f', 0.1));
    styles.addAlternateKeys(keys.DecrementBy01, UIString('Decrement by %f', 0.1));
  }

  /**
   * Adds at most one item, and none for a target that is neither a node with an id nor a remote
   * node.
   */
  appendApplicableItems(_event: MouseEvent, contextMenu: ContextMenu, target: object): void {
    const title = menuTitle('Reveal in Elements Panel', 'Reveal in Elements panel');
    // Without an id, be it undefined or 0, nothing is inspected.
    const reveal = (nodeId: number | undefined) => nodeId && Velsor.domAgent.inspectElement(nodeId);
    if (target instanceof DOMNode && target.id) contextMenu.appendItem(title, () => reveal(target.id));
    else if (target instanceof RemoteObject && target.subtype === 'node') {
      // The node is pushed when the item is chosen, not when the menu opens, so opening a menu
      // costs no request. `reveal` then receives the id.
      contextMenu.appendItem(title, () => target.pushNodeToFrontend(reveal));
    }
  }
}
