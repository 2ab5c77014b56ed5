/*
 * Takes many walks of mixed user, page and phone steps through a real elements tree and looks for
 * one in which a key acts on a node that was not meant. A Walk keeps the tree and its page beside
 * a small model, the ids in meant; press compares what a key has sent with that model, and a text
 * that it returns ends the walk as a difference. Commands stay pending until an answer step
 * carries out the oldest on the page, so replies and insertions come in many orders. A walk
 * without a difference ends with a check that keys still work.
 */
import { expect, test, vi } from 'vitest';
import { findDifference, type Step } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { openTree } from './testing.ts';

const markup = [
  '<body id="body"><p id="p"></p>',
  '<ul id="l"><li id="a"><b id="x"></b><i id="y"></i></li><li id="b"></li><li id="c"></li></ul>',
  '<ol id="m"><li id="d"></li><li id="e"></li></ol>',
].join('');

/** Commands that show by which node a key has acted. */
const actions = ['removeNode', 'moveTo', 'resolveNode', 'getOuterHTML', 'setOuterHTML', 'undo'].map(
  name => `DOM.${name}`,
);
const isAction = ({ method }: { method: string }) => actions.includes(method);

/** The page may draw any of its elements anew; it is then another node with the same id. */
class Walk {
  readonly opened = openTree(markup);
  readonly list = this.opened.tree.element;
  /**
   * What performance.now gives, in ms. It stands still except in rest.
   */
  now = 0;
  /** The whole model: the ids of what the user has chosen, or has had time to see. */
  meant: (string | undefined)[] = [];
  /** Of the elements that the user has deleted: those that the tree selects next. */
  readonly neighbours = new Map<string | undefined, string | undefined>();
  /** What Ctrl+Z takes back, the latest last. */
  readonly history: (() => void)[] = [];
  /**
   * One for each undo that is not yet answered, the oldest first, as they are answered in that
   * order.
   */
  private readonly _undoCallbacks: (() => void)[] = [];

  constructor() {
    const { tree, row } = this.opened;
    vi.spyOn(performance, 'now').mockImplementation(() => this.now);
    // In the capture phase at the parent, so that the tree handles a shortcut before listeners on
    // the list get the key.
    this.list.parentElement!.addEventListener('keydown', event => tree.handleShortcut(event), true);
    for (const selector of ['#x', '#b', '#d']) row(selector);
    tree.selectDOMNode(this.opened.page.node('#b'));
    this.list.focus();
    this.meant = [this.selected];
    // Drops what the setup has sent: answer takes the first action that it finds here, and that
    // has to be one of the walk.
    this.opened.backend.commands.length = 0;
  }

  get selected(): string | undefined {
    return this.opened.tree.selectedDOMNode()?.getAttribute('id');
  }

  /** Of the elements that the page could change. One stays. */
  at(choice: number): Element | undefined {
    const elements = this.opened.page.source.querySelectorAll('body :not(#p)');
    // With no element left, the remainder of a division by 0 is NaN, and the index gives
    // undefined; the steps then do nothing.
    return elements[choice % elements.length];
  }

  click(choice: number): void {
    if (!this.opened.tree.isVisible) return;
    // Rows within collapsed ones cannot be clicked. A closing tag has a row, too, and may be
    // chosen.
    const rows = [...this.list.querySelectorAll('li')].filter(row => row.checkVisibility());
    const press = new MouseEvent('mousedown', { clientX: 600, bubbles: true, cancelable: true });
    rows[choice % rows.length].dispatchEvent(press);
    this.list.focus();
    this.meant = [this.selected];
  }

