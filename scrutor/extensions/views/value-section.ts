import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import { createValueElement } from '../../objects/property-row.ts';
import type { ObjectHandle } from '../../runtime/objects/object-handle.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';

/** A value that an extension shows: open, and not to be edited. */
export function createValueSection(object: ObjectHandle, title: string | undefined): ObjectPropertiesSection {
  const hasProperties = object.type === 'function' || (object.type === 'object' && object.subtype !== 'null');
  const section = new (hasProperties ? ObjectPropertiesSection : PlainValueSection)(object, title);
  section.editable = false;
  section.expanded = true;
  return section;
}

/** For a text, a number and the like: the value itself is the one row. */
class PlainValueSection extends ObjectPropertiesSection {
  override update(): void {
    const row = new TreeElement(createValueElement(this.object, false));
    row.selectable = false;
    this.propertiesTreeOutline.removeChildren();
    this.propertiesTreeOutline.appendChild(row);
  }
}
