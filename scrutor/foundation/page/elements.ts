/** A rectangle in a window's coordinates: the anchor of popovers and suggestion boxes. */
export class AnchorBox {
  constructor(
    public x = 0,
    public y = 0,
    public width = 0,
    public height = 0,
  ) {}
}

export class Size {
  constructor(
    readonly width: number,
    readonly height: number,
  ) {}
}

export interface Offset {
  left: number;
  top: number;
}

type Tag = keyof HTMLElementTagNameMap;

export function createElementWithClass<Name extends Tag>(
  elementName: Name,
  className?: string,
): HTMLElementTagNameMap[Name] {
  return createIn(document, elementName, className);
}

/** The new element stands last in `parent`. */
export function createChild<Name extends Tag>(
  parent: Element | DocumentFragment,
  elementName: Name,
  className?: string,
): HTMLElementTagNameMap[Name] {
  return parent.appendChild(createIn(parent.ownerDocument, elementName, className));
}

function createIn<Name extends Tag>(page: Document, elementName: Name, className?: string) {
  const element = page.createElement(elementName);
  if (className) element.className = className;
  return element;
}

export function createTextChild(parent: Element | DocumentFragment, text: string): Text {
  return parent.appendChild(parent.ownerDocument.createTextNode(text));
}

export function removeChildren(element: Element | DocumentFragment): void {
  element.replaceChildren();
}

export function setTextAndTitle(element: HTMLElement, text: string): void {
  element.textContent = text;
  element.title = text;
}

/** Removes `fromNode` and what follows it, up to `toNode`, which stays; without `toNode` up to the last. */
export function removeSubsequentNodes(fromNode: ChildNode | null, toNode?: Node | null): void {
  for (let node = fromNode; node && node !== toNode; ) {
    const next: ChildNode | null = node.nextSibling;
    node.remove();
    node = next;
  }
}

export function enableStyleClass(element: Element, className: string, enable: unknown): void {
  element.classList.toggle(className, Boolean(enable));
}

export function addStyleClass(element: Element, className: string): void {
  element.classList.add(className);
}

export function removeStyleClass(element: Element, className: string): void {
  element.classList.remove(className);
}

export function hasStyleClass(element: Element, className: string): boolean {
  return element.classList.contains(className);
}

/** By their pattern. Rows of a table ask for the same one hundreds of times in a frame. */
const wholeClassNames = new Map<string, RegExp>();

/** Removes the first class that the pattern matches whole: "sort-\\w+" takes "sort-up", not "sortable". */
export function removeMatchingStyleClasses(element: Element, classNameRegex: string): void {
  const whole = wholeClassNames.get(classNameRegex) ?? new RegExp(`^(?:${classNameRegex})$`);
  wholeClassNames.set(classNameRegex, whole);
  const className = [...element.classList].find(name => whole.test(name));
  if (className) element.classList.remove(className);
}

/** In pixels; a coordinate that is no number gives up the inline setting. */
export function positionAt(element: HTMLElement, x?: number, y?: number): void {
  element.style.left = typeof x === 'number' ? `${x}px` : '';
  element.style.top = typeof y === 'number' ? `${y}px` : '';
}

/** Scrolls up or down only: a row that is wider than its view would also move sideways. */
export function scrollRowIntoView(row: Element, block: ScrollLogicalPosition = 'nearest'): void {
  const offsets: [Element, number][] = [];
  for (let view = row.parentElement; view; view = view.parentElement) offsets.push([view, view.scrollLeft]);
  row.scrollIntoView({ block });
  for (const [view, scrollLeft] of offsets) view.scrollLeft = scrollLeft;
}

/** Whether none of the views around the row has scrolled it away, up or down. The body holds them, and has no height. */
export function isRowInView(row: Element): boolean {
  const { top, bottom } = row.getBoundingClientRect();
  const { body } = row.ownerDocument;
  for (let view = row.parentElement; view && view !== body; view = view.parentElement) {
    if (getComputedStyle(view).overflowY === 'visible') continue;
    const bounds = view.getBoundingClientRect();
    if (bottom <= bounds.top || top >= bounds.bottom) return false;
  }
  return true;
}

/** Scroll offsets have fractions on zoomed and dense screens, so the end is a matter of 2 px. */
export function isScrolledToBottom(element: Element): boolean {
  return element.scrollHeight - element.clientHeight - element.scrollTop <= 2;
}

/** The size that the element takes in the container (by default the body). It is detached afterwards. */
export function measurePreferredSize(
  element: HTMLElement,
  containerElement: Element = element.ownerDocument.body,
): Size {
  containerElement.appendChild(element);
  positionAt(element, 0, 0);
  const size = new Size(element.offsetWidth, element.offsetHeight);
  positionAt(element);
  element.remove();
  return size;
}

/** A point on the border lies outside. */
export function containsEventPoint(element: Element, event: { clientX: number; clientY: number }): boolean {
  const box = element.getBoundingClientRect();
  return (
    box.left < event.clientX &&
    event.clientX < box.right &&
    box.top < event.clientY &&
    event.clientY < box.bottom
  );
}

/** Relative to the viewport of the element's own window. */
export function totalOffset(element: Element): Offset {
  const { left, top } = element.getBoundingClientRect();
  return { left, top };
}

export function totalOffsetLeft(element: Element): number {
  return totalOffset(element).left;
}

export function totalOffsetTop(element: Element): number {
  return totalOffset(element).top;
}

export function scrollOffset(element: Element): Offset {
  return { left: element.scrollLeft, top: element.scrollTop };
}

/** Adds up the frames between the element's window and `targetWindow`; width and height are 0. */
export function offsetRelativeToWindow(element: Element, targetWindow: Window): AnchorBox {
  const box = new AnchorBox();
  let frame: Element | null = element;
  let view: Window | null = element.ownerDocument.defaultView;
  while (frame && view) {
    const { left, top } = totalOffset(frame);
    box.x += left;
    box.y += top;
    if (view === targetWindow) break;
    frame = view.frameElement;
    view = view.parent;
  }
  return box;
}

/** Cut at the right and bottom edge of the window: the size is negative when the element starts beyond. */
export function boxInWindow(
  element: HTMLElement,
  targetWindow: Window = element.ownerDocument.defaultView!,
): AnchorBox {
  const box = offsetRelativeToWindow(element, targetWindow);
  box.width = Math.min(element.offsetWidth, targetWindow.innerWidth - box.x);
  box.height = Math.min(element.offsetHeight, targetWindow.innerHeight - box.y);
  return box;
}
