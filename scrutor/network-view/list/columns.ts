import { createChild } from '../../foundation/page/elements.ts';
import type { Setting } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ColumnDescriptor } from '../../grids/table/columns/columns.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { requestColumns } from './request-columns.ts';

/** By column id, whether the column is shown. Name and waterfall cannot be switched off. */
export type ColumnsVisibility = Record<string, boolean>;

const columnsToChoose = [...requestColumns.values()].filter(({ isShown }) => isShown !== undefined);

export const defaultColumnsVisibility: ColumnsVisibility = Object.fromEntries(
  columnsToChoose.map(({ id, isShown }) => [id, isShown!]),
);

/** What the user chose, for the columns that there are now. */
export function mergeColumnsVisibility(stored: ColumnsVisibility): ColumnsVisibility {
  const merged = Object.entries(defaultColumnsVisibility).map(([id, isVisible]) => [
    id,
    Object.hasOwn(stored, id) ? Boolean(stored[id]) : isVisible,
  ]);
  return Object.fromEntries(merged);
}

/** For a new grid, which writes into its descriptors. */
export function createColumns(timelineHeader: Node): ColumnDescriptor[] {
  const columns = [...requestColumns.values()].map(
    (column): ColumnDescriptor => ({
      weight: 6,
      wholeTexts: ['username'],
      ...column,
      titleDOMFragment: column.subtitle ? headerFragment(column.title, column.subtitle) : undefined,
      sortable: column.comparator !== undefined,
    }),
  );
  const timeline: ColumnDescriptor = {
    id: 'timeline',
    titleDOMFragment: timelineHeader,
    weight: 40,
    wholeTexts: [`${UIString('Timeline')} 10 s`],
    sort: 'ascending',
  };
  return [...columns, timeline];
}

function headerFragment(title: string, subtitle: string): DocumentFragment {
  const fragment = document.createDocumentFragment();
  fragment.append(title);
  createChild(fragment, 'div', 'network-header-subtitle').textContent = subtitle;
  return fragment;
}

/** An item for each column that can be switched off, by their titles. */
export function appendColumnItems(
  menu: ContextMenu,
  visibility: Setting<ColumnsVisibility>,
  onChange: () => void,
): void {
  const current = visibility.get();
  const items = columnsToChoose.toSorted((a, b) => (a.title < b.title ? -1 : 1));
  for (const { id, title } of items) {
    const toggle = () => {
      visibility.set({ ...current, [id]: !current[id] });
      onChange();
    };
    menu.appendCheckboxItem(title, toggle, current[id]);
  }
}
