import type { DOMNode } from '../../../dom/dom-node.ts';
import { longestWait } from '../../../foundation/edit-queue.ts';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { isComposing } from '../../../foundation/page/keys.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import {
  EditingConfig,
  type EditingSession,
  isBeingEdited,
  type MoveDirection,
  startEditing,
} from '../../../ui/input/editing.ts';
import { keepKeysForNextField } from '../../../ui/input/type-ahead.ts';
import { handleElementValueModifications } from '../../../ui/input/value-stepping.ts';
import type { ElementsTreeElement } from '../elements-tree-element.ts';
import { inlineTextOf } from '../listed-children.ts';
import { attributeValueAsMarkup } from '../title/entities.ts';
import { attributeNameAt, isInText } from '../title/markup.ts';
import { HTMLEditor } from './html-editor.ts';

type Commit = (newText: string, oldText: string, direction: MoveDirection) => void;

/** A document cannot do without these. */
const EditTagBlacklist = new Set(['html', 'head', 'body']);

/** The name of the slot for a new attribute. It names none, so the backend adds what is typed there. */
const blankName = ' ';

/**
 * Edits the node of one row in place, one part at a time. Tab walks from the tag name through the attributes to a
 * blank slot, and from there back to the name.
 *
 * Each edit starts on a title drawn for it, so that neither a search nor a change still to be shown gets into the
 * field.
 */
export class NodeEditor {
  private _field: EditingSession | undefined;
  private readonly _htmlEditor: HTMLEditor;

  constructor(private readonly _row: ElementsTreeElement) {
    this._htmlEditor = new HTMLEditor(_row);
  }

  get isOpen(): boolean {
    return Boolean(this._field) || this._htmlEditor.isOpen;
  }

  cancel(): void {
    this._field?.cancel();
    this._htmlEditor.cancel();
  }

  /** The first attribute or a new one; of a text node, the text. */
  editFirstPart(): void {
    const { node } = this._row;
    if (node.nodeType() === Node.TEXT_NODE) this.editText();
    else if (node.nodeType() === Node.ELEMENT_NODE) this._editAttributeAt(0);
  }

  /** Takes an element of the row's title, or of a title that it has had. */
  editPartAt(clicked: Element): void {
    const type = this._row.node.nodeType();
    if (type !== Node.ELEMENT_NODE && type !== Node.TEXT_NODE) return;
    const attributeName = attributeNameAt(clicked);
    if (isInText(clicked)) this.editText();
    else if (attributeName !== undefined) {
      this._editAttribute(attributeName, Boolean(clicked.closest('.gravik-html-attribute-value')));
    } else if (clicked.closest('.gravik-html-tag-name')) this._editTagName();
  }

  editAsHTML(): void {
    this._htmlEditor.open();
  }

  editText(): void {
    const row = this._row;
    const textNode = row.node.nodeType() === Node.ELEMENT_NODE ? inlineTextOf(row.node) : row.node;
    const element = textNode && this._freshPart('.gravik-html-text-node:not(.bogus)');
    if (!element) return;
    element.textContent = textNode.nodeValue();
    this._openField(element, element, (newText, oldText) => {
      if (newText === oldText) {
        row.updateTitle();
        return;
      }
      textNode.setNodeValue(newText, error => {
        if (error) Velsor.showErrorMessage(error);
        row.treeOutline?._updateModifiedNodes();
        row.updateTitle();
      });
    });
  }

  // Attributes

  addAttribute(): void {
    const tag = this._freshPart('.gravik-html-tag');
    if (!tag) return;
    const slot = createElementWithClass('span', 'gravik-html-attribute new-attribute');
    tag.lastChild!.before(slot);
    this._openAttribute(slot, blankName, '', false);
  }

  /** Past the last one comes a new one. */
  private _editAttributeAt(index: number): void {
    const attribute = this._row.node.attributes()[index];
    if (attribute) this._editAttribute(attribute.name, true);
    else this.addAttribute();
  }

  private _editAttribute(name: string, selectValue: boolean): void {
    const value = this._row.node.getAttribute(name);
    if (value === undefined) return;
    const attributes = this._freshPart('.gravik-html-tag')?.children ?? [];
    const element = [...attributes].find(child => attributeNameAt(child) === name);
    if (element instanceof HTMLElement) this._openAttribute(element, name, value, selectValue);
  }

  /** The field holds markup, as the backend is going to read it: without a value just the name, if that is wanted. */
  private _openAttribute(element: HTMLElement, name: string, value: string, selectValue: boolean): void {
    element.replaceChildren();
    const nameElement = createChild(element, 'span', 'gravik-html-attribute-name');
    nameElement.textContent = name;
    const valueElement = createElementWithClass('span', 'gravik-html-attribute-value');
    valueElement.textContent = attributeValueAsMarkup(value);
    const hasValue = name !== blankName && Boolean(value || selectValue);
    if (hasValue) element.append('="', valueElement, '"');

    this._openField(
      element,
      selectValue && value ? valueElement : nameElement,
      (newText, oldText, direction) => this._commitAttribute(name, newText, oldText, direction),
    );
    // What is typed into an attribute without a value is one.
    if (hasValue && !value) window.getSelection()!.collapse(nameElement.nextSibling, '="'.length);
    element.addEventListener('keydown', event => handleElementValueModifications(event, element));
  }

