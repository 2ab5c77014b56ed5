import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { installDragHandle } from './dragging.ts';
import { dragBy, pressAndMove } from './testing.ts';

let handle: HTMLElement;

beforeEach(() => {
  handle = createChild(document.body, 'div');
  handle.style.cssText = 'position: absolute; left: 100px; top: 100px; width: 40px; height: 40px';
});

afterEach(() => handle.remove());

const glassPanes = () => document.querySelectorAll('.glass-pane').length;

test('reports moves and release, and leaves the page as it was', () => {
  const move = vi.fn();
  const end = vi.fn(() => expect([document.body.style.cursor, glassPanes()]).toEqual(['', 0]));
  installDragHandle(handle, undefined, move, end, 'move');

  const pointer = pressAndMove(handle, { x: 5, y: 5 });
  expect([document.body.style.cursor, glassPanes()]).toEqual(['move', 0]);
  pointer('pointermove', { x: 50, y: 0 });
  expect(glassPanes()).toBe(1);
  // A second press changes nothing while the first lasts.
  pointer('pointerdown', { x: 0, y: 0 });
  pointer('pointerup', { x: 50, y: 0 });
  expect([move.mock.calls.length, end.mock.calls.length]).toEqual([2, 1]);

  pointer('pointermove', { x: 60, y: 0 });
  expect(move).toHaveBeenCalledTimes(2);
});

test('a refused start is no drag, and a move can end one', () => {
  const move = vi.fn(() => true);
  const end = vi.fn();
  let allowed = false;
  installDragHandle(handle, () => allowed, move, end, 'move');
  dragBy(handle, 10);
  expect(move).not.toHaveBeenCalled();

  allowed = true;
  const pointer = pressAndMove(handle, { x: 10, y: 0 }, { x: 20, y: 0 });
  pointer('pointerup', { x: 20, y: 0 });
  expect(move).toHaveBeenCalledTimes(1);
  expect(end).not.toHaveBeenCalled();
  expect(document.body.style.cursor).toBe('');
});
