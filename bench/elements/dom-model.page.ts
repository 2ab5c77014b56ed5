import type { NodePayload } from '../../scrutor/dom/node-payloads.ts';
import { startDOMModel } from '../../scrutor/dom/testing.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';

/** The fastest counts: the others have waited for something else. */
const runs = 9;

/** Milliseconds to read the message of a document, and to build the model from what was read. */
export function buildDocument(nodeCount: number): { parse: number; build: number } {
  const message = JSON.stringify({ root: documentOf(nodeCount) });
  const parses: number[] = [];
  const builds: number[] = [];
  for (let run = 0; run < runs; run++) {
    const start = performance.now();
    const result = JSON.parse(message);
    parses.push(performance.now() - start);
    builds.push(load(result));
  }
  return { parse: Math.min(...parses), build: Math.min(...builds) };
}

/** Milliseconds for that many events, each of which puts a node at the end of one list. */
export function append(count: number): number {
  const times = Array.from({ length: runs }, () => {
    load({ root: { nodeId: 1, nodeType: 9 } });
    const messages = Array.from({ length: count }, (_, index) =>
      JSON.stringify({
        method: 'DOM.childNodeInserted',
        params: { parentNodeId: 1, previousNodeId: index && index + 1, node: element(index + 2, 'li', []) },
      }),
    );
    const start = performance.now();
    for (const message of messages) ScrutorBackend.dispatch(message);
    return performance.now() - start;
  });
  return Math.min(...times);
}

function load(result: object): number {
  const backend = startDOMModel();
  Velsor.domAgent.requestDocument();
  const [{ id }] = backend.sent('DOM.getDocument');
  const start = performance.now();
  ScrutorBackend.dispatch({ id, result });
  return performance.now() - start;
}

/** Lists of a hundred items, each with a text. */
function documentOf(nodeCount: number): NodePayload {
  let lastId = 1;
  const text = () => ({
    nodeId: ++lastId,
    nodeType: 3,
    nodeName: '#text',
    localName: '',
    nodeValue: `Item ${lastId}`,
  });
  const item = () => element(++lastId, 'li', [text()]);
  const children: NodePayload[] = [];
  while (lastId < nodeCount) children.push(element(++lastId, 'ul', Array.from({ length: 100 }, item)));
  return { nodeId: 1, nodeType: 9, nodeName: '#document', children };
}

function element(nodeId: number, localName: string, children: NodePayload[]): NodePayload {
  return {
    nodeId,
    nodeType: 1,
    nodeName: localName.toUpperCase(),
    localName,
    nodeValue: '',
    attributes: ['class', 'product', 'data-id', String(nodeId)],
    childNodeCount: children.length,
    children,
  };
}
