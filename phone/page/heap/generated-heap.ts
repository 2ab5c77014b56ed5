/*
 * Builds a made-up heap for the shop page and lets it grow on demand. The constructor lays down a
 * fixed skeleton of roots, window, document and cart, then fills a catalogue with products until
 * the wanted size is reached. Random choices come from one seeded generator, so an additional draw
 * or a changed order alters what is generated after it. Later calls of `leak` draw nothing and
 * only append to the cart's listeners, so existing nodes keep their numbers and ids.
 */
import { Random } from '../../recording/random.ts';
import { HeapBuilder, type HeapNode } from './heap-builder.ts';

export interface HeapShape {
  seed: number;
  /** About so many nodes, with five edges each. */
  size: number;
  /** Half of all nodes are of the class "Product"; most others share these. */
  classCount?: number;
}

/** The class that `leak` makes. */
export const leakingClass = 'CartListener';
const listenerSize = 48;
const callbackSize = 36;

const classNames = [
  'Object',
  'Array',
  'Price',
  'Review',
  'Stockist',
  'Variant',
  'Picture',
  'Promise',
  'Date',
];
const words = ['canvas', 'leather', 'linen', 'tote', 'satchel', 'duffel', 'ochre', 'indigo', 'moss', 'café'];
const functionNames = ['totalOf', 'openCart', 'render', 'format', ''];
const propertyNames = ['owner', 'next', 'related', 'variant', 'price', 'label', 'source', 'parent'];
/** An object refers to others that were made about when it was, as real ones mostly do. */
const neighbourhood = 200;

/** The shop's heap: the same for the same shape. Objects keep their ids, and none is ever collected. */
export class GeneratedHeap {
  readonly builder = new HeapBuilder();
  readonly window: HeapNode;
  readonly document: HeapNode;
  /** The list that holds on to what leaks. */
  readonly #listeners: HeapNode;
  readonly #random: Random;