  /** Gives what was done to a node that the user has not meant. */
  press(key: string, ctrlKey = false): string | undefined {
    const { backend, tree } = this.opened;
    if (!tree.isVisible) return undefined;
    const row = tree.selectedTreeElement;
    // Commands from earlier keys may still be pending; they must not count as the work of this
    // one.
    const former = new Set(backend.commands);
    this.list.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true }));
    // A changed selection is the new choice, together with the neighbour noted for it if the user
    // had deleted that element before. This comes before the comparison, so a key that moves the
    // selection and also acts is measured by the new row.
    if (row !== tree.selectedTreeElement) this.meant = [this.selected, this.neighbours.get(this.selected)];
    const acts = backend.commands.filter(command => !former.has(command) && isAction(command));
    const hits = acts.map(({ method, params }) => [method, this.element(params!.nodeId)?.id]);
    // A command for an element that has left the page has no id here and is passed over. With b
    // meant, a removal of c gives "DOM.removeNode,c, and b was meant".
    const strangers = hits.filter(([, id]) => id && !this.meant.includes(id));
    return strangers.length ? `${strangers}, and ${this.meant} was meant` : undefined;
  }

  /** Opens the selected element's markup, types there and sends it. */
  rewrite(): string | undefined {
    const { backend } = this.opened;
    // The first F2 asks for the markup, and the editor can open only after the reply, so all such
    // requests are answered before looking for it.
    const difference = this.press('F2');
    while (backend.sent('DOM.getOuterHTML').length)
      backend.answer('DOM.getOuterHTML', { outerHTML: '<li></li>' });
    const editor = this.list.querySelector('textarea');
    if (!editor) return difference;
    editor.value += '!';
    // A difference from the first F2 is returned as it is; the second F2, which sends the text, is
    // then not pressed.
    return difference ?? this.press('F2');
  }

  /**
   * Finds nothing for a node that has left the page: answer refuses such a command, and press
   * ignores it.
   */
  element(nodeId: unknown): Element | undefined {
    const { source } = this.opened.page;
    return [...source.querySelectorAll('*')].find(element => this.opened.page.id(element) === nodeId);
  }

  rest(): void {
    if (!this.opened.tree.isVisible) return;
    // Drawn first, so that the selection read below is the one that the user sees during the
    // second that passes.
    this.opened.tree._updateModifiedNodes();
    this.now += 1000;
    this.expect(this.selected);
  }

  /** What the user has replaced is still meant when it comes. */
  expect(id: string | undefined): void {
    const { backend } = this.opened;
    const isWaiting = ['moveTo', 'setOuterHTML', 'undo'].some(name => backend.sent(`DOM.${name}`).length);
    // With a move of b pending and c now selected, b and c are both meant, as b's successor may
    // still take the selection. With nothing pending, c alone is.
    this.meant = isWaiting ? [...this.meant, id] : [id];
  }

  /** What the user deletes makes room for its neighbour, whether the phone has done it or the page was faster. */
  expectNeighbour(element: Element): void {
    // To be called while the element is still in the page and its removal still pending: both the
    // row's siblings and the command are read here.
    const { backend, page, tree } = this.opened;
    const row = tree.getCachedTreeElement(page.node(element));
    const selected = tree.selectedTreeElement;
    const isDeleted = backend
      .sent('DOM.removeNode')
      .some(({ params }) => params!.nodeId === page.id(element));
    if (!row || !isDeleted) return;
    // Deleting b notes a before it; deleting a, which has none before it, notes b. An only child
    // leaves its parent.
    const neighbour = (row.previousSibling ?? row.nextSibling ?? row.parent) as typeof row;
    this.neighbours.set(element.id, neighbour.node.getAttribute('id'));
    if (selected?.representedObject === row.node) this.expect(this.neighbours.get(element.id));
  }

  undo(): void {
    if (!this.opened.tree.isVisible) return;
    // Before the undo is sent, as the insertions that it causes may be told of before its reply.
    this._undoCallbacks.push(this.opened.tree.followUndo());
    Velsor.domAgent.undo(() => this._undoCallbacks.shift()!());
  }

  /** The phone does what it was told first, and answers before it tells of that, or afterwards. */
  answer(answersFirst: boolean): void {
    const { backend, page } = this.opened;
    // The oldest pending action goes first. Without one the step does nothing.
    const next = backend.commands.find(isAction);
    if (!next) return;
    const { method, params = {} } = next;
    const element = this.element(params.nodeId);
    if (method === 'DOM.undo') {
      // With an empty history the undo changes nothing but is still answered, so that its callback
      // leaves the queue.
      this.history.pop()?.();
      backend.answer(method);
    } else if (!element?.parentElement || !/remove|move|set/.test(method)) {
      // Refused are actions on an element that has gone or has no parent element, and those that
      // change nothing in the page, such as resolveNode.
      backend.refuse(method, 'No');
    } else if (method === 'DOM.setOuterHTML') {
      if (answersFirst) backend.answer(method);
      // The typed text is not parsed: a copy with the same id takes the element's place, which is
      // what the tree has to follow. The history gets no entry for it.
      this.redraw(element);
      if (!answersFirst) backend.answer(method);
    } else if (method === 'DOM.removeNode') {
      // Taken before the removal, after which the element has neither parent nor siblings.
      const place = placeOf(element);
      this.history.push(() => {
        if (place.parent.isConnected) page.insert(place.parent, element.cloneNode(true), place.previous());
      });
      // Before the answer and the removal, each of which would take away what it reads.
      this.expectNeighbour(element);
      if (answersFirst) backend.answer(method);
      page.remove(element);
      if (!answersFirst) backend.answer(method);
    } else {
      const target = this.element(params.targetNodeId);
      const anchor = this.element(params.insertBeforeNodeId);
      // The page may have changed since the key was pressed: the target may be gone, or the anchor
      // may lie elsewhere by now.
      if (!target || (anchor && anchor.parentNode !== target)) backend.refuse(method, 'No');
      else {
        const place = placeOf(element);
        const moved = element.cloneNode(true) as Element;
        this.history.push(() => {
          // Looked up by id, since the page may have redrawn the moved element. It cannot go back
          // if its old parent has gone or now lies within it.
          const current = page.source.getElementById(moved.id);
          if (!current || !place.parent.isConnected || current.contains(place.parent)) return;
          page.remove(current);
          page.insert(place.parent, moved.cloneNode(true), place.previous());
        });
        // The copy gets its id before it is in the page, so that an early answer can name a node
        // that the tree does not know yet.
        const nodeId = page.id(moved);
        if (answersFirst) backend.answer(method, { nodeId });
        page.remove(element);
        // Read after the removal, so that the element never serves as its own predecessor: when c
        // moves to the end of l, the last child is b by then.
        page.insert(target, moved, (anchor ? anchor.previousSibling : target.lastChild) ?? undefined);
        if (!answersFirst) backend.answer(method, { nodeId });
      }
    }
  }

  redraw(element: Element): void {
    const { page } = this.opened;
    const place = placeOf(element);
    page.remove(element);
    page.insert(place.parent, element.cloneNode(true), place.previous());
  }

  /** Once all is quiet, there is a selected node, and it has the keys. */
  findDeadKeys(): string | undefined {
    const { backend, tree } = this.opened;
    tree.setVisible(true);
    // Each answer takes one action off the list, so this ends once no reply is due.
    while (backend.commands.some(isAction)) this.answer(false);
    this.rest();
    // What the key hits does not matter here, only that it sends a command at all.
    this.press('h');
    return backend.commands.some(isAction) ? undefined : `H does nothing by ${this.selected}`;
  }

  /**
   * One test takes many walks, so each clears its own tree away instead of leaving them all until
   * the test is finished.
   */
  end(): void {
    // Nobody waits for an editor any more.
    window.dispatchEvent(new MouseEvent('mousedown'));
    this.opened.updater.dispose();
    this.opened.tree.removeChildren();
    this.list.parentElement!.remove();
  }
}

