/** Of a record's row in both columns, in px. */
export const rowHeight = 18;

/** Of the ruler and the title above the first row, in px. */
export const headerHeight = 20;

/** Where the time axis begins, in px: left of it there is room for the arrow of the first record. */
export const expandOffset = 15;