  constructor({ seed, size, classCount = classNames.length }: HeapShape) {
    const { builder } = this;
    this.#random = new Random(seed);
    // Must be the first node added, because the builder's first node is the root of the snapshot.
    const root = builder.add('synthetic', '', 0);
    const strongRoots = this.#group(this.#group(root, '(GC roots)'), '(Strong roots)');
    this.window = builder.add('object', 'Window / https://shop.test/', 64);
    builder.link(root, 'shortcut', 'shop.test', this.window);
    builder.append(strongRoots, this.window);

    this.document = this.#member(this.window, 'document', builder.add('native', 'HTMLDocument', 320));
    builder.append(this.#group(root, '(Document DOM trees)'), this.document);
    const dialog = this.#addDetachedTree(this.#group(root, '(Detached DOM trees)'));
    const cart = this.#member(this.window, 'cart', builder.add('object', 'Cart', 56));
    this.#listeners = this.#member(cart, 'listeners', builder.add('object', 'Array', 16));
    this.#member(cart, 'dialog', dialog);
    this.#member(cart, 'coupon', builder.add('regexp', '^[A-Z]{4}-\\d+$', 28));
    this.#member(cart, 'greeting', this.#concatenated('Welcome back, ', 'your bag is waiting.'));
    const catalogue = this.#member(this.window, 'catalogue', builder.add('object', 'Array', 16));
    this.#fill(catalogue, size, classCount);
  }

  /** Adds listeners that nobody removes; tells how many nodes and bytes that made. */
  leak(listenerCount: number): { count: number; size: number } {
    const { builder } = this;
    for (let made = 0; made < listenerCount; made++) {
      const listener = builder.add('object', leakingClass, listenerSize);
      this.#member(listener, 'callback', builder.add('closure', 'onCartChanged', callbackSize));
      builder.append(this.#listeners, listener);
    }
    // Each listener brings a closure of its own: 12 listeners make 24 nodes and 12 * (48 + 36) =
    // 1008 bytes.
    return { count: 2 * listenerCount, size: listenerCount * (listenerSize + callbackSize) };
  }

  #fill(catalogue: HeapNode, size: number, classCount: number): void {
    const { builder } = this;
    const random = this.#random;
    // Together with the map and the code below, this fixes the numbering: the product of round r
    // is node first + 2 + 2r and its detail is the node after it. The links below rely on that, so
    // a round must add exactly two nodes, and nothing may be added between the code and the first
    // round.
    const first = builder.nodeCount;
    const map = builder.add('hidden', 'system / Map', 80);
    const code = builder.add('code', 'app.8f3a.js', 4096);
    builder.link(map, 'internal', 'code_cache', code);
    for (let round = 0; builder.nodeCount < size; round++) {
      const product = builder.add('object', 'Product', random.between(4, 12) * 8);
      builder.append(catalogue, product);
      builder.link(product, 'internal', 'map', map);
      const detail = this.#member(product, 'detail', this.#addDetail(round, classCount, code));
      // Seven more edges in each round. They lead to products, so that a detail has one owner.
      for (let link = 0; link < 7; link++) {
        // About one link in ten may reach back to any earlier round; the others stay within the
        // last 200. Near the start, the reach is cut to the rounds that exist.
        const reach = random.next() < 0.1 ? round : Math.min(round, neighbourhood);
        // In round 10, a draw of 3 leads to the product of round 7, node first + 16. A draw of 0
        // leads to the round's own product.
        const other = first + 2 + 2 * (round - random.between(0, reach));
        // In every fourth round the detail is a string or a function, which gets no properties
        // here, so the product takes all seven links. Otherwise the product has four and the
        // detail three.
        builder.link(round % 4 && link > 3 ? detail : product, 'property', propertyNames[link], other);
      }
    }
  }

  /** Every fourth is a string or a function; the others are objects. */
  #addDetail(round: number, classCount: number, code: HeapNode): HeapNode {
    const { builder } = this;
    const random = this.#random;
    if (round % 8 === 0) {
      // The round number makes each text different, so no two of these strings share a name.
      const text = `${random.of(words)} ${random.of(words)} no. ${round}`;
      return builder.add('string', text, 16 + text.length);
    }
    if (round % 8 === 4) {
      const closure = builder.add('closure', random.of(functionNames), callbackSize);
      builder.link(closure, 'internal', 'code', code);
      return closure;
    }
    const number = random.between(0, classCount - 1);
    // Numbers past the list reuse a name with the number attached, which keeps classes distinct: 3
    // gives "Review", 12 gives "Review12".
    const name = classNames[number % classNames.length] + (number < classNames.length ? '' : number);
    return builder.add('object', name, random.between(2, 24) * 8);
  }

  /**
   * Returns only the first element. Whoever holds it keeps the whole tree reachable, as each
   * element leads to the tree and the tree to all its elements.
   */
  #addDetachedTree(trees: HeapNode): HeapNode {
    const { builder } = this;
    const names = ['HTMLDivElement', 'HTMLHeadingElement', 'HTMLParagraphElement', 'HTMLButtonElement'];
    const tree = builder.add('native', `Detached DOM tree / ${names.length} entries`, 0);
    builder.append(trees, tree);
    const elements = names.map(name => builder.add('object', name, 40));
    for (const element of elements) {
      builder.append(tree, element);
      builder.link(element, 'internal', 'native', tree);
    }
    return elements[0];
  }

  #concatenated(first: string, second: string): HeapNode {
    const { builder } = this;
    // The size covers the joining node alone; the characters are counted in its two parts.
    const whole = builder.add('concatenated string', '', 20);
    builder.link(whole, 'internal', 'first', builder.add('string', first, 16 + first.length));
    builder.link(whole, 'internal', 'second', builder.add('string', second, 16 + second.length));
    return whole;
  }

  #group(parent: HeapNode, name: string): HeapNode {
    const group = this.builder.add('synthetic', name, 0);
    this.builder.append(parent, group);
    return group;
  }

  /**
   * Returns the value rather than the owner, so that a node can be added, linked and kept in one
   * expression.
   */
  #member(owner: HeapNode, name: string, value: HeapNode): HeapNode {
    this.builder.link(owner, 'property', name, value);
    return value;
  }
}
