import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/ui/icons.css';
import { TreeElement } from '../../scrutor/ui/tree/tree-element.ts';
import { TreeOutline } from '../../scrutor/ui/tree/tree-outline.ts';
import { heapSize } from '../heap-size.ts';
import { timeOf } from '../timing.ts';

export function plainList(count: number) {
  const list = document.body.appendChild(document.createElement('ol'));
  const append = timeOf(() => {
    for (let index = 0; index < count; index++) {
      list.appendChild(document.createElement('li')).textContent = `Row ${index}`;
    }
  });
  const layout = timeOf(() => list.offsetHeight);
  list.remove();
  return { append, layout };
}

export function treeOfChildren(count: number) {
  const tree = new TreeOutline(document.body.appendChild(document.createElement('ol')));
  const round = () => {
    const before = heapSize();
    const parent = new TreeElement('Rows', null, true);
    tree.appendChild(parent);
    const append = timeOf(() => {
      for (let index = 0; index < count; index++) parent.appendChild(new TreeElement(`Row ${index}`));
    });
    const expand = timeOf(() => {
      parent.expand();
      return tree.element.offsetHeight;
    });
    // The tree remembers the state of each, for as long as the object that it shows lives.
    for (const child of parent.children) child.collapse();
    tree.removeChildren();
    return { append, expand, before };
  };
  // What the first rounds leave over are tables that the next ones use again.
  round();
  round();
  const { append, expand, before } = round();
  return { append, expand, retained: heapSize() - before };
}
