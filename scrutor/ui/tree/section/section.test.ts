/*
 * Checks when a section asks for its content and how it finds the sections beside it. The first
 * test replaces `onpopulate` with one that adds a row, then counts the calls while the section is
 * opened, closed and marked as not populated. The second puts other elements between two sections.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../../foundation/page/elements.ts';
import { TreeElement } from '../tree-element.ts';
import { PropertiesSection } from './properties-section.ts';

afterEach(() => document.body.replaceChildren());

test('a section is filled when it is first opened, and again when that is asked for', async () => {
  const section = new PropertiesSection('Title', 'Subtitle');
  document.body.append(section.element);
  const onpopulate = vi.spyOn(section, 'onpopulate').mockImplementation(() => {
    section.propertiesTreeOutline.appendChild(new TreeElement('row'));
  });
  const height = () => section.propertiesElement.offsetHeight;
  expect(height()).toBe(0);
  // Opens, closes and opens again: the second opening finds the section populated and does not
  // fill it.
  for (let i = 0; i < 3; i++) await userEvent.click(section.titleElement);
  expect(section.expanded).toBe(true);
  expect(onpopulate).toHaveBeenCalledOnce();
  expect(height()).toBeGreaterThan(0);

  // Open, it is filled within this assignment, which leaves `populated` true again.
  section.populated = false;
  expect(onpopulate).toHaveBeenCalledTimes(2);
  section.collapse();
  section.populated = false;
  expect(onpopulate).toHaveBeenCalledTimes(2);
  section.expand();
  expect(onpopulate).toHaveBeenCalledTimes(3);
});

test('sections find each other among their siblings', () => {
  const [first, second] = [new PropertiesSection('1'), new PropertiesSection('2')];
  // Without a parent there is nothing to walk through, so not even the section itself is found.
  expect([first.firstSibling, first.nextSibling]).toEqual([undefined, undefined]);
  createChild(document.body, 'hr');
  document.body.append(first.element);
  createChild(document.body, 'hr');
  document.body.append(second.element);
  expect(second.firstSibling).toBe(first);
  expect(first.lastSibling).toBe(second);
  expect(first.nextSibling).toBe(second);
  expect(second.previousSibling).toBe(first);
  expect([first.previousSibling, second.nextSibling]).toEqual([undefined, undefined]);
});
