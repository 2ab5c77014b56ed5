import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import type { ObjectHandle } from '../../runtime/objects/object-handle.ts';

/** A value that an extension shows: open, and not to be edited. */
export function createValueSection(object: ObjectHandle, title: string | undefined): ObjectPropertiesSection {
  const section = new ObjectPropertiesSection(object, title);
  section.editable = false;
  section.expanded = true;
  return section;
}
