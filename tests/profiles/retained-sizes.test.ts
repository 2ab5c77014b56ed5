import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';
import { Random } from '../../phone/recording/random.ts';
import { test } from '../browser.ts';
import { Profiles } from './testing.ts';

/** Albums own their pictures. Weak references, weak maps and a registry know the same objects. */
const program = `
  class Note { words = Array.from({ length: 20 }, Math.random); }
  class Picture { bytes = Array.from({ length: 500 }, Math.random); }
  class Album { pictures = Array.from({ length: 10 }, () => new Picture()); }
  class Shelf { albums = Array.from({ length: 5 }, () => new Album()); }
  globalThis.shelves = [new Shelf(), new Shelf()];
  globalThis.known = { references: [], notes: new WeakMap(), lists: new WeakMap() };
  globalThis.registry = new FinalizationRegistry(() => {});
  for (const album of shelves.flatMap(shelf => shelf.albums)) {
    known.lists.set(album, album.pictures);
    for (const picture of album.pictures) {
      known.references.push(new WeakRef(picture));
      known.notes.set(picture, new Note());
      registry.register(picture, 'gone', picture);
    }
  }
  // A reference keeps its target to the end of the turn in which it was made.
  setTimeout(() => require('node:v8').writeHeapSnapshot(process.argv[1]));
`;
const classNames = ['Note', 'Picture', 'Album', 'Shelf'];

function writeSnapshot(): string {
  const folder = mkdtempSync(join(tmpdir(), 'scrutor-heap-'));
  try {
    const path = join(folder, 'albums.heapsnapshot');
    execFileSync(process.execPath, ['-e', program, path]);
    return readFileSync(path, 'utf8');
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** The plain reading of a snapshot: what is lost when one object goes. */
class Heap {
  readonly #nodes: { type: string; name: string; id: number; size: number; targets: number[] }[] = [];
  readonly #reached: Set<number>;

  constructor(text: string) {
    const { snapshot, nodes, edges, strings } = JSON.parse(text);
    const { node_fields, node_types, edge_fields, edge_types } = snapshot.meta;
    let edge = 0;
    for (let start = 0; start < nodes.length; start += node_fields.length) {
      const [type, name, id, size, edgeCount] = nodes.slice(start, start + 5);
      const targets: number[] = [];
      for (const end = edge + edgeCount * edge_fields.length; edge < end; edge += edge_fields.length) {
        const edgeType = edge_types[0][edges[edge]];
        // What a weak map holds for a key goes with the key, whatever its table says.
        const isOwnTable = edgeType === 'internal' && strings[edges[edge + 1]].endsWith(`(table @${id})`);
        if (edgeType !== 'weak' && !isOwnTable) targets.push(edges[edge + 2] / node_fields.length);
      }
      this.#nodes.push({ type: node_types[0][type], name: strings[name], id, size, targets });
    }
    this.#reached = this.#reach();
  }

  idsOf(className: string): number[] {
    return this.#nodes
      .filter(({ type, name }) => type === 'object' && name === className)
      .map(({ id }) => id);
  }

  sizeLostWithout(id: number): number {
    const left = this.#reach(this.#nodes.findIndex(node => node.id === id));
    return [...this.#reached].reduce((sum, node) => sum + (left.has(node) ? 0 : this.#nodes[node].size), 0);
  }

  #reach(without?: number): Set<number> {
    const reached = new Set([0]);
    for (const node of reached) {
      for (const target of this.#nodes[node].targets) if (target !== without) reached.add(target);
    }
    return reached;
  }
}

test('an object retains what is unreachable without it, whoever else knows that weakly', async ({ open }) => {
  const text = writeSnapshot();
  const heap = new Heap(text);
  const random = new Random(25);
  const ids = Array.from({ length: 20 }, (_, index) => random.of(heap.idsOf(classNames[index % 4])));

  const page = await open();
  const profiles = await Profiles.show(page);
  await profiles.load('albums.heapsnapshot', text);
  await profiles.item('albums').click();
  await profiles.find('.views-container td.count-column').first().waitFor();
  await page.keyboard.press('Control+F');
  const shown = new Map<number, number>();
  for (const id of ids) {
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.type(`@${id}`);
    const row = profiles.find('.highlighted-row');
    await expect.poll(() => row.locator('.object-column').textContent()).toMatch(new RegExp(` @${id}$`));
    const size = await row.locator('.retainedSize-column span').first().textContent();
    shown.set(id, Number(size!.replace(/\D/g, '')));
  }
  expect(shown).toEqual(new Map(ids.map(id => [id, heap.sizeLostWithout(id)])));
  expect(Math.min(...heap.idsOf('Album').map(id => heap.sizeLostWithout(id)))).toBeGreaterThan(40_000);
});
