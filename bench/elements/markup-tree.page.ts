/*
 * Builds a tree of elements over a test page and times it until a frame has shown the outcome.
 * Each exported scene begins with open, which empties the body and starts a new model. The two
 * scenes with many rows then share measure, which times the tree, its longest task and a batch of
 * changes, and finally copies the finished tree as plain elements for comparison. The other two
 * time a collapsed branch under constant changes and the opening of a huge script.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/ui/icons.css';
import { startDOMModel, TestPage } from '../../scrutor/dom/testing.ts';
import { createChild } from '../../scrutor/foundation/page/elements.ts';
import { ElementsTreeOutline } from '../../scrutor/nodes/tree/elements-tree-outline.ts';
import { frameCost, timeNextFrame } from '../frame-cost.ts';
import { LongestTask } from '../longest-task.ts';

/** In milliseconds. */
export interface ManyRows {
  total: number;
  /**
   * In milliseconds; 0 is read by the bench as nothing above 50.
   */
  longestTask: number;
  /** Of 50 changes, with the frame that shows them. */
  batch: number;
  /** The same rows as plain elements, in one go. */
  plain: number;
}

const items = (count: number) => '<li class="item" data-id="12">An item</li>'.repeat(count);

/**
 * Expanding the list happens before measure, so only the click on the tree's first button and what
 * follows from it is timed.
 */
export function showAll(count: number): Promise<ManyRows> {
  const scene = open(`<ul>${items(count)}</ul>`);
  scene.row('ul').expand();
  return measure(scene, () => scene.tree.element.querySelector('button')!.click());
}

/**
 * A list and its 99 items make 100 nodes, so 20,000 nodes are 200 lists. The count should be a
 * multiple of 100, as repeat drops a fraction.
 */
export function expandRecursively(count: number): Promise<ManyRows> {
  const scene = open(`<div>${`<ul>${items(99)}</ul>`.repeat(count / 100)}</div>`);
  const row = scene.row('div');
  return measure(scene, () => {
    row.expandRecursively();
    // The answer is given within the timed work, so that building the nodes it brings counts as
    // well.
    scene.backend.answer('DOM.requestChildNodes');
  });
}

/** The share of the thread that changes in a branch take which was open once, and the rows that they make. */
export async function busyBranch(changesPerSecond: number): Promise<{ share: number; rows: number }> {
  const { backend, page, tree, row } = open(`<ul>${items(400)}</ul>`);
  // Revealing an item opens the list, so its rows exist before it is collapsed.
  row('li');
  row('ul').collapse();
  let rows = 0;
  const createRow = tree._createRow.bind(tree);
  // Wrapped only now, so that rows made while the branch was open are not counted.
  tree._createRow = (...values) => {
    rows++;
    return createRow(...values);
  };
  const [parentNodeId, nodeId] = [page.id('ul'), page.id('li')];
  const ids = page
    .node('ul')
    .children()!
    .map(child => child.id);
  let nextId = 100_000;
  // Inserts an item, changes it, changes one of the old items and removes the item of the call
  // before. With 400 old items, number 100,005 changes the one at index 5 and removes 100,004. The
  // first call has nothing to remove, and after it the list keeps the same length.
  const fourChanges = () => {
    const node = { nodeId: ++nextId, nodeType: 1, nodeName: 'LI' };
    backend.report('DOM.childNodeInserted', { parentNodeId, previousNodeId: nodeId, node });
    backend.report('DOM.attributeModified', { nodeId: nextId, name: 'class', value: 'new' });
    backend.report('DOM.attributeModified', {
      nodeId: ids[nextId % ids.length],
      name: 'id',
      value: `i${nextId}`,
    });
    if (nextId > 100_001) backend.report('DOM.childNodeRemoved', { parentNodeId, nodeId: nextId - 1 });
  };
  const rounds = 40;
  let busy = 0;
  for (let round = 0; round < rounds; round++) {
    await new Promise(resolve => setTimeout(resolve, 50));
    const start = performance.now();
    // At 2000 changes a second, a round of 50 ms owes 100 of them, which is 25 calls.
    for (let count = 0; count < changesPerSecond / 20; count += 4) fourChanges();
    tree._updateModifiedNodes();
    busy += performance.now() - start + (await timeNextFrame());
  }
  // Forty rounds of 50 ms are 2000 ms, so 100 ms of work give a share of 0.05.
  return { share: busy / (rounds * 50), rows };
}

