export type Order = 'ascending' | 'descending';
export type Align = 'center' | 'right';
/** The column that trades width with the one beside the dragged border: the next one, the first or the last. */
export type ResizeMethod = 'nearest' | 'first' | 'last';

/** One column as the grid's owner describes it, in display order. */
export interface ColumnDescriptor {
  /** Without it, the column is known by its position: "0", "1", … */
  id?: string;
  title?: string;
  /** Shown in the header in place of the title. */
  titleDOMFragment?: DocumentFragment | Node;
  sortable?: boolean;
  /** The column is the sort column at first, in this order. */
  sort?: Order;
  align?: Align;
  /** A style length, such as "120px"; the other columns share the rest. */
  width?: string;
  /** Relative share of the grid's width: every column has one, or none has. */
  weight?: number;
  /** Texts of the length that the column has room for in any window, such as its longest number. */
  wholeTexts?: readonly string[];
  /** The column of the triangles that open and close rows. */
  disclosure?: boolean;
  editable?: boolean;
  /** Cells show their whole text as a tooltip. */
  longText?: boolean;
  /** Cells show at most this many characters and an ellipsis, since long texts take long to lay out. Edits get all. */
  maxTextLength?: number;
  /** Written by the grid: see `setColumnVisible`. */
  hidden?: boolean;
}

/** The owner's descriptor with what the grid adds to it. */
export interface Column extends ColumnDescriptor {
  identifier: string;
  ordinal: number;
  /** Carries the column's width in the header table. */
  element: HTMLTableColElement;
  /** Carries the same width in the data table. */
  dataElement: HTMLTableColElement;
  headerCell: HTMLTableCellElement;
  /** Empty, in the looks of the column's other cells. */
  fillerCell: HTMLTableCellElement;
  /** The width that the column was last given; 0 before the grid has been shown. */
  pixels: number;
  /** What of it a cell has for its text. */
  textPixels: number;
  /** What the column has at least. */
  leastPixels: number;
  /** The user has chosen the width. */
  isOwn?: boolean;
}
