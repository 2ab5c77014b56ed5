import type { TestBackend } from '../../network/testing.ts';

export const command = 'Memory.getProcessMemoryDistribution';

export const graphMeta = {
  node_fields: ['type', 'name', 'id', 'self_size', 'edge_count'],
  node_types: [['object'], 'string', 'number', 'number', 'number'],
  edge_fields: ['type', 'name_or_index', 'to_node'],
  edge_types: [['property', 'element'], 'string_or_number', 'node'],
};

export interface NativeObject {
  className: string;
  name?: string;
  id: number;
  size: number;
  /** By the edge's name, the id that it leads to. */
  edges?: Record<string, number>;
  /** A second id, under which edges may know the object. */
  baseId?: number;
}

/** The root holds the document, and that two pictures and a canvas. It knows the logo by its base id, 7. */
export const page: NativeObject[][] = [
  [
    { className: 'Pellam::HTMLCanvasElement', name: 'chart', id: 1, size: 4096 },
    { className: 'Pellam::CachedImage', name: 'logo.png', id: 3, baseId: 7, size: 1024, edges: { bits: 4 } },
  ],
  [
    { className: 'Pellam::Bitmap', id: 4, size: 9216 },
    { className: 'Pellam::CachedImage', name: 'hero.jpg', id: 5, size: 204_800 },
  ],
  [
    { className: 'Pellam::Document', id: 6, size: 512, edges: { canvas: 1, logo: 7, hero: 5 } },
    { className: 'Root', id: 2, size: 0, edges: { document: 6 } },
  ],
];

/** One chunk for each list of objects. Every edge has the type "element", which a script's graph would number. */
export function chunksOf(lists: NativeObject[][]): object[] {
  let stringCount = 0;
  return lists.map(objects => {
    const strings: string[] = [];
    const indexOf = (text: string) => stringCount + strings.push(text) - 1;
    const chunk = {
      strings,
      nodes: objects.flatMap(({ className, name = '', id, size, edges = {} }) => [
        ...[className, name].map(indexOf),
        ...[id, size, Object.keys(edges).length],
      ]),
      edges: objects.flatMap(({ edges = {} }) =>
        Object.entries(edges).flatMap(([name, id]) => [1, indexOf(name), id]),
      ),
      baseToRealNodeId: objects.flatMap(({ id, baseId }) => (baseId ? [baseId, id] : [])),
    };
    stringCount += strings.length;
    return chunk;
  });
}

export function sendChunks(backend: TestBackend, chunks: unknown[]): void {
  for (const chunk of chunks) backend.report('Memory.addNativeSnapshotChunk', { chunk });
}

/** Serves the oldest capture. */
export function serve(backend: TestBackend, graph = page, memoryBlock: object = {}): void {
  sendChunks(backend, chunksOf(graph));
  backend.answer(command, { memoryBlock, graphMeta });
}