/** Milliseconds until a script of one line is on screen. A page lays out its first huge text far slower than its second. */
export async function openScript(length: number, as: 'tree' | 'plain'): Promise<number> {
  const statement = 'var total=lines.map(function(l){return l.price*2}).join("; ");';
  // The statement has 62 characters and repeat rounds down, so a length of 1,000,000 gives
  // 999,998.
  const text = statement.repeat(length / statement.length);
  const { scroller, tree, row } = open(
    `<script>${statement.repeat(3)}</script><script id="big">${text}</script>`,
  );
  // The grammars have come by then.
  row('script').expand();
  // Coloured text in the small script shows that highlighting is ready, so loading it is not
  // charged to the big one.
  while (!tree.element.querySelector('.gravik-html-js-node span')) await timeNextFrame();
  // Found and revealed before the clock starts; only the expansion is timed.
  const big = row('#big');
  if (as === 'tree') return timeToScreen(() => big.expand());

  const plain = document.createElement('div');
  plain.className = 'source-code';
  plain.style.cssText = 'white-space: pre-wrap; overflow-wrap: anywhere';
  plain.textContent = text;
  // Takes the tree out first, so that the plain text is laid out alone in the same scroller.
  scroller.replaceChildren();
  return timeToScreen(() => scroller.append(plain));
}

/**
 * The tree is wired and visible before the page loads, so it receives the document as it arrives.
 * The row helper also reveals what it finds, which opens the rows above it.
 */
function open(markup: string) {
  document.body.replaceChildren();
  const backend = startDOMModel();
  const page = new TestPage(backend, markup);
  const tree = new ElementsTreeOutline(true, true);
  const scroller = createChild(document.body, 'div', 'fill');
  scroller.style.overflow = 'auto';
  scroller.append(tree.element);
  tree.wireToDomAgent();
  tree.setVisible(true);
  page.load();
  const row = (selector: string) => {
    const found = tree.createTreeElementFor(page.node(selector))!;
    found.reveal();
    return found;
  };
  return { backend, page, tree, scroller, row };
}

async function measure(
  { page, tree, scroller }: ReturnType<typeof open>,
  start: () => void,
): Promise<ManyRows> {
  // The rows count as complete when the tree has one for the last item of the source.
  const last = page.node([...page.source.querySelectorAll('li')].at(-1)!);
  // Lets the work of opening the scene run out before long tasks are watched.
  await timeToScreen(() => {});
  const tasks = new LongestTask();
  const total = await timeToScreen(async () => {
    start();
    while (!tree.getCachedTreeElement(last)) await timeNextFrame();
  });
  const longestTask = tasks.take();
  tasks.stop();

  // Each of these 25 items gets a new attribute value and a new neighbour in front of it, which
  // makes the 50 changes.
  const changed = [...page.source.querySelectorAll('li')].slice(0, 25);
  const batch = await frameCost(round => {
    for (const item of changed) {
      page.setAttribute(item, 'data-id', String(round));
      page.insert(item.parentNode!, '<li></li>', item);
    }
    tree._updateModifiedNodes();
  }, 5);

  // The tree leaves the document but stays intact, so it can still be copied. The copying is part
  // of the plain time, as creating rows is part of the tree's.
  scroller.replaceChildren();
  return {
    total,
    longestTask,
    batch,
    plain: await timeToScreen(() => scroller.append(rebuild(tree.element))),
  };
}

/** The same elements, made one by one as any page would. */
function rebuild(original: Element): Element {
  // Copies names, classes and text, but no other attributes and no listeners.
  const copy = document.createElement(original.localName);
  if (original.className) copy.className = original.className;
  for (let child = original.firstChild; child; child = child.nextSibling) {
    copy.append(child instanceof Element ? rebuild(child) : child.nodeValue!);
  }
  return copy;
}

/**
 * The pause of 300 ms lets earlier work settle and is not part of the result. Work that returns a
 * promise is awaited before the frame is.
 */
async function timeToScreen(work: () => unknown): Promise<number> {
  await new Promise(resolve => setTimeout(resolve, 300));
  const start = performance.now();
  await work();
  await timeNextFrame();
  return performance.now() - start;
}
