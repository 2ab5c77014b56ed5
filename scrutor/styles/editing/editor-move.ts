import type { MoveDirection } from '../../ui/input/editing.ts';
import type { StylePropertyTreeElement } from '../rows/style-property-tree-element.ts';
import type { Field } from './declaration-editor.ts';

/** How the edit of one field has ended. */
export interface Commit {
  row: StylePropertyTreeElement;
  field: Field;
  direction: MoveDirection;
  input: string;
  /** A paste into the name has filled the value as well. */
  isSplitPaste: boolean;
}

/**
 * Returns the step that opens the next field. It is planned before the change is sent and may run after the section
 * has made its rows anew, so it remembers its goal by position too.
 */
export function planMove(commit: Commit): () => void {
  const { row, field, direction, input, isSplitPaste } = commit;
  if (!direction) return () => {};
  const { section, isNew } = row;
  const isForward = direction === 'forward';
  const isBlank = !input.trim();
  const target = leavesRow(commit) || isSplitPaste ? siblingOf(row, isForward) : row;
  const otherField = field === 'name' ? 'value' : 'name';
  const position = target ? section.rows.indexOf(target) : -1;

  /** There is no row to go to. An empty new row is how Tab leaves the section. */
  const moveBeyondRows = () => {
    if (isForward && isNew && isBlank) section.nextEditableSibling()?.enterAtSelector(direction);
    else if (isForward || target) section.editNewProperty();
    else section.enterAtSelector(direction);
  };

  return () => {
    if (target?.treeOutline) {
      target.startEditing(isSplitPaste ? 'name' : otherField);
      return;
    }
    const hasRowBeforeGone = isForward && isBlank && target !== row;
    const successor = target && section.rows[hasRowBeforeGone ? position - 1 : position];
    if (!successor) moveBeyondRows();
    else if (isNew && isBlank) successor.startEditing(isForward ? 'name' : 'value');
    else successor.startEditing(isSplitPaste ? 'name' : otherField);
  };
}

export function leavesRow({ field, direction }: Commit): boolean {
  return field === 'name' ? direction !== 'forward' : direction === 'forward';
}

/** Declarations that do not reach the element are passed over. */
function siblingOf(row: StylePropertyTreeElement, isForward: boolean): StylePropertyTreeElement | undefined {
  const rows = isForward ? row.section.rows : row.section.rows.toReversed();
  return rows.slice(rows.indexOf(row) + 1).find(sibling => !sibling.inherited);
}
