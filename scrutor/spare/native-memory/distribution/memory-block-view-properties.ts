/*
 * Maps the name of a memory block to the title and colour it is shown with. Callers go through
 * _forMemoryBlock, which looks into a table shared by all calls and falls back to the bare name,
 * so a block such as Text needs no entry.
 */
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { MemoryBlock } from './memory-block.ts';

/** How the blocks of one name are shown. */
export class MemoryBlockViewProperties {
  private static _standardBlocks: Map<string, MemoryBlockViewProperties> | undefined;

  private constructor(
    /** A colour, or "inherit" for that of the block above. */
    readonly _fillStyle: string,
    readonly _name: string,
    readonly _description: string,
  ) {}

  static _forMemoryBlock({ name }: Pick<MemoryBlock, 'name'>): MemoryBlockViewProperties {
    // Built at the first call and kept, so the titles are looked up once.
    MemoryBlockViewProperties._standardBlocks ??= MemoryBlockViewProperties._initialize();
    const standard = MemoryBlockViewProperties._standardBlocks.get(name);
    // A new object at each call, unlike the standard ones: Text yields the title Text and the
    // colour "inherit".
    return standard ?? new MemoryBlockViewProperties('inherit', name, name);
  }

  private static _initialize(): Map<string, MemoryBlockViewProperties> {
    const blocks = [
      ['ProcessPrivateMemory', UIString('Total'), 'hsl(0, 0%, 60%)'],
      ['OwnersTypePlaceholder', UIString('OwnersTypePlaceholder'), 'hsl(0, 0%, 80%)'],
      ['Other', UIString('Other'), 'hsl(0, 0%, 60%)'],
      ['Image', UIString('Images'), 'hsl(220, 80%, 70%)'],
      ['JSHeap', UIString('JavaScript heap'), 'hsl(100, 60%, 50%)'],
      ['JSExternalResources', UIString('JavaScript external resources'), 'hsl(90, 40%, 80%)'],
      ['CSS', UIString('CSS'), 'hsl(90, 60%, 80%)'],
      ['DOM', UIString('DOM'), 'hsl(0, 50%, 60%)'],
      ['Velsor', UIString('Scrutor data'), 'hsl(0, 80%, 60%)'],
      ['Resources', UIString('Resources'), 'hsl(36, 90%, 50%)'],
      ['GlyphCache', UIString('Glyph cache resources'), 'hsl(40, 80%, 80%)'],
      ['DOMStorageCache', UIString('DOM storage cache'), 'hsl(35, 80%, 80%)'],
      ['RenderTree', UIString('Render tree'), 'hsl(60, 80%, 60%)'],
      ['MallocWaste', UIString('Memory allocator waste'), 'hsl(20, 80%, 50%)'],
    ];
    // The rows hold name, title and colour, while the constructor wants colour, name and title.
    // All are strings, so the type checker would not notice a mix-up.
    return new Map(
      blocks.map(([name, description, fill]) => [
        name,
        new MemoryBlockViewProperties(fill, name, description),
      ]),
    );
  }
}
