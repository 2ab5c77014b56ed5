import { createChild } from '../../../foundation/page/elements.ts';
import { TreeOutline } from '../tree-outline.ts';
import { Section } from './section.ts';

/** The rows of a section; they find it through their `treeOutline`. */
export class PropertiesTreeOutline extends TreeOutline {
  constructor(
    listNode: HTMLOListElement,
    readonly section: PropertiesSection,
  ) {
    super(listNode);
    // Its rows cannot be selected, so keys would have nothing to act on.
    this.setFocusable(false);
  }
}

/** A section over a tree of names and values, which its subclasses fill in `onpopulate`. */
export class PropertiesSection extends Section {
  readonly propertiesElement = createChild(this.element, 'ol', 'properties properties-tree');
  readonly propertiesTreeOutline = new PropertiesTreeOutline(this.propertiesElement, this);
}
