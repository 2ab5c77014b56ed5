import type { DOMNode } from '../../../dom/dom-node.ts';
import { createChild } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { withLineFeeds } from '../../../foundation/text/text.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { EditingConfig, type EditingSession, startEditing } from '../../../ui/input/editing.ts';
import { keepKeysForNextField } from '../../../ui/input/type-ahead.ts';
import { isUserTyping } from '../../../ui/input/typing.ts';
import { isUserActing } from '../../../ui/input/user-input.ts';
import type { ElementsTreeElement } from '../elements-tree-element.ts';
import type { ElementsTreeOutline } from '../elements-tree-outline.ts';
import { markupWithEntities } from '../title/entities.ts';

/**
 * What was typed and is not known to have reached the page, since that has refused it or owes the answer, or since the
 * element has gone; by the markup that it began from. The next edit that begins from the same goes on with it.
 */
const unsentMarkup = new Map<string, string>();

/** "Edit as HTML": an editor with the whole markup of a node takes the place of its rows. */
export class HTMLEditor {
  private _session: EditingSession | undefined;
  private _originalMarkup = '';

  constructor(private readonly _row: ElementsTreeElement) {}

  get isOpen(): boolean {
    return Boolean(this._session);
  }

  /** For a row that goes. The user has not closed the editor, and gets the text back. */
  cancel(): void {
    this._session?.interrupt();
  }

  /** The editor comes with the markup, unless the user has turned to something else by then. */
  open(): void {
    const row = this._row;
    const { node } = row;
    if (node.pseudoType()) return;
    const selected = row.treeOutline?.selectedDOMNode();
    // Nobody types into markup that they have not seen, but Backspace would delete the node.
    const dropKeptKeys = keepKeysForNextField();
    node.getOuterHTML((_error, html) => {
      dropKeptKeys();
      const outline = row.treeOutline;
      if (row.isBeingEdited || !outline?.isVisible) return;
      if (outline.selectedDOMNode() !== selected || isUserTyping()) return;
      if (html !== undefined) this._show(outline, editableMarkup(node, html));
      // Once the connection is lost, what was typed can at least be copied.
      else if (unsentMarkup.has(this._originalMarkup)) this._show(outline, this._originalMarkup);
    });
  }

  private _show(outline: ElementsTreeOutline, markup: string): void {
    const item = this._row.listItemElement!;
    const element = createChild(item, 'div', 'source-code elements-tree-editor');
    item.classList.add('editing-as-html');
    item.draggable = false;

    // A press on the scroll bar would take the focus, and so end the edit.
    const scroller = outline.element.parentElement;
    const keepFocus = (event: MouseEvent) => {
      if (event.target === scroller) consume(event, true);
    };
    scroller?.addEventListener('mousedown', keepFocus);

    const panel = element.closest('.panel') ?? outline.element;
    /** The panel's find bar, the drawer and other panels are looked at beside the edit. */
    const endsAt = (focused: Element) =>
      focused !== panel &&
      panel.contains(focused) &&
      !element.contains(focused) &&
      !focused.closest('.toolbar-search');

    const close = () => {
      this._session = outline._multilineEditing = undefined;
      scroller?.removeEventListener('mousedown', keepFocus);
      item.classList.remove('editing-as-html');
      item.draggable = true;
      if (isUserActing() && !endsAt(document.activeElement!)) outline.element.focus({ preventScroll: true });
      // A new title is all that the row holds.
      this._row.updateTitle();
      if (this._row.treeOutline) this._row.reveal();
    };
    const config = new EditingConfig((_element, newText) => {
      if (newText !== markup) this._replaceNode(outline, newText, markup);
      close();
    }, close);
    config.endsAt = endsAt;
    this._originalMarkup = markup;
    config.begunText = unsentMarkup.get(markup);
    config.unsentHandler = text => unsentMarkup.set(markup, text);
    unsentMarkup.delete(markup);
    config.setMultilineOptions(markup, 'text/html', 'velsor-html', settings.domWordWrap.get(), true);
    this._session = outline._multilineEditing = startEditing(element, config);
    if (outline._visibleWidth) this._session?.setWidth(outline._visibleWidth);
  }

  private _replaceNode(outline: ElementsTreeOutline, markup: string, originalMarkup: string): void {
    const edited = this._row.beforeEdit();
    unsentMarkup.set(originalMarkup, markup);
    edited.node.setOuterHTML(markup, error => {
      if (error) {
        Velsor.showErrorMessage(error);
        outline._successors.giveUp(edited);
        return;
      }
      if (unsentMarkup.get(originalMarkup) === markup) unsentMarkup.delete(originalMarkup);
      outline._successors.selectRewritten(edited);
    });
  }
}

/** As the editor gives it back. */
function editableMarkup(node: DOMNode, html: string): string {
  // XML knows none of the entities' names.
  const markup = node.isXMLNode() ? html : markupWithEntities(html, node.parentNode?.nodeName());
  return withLineFeeds(markup);
}
