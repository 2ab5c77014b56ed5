import { naturalOrderComparator } from '../../foundation/lists.ts';
import { postTask } from '../../host/post-task.ts';
import { ObjectPropertiesSection, ObjectPropertyTreeElement } from '../../objects/object-property-tree.ts';
import { groupWith } from '../../objects/row-loading.ts';
import { hasMembers } from '../../runtime/objects/local-json-object.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import type { TreeNode } from '../../ui/tree/tree-node.ts';
import type { SearchedRow } from './search/searched-rows.ts';

/** A member's name and those of what it lies in, from the inside out. */
interface Path {
  name: string;
  owner?: Path;
}

/** A JSON value as a tree, to be read. Its title may have more around the value. */
export class JSONTree extends ObjectPropertiesSection {
  constructor(
    private readonly _value: unknown,
    prefix = '',
    suffix = '',
  ) {
    const object = RemoteObject.fromLocalObject(_value);
    super(object, prefix + object.description + suffix);
    this.editable = false;
    this.expand();
  }

  /**
   * All rows in their order. They are read from the value: a body has more of them than could be drawn, and nearly all
   * are closed.
   */
  *searchedRows(): Generator<SearchedRow> {
    // The next one last. Bodies nest deeper than calls may.
    const ahead = membersOf(this._value).reverse();
    for (let member = ahead.pop(); member; member = ahead.pop()) {
      const { path, value } = member;
      const isOpenable = hasMembers(value);
      const text = typeof value === 'string' ? `"${value}"` : String(value);
      yield {
        text: isOpenable ? path.name : `${path.name}: ${text}`,
        show: callback => {
          this.expand();
          showRow(this.propertiesTreeOutline, namesOf(path), callback);
        },
      };
      if (isOpenable) for (const inner of membersOf(value, path).reverse()) ahead.push(inner);
    }
  }
}

function membersOf(value: unknown, owner?: Path): { path: Path; value: unknown }[] {
  if (!hasMembers(value)) return [];
  const names = Object.keys(value);
  if (!Array.isArray(value)) names.sort(naturalOrderComparator);
  return names.map(name => ({ path: { name, owner }, value: value[name] }));
}

function namesOf(path: Path | undefined): string[] {
  const names: string[] = [];
  for (let part = path; part; part = part.owner) names.unshift(part.name);
  return names;
}

function showRow(
  node: TreeNode,
  names: string[],
  callback: (element: Element) => void,
  rowsBefore = -1,
): void {
  const [name, ...inner] = names;
  const row = node.children.find(
    (child): child is ObjectPropertyTreeElement =>
      child instanceof ObjectPropertyTreeElement && child.property.name === name,
  );
  const group = row ? undefined : groupWith(node, name);
  if (group) {
    group.expand();
    showRow(group, names, callback);
  } else if (row && inner.length) {
    row.expand();
    showRow(row, inner, callback);
  } else if (row) {
    row.reveal();
    callback(row.listItemElement!);
  } else if (node.children.length > rowsBefore) {
    // Hundreds of rows come in slices.
    postTask(() => showRow(node, names, callback, node.children.length));
  }
}
