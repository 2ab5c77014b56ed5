/**
 * Shortens crumbs one step at a time until they fit: first to "compact", then to a "collapsed" placeholder, which
 * stands for the "hidden" ones behind it too. The first that is seen is marked "end", the last one "start".
 */
export function fitCrumbs(crumbs: HTMLElement[], fits: () => boolean, focusedCrumb?: HTMLElement): void {
  for (const crumb of crumbs) crumb.classList.remove('compact', 'collapsed', 'hidden');
  const steps = shrinkingSteps(crumbs, focusedCrumb);
  while (!fits() && !steps.next().done);

  const lastShown = crumbs.findLast(crumb => !isHidden(crumb));
  for (const crumb of crumbs) {
    crumb.classList.toggle('end', crumb === crumbs[0]);
    crumb.classList.toggle('start', crumb === lastShown);
  }
}

/** Whether the crumb is a placeholder, or lies behind one. */
export function isPlaceholder(crumb: HTMLElement): boolean {
  return crumb.classList.contains('collapsed') || isHidden(crumb);
}

function* shrinkingSteps(crumbs: HTMLElement[], focusedCrumb: HTMLElement | undefined): Generator<void> {
  const selected = crumbs.find(crumb => crumb.classList.contains('selected'));
  const spared = crumbs.indexOf(focusedCrumb ?? selected ?? crumbs[0]);
  const sides = focusedCrumb
    ? [farthestFirst(crumbs, spared)]
    : [crumbs.slice(0, spared), crumbs.slice(spared + 1).reverse()];
  for (const side of sides) {
    for (const crumb of side) yield compact(crumb);
    for (const crumb of side) {
      collapse(crumb);
      yield coalesce(crumbs);
    }
  }
  if (!selected) return;
  yield compact(selected);
  yield collapse(selected);
}

/** Of two at the same distance the one in front comes first. */
function farthestFirst(crumbs: HTMLElement[], center: number): HTMLElement[] {
  return [...crumbs.keys()]
    .filter(index => index !== center)
    .sort((a, b) => Math.abs(b - center) - Math.abs(a - center))
    .map(index => crumbs[index]);
}

function compact(crumb: HTMLElement): void {
  if (!isHidden(crumb)) crumb.classList.add('compact');
}

function collapse(crumb: HTMLElement): void {
  if (isHidden(crumb)) return;
  crumb.classList.remove('compact');
  crumb.classList.add('collapsed');
}

/** Of a run of placeholders only the first stays. */
function coalesce(crumbs: HTMLElement[]): void {
  crumbs.forEach((crumb, index) => {
    if (index && isPlaceholder(crumbs[index - 1])) crumb.classList.replace('collapsed', 'hidden');
  });
}

function isHidden(crumb: HTMLElement): boolean {
  return crumb.classList.contains('hidden');
}
