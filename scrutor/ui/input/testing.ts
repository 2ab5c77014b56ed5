interface Point {
  x: number;
  y: number;
}

/** Presses the pointer in the middle of the element and moves it by each of the distances, from there. */
export function pressAndMove(
  element: Element,
  ...distances: Point[]
): (type: string, distance: Point) => void {
  const box = element.getBoundingClientRect();
  const dispatch = (type: string, { x, y }: Point) =>
    element.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 77,
        buttons: type === 'pointerdown' || type === 'pointermove' ? 1 : 0,
        clientX: box.x + box.width / 2 + x,
        clientY: box.y + box.height / 2 + y,
      }),
    );
  dispatch('pointerdown', { x: 0, y: 0 });
  for (const distance of distances) dispatch('pointermove', distance);
  return dispatch;
}

/** A whole drag, in two steps. */
export function dragBy(element: Element, x: number, y = 0): void {
  pressAndMove(element, { x: x / 2, y: y / 2 }, { x, y })('pointerup', { x, y });
}
