import { longestWait } from '../foundation/edit-queue.ts';
import { consume, isEnterKey } from '../foundation/page/events.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { ObjectHandle } from '../runtime/objects/object-handle.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import { compareProperties, type RemoteObjectProperty } from '../runtime/objects/remote-object-property.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { PropertiesSection } from '../ui/tree/section/properties-section.ts';
import { TreeElement } from '../ui/tree/tree-element.ts';
import type { TreeNode } from '../ui/tree/tree-node.ts';
import { bucketThreshold } from './array-functions.ts';
import { populateArray } from './array-grouping.ts';
import { populate, populateWithProperties } from './populating.ts';
import { ObjectPropertyPrompt } from './property-prompt.ts';
import {
  createNameElement,
  createRemoteObjectAccessorPropertySpan,
  createSeparator,
  createUnreadableValueElement,
  createValueElement,
  expressionFor,
} from './property-row.ts';
import {
  beginLoad,
  createPlaceholder,
  LoadedTreeElement,
  sectionOf,
  showUnreadable,
  takeUnread,
} from './row-loading.ts';
import './object-property-tree.css';

type TreeProperty = RemoteObjectProperty<ObjectHandle>;

/** What a row was like when its editing began. */
export interface EditingContext {
  previousContent: string;
  wasExpanded: boolean;
}
export type PropertyRowConstructor = new (property: TreeProperty) => ObjectPropertyTreeElement;

/** One property as a row, with those of its value below it. */
export class ObjectPropertyTreeElement extends LoadedTreeElement {
  nameElement!: HTMLElement;
  valueElement!: HTMLElement;
  /** Such rows are never edited. */
  readOnly = false;
  private _propertyPath: string | undefined;
  private _prompt: ObjectPropertyPrompt | undefined;

  constructor(readonly property: TreeProperty) {
    super();
    this.toggleOnClick = true;
    this.selectable = false;
  }

  override onpopulate(): void {
    if (this.property.value) populate(this, this.property.value);
  }

  override onattach(): void {
    this.update();
  }

  override ondblclick(): boolean {
    if (this.property.writable || this.property.setter) this.startEditing();
    return false;
  }

  /** Builds the row anew. */
  update(): void {
    const { property } = this;
    this.nameElement = createNameElement(property);
    this.valueElement = this._createValueElement();
    this.listItemElement!.replaceChildren(this.nameElement, createSeparator(), this.valueElement);
    this.hasChildren = Boolean(property.value?.hasChildren && !property.wasThrown);
  }

  /** For rows that offer something of their own. */
  populateContextMenu(_contextMenu: ContextMenu): void {}

  /** Whether the field takes a line of its own. */
  renderPromptAsBlock(): boolean {
    return false;
  }

  /** The element that becomes the field, and the text to begin with where that is not the element's own. */
  elementAndValueToEdit(): [HTMLElement, string?] {
    const { value, wasThrown } = this.property;
    return [this.valueElement, value && !wasThrown ? expressionFor(value) : undefined];
  }

  isEditing(): boolean {
    return Boolean(this._prompt);
  }

  startEditing(): void {
    const [element, text] = this.elementAndValueToEdit();
    if (this.readOnly || !sectionOf(this).editable || isBeingEdited(element)) return;
    if (text !== undefined) element.textContent = text;
    const context = { previousContent: element.textContent, wasExpanded: this.expanded };
    this.hasChildren = false;
    this.listItemElement!.classList.add('editing-sub-part');

    this._prompt = new ObjectPropertyPrompt(this.renderPromptAsBlock());
    const commit = () => this.editingCommitted(element.textContent, context);
    const takenAway = () => this.editingCancelled(context);
    const proxyElement = this._prompt.attachAndStartEditing(element, { left: commit, takenAway });
    getSelection()!.selectAllChildren(element);
    proxyElement.addEventListener('keydown', event => this._promptKeyDown(event, commit, context));
  }

  editingEnded(): void {
    this._prompt?.detach();
    this._prompt = undefined;
    this.listItemElement!.scrollLeft = 0;
    this.listItemElement!.classList.remove('editing-sub-part');
  }

  editingCancelled({ wasExpanded }: EditingContext): void {
    this.editingEnded();
    this.update();
    if (wasExpanded) this.expand();
    if (this.treeOutline) sectionOf(this).editingSettled();
  }

  editingCommitted(text: string, context: EditingContext): void {
    if (text === context.previousContent) {
      this.editingCancelled(context);
      return;
    }
    this.editingEnded();
    this.applyExpression(text, true);
  }

  /**
   * Assigns what the expression evaluates to. Without text the row goes, unless the page refuses. Until the page has
   * answered the row shows the text, but not for ever.
   */
  applyExpression(text: string, updateInterface: boolean): void {
    const expression = text.trim();
    // Only rows of objects of the page can be edited.
    const owner = this.property.parentObject as RemoteObject;
    const { name } = this.property;
    // Another edit may have had the level read again by the time of the answer, which replaces this row.
    const [section, level] = [sectionOf(this), this.parent!];
    const takeBack = () => {
      if (this.parent && !this.isEditing()) this.update();
      section.editingSettled();
    };
    const silence = updateInterface ? setTimeout(takeBack, longestWait) : undefined;
    owner.setPropertyValue(name, expression, error => {
      clearTimeout(silence);
      if (error) Velsor.showErrorMessage(UIString('Could not set %s: %s', name, error));
      if (!updateInterface) return;
      if (error) takeBack();
      else if (expression || !this.parent) section.levelChanged(level);
      else {
        this.parent.removeChild(this);
        section.editingSettled();
      }
    });
  }

