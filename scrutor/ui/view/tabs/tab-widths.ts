/**
 * The one width to which all tabs are cut so that together they fill `totalWidth`: narrower tabs keep
 * theirs. When all fit, the widest tab's width.
 */
export function calculateMaxWidth(measuredWidths: number[], totalWidth: number): number {
  if (!measuredWidths.length) return 0;
  const widths = measuredWidths.toSorted((a, b) => a - b);
  const sum = widths.reduce((total, width) => total + width, 0);
  if (totalWidth >= sum) return widths.at(-1)!;

  /** What cutting the wide tabs down to `widths[i - 1]` saves. */
  let saved = 0;
  for (let i = widths.length - 1; i > 0; i--) {
    const cutTabs = widths.length - i;
    saved += cutTabs * (widths[i] - widths[i - 1]);
    if (totalWidth + saved >= sum) return widths[i - 1] + (totalWidth + saved - sum) / cutTabs;
  }
  return totalWidth / widths.length;
}

/** Widths are fractions that may add up to a trifle more than the whole. */
const tolerance = 0.01;

/**
 * How many of the tabs, in the order given, have room. When not all do, the drop-down that lists the others
 * takes its share.
 */
export function countFittingTabs(widths: number[], totalWidth: number, dropDownWidth: number): number {
  let used = 0;
  const tooMany = widths.findIndex((width, index) => {
    used += width;
    const isLast = index === widths.length - 1;
    return used + (isLast ? 0 : dropDownWidth) > totalWidth + tolerance;
  });
  return tooMany < 0 ? widths.length : tooMany;
}
