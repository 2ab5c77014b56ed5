import { naturalOrderComparator } from '../../foundation/lists.ts';
import { postTask } from '../../host/post-task.ts';
import { ObjectPropertiesSection, ObjectPropertyTreeElement } from '../../objects/object-property-tree.ts';
import { groupWith } from '../../objects/row-loading.ts';
import { hasMembers } from '../../runtime/objects/local-json-object.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import type { TreeNode } from '../../ui/tree/tree-node.ts';
import type { SearchedRow } from './search/searched-rows.ts';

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
    const ahead = membersOf(this, this._value);
    for (let member = ahead.pop(); member; member = ahead.pop()) {
      yield member;
      for (const inner of membersOf(this, member.value, member)) ahead.push(inner);
    }
  }
}

/** Hundreds of thousands of these are read for each step of a search. */
class Member implements SearchedRow {
  constructor(
    private readonly _tree: JSONTree,
    readonly name: string,
    readonly value: unknown,
    private readonly _owner: Member | undefined,
  ) {}

  get text(): string {
    const { name, value } = this;
    if (hasMembers(value)) return name;
    return typeof value === 'string' ? `${name}: "${value}"` : `${name}: ${value}`;
  }

  show(callback: (element: Element) => void): void {
    this._tree.expand();
    showRow(this._tree.propertiesTreeOutline, this._path(), callback);
  }

  private _path(): string[] {
    const names: string[] = [];
    for (let member: Member | undefined = this; member; member = member._owner) names.push(member.name);
    return names.reverse();
  }
}

/** The last one first. */
function membersOf(tree: JSONTree, value: unknown, owner?: Member): Member[] {
  if (!hasMembers(value)) return [];
  const names = Object.keys(value);
  if (!Array.isArray(value)) names.sort(naturalOrderComparator);
  return names.reverse().map(name => new Member(tree, name, value[name], owner));
}

/** Opens what the row lies in, from the outside in. */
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
    const rowsNow = node.children.length;
    postTask(() => showRow(node, names, callback, rowsNow));
  }
}
