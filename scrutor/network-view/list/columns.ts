import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import type { Setting } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ColumnDescriptor } from '../../grids/table/columns/columns.ts';
import type { DataGrid } from '../../grids/table/data-grid.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';

/** Each has a column with the header's value. */
const responseHeaderColumns = [
  'Cache-Control',
  'Connection',
  'Content-Encoding',
  'Content-Length',
  'ETag',
  'Keep-Alive',
  'Last-Modified',
  'Server',
  'Vary',
];

/** By column id, whether the column is shown. Name and waterfall cannot be switched off. */
export type ColumnsVisibility = Record<string, boolean>;

export const defaultColumnsVisibility: ColumnsVisibility = {
  method: true,
  status: true,
  scheme: false,
  domain: false,
  type: true,
  initiator: true,
  cookies: false,
  setCookies: false,
  size: true,
  time: true,
  ...Object.fromEntries(responseHeaderColumns.map(name => [name, false])),
};

/** What the user chose, for the columns that there are now. */
export function mergeColumnsVisibility(stored: ColumnsVisibility): ColumnsVisibility {
  const merged = Object.entries(defaultColumnsVisibility).map(([id, isVisible]) => [
    id,
    Object.hasOwn(stored, id) ? Boolean(stored[id]) : isVisible,
  ]);
  return Object.fromEntries(merged);
}

export function createColumns(timelineHeader: Node): ColumnDescriptor[] {
  const column = (
    id: string,
    title: string,
    subtitle?: string,
    more?: Partial<ColumnDescriptor>,
  ): ColumnDescriptor => ({
    id,
    title,
    titleDOMFragment: subtitle ? headerFragment(title, subtitle) : undefined,
    sortable: true,
    weight: 6,
    ...more,
  });
  return [
    column('name', UIString('Name'), UIString('Path'), { weight: 20, disclosure: true }),
    column('method', UIString('Method')),
    column('status', UIString('Status'), UIString('Text')),
    column('scheme', UIString('Scheme')),
    column('domain', UIString('Domain')),
    column('type', UIString('Type')),
    column('initiator', UIString('Initiator'), undefined, { weight: 10 }),
    column('cookies', UIString('Cookies'), undefined, { align: 'right' }),
    column('setCookies', UIString('Set-Cookies'), undefined, { align: 'right' }),
    column('size', UIString('Size'), UIString('Content'), { align: 'right' }),
    column('time', UIString('Time'), UIString('Latency'), { align: 'right' }),
    ...responseHeaderColumns.map(name =>
      column(name, name, undefined, {
        sortable: false,
        align: name === 'Content-Length' ? 'right' : undefined,
      }),
    ),
    { id: 'timeline', titleDOMFragment: timelineHeader, weight: 40, sort: 'ascending' },
  ];
}

function headerFragment(title: string, subtitle: string): DocumentFragment {
  const fragment = document.createDocumentFragment();
  fragment.append(title);
  createChild(fragment, 'div', 'network-header-subtitle').textContent = subtitle;
  return fragment;
}

/** The orders that the waterfall's header offers; the values name comparators. */
const timelineOrders = [
  ['startTime', 'Timeline'],
  ['startTime', 'Start Time'],
  ['responseTime', 'Response Time'],
  ['endTime', 'End Time'],
  ['duration', 'Duration'],
  ['latency', 'Latency'],
] as const;

export function createTimelineSelector(onChange: () => void): HTMLSelectElement {
  const selector = createElementWithClass('select', 'network-timeline-selector');
  for (const [value, label] of timelineOrders) {
    const option = createChild(selector, 'option');
    option.value = value;
    option.textContent = UIString(label);
  }
  selector.addEventListener('click', event => event.stopPropagation());
  selector.addEventListener('change', onChange);
  return selector;
}

/** An item for each column that can be switched off, by their titles. */
export function appendColumnItems(
  menu: ContextMenu,
  { columns }: DataGrid,
  visibility: Setting<ColumnsVisibility>,
  onChange: () => void,
): void {
  const current = visibility.get();
  const items = Object.keys(current).map(id => ({ id, title: columns.get(id)?.title ?? id }));
  items.sort((a, b) => (a.title < b.title ? -1 : 1));
  for (const { id, title } of items) {
    const toggle = () => {
      visibility.set({ ...current, [id]: !current[id] });
      onChange();
    };
    menu.appendCheckboxItem(title, toggle, current[id]);
  }
}
