/*
 * Turns the sections of the keyboard help into DOM, once, at the call: lines added to a section
 * later do not appear in a view already built. createShortcutsTab lays out the header, the
 * scroller and the footnote link, and appendSection adds one block for each section. Each line's
 * keys go through renderKey, and appendJoined serves both levels, between the caps of one
 * combination and between whole combinations.
 */
import './shortcuts-tab.css';
import { createChild, createElementWithClass, createTextChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import { View } from '../../ui/view/view.ts';
import type { ShortcutsSection } from '../shortcuts-screen.ts';

/** The longer list, which the phone serves beside the main page. */
const documentationPage = 'shortcuts.html';

/** A page of the sections as they are now. */
export function createShortcutsTab(sections: Iterable<ShortcutsSection>): View {
  const view = new View();
  view.element.className = 'settings-tab-container';
  createChild(createChild(view.element, 'header'), 'h3').textContent = UIString('Shortcuts');
  const scroller = createChild(view.element, 'div', 'help-container-wrapper');
  // A clicked text scrolls by key.
  scroller.tabIndex = 0;
  const container = createChild(scroller, 'div', 'help-content help-container');
  for (const section of sections) appendSection(container, section);
  const link = createChild(createChild(scroller, 'p', 'help-footnote'), 'a');
  link.href = documentationPage;
  link.target = '_blank';
  link.rel = 'noopener';
  link.textContent = UIString('Full list of keyboard shortcuts and gestures');
  return view;
}

function appendSection(container: Element, { name, lines }: ShortcutsSection): void {
  const block = createChild(container, 'div', 'help-block');
  const head = createChild(block, 'div', 'help-line');
  // Stays empty and holds the place of the keys, so that the title is the second cell, as the
  // description is below it.
  createChild(head, 'div', 'help-key-cell');
  createChild(head, 'div', 'help-section-title help-cell').textContent = name;
  for (const { keys, delimiter, description } of lines) {
    const line = createChild(block, 'div', 'help-line');
    const keyCell = createChild(line, 'div', 'help-key-cell');
    appendJoined(keyCell, keys.map(renderKey), 'help-key-delimiter', delimiter);
    createChild(keyCell, 'span', 'help-key-delimiter').textContent = ':';
    createChild(line, 'div', 'help-cell').textContent = description;
  }
}

/** One cap for each key of a combination; on Mac the combination is one text. */
function renderKey(key: ShortcutDescriptor): Node {
  const fragment = document.createDocumentFragment();
  // A name such as "Ctrl + L" gives the caps "Ctrl" and "L", which read "Ctrl+L" once joined. A
  // name without " + " gives a single cap.
  const caps = key.name.split(' + ').map(name => {
    const cap = createElementWithClass('span', 'help-key');
    createTextChild(cap, name);
    return cap;
  });
  appendJoined(fragment, caps, 'help-combine-keys', '+');
  return fragment;
}

function appendJoined(
  parent: Element | DocumentFragment,
  nodes: Node[],
  className: string,
  text: string,
): void {
  for (const [index, node] of nodes.entries()) {
    // Index 0 gets no separator, so three nodes have two between them and a lone key shows no
    // delimiter.
    if (index) createChild(parent, 'span', className).textContent = text;
    parent.append(node);
  }
}