  private _commitAttribute(name: string, newText: string, oldText: string, direction: MoveDirection): void {
    const row = this._row;
    if (newText === oldText || (name === blankName && !newText.trim())) {
      row.updateTitle();
      this._moveFromAttribute(name, newText, direction);
      return;
    }
    const selected = row.treeOutline?.selectedDOMNode();
    let nextMove = direction;
    const typeKeptKeys =
      direction &&
      keepKeysForNextField(() => {
        nextMove = '';
      });
    // Without its name an attribute is to go, whatever value is left.
    const markup = /^\s*=/.test(newText) ? '' : newText;
    row.node.setAttribute(name, markup, error => {
      if (error) Velsor.showErrorMessage(error);
      // Also after a success: other markup for the same value changes nothing in the page.
      row.updateTitle();
      if (this._mayMoveOn(selected)) this._moveFromAttribute(name, markup, nextMove);
      if (typeKeptKeys) typeKeptKeys();
    });
  }

  private _moveFromAttribute(name: string, newText: string, direction: MoveDirection): void {
    if (!direction) return;
    this._row.treeOutline?._updateModifiedNodes();
    const attributes = this._row.node.attributes();
    const index = attributes.findIndex(attribute => attribute.name === name);
    if (direction === 'forward') {
      if (index !== -1) this._editAttributeAt(index + 1);
      else if (newText.trim()) this.addAttribute();
      else this._editTagName();
    } else if (index === 0) {
      this._editTagName();
    } else {
      // What was typed under a new name is the last attribute now.
      const previous = index !== -1 ? attributes[index - 1] : attributes.at(newText === blankName ? -1 : -2);
      if (previous) this._editAttribute(previous.name, true);
    }
  }

  // The tag name

  private _editTagName(): void {
    if (EditTagBlacklist.has(this._row.node.nodeName().toLowerCase())) return;
    const element = this._freshPart('.gravik-html-tag-name');
    if (!element) return;
    this._openField(element, element, (newText, oldText, direction) =>
      this._commitTagName(newText.trim(), oldText, direction),
    );
    element.addEventListener('input', () => {
      for (const row of [this._row, this._row.closingRow]) {
        const closingName = row?.listItemElement?.querySelector('.gravik-html-tag > span:not([class])');
        if (closingName) closingName.textContent = `/${element.textContent}`;
      }
    });
  }

  private _commitTagName(newName: string, oldName: string, direction: MoveDirection): void {
    const { node, treeOutline } = this._row;
    let isMoveWanted = true;
    const giveUp = () => {
      this._restoreTitle();
      if (isMoveWanted) this._moveFromTagName(direction);
    };
    if (newName === oldName) {
      giveUp();
      return;
    }
    const edited = this._row.beforeEdit();
    const typeKeptKeys = keepKeysForNextField(() => {
      isMoveWanted = false;
    });
    node.setNodeName(newName, (error, nodeId) => {
      if (error) {
        Velsor.showErrorMessage(error);
        treeOutline?._successors.giveUp(edited);
        giveUp();
      } else {
        const renamed = Velsor.domAgent.nodeForId(nodeId);
        treeOutline?._successors.selectAnswered(nodeId, edited);
        if (isMoveWanted) treeOutline?.getCachedTreeElement(renamed)?.editor._moveFromTagName(direction);
      }
      typeKeptKeys();
    });
  }

  private _moveFromTagName(direction: MoveDirection): void {
    if (!this._mayMoveOn(this._row.node)) return;
    if (direction === 'forward') this._editAttributeAt(0);
    else this.addAttribute();
  }

  // The field

  /** Not when the user has turned to another node, or types elsewhere. */
  private _mayMoveOn(selected: DOMNode | undefined): boolean {
    return this._row.treeOutline?.selectedDOMNode() === selected && !isBeingEdited(document.activeElement);
  }

  /** None while an edit is open, and for a row that has left the tree. */
  private _freshPart(selector: string): HTMLElement | null | undefined {
    const row = this._row;
    if (this.isOpen || !row.treeOutline) return undefined;
    row._drawTitle();
    return row.listItemElement?.querySelector<HTMLElement>(selector);
  }

  private _openField(element: HTMLElement, selected: Element, commit: Commit): void {
    const item = this._row.listItemElement!;
    const close = () => {
      this._field = undefined;
      item.draggable = true;
    };
    const config = new EditingConfig(
      (_element, newText, oldText, _context, direction) => {
        close();
        commit(newText, oldText, direction);
        // What the page does not answer must not pass for done. After an answer the field's element has gone.
        setTimeout(() => {
          if (element.isConnected) this._restoreTitle();
        }, longestWait);
      },
      () => {
        close();
        this._restoreTitle();
      },
    );
    // In something that can be dragged, the pointer selects no text.
    item.draggable = false;
    this._field = startEditing(element, config);
    // Left to the browser, Tab would take the focus out of the tree until the backend has answered.
    element.addEventListener('keydown', event => {
      if (event.key !== 'Tab' || isComposing(event)) return;
      consume(event, true);
      this._field?.commit();
    });
    element.scrollIntoView({ block: 'nearest' });
    window.getSelection()!.selectAllChildren(selected);
  }

  private _restoreTitle(): void {
    this._row.updateTitle();
    this._row.closingRow?.updateTitle();
  }
}
