/*
 * Builds the expandable parts of a message: an object with its members, and a stack trace with a
 * row for each frame that can be shown. It is reached through `treesPiece`, which loads it on
 * demand, so the title is made by the caller and passed in. For a trace the caller also passes the
 * list that the tree then takes over.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import { type CallFrame, MessageType } from '../../runtime/console/console-message.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';
import { linkToFrame } from './message-links.ts';

/** The title, with the object's members below it. */
export function createObjectTree(title: HTMLElement, object: RemoteObject): HTMLElement {
  const section = new ObjectPropertiesSection(object, title);
  section.enableContextMenu();
  const note = createChild(section.titleElement, 'span', 'object-info-state-note');
  note.title = UIString('Object state below is captured upon first expansion');
  return section.element;
}

/** Puts the frames below the title, in the list that has held nothing else. */
export function growStackTrace(
  list: HTMLOListElement,
  title: HTMLElement,
  { type, stackTrace }: ConsoleMessageImpl,
): void {
  const root = new TreeElement(title, null, true);
  root.selectable = false;
  // Rows cannot be selected, so a click on the title is free to open and close the trace.
  root.toggleOnClick = true;
  // `createStackTrace` has left an item with the title here; it has to go before the outline adds
  // its own.
  list.replaceChildren();
  new TreeOutline(list).appendChild(root);
  for (const frame of stackTrace!) {
    const row = createFrameRow(frame);
    if (row) root.appendChild(row);
  }
  // A trace was asked for to be read, so it starts open; those of errors and requests stay closed.
  if (type === MessageType.Trace) root.expand();
}

/** None for a frame whose script is not known. */
function createFrameRow(frame: CallFrame): TreeElement | undefined {
  // A frame without a script id keeps its row, with the name alone. One with an id is dropped if
  // `linkToFrame` finds neither a matching script nor an address.
  const link = frame.scriptId ? linkToFrame(frame) : undefined;
  if (frame.scriptId && !link) return undefined;
  const content = createElementWithClass('div', 'stacktrace-entry');
  const name = createChild(content, 'span', 'console-message-text source-code');
  name.textContent = frame.functionName || UIString('(anonymous function)');
  if (link) content.append(' ', link);
  const row = new TreeElement(content);
  row.selectable = false;
  return row;
}
