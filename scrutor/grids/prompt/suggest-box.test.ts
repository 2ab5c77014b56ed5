/*
 * Drives a `SuggestBox` beside an input in a real page and checks when it shows, what keys and
 * clicks report, and where it is placed. Each test starts with an empty `heard`, in which the
 * delegate writes its calls in order: intermediate suggestions end in "?", and a commit adds
 * "accepted". `show` puts the box at a chosen point with an anchor 20 px high, so the expected
 * places can be worked out from the window's size.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AnchorBox } from '../../foundation/page/elements.ts';
import { SuggestBox } from './suggest-box.ts';

let anchor: HTMLElement;
let heard: string[];
let box: SuggestBox;

beforeEach(() => {
  anchor = document.body.appendChild(document.createElement('input'));
  heard = [];
  createBox();
});

afterEach(() => {
  box.removeFromElement();
  anchor.remove();
});

function createBox(maxItemsHeight?: number): void {
  // A test may create a second box; the first must leave the page and drop its window listeners,
  // since `element` takes the first box it finds.
  box?.removeFromElement();
  const delegate = {
    applySuggestion: (text: string, isIntermediate?: boolean) =>
      heard.push(isIntermediate ? `${text}?` : text),
    acceptSuggestion: () => heard.push('accepted'),
  };
  box = new SuggestBox(delegate, anchor, 'generic-suggest', maxItemsHeight);
}

const words = (count: number) => Array.from({ length: count }, (_, index) => `word${index}`);
const element = () => document.querySelector<HTMLElement>('.suggest-box')!;
const rowHeight = () => document.querySelector<HTMLElement>('.suggest-box-content-item')!.offsetHeight;

function show(count: number, { x = 10, y = 10, selectedIndex = -1 } = {}): void {
  box.updateSuggestions(new AnchorBox(x, y, 0, 20), words(count), selectedIndex, true, 'wo');
}

test.for([
  ['a list', ['a', 'b'], false, true],
  ['a single item', ['word'], true, true],
  ['a single item where none is wanted', ['word'], false, false],
  ['what has been typed already', ['wo'], true, false],
  ['nothing', [], true, false],
] as const)('shows or hides: %s', ([, completions, canShowForSingleItem, isShown]) => {
  box.updateSuggestions(undefined, [...completions], 0, canShowForSingleItem, 'wo');
  expect(box.visible()).toBe(isShown);
});

describe('keys', () => {
  // Up from none counts as a step of 0 from -1, which wraps to 99. Page keys stop at the ends
  // instead of wrapping.
  test.for([
    ['Up from none', -1, 'up', 'word99?'],
    ['Up from the first', 0, 'up', 'word99?'],
    ['Down from none', -1, 'down', 'word0?'],
    ['Down from the last', 99, 'down', 'word0?'],
    ['PageUp from none', -1, 'pageUp', 'word0?'],
    ['PageUp near the start', 2, 'pageUp', 'word0?'],
    ['PageDown near the end', 97, 'pageDown', 'word99?'],
  ] as const)('%s', ([, selectedIndex, key, applied]) => {
    show(100, { selectedIndex });
    expect(box[`${key}KeyPressed`]()).toBe(true);
    expect(heard).toEqual([applied]);
  });

  test('Enter without a selected row hides the box and is the owner’s', () => {
    show(3);
    // The key is handled before `visible` is asked, as array items are evaluated in order.
    expect([box.enterKeyPressed(), box.visible(), heard]).toEqual([false, false, []]);
    show(3, { selectedIndex: 1 });
    expect([box.enterKeyPressed(), box.visible(), heard]).toEqual([true, false, ['word1', 'accepted']]);
  });
});

test('a click on a row commits it and leaves the focus alone', async () => {
  anchor.focus();
  show(3);
  // The row's text is split into "wo" and "rd2", but the whole of it is committed.
  await userEvent.click(document.querySelectorAll('.suggest-box-content-item')[2]);
  expect(heard).toEqual(['word2', 'accepted']);
  expect(document.activeElement).toBe(anchor);
});

describe('place', () => {
  test('beside the anchor where there is room, else at the edge of the page', () => {
    show(3, { x: 100, y: 100 });
    const { left, top, width, height } = element().getBoundingClientRect();
    expect([left, top, height]).toEqual([99, 120, 3 * rowHeight() + 2]);
    show(3, { x: innerWidth - 10, y: 100 });
    expect(element().getBoundingClientRect().right).toBe(innerWidth - 1);
    expect(element().offsetWidth).toBe(width);
  });

  test('on the side with more room, as high as fits', () => {
    // With the anchor's 20 px this leaves equal room on both sides, and a tie goes below. One
    // pixel further down, the room above is `middle + 1`, less the 6 px kept from the edge:
    // `middle - 5`.
    const middle = innerHeight / 2 - 10;
    show(100, { y: middle });
    expect(element().className).toContain('under-anchor');
    show(100, { y: middle + 1 });
    expect(element().className).toContain('above-anchor');
    expect(element().offsetHeight).toBe(middle - 5);
    expect(element().getBoundingClientRect().bottom).toBe(middle + 1);
  });

  test('never higher than its limit of rows', () => {
    createBox(6);
    show(3);
    expect(element().offsetHeight).toBe(3 * rowHeight() + 2);
    show(10, { selectedIndex: 9 });
    // The limit is exactly six rows, without the 2 px that a box with room for all its rows adds.
    expect(element().offsetHeight).toBe(6 * rowHeight());
    expect(document.querySelector('.suggest-box > .container')!.scrollTop).toBeGreaterThan(0);
  });
});
