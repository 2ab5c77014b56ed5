import '../../scrutor/ui/theme.css';
import { endBatchUpdate, startBatchUpdate } from '../../scrutor/ui/text/batch-update.ts';
import { TabbedPane } from '../../scrutor/ui/view/tabs/tabbed-pane.ts';
import { View } from '../../scrutor/ui/view/view.ts';

/** A pane takes all its tabs in one batch, and then loses half its room. Gives the layouts in either relayout. */
export function addAndResize(count: number) {
  const pane = new TabbedPane();
  pane.markAsRoot();
  pane.shrinkableTabs = true;
  startBatchUpdate();
  pane.show(document.body);
  for (let index = 0; index < count; index++) pane.appendTab(`${index}`, `file-${index}.js`, new View());
  const layouts = { new: countLayouts(endBatchUpdate), resized: 0 };
  pane.element.style.width = '50%';
  layouts.resized = countLayouts(() => pane.doResize());
  pane.detach();
  return layouts;
}

const sizes = /^(get(BoundingClientRect|ClientRects)|(offset|client|scroll)(Width|Height|Left|Top))$/;
const changes = new MutationObserver(() => {});
changes.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
let layouts = 0;

/** The browser lays out the page when a size is read after a change. No performance entry tells of that. */
function countLayouts(work: () => void): number {
  layouts = 0;
  work();
  return layouts;
}

for (const prototype of [Element.prototype, HTMLElement.prototype]) {
  for (const [name, descriptor] of Object.entries(Object.getOwnPropertyDescriptors(prototype))) {
    if (!sizes.test(name)) continue;
    const kind = descriptor.get ? 'get' : 'value';
    const read = descriptor[kind];
    descriptor[kind] = function (this: Element) {
      if (changes.takeRecords().length) layouts++;
      return read.call(this);
    };
    Object.defineProperty(prototype, name, descriptor);
  }
}