function placeOf({ parentElement, previousSibling }: Element) {
  const parent = parentElement!;
  return {
    parent,
    // Asked for only when the element is put back: the former sibling may have left the parent by
    // then, and gives undefined.
    previous: () => (previousSibling?.parentNode === parent ? previousSibling : undefined),
  };
}

/**
 * Steps bring their choice into range by a remainder: 2 makes arrow go left, 1 makes move go up, 0
 * lets answer reply first. A truthy result counts as a difference, so a step that has none to tell
 * must return nothing.
 */
const steps = {
  Delete: walk => walk.press('Delete'),
  hide: walk => walk.press('h'),
  F2: walk => walk.press('F2'),
  rewrite: walk => walk.rewrite(),
  move: (walk, choice) => walk.press(choice % 2 ? 'ArrowUp' : 'ArrowDown', true),
  arrow: (walk, choice) => walk.press(`Arrow${['Up', 'Down', 'Left', 'Right'][choice % 4]}`),
  click: (walk, choice) => walk.click(choice),
  undo: walk => walk.undo(),
  rest: walk => walk.rest(),
  leave({ opened: { tree } }) {
    tree.setVisible(false);
  },
  comeBack(walk) {
    walk.opened.tree.setVisible(true);
    walk.list.focus();
  },
  draw: walk => walk.opened.tree._updateModifiedNodes(),
  answer: (walk, choice) => walk.answer(choice % 2 === 0),
  remove(walk, choice) {
    const element = walk.at(choice);
    if (!element) return;
    // Before the removal, while the row still has its siblings.
    walk.expectNeighbour(element);
    walk.opened.page.remove(element);
  },
  redraw(walk, choice) {
    const element = walk.at(choice);
    if (!element) return;
    walk.expectNeighbour(element);
    walk.redraw(element);
  },
  insert(walk, choice) {
    const element = walk.at(choice);
    if (element) walk.opened.page.insert(element.parentElement!, `<li id="new${choice}"></li>`);
  },
} satisfies Record<string, (walk: Walk, choice: number) => unknown>;

function take(path: Step<keyof typeof steps>[]): unknown {
  const walk = new Walk();
  try {
    for (const [name, choice] of path) {
      const step: (walk: Walk, choice: number) => unknown = steps[name];
      const difference = step(walk, choice);
      if (difference) return difference;
    }
    return walk.findDeadKeys();
  } finally {
    // Also after a difference or an exception, so that the next walk starts with an empty page.
    walk.end();
  }
}

test('a key acts by nothing but what the user has chosen or seen, whatever page and phone do meanwhile', () => {
  // Walks refuse commands on purpose, and no message about that is wanted.
  Velsor.showErrorMessage = () => {};
  const names = Object.keys(steps) as (keyof typeof steps)[];
  expect(findDifference(names, { walks: 300, length: 14 }, take)).toBeUndefined();
});
