/*
 * Lists the computed properties of an element by name, each as a row that unfolds into the
 * declarations competing for it. `update` notes which rows are open, empties the tree and its
 * links, and, if `style` has been set by then, makes the rows first and hangs the traces under
 * them in a second pass. The map of rows joins the two passes by property name. The set of
 * expanded names outlives the rows, so a rebuild does not fold what the user has opened.
 */
import { CSSMetadata } from '../../css/css-metadata.ts';
import type { CSSProperty } from '../../css/records/css-property.ts';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { compareTo } from '../../foundation/text/text.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import { PropertiesSection } from '../../ui/tree/section/properties-section.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { markParseError } from '../rows/parse-errors.ts';
import { StylePropertyTreeElementBase } from '../rows/style-property-tree-element-base.ts';
import type { StylePropertiesSection } from './style-properties-section.ts';
import './sections.css';

/** Of interest for every element, whether a rule sets them or not. */
const alwaysShownProperties = new Set(['display', 'height', 'width']);

/** The computed style in the order of the names, and under each property the declarations that compete for it. */
export class ComputedStylePropertiesSection extends PropertiesSection {
  /** Null while nobody looks at it. */
  style: CSSStyleDeclaration | null = null;
  private readonly _linkifier = new Linkifier(new Linkifier.DefaultCSSFormatter());
  private readonly _propertyTreeElements = new Map<string, ComputedStylePropertyTreeElement>();
  private readonly _expandedPropertyNames: Set<string>;

  constructor(
    private readonly _node: DOMNode,
    expandedPropertyNames: Iterable<string> = [],
  ) {
    super();
    // Copied, so that the set of a former section can be handed in without the two changing the
    // same one.
    this._expandedPropertyNames = new Set(expandedPropertyNames);
    this.headerElement.classList.add('hidden');
    this.element.classList.add('styles-section', 'monospace', 'read-only', 'computed-style');
    this.propertiesElement.classList.remove('properties-tree');
    this.expand();
  }

  /**
   * Does nothing, so the section stays as open as the constructor has made it.
   */
  override collapse(): void {}

  /** Takes the canonical names that some rule sets, and the element's sections from the strongest on. */
  update(usedProperties: ReadonlySet<string>, sections: readonly StylePropertiesSection[]): void {
    // Called for its effect on the set, and before the map is cleared: afterwards there is no row
    // left to ask what the user has opened or folded since the last update.
    this.expandedPropertyNames();
    this._propertyTreeElements.clear();
    this.propertiesTreeOutline.removeChildren();
    this._linkifier.reset();
    if (!this.style) return;

    // `toSorted` makes a new array, so the style keeps its own order.
    for (const property of this.style.allProperties.toSorted((a, b) => compareTo(a.name, b.name))) {
      const name = CSSMetadata.canonicalPropertyName(property.name);
      const isSet = usedProperties.has(name) || alwaysShownProperties.has(name);
      // The last argument arrives as `inherited`. A `color` that no rule sets gets true, while
      // `width` gets false in any case.
      const row = new ComputedStylePropertyTreeElement(property, this._node, !isSet);
      this.propertiesTreeOutline.appendChild(row);
      this._propertyTreeElements.set(property.name, row);
    }
    this.rebuildComputedTrace(sections);
  }

  /** Those of rows that are gone while nobody looks are kept. */
  expandedPropertyNames(): Iterable<string> {
    for (const [name, row] of this._propertyTreeElements) {
      if (row.expanded) this._expandedPropertyNames.add(name);
      else this._expandedPropertyNames.delete(name);
    }
    // This is the section's own set and not a copy, so it goes on changing with later calls.
    return this._expandedPropertyNames;
  }

  dispose(): void {
    this._linkifier.reset();
  }

  private rebuildComputedTrace(sections: readonly StylePropertiesSection[]): void {
    // The traces under a row keep this order: the strongest section on top, and within one section
    // the declarations as its style lists them.
    for (const section of sections) {
      for (const property of section.styleRule.style.allProperties) {
        // Despite its name, `isPropertyInherited` is true for what does not reach the element,
        // such as a `margin` on its parent.
        if (property.disabled || section.isPropertyInherited(property.name)) continue;
        // A declaration written as `COLOR` finds the row `color`. One without a row of its name
        // leaves no trace.
        const row = this._propertyTreeElements.get(property.name.toLowerCase());
        if (row) this._appendTrace(row, section, property);
      }
    }
    // A name without a row is passed over here but stays in the set, and opens again when a later
    // update brings its row back.
    for (const name of this._expandedPropertyNames) this._propertyTreeElements.get(name)?.expand();
  }

  private _appendTrace(row: TreeElement, section: StylePropertiesSection, property: CSSProperty): void {
    const title = document.createDocumentFragment();
    // First, since it floats.
    createChild(title, 'span', 'subtitle').append(section._createRuleOriginNode(this._linkifier));
    createChild(title, 'span', 'trace-selector').textContent = section.styleRule.selectorText;
    title.append(` - ${property.value} `);
    const entry = new TreeElement(title);
    entry.selectable = false;
    row.appendChild(entry);
    const listItem = entry.listItemElement!;
    // The section answers by name, so it says the same of two `color` declarations in one block;
    // only the declaration's own flag can tell them apart.
    listItem.classList.toggle('overloaded', property.inactive || section.isPropertyOverloaded(property.name));
    markParseError(listItem, property);
  }
}

class ComputedStylePropertyTreeElement extends StylePropertyTreeElementBase {
  constructor(property: CSSProperty, node: DOMNode, inherited: boolean) {
    super(property, url => node.resolveURL(url), inherited, false);
    this.toggleOnClick = true;
  }
}
