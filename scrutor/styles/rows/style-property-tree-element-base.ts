import { CSSMetadata } from '../../css/css-metadata.ts';
import type { CSSProperty } from '../../css/records/css-property.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { createClipboardText } from './clipboard-text.ts';
import { ColorValue } from './color-value.ts';
import { markParseError } from './parse-errors.ts';
import { type ColorRenderer, renderValue, type URLResolver } from './property-value.ts';
import './rows.css';

/** A row that shows one declaration: "name: value;". */
export class StylePropertyTreeElementBase extends TreeElement {
  /** These three are made anew by each `updateTitle`. */
  nameElement!: HTMLElement;
  valueElement!: HTMLElement;
  protected _expandElement!: HTMLElement;
  /** Without it a click on a swatch only changes the format. */
  protected _pickColor: ((value: ColorValue) => void) | undefined;

  constructor(
    /** An edit puts the new record here. */
    public property: CSSProperty,
    private readonly _resolveURL: URLResolver,
    /** It has no effect on the element, or no rule sets it. */
    readonly inherited: boolean,
    private _overloaded: boolean,
  ) {
    super();
    this.selectable = false;
  }

  set overloaded(overloaded: boolean) {
    this._overloaded = overloaded;
    this.listItemElement?.classList.toggle('overloaded', overloaded);
  }

  /** A disabled declaration is a comment, of which the backend may know nothing but the text. */
  get name(): string {
    const { disabled, text, name } = this.property;
    const written = disabled && text && /^([^:]+):/.exec(text)?.[1];
    return written ? written.trim().replace(/^\/\*\s*/, '') : name;
  }

  /** With "!important", which an edit would otherwise lose. */
  get value(): string {
    const { disabled, text, value, priority } = this.property;
    const declaration = disabled && text && /^(.*);/s.exec(text)?.[1];
    const written = declaration ? /^[^:]+:(.*)/s.exec(declaration)?.[1] : undefined;
    if (written !== undefined) return written.trim();
    const endsWithPriority = value.replace(/\s/g, '').toLowerCase().endsWith(`!${priority.toLowerCase()}`);
    return priority && !endsWithPriority ? `${value} !${priority}` : value;
  }

  override onattach(): void {
    this.updateTitle();
  }

  /** Shows the record, whatever has been typed or picked in the row. */
  updateTitle(): void {
    const { listItemElement: listItem, property, name } = this;
    if (!listItem) return;
    this.nameElement = createElementWithClass('span', 'gravik-css-property');
    this.nameElement.textContent = name;
    this.nameElement.title = property.propertyText;
    this._expandElement = createElementWithClass('span', 'expand-element');
    this.valueElement = createElementWithClass('span', 'value');
    const hasColors = property.parsedOk && CSSMetadata.isColorAwareProperty(name);
    const renderColor: ColorRenderer = (color, text) => new ColorValue(color, text, this._pickColor).element;
    renderValue(this.valueElement, this.value, this._resolveURL, hasColors ? renderColor : undefined);

    listItem.replaceChildren(this.nameElement, ': ', this._expandElement, this.valueElement, ';');
    if (property.disabled) {
      listItem.prepend(createClipboardText('/* '));
      listItem.append(createClipboardText(' */'));
    }
    markParseError(listItem, property);
    const { classList } = listItem;
    classList.toggle('implicit', Boolean(property.ownerStyle?.isPropertyImplicit(name)));
    classList.toggle('inherited', this.inherited);
    classList.toggle('overloaded', this._overloaded);
    classList.toggle('disabled', property.disabled);
    classList.toggle('inactive', property.inactive);
  }
}
