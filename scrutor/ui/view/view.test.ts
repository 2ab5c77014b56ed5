/*
 * Checks how views join the page, run their hooks and keep their state across moves, in a real
 * browser whose layout, selection and focus count. Each test starts from a fresh root that is not
 * yet in the page; views inside it are told nothing until that root is shown in the body. The
 * hooks write to one shared log, which is compared as a whole, so a wrong order and a repeated
 * notice both show.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { View } from './view.ts';

let calls: string[];
let root: View;

class RecordingView extends View {
  constructor(readonly name: string) {
    super();
    this.element.className = name;
  }
  override wasShown() {
    calls.push(`${this.name} shown`);
  }
  override willHide() {
    calls.push(`${this.name} hides`);
  }
  override onResize() {
    calls.push(`${this.name} resized`);
  }
}

beforeEach(() => {
  calls = [];
  root = new View();
  // Without this, showing the root in the body would throw, since no view lies above it. It has to
  // happen while the element has no parent.
  root.markAsRoot();
});

afterEach(() => {
  root.detach();
  vi.restoreAllMocks();
});

describe('showing and hiding', () => {
  test('runs the hooks parent first on the way in, children first on the way out', () => {
    const [parent, child] = [new RecordingView('parent'), new RecordingView('child')];
    child.show(createChild(parent.element, 'div'));
    parent.show(root.element);
    expect(calls).toEqual([]);
    expect([parent.isShowing(), child.isShowing()]).toEqual([false, false]);

    // The whole tree is marked as showing first; then each view is told that it was shown and
    // resized before the walk goes on to its children.
    root.show(document.body);
    expect(calls).toEqual(['parent shown', 'parent resized', 'child shown', 'child resized']);
    expect(child.parentView()).toBe(parent);

    calls = [];
    parent.doResize();
    parent.detach();
    parent.doResize();
    expect(calls).toEqual(['parent resized', 'child resized', 'child hides', 'parent hides']);
    expect(child.isShowing()).toBe(false);
  });

  test('a child shown from within its parent’s hook is told once, after the parent', () => {
    const [parent, child] = [new RecordingView('parent'), new RecordingView('child')];
    const wasShown = parent.wasShown;
    parent.wasShown = () => {
      wasShown.call(parent);
      // The parent's hook is still running, so neither this call nor the resize below tells the
      // child. The parent's own walk reaches it after both parent hooks.
      child.show(parent.element);
      parent.doResize();
    };
    root.show(document.body);
    parent.show(root.element);
    expect(calls).toEqual(['parent shown', 'parent resized', 'child shown', 'child resized']);
  });

  test.for(['leaves', 'hides in place'])('what comes after a selected view that %s is not selected', how => {
    const [selected, next] = [new View(), new View()];
    if (how === 'hides in place') selected.setHideOnDetach();
    selected.element.textContent = 'selected';
    next.element.textContent = 'next';
    const place = createChild(root.element, 'pre', 'source-code');
    root.show(document.body);
    selected.show(place);
    const selection = getSelection()!;
    // Both ends of the selection lie outside the selected view, so hiding that view has to clear
    // it; otherwise the range would take in the next view.
    selection.selectAllChildren(root.element);
    selected.detach();
    next.show(place);
    expect(String(selection)).toBe('');
  });

  test('a view that hides in place comes back without moving', () => {
    const view = new RecordingView('view');
    view.setHideOnDetach();
    root.show(document.body);
    view.show(root.element);
    view.show(root.element);
    expect(calls).toEqual(['view shown', 'view resized']);

    view.detach();
    view.detach();
    expect(view.element.parentElement).toBe(root.element);
    expect(view.element.classList.contains('visible')).toBe(false);
    view.show(root.element);
    expect(calls).toEqual(['view shown', 'view resized', 'view hides', 'view shown', 'view resized']);

    calls = [];
    const other = new View();
    other.show(root.element);
    // Each move hides the view at its old place before showing it at the new one. The resize that
    // follows reaches it once, since it has left the first parent's list of children.
    for (const parent of [other, root]) view.show(parent.element);
    root.doResize();
    expect(calls).toEqual([
      ...['view hides', 'view shown', 'view resized'],
      ...['view hides', 'view shown', 'view resized'],
      'view resized',
    ]);

    view.detach(true);
    expect(view.element.parentElement).toBeNull();
  });

  test('a failing hook leaves later notices working', () => {
    const view = new RecordingView('view');
    root.show(document.body);
    const wasShown = vi.spyOn(view, 'wasShown').mockImplementation(() => {
      throw new Error('broken hook');
    });
    expect(() => view.show(root.element)).toThrow('broken hook');
    wasShown.mockRestore();
    // The throw skipped the first resize, but the count of running hooks was lowered all the same.
    // Left raised, it would make this call return at once.
    view.doResize();
    expect(calls).toEqual(['view resized']);
  });
});

test('scroll offsets survive hiding', () => {
  const view = new View();
  view.element.style.cssText = 'height: 50px; overflow: auto';
  createChild(view.element, 'div').style.height = '500px';
  root.show(document.body);
  view.show(root.element);
  // Within the largest offset, 500 - 50 = 450. Hiding stores it before the element leaves the
  // page, and showing sets it again.
  view.element.scrollTop = 120;
  view.detach();
  view.show(root.element);
  expect(view.element.scrollTop).toBe(120);
});

test('a half-typed text and a frame outlive a move, also by way of a waiting room', async () => {
  const [from, to, moving] = [new View(), new View(), new View()];
  const waitingRoom = createChild(root.element, 'div', 'hidden');
  const field = createChild(moving.element, 'span');
  field.contentEditable = 'plaintext-only';
  field.textContent = 'cou';
  const frame = createChild(moving.element, 'iframe');
  root.show(document.body);
  for (const view of [from, to]) view.show(root.element);
  moving.show(from.element);
  field.focus();
  getSelection()!.collapse(field.firstChild, 3);
  const page = frame.contentDocument;
  moving.waitIn(waitingRoom);
  expect([moving.isShowing(), moving.element.parentElement]).toEqual([false, waitingRoom]);
  // The waiting view now belongs to the root, whose element holds the waiting room, so detaching
  // its former parent does not take it along.
  from.detach();
  moving.show(to.element);
  // The letters land after "cou" only if focus and caret came through both moves.
  await userEvent.keyboard('nt');
  expect([moving.isShowing(), field.textContent]).toEqual([true, 'count']);
  expect(frame.contentDocument).toBe(page);
});

test('elements of views are moved by views only', () => {
  vi.spyOn(console, 'trace').mockImplementation(() => {});
  const view = new View();
  const holder = createChild(root.element, 'div');
  const plain = createChild(root.element, 'div');
  expect(() => view.show(document.createElement('div'))).toThrow('Attempt to attach view to orphan node');
  expect(() => holder.appendChild(view.element)).toThrow('Attempt to add view via regular DOM operation.');
  view.show(holder);
  const message = 'Attempt to remove element containing view via regular DOM operation';
  // The holder counts one view inside it. Detaching the view brings that count back to zero, and
  // then the plain removal at the end goes through.
  expect(() => root.element.removeChild(holder)).toThrow(message);
  expect(() => root.element.replaceChildren()).toThrow(message);
  expect(root.element.removeChild(plain)).toBe(plain);
  view.detach();
  root.element.removeChild(holder);
});

test('measures a view at its natural size', () => {
  const view = new View();
  createChild(view.element, 'div').style.cssText = 'width: 70px; height: 30px';
  expect(view.measurePreferredSize()).toEqual({ width: 70, height: 30 });
  expect(view.element.isConnected).toBe(false);
});

test('prints the tree of views', () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const [view, first, inner, second] = ['view', 'first', 'inner', 'second'].map(
    name => new RecordingView(name),
  );
  // Showing sets the class even though nothing above is in the page. The outermost view is never
  // shown itself and so prints without it.
  first.show(view.element);
  inner.show(first.element);
  second.show(view.element);
  view.printViewHierarchy();
  expect(log).toHaveBeenCalledWith(
    [
      '[view] {',
      '    [first visible] {',
      '        [inner visible]',
      '    }',
      '    [second visible]',
      '}',
    ].join('\n'),
  );
});
