import { numberOf, recordOf, recordsOf, textOf } from '../protocol/foreign.ts';
import { type RemoteObjectPayload, remotePayloadOf } from '../runtime/objects/remote-payload.ts';

/** A node as the backend sends it. The types have the numbers of `Node.ELEMENT_NODE` and its fellows. */
export interface NodePayload {
  nodeId: number;
  nodeType?: number;
  nodeName?: string;
  localName?: string;
  nodeValue?: string;
  childNodeCount?: number;
  children?: NodePayload[];
  /** Name, value, name, value, … */
  attributes?: string[];
  shadowRoots?: NodePayload[];
  templateContent?: NodePayload;
  pseudoElements?: NodePayload[];
  pseudoType?: string;
  shadowRootType?: string;
  contentDocument?: NodePayload;
  documentURL?: string;
  baseURL?: string;
  xmlVersion?: string;
  publicId?: string;
  systemId?: string;
  internalSubset?: string;
  name?: string;
  value?: string;
}

export interface ListenerLocation {
  scriptId: string;
  lineNumber: number;
  columnNumber: number;
}

/** One function that the page has registered for an event. */
export interface NodeEventListener {
  type: string;
  useCapture?: boolean;
  /** It comes from an attribute of the markup. */
  isAttribute?: boolean;
  /** The node that it is registered on, which may be an ancestor of the one that was asked about. */
  nodeId: number;
  handlerBody?: string;
  location?: ListenerLocation;
  sourceName: string;
  handler?: RemoteObjectPayload;
}

/** Without an id a node can be neither named nor changed. Its other members are read as it is built. */
export function isNodePayload(value: unknown): value is NodePayload {
  return typeof (value as Partial<NodePayload> | null | undefined)?.nodeId === 'number';
}

export function nodePayloadsOf(value: unknown): NodePayload[] | undefined {
  return Array.isArray(value) ? value.filter(isNodePayload) : undefined;
}

export function nodeIdsOf(value: unknown): number[] | undefined {
  return Array.isArray(value) ? value.filter(id => typeof id === 'number') : undefined;
}

export function eventListenersOf(value: unknown): NodeEventListener[] | undefined {
  return recordsOf<NodeEventListener>(value)?.map(listener => {
    const { useCapture, isAttribute, handlerBody, location, handler } = listener;
    const { scriptId, lineNumber, columnNumber } = recordOf<ListenerLocation>(location);
    return {
      type: textOf(listener.type),
      useCapture: typeof useCapture === 'boolean' ? useCapture : undefined,
      isAttribute: typeof isAttribute === 'boolean' ? isAttribute : undefined,
      nodeId: numberOf(listener.nodeId, 0),
      handlerBody: typeof handlerBody === 'string' ? handlerBody : undefined,
      location: location
        ? {
            scriptId: textOf(scriptId),
            lineNumber: numberOf(lineNumber, 0),
            columnNumber: numberOf(columnNumber, 0),
          }
        : undefined,
      sourceName: textOf(listener.sourceName),
      handler: remotePayloadOf(handler),
    };
  });
}
