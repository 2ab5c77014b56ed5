export const nodeTypes = [
  'hidden',
  'array',
  'string',
  'object',
  'code',
  'closure',
  'regexp',
  'number',
  'native',
  'synthetic',
  'concatenated string',
  'sliced string',
] as const;

export const edgeTypes = [
  'context',
  'element',
  'property',
  'internal',
  'hidden',
  'shortcut',
  'weak',
] as const;

export type NodeType = (typeof nodeTypes)[number];
export type EdgeType = (typeof edgeTypes)[number];

/** The number of a node among those of its builder. */
export type HeapNode = number;

const meta = {
  node_fields: ['type', 'name', 'id', 'self_size', 'edge_count'],
  node_types: [nodeTypes, 'string', 'number', 'number', 'number'],
  edge_fields: ['type', 'name_or_index', 'to_node'],
  edge_types: [edgeTypes, 'string_or_number', 'node'],
};

/** Collects nodes and edges in any order, and writes a snapshot's document. The first node is its root. */
export class HeapBuilder {
  /** The highest id so far. */
  lastId = -1;
  readonly #nodes: { type: number; name: number; id: number; size: number; edges: number[] }[] = [];
  readonly #strings = new Map([['', 0]]);

  get nodeCount(): number {
    return this.#nodes.length;
  }

  /** Of all nodes, in bytes. */
  get size(): number {
    return this.#nodes.reduce((sum, node) => sum + node.size, 0);
  }

  /** Ids rise; those of native objects are even, and all others odd. */
  add(type: NodeType, name: string, size: number, id = this.#nextId(type)): HeapNode {
    this.lastId = Math.max(this.lastId, id);
    return (
      this.#nodes.push({ type: nodeTypes.indexOf(type), name: this.#intern(name), id, size, edges: [] }) - 1
    );
  }

  /** Element, hidden and weak edges take a number for a name. */
  link(from: HeapNode, type: EdgeType, name: string | number, to: HeapNode): void {
    const nameOrIndex = typeof name === 'string' ? this.#intern(name) : name;
    this.#nodes[from].edges.push(edgeTypes.indexOf(type), nameOrIndex, to * meta.node_fields.length);
  }

  /** As the next element. */
  append(list: HeapNode, item: HeapNode): void {
    this.link(list, 'element', this.#edgeCountOf(list), item);
  }

  idOf(node: HeapNode): number {
    return this.#nodes[node].id;
  }

  nameOf(node: HeapNode): string {
    return [...this.#strings.keys()][this.#nodes[node].name];
  }

  nodeWithId(id: number): HeapNode | undefined {
    const node = this.#nodes.findIndex(other => other.id === id);
    return node < 0 ? undefined : node;
  }

  /** A line for each node, and one for its edges. */
  text(uid = 1): string {
    const nodes = this.#nodes.map(
      ({ type, name, id, size }, node) => `${type},${name},${id},${size},${this.#edgeCountOf(node)}`,
    );
    const edges = this.#nodes.filter(node => node.edges.length).map(node => node.edges.join());
    const edgeCount = this.#nodes.reduce((sum, _, node) => sum + this.#edgeCountOf(node), 0);
    const header = { title: `Snapshot ${uid}`, uid, meta, node_count: nodes.length, edge_count: edgeCount };
    return [
      `{"snapshot":${JSON.stringify(header)}`,
      `"nodes":[${nodes.join('\n,')}]`,
      `"edges":[${edges.join('\n,')}]`,
      `"strings":${JSON.stringify([...this.#strings.keys()])}}`,
    ].join(',\n');
  }

  #nextId(type: NodeType): number {
    const id = this.lastId + 1;
    return id % 2 === (type === 'native' ? 0 : 1) ? id : id + 1;
  }

  #edgeCountOf(node: HeapNode): number {
    return this.#nodes[node].edges.length / meta.edge_fields.length;
  }

  #intern(text: string): number {
    if (!this.#strings.has(text)) this.#strings.set(text, this.#strings.size);
    return this.#strings.get(text)!;
  }
}
