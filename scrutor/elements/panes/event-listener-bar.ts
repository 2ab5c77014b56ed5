/*
 * Turns the payload of one event listener into a row that can be opened. The title and the
 * subtitle are worked out at once from the node and from the function's location. The properties
 * are put together in update, which first has the node resolved to a remote object if the node is
 * known. That object goes into the shared object group, so it lasts until the list's owner
 * releases the group.
 */
import { DebuggerLocation } from '../../debugger/debugger-location.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import type { NodeEventListener } from '../../dom/node-payloads.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { linkifyNodeReference } from '../../nodes/node-labels.ts';
import { appropriateSelectorFor } from '../../nodes/node-paths.ts';
import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import { propertyFromPrimitiveValue, RemoteObject } from '../../runtime/objects/remote-object.ts';
import { RemoteObjectProperty } from '../../runtime/objects/remote-object-property.ts';
import type { Linkifier } from '../../ui/link/linkifier.ts';

/** Holds the objects of one list of listeners in the backend. */
export const listenersObjectGroup = 'event-listeners-sidebar-pane';

/** One listener: the node that has it and the function that it calls; opened, all that is known of it. */
export class EventListenerBar extends ObjectPropertiesSection {
  private readonly _node: DOMNode | undefined;

  constructor(
    readonly eventListener: NodeEventListener,
    selectedNodeId: number,
    linkifier: Linkifier,
  ) {
    // Looked up into a local, since the title is needed for super and this cannot be used before
    // that call.
    const node = Velsor.domAgent.nodeForId(eventListener.nodeId);
    const title = node && nodeTitle(node, selectedNodeId);
    super(RemoteObject.fromPrimitiveValue(''), title, functionSubtitle(eventListener, linkifier));
    this._node = node;
    this.editable = false;
    this.element.classList.add('event-bar');
    this.headerElement.classList.add('source-code');
    this.subtitleElement.classList.add('cut-at-start');
    this.propertiesElement.classList.add('event-properties', 'source-code');
  }

  override update(): void {
    // Without a node object the other properties are still shown; only the "node" row is left out.
    const show = (nodeObject: RemoteObject | null) =>
      this.updateProperties(propertiesOf(this.eventListener, nodeObject));
    if (this._node) RemoteObject.resolveNode(this._node, listenersObjectGroup, show);
    else show(null);
  }
}

function nodeTitle(node: DOMNode, selectedNodeId: number): string | Node {
  if (node.nodeType() === Node.DOCUMENT_NODE) return 'document';
  // The selected node's own listeners get its selector as plain text, those of other nodes a link
  // that leads there.
  return node.id === selectedNodeId ? appropriateSelectorFor(node) : linkifyNodeReference(node);
}

function functionSubtitle(listener: NodeEventListener, linkifier: Linkifier): string | Node {
  const { location, sourceName, handlerBody = '' } = listener;
  // The name is taken from the source text: "function onLoad(e) {}" gives "onLoad", while
  // "function () {}" has nothing before the parenthesis and counts as anonymous.
  if (!location) return /function ([^(]+)\(/.exec(handlerBody)?.[1] ?? UIString('(anonymous function)');
  // Without a script id, or when the linkifier returns no link for the script, the source name and
  // line serve instead.
  const link = location.scriptId && linkifier.linkifyRawLocation(DebuggerLocation.fromPayload(location));
  return link || linkifier.linkifyLocation(sourceName, location.lineNumber);
}

function propertiesOf(listener: NodeEventListener, nodeObject: RemoteObject | null): RemoteObjectProperty[] {
  const { type, useCapture, isAttribute, handler, handlerBody, sourceName, location } = listener;
  // Lines are counted from 0 in the payload and shown from 1, so 0 becomes 1. An empty type or
  // source name is turned into undefined to be dropped below.
  const primitives = {
    type: type || undefined,
    useCapture,
    isAttribute,
    listenerBody: handlerBody,
    sourceName: sourceName || undefined,
    lineNumber: location && location.lineNumber + 1,
  };
  // Only undefined is dropped, so a useCapture of false still gets its row.
  const properties = Object.entries(primitives).flatMap(([name, value]) =>
    value === undefined ? [] : propertyFromPrimitiveValue(name, value),
  );
  if (nodeObject) properties.push(new RemoteObjectProperty('node', nodeObject));
  if (handler) properties.push(new RemoteObjectProperty('handler', RemoteObject.fromPayload(handler)));
  return properties;
}
