import './shortcuts-screen.css';
import { createChild, createElementWithClass, createTextChild } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import type { ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';
import { View } from '../ui/view/view.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    shortcutsScreen: ShortcutsScreen;
  }
}

/** The longer list, which the phone serves beside the main page. */
const documentationPage = 'shortcuts.html';

/** The keyboard help: whoever handles keys describes them here. */
export class ShortcutsScreen {
  /** In the order of their first request, which is the order in which they are shown. */
  private readonly _sections = new Map<string, ShortcutsSection>();

  section(name: string): ShortcutsSection {
    let section = this._sections.get(name);
    if (!section) {
      section = new ShortcutsSection(name);
      this._sections.set(name, section);
    }
    return section;
  }

  /** A page of all sections as they are now; a section can be drawn once. */
  createShortcutsTabView(): View {
    const view = new View();
    view.element.className = 'settings-tab-container';
    createChild(createChild(view.element, 'header'), 'h3').textContent = UIString('Shortcuts');
    const scroller = createChild(view.element, 'div', 'help-container-wrapper');
    const container = createChild(scroller, 'div', 'help-content help-container');
    for (const section of this._sections.values()) section.renderSection(container);
    const link = createChild(createChild(scroller, 'p', 'help-footnote'), 'a');
    link.href = documentationPage;
    link.target = '_blank';
    link.rel = 'noopener';
    link.textContent = UIString('Full list of keyboard shortcuts and gestures');
    return view;
  }
}

export class ShortcutsSection {
  private readonly _lines: { key: Node; text: string }[] = [];

  constructor(readonly name: string) {}

  addKey(key: ShortcutDescriptor, description: string): void {
    this._addLine([key], '', description);
  }

  /** A pair such as next and previous. */
  addRelatedKeys(keys: ShortcutDescriptor[], description: string): void {
    this._addLine(keys, '/', description);
  }

  /** Any of them does the same. */
  addAlternateKeys(keys: ShortcutDescriptor[], description: string): void {
    this._addLine(keys, UIString('or'), description);
  }

  renderSection(container: Element): void {
    const block = createChild(container, 'div', 'help-block');
    const head = createChild(block, 'div', 'help-line');
    createChild(head, 'div', 'help-key-cell');
    createChild(head, 'div', 'help-section-title help-cell').textContent = this.name;
    for (const { key, text } of this._lines) {
      const line = createChild(block, 'div', 'help-line');
      const keyCell = createChild(line, 'div', 'help-key-cell');
      keyCell.append(key);
      createChild(keyCell, 'span', 'help-key-delimiter').textContent = ':';
      createChild(line, 'div', 'help-cell').textContent = text;
    }
  }

  private _addLine(keys: ShortcutDescriptor[], delimiter: string, text: string): void {
    const key = document.createDocumentFragment();
    joinNodes(key, keys.map(renderKey), 'help-key-delimiter', delimiter);
    this._lines.push({ key, text });
  }
}

/** One cap for each key of a combination; on Mac the combination is one text. */
function renderKey(key: ShortcutDescriptor): Node {
  const fragment = document.createDocumentFragment();
  const caps = key.name.split(' + ').map(name => {
    const cap = createElementWithClass('span', 'help-key');
    createTextChild(cap, name);
    return cap;
  });
  joinNodes(fragment, caps, 'help-combine-keys', '+');
  return fragment;
}

function joinNodes(parent: DocumentFragment, nodes: Node[], className: string, text: string): void {
  for (const [index, node] of nodes.entries()) {
    if (index) createChild(parent, 'span', className).textContent = text;
    parent.append(node);
  }
}
