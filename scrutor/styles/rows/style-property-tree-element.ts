import type { CSSProperty } from '../../css/records/css-property.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { offerFreeFocus } from '../../ui/input/typing.ts';
import { pickColor } from '../editing/color-edit.ts';
import { DeclarationEditor, type Field } from '../editing/declaration-editor.ts';
import { DeclarationWriter } from '../editing/declaration-writer.ts';
import { showInSources } from '../sections/rule-origin.ts';
import { isShorthand } from '../sections/shown-declarations.ts';
import type { StylePropertiesSection } from '../sections/style-properties-section.ts';
import type { ColorValue } from './color-value.ts';
import { StylePropertyTreeElementBase } from './style-property-tree-element-base.ts';

/** A declaration of the Styles pane. Under a shorthand lie its longhands, which are only shown. */
export class StylePropertyTreeElement extends StylePropertyTreeElementBase {
  private _writer: DeclarationWriter | undefined;

  constructor(
    readonly section: StylePropertiesSection,
    property: CSSProperty,
    /** The user is adding it. The row is replaced by an ordinary one when that is done. */
    readonly isNew = false,
  ) {
    const { name } = property;
    super(property, url => resolveURL(section, url), section.isPropertyInherited(name), false);
    this.hasChildren = property.parsedOk && this._longhands().length > 0;
    this.updateOverloaded();
  }

  /** Every change of the declaration goes through it. */
  get writer(): DeclarationWriter {
    this._writer ??= new DeclarationWriter(this);
    return this._writer;
  }

  private get _isEditable(): boolean {
    return this.section.editable && Boolean(this.parent?.root);
  }

  updateOverloaded(): void {
    const { name, inactive } = this.property;
    this.overloaded = !this.isNew && (inactive || this.section.isPropertyOverloaded(name, isShorthand(name)));
    for (const child of this.children as StylePropertyTreeElement[]) child.updateOverloaded();
  }

  override onattach(): void {
    if (this._isEditable) this._pickColor = value => this._openPicker(value);
    super.onattach();
    this.listItemElement?.addEventListener('click', event => this._mouseClick(event));
  }

  /** Keys have led to its check box. */
  get hasKeysAtCheckbox(): boolean {
    const { activeElement } = document;
    const isHere = Boolean(activeElement && activeElement.parentNode === this.listItemElement);
    return isHere && activeElement!.matches('.enabled-button:focus-visible');
  }

  /** To be called when a check box that had them has been made anew, maybe with its row. */
  returnKeysToCheckbox(): void {
    const checkbox =
      this._successor()?.listItemElement?.querySelector<HTMLElement>(':scope > .enabled-button');
    if (checkbox) offerFreeFocus(checkbox);
  }

  override updateTitle(): void {
    const { hasKeysAtCheckbox } = this;
    super.updateTitle();
    this._addCheckbox();
    if (hasKeysAtCheckbox) this.returnKeysToCheckbox();
  }

  private _addCheckbox(): void {
    if (!this._isEditable || !this.property.parsedOk || this.isNew) return;
    const checkbox = createElementWithClass('input', 'enabled-button');
    checkbox.type = 'checkbox';
    checkbox.checked = !this.property.disabled;
    checkbox.addEventListener('click', event => {
      consume(event);
      const { isSettled, pane } = this.section;
      // Until the wish can be sent, the box shows what the page has.
      if (!isSettled || !pane.showsSelectedNode) event.preventDefault();
      const toggle = (row: StylePropertyTreeElement) => row.writer.setDisabled(!row.property.disabled);
      if (pane.showsSelectedNode) this._whenSettled(toggle, false);
    });
    this.listItemElement?.prepend(checkbox);
  }

  override onpopulate(): void {
    if (this.children.length) return;
    for (const longhand of this._longhands()) {
      this.appendChild(new StylePropertyTreeElement(this.section, longhand));
    }
  }

  override isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    return event.target === this._expandElement;
  }

  /** It selects a word, and must not open the row. */
  override ondblclick(): boolean {
    return true;
  }

  startEditing(field: Field): void {
    if (this._isEditable && this.section.mayStartEditing) new DeclarationEditor(this, field);
  }

  fieldAt(target: EventTarget | null): Field | undefined {
    if (!(target instanceof Node)) return undefined;
    if (this.nameElement.contains(target)) return 'name';
    return this.valueElement.contains(target) ? 'value' : undefined;
  }

  private _longhands(): CSSProperty[] {
    return this.property.ownerStyle?.longhandProperties(this.name) ?? [];
  }

  private _mouseClick(event: MouseEvent): void {
    if (window.getSelection()?.isCollapsed === false) return;
    consume(event, true);
    const { section } = this;
    const field = this.fieldAt(event.target);
    if (event.target === this.listItemElement) {
      if (this._isEditable) section.addPropertyOnClick(() => this._indexBehind());
    } else if (KeyboardShortcut.eventHasCtrlOrMeta(event) && section.navigable) {
      showInSources(this.property.uiLocation(field === 'name'));
    } else if (field && this._isEditable) {
      this._whenSettled(row => row.startEditing(field));
    }
  }

  /** Beside the swatch that takes the place of this one, if the section makes its rows anew first. */
  private _openPicker(value: ColorValue): void {
    if (this.section.isSettled) {
      pickColor(this, value);
      return;
    }
    const index = this._swatches().indexOf(value.swatch.element);
    this._whenSettled(row => row._swatches()[index]?.click());
  }

  private _swatches(): HTMLElement[] {
    return [...this.valueElement.querySelectorAll<HTMLElement>('.swatch')];
  }

  private _indexBehind(): number | undefined {
    const row = this._successor();
    return row && row.property.index + 1;
  }

  private _whenSettled(step: (row: StylePropertyTreeElement) => void, opensField = true): void {
    this.section.whenSettled(() => {
      const row = this._successor();
      if (row) step(row);
    }, opensField);
  }

  /** This row, or the one that shows its declaration since the section has made its rows anew. */
  private _successor(): StylePropertyTreeElement | undefined {
    if (this.treeOutline) return this;
    const { rows, styleRule } = this.section;
    const successor = styleRule.style.successorOf(this.property);
    return rows.find(({ property }) => property === successor);
  }
}

/** Rules that were added here lie in a sheet whose address means nothing to the page. They are relative to the page. */
function resolveURL({ styleRule, pane }: StylePropertiesSection, url: string): string | undefined {
  const { rule, sourceURL } = styleRule;
  const isRelativeToPage = !sourceURL || rule?.isViaScrutor;
  return isRelativeToPage ? pane.node?.resolveURL(url) : ParsedURL.completeURL(sourceURL, url);
}
