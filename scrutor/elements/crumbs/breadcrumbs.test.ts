import { expect, test } from 'vitest';
import { openPanel, textsOf } from '../testing.ts';
import { fitCrumbs } from './crumb-fitting.ts';

const press = (crumb: Element) => crumb.dispatchEvent(new MouseEvent('mousedown'));

test('the crumbs lead up and back down, and follow a change of their nodes', async () => {
  const { page, panel, select } = openPanel('<!doctype html><p id="a" class="x y">text<!-- c --></p><hr>');
  const paragraph = page.source.querySelector('p')!;
  const crumbsOf = (node: Node) => {
    panel.selectDOMNode(page.node(node));
    return textsOf('.crumb').join(' ');
  };
  expect(crumbsOf(page.source.doctype!)).toBe('<!DOCTYPE>');
  expect(crumbsOf(paragraph.lastChild!)).toBe('html body p#a.x.y <!-->');
  expect(crumbsOf(paragraph.firstChild!)).toBe('html body p#a.x.y (text)');

  press(document.querySelectorAll('.crumb')[1]);
  expect([panel.selectedDOMNode(), textsOf('.crumb').length]).toEqual([page.node('body'), 4]);
  select('hr');
  page.setAttribute('body', 'class', 'dark');
  await expect.poll(() => textsOf('.crumb')).toEqual(['html', 'body.dark', 'hr']);
  panel.selectDOMNode(undefined);
  expect(textsOf('.crumb')).toEqual([]);
});

/** A crumb is drawn as "W" (whole, 3 wide), "c" (compact, 2), "." (collapsed, 1) or "_" (hidden). */
test.each([
  { room: 15, selected: 4, sizes: 'WWWWW' },
  { room: 13, selected: 4, sizes: 'ccWWW' },
  { room: 8, selected: 4, sizes: '._ccW' },
  { room: 9, selected: 2, sizes: '._WWc' },
  { room: 3, selected: 4, sizes: '.___c' },
  { room: 1, selected: 2, sizes: '._.._' },
  { room: 12, selected: 4, focused: 2, sizes: 'ccWWc' },
  { room: 8, selected: 4, focused: 1, sizes: 'cWc._' },
])('in a room of $room the crumbs become $sizes', ({ room, selected, focused, sizes }) => {
  const crumbs = [...sizes].map(() => document.createElement('span'));
  crumbs[selected].classList.add('selected');
  const widthOf = ({ classList }: Element) => {
    const index = ['hidden', 'collapsed', 'compact'].findIndex(name => classList.contains(name));
    return index < 0 ? 3 : index;
  };
  const fits = () => crumbs.reduce((sum, crumb) => sum + widthOf(crumb), 0) <= room;
  fitCrumbs(crumbs, fits, focused === undefined ? undefined : crumbs[focused]);
  expect(crumbs.map(crumb => '_.cW'[widthOf(crumb)]).join('')).toBe(sizes);
});

test('a long path fits the bar, and its placeholder opens where it ends', () => {
  const levels = Array.from({ length: 40 }, (_, level) => `<div id="level${level}" class="deep">`);
  const { panel, select } = openPanel(levels.join(''));
  select('#level39');
  const crumbs = [...document.querySelectorAll<HTMLElement>('.crumb')];
  const lastHidden = crumbs.findLast(crumb => crumb.matches('.hidden'))!;
  expect(crumbs[0].parentElement!.offsetWidth).toBeLessThan(panel.contentElement.offsetWidth);
  press(crumbs[0]);
  expect([lastHidden.className, panel.selectedDOMNode()!.getAttribute('id')]).toEqual(['crumb', 'level39']);
});