  /** The names on the way from the top level to this row, joined by dots. */
  propertyPath(): string {
    this._propertyPath ??= pathOf(this).join('.');
    return this._propertyPath;
  }

  private _createValueElement(): HTMLElement {
    const { value, wasThrown, getter, name, parentObject } = this.property;
    if (value) {
      const element = createValueElement(value, wasThrown);
      element.addEventListener('contextmenu', event => this._contextMenuFired(event, value));
      return element;
    }
    if (!getter) return createUnreadableValueElement();
    // Only objects of the page have getters.
    const owner = parentObject as RemoteObject;
    return createRemoteObjectAccessorPropertySpan(owner, [name], (result, isException) =>
      this._onInvokeGetterClick(result, isException),
    );
  }

  private _promptKeyDown(event: KeyboardEvent, commit: () => void, context: EditingContext): void {
    if (isEnterKey(event)) {
      consume(event, true);
      commit();
    } else if (event.key === 'Escape') {
      consume(event);
      this.editingCancelled(context);
    }
  }

  private _contextMenuFired(event: MouseEvent, value: ObjectHandle): void {
    const contextMenu = new ContextMenu(event);
    this.populateContextMenu(contextMenu);
    contextMenu.appendApplicableItems(value);
    contextMenu.show();
  }

  private _onInvokeGetterClick(result: RemoteObject | null, wasThrown: boolean): void {
    if (!result) return;
    this.property.value = result;
    this.property.wasThrown = wasThrown;
    this.update();
    this.shouldRefreshChildren = true;
  }
}

/** A titled block with the properties of one value, which are read when it is first opened. */
export class ObjectPropertiesSection extends PropertiesSection {
  /** Whether values can be changed by a double click. */
  editable = true;
  /** Leaves out the rows named "__proto__". */
  skipProto = false;
  /** Their rows are to be read again once the user no longer types among them. */
  private readonly _staleLevels = new Set<TreeNode>();

  /** With `ignoreHasOwnProperty` the top level also lists what the object inherits. */
  constructor(
    readonly object: ObjectHandle,
    title?: string | Node,
    subtitle?: string | Node,
    readonly emptyPlaceholder = UIString('No Properties'),
    readonly ignoreHasOwnProperty = false,
    readonly extraProperties: TreeProperty[] = [],
    readonly treeElementConstructor: PropertyRowConstructor = ObjectPropertyTreeElement,
  ) {
    super(title, subtitle);
    this.element.classList.add('object-properties');
  }

  /** Offers what others can do with the object. */
  enableContextMenu(): void {
    this.element.addEventListener('contextmenu', event => {
      const contextMenu = new ContextMenu(event);
      contextMenu.appendApplicableItems(this.object);
      contextMenu.show();
    });
  }

  override onpopulate(): void {
    this.update();
  }

  override collapse(): void {
    super.collapse();
    if (takeUnread(this.propertiesTreeOutline)) this.populated = false;
  }

  /** Reads the top level again. When that fails the rows stay as they are, if there are any. */
  update(): void {
    const { object, propertiesTreeOutline } = this;
    if (object.arrayLength() > bucketThreshold) {
      propertiesTreeOutline.removeChildren();
      populateArray(propertiesTreeOutline, object);
      return;
    }
    const isWanted = beginLoad(propertiesTreeOutline);
    RemoteObject.loadFromObject(object, this.ignoreHasOwnProperty, (properties, internalProperties) => {
      if (!isWanted()) return;
      if (!properties) {
        if (!propertiesTreeOutline.children.length) showUnreadable(propertiesTreeOutline);
      } else if (this.isBeingEdited()) this._staleLevels.add(propertiesTreeOutline);
      else this.updateProperties(properties, internalProperties);
    });
  }

  /** Whether the user types in one of the rows, at any depth. New rows would take the field away. */
  isBeingEdited(): boolean {
    return Boolean(this.propertiesElement.querySelector('.editing-sub-part'));
  }

  /** Reads all rows of the level again: setters may have changed more than one property. */
  levelChanged(level: TreeNode): void {
    this._staleLevels.add(level);
    this.editingSettled();
  }

  /** What was typed into a row has been given up, or answered. */
  editingSettled(): void {
    if (this.isBeingEdited()) return;
    const levels = [...this._staleLevels];
    this._staleLevels.clear();
    for (const level of levels) {
      if (level instanceof TreeElement) level.shouldRefreshChildren = true;
      else this.update();
    }
  }

  updateProperties(
    properties: TreeProperty[],
    internalProperties?: TreeProperty[] | null,
    rootTreeElementConstructor = this.treeElementConstructor,
    rootPropertyComparer = compareProperties,
  ): void {
    const outline = this.propertiesTreeOutline;
    outline.removeChildren();
    populateWithProperties(
      outline,
      [...properties, ...this.extraProperties],
      internalProperties,
      rootTreeElementConstructor,
      rootPropertyComparer,
      this.skipProto,
      this.object,
    );
    if (!outline.children.length) outline.appendChild(createPlaceholder(this.emptyPlaceholder));
  }
}

function pathOf(row: TreeElement): string[] {
  const names: string[] = [];
  for (let node: TreeNode | undefined = row; node && !node.root; node = (node as TreeElement).parent) {
    if (node instanceof ObjectPropertyTreeElement) names.unshift(node.property.name);
  }
  return names;
}
