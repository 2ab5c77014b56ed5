/**
 * Gives a canvas the size of an element's inside, with one pixel for each of the screen's, and clears it. Its
 * context is as new and counts in the screen's pixels: scale it by `devicePixelRatio` to draw in the page's.
 *
 * The canvas is to lie out of the flow, lest it keep the element from shrinking.
 */
export function fitCanvas(canvas: HTMLCanvasElement, { clientWidth, clientHeight }: Element): void {
  canvas.width = Math.round(clientWidth * devicePixelRatio);
  canvas.height = Math.round(clientHeight * devicePixelRatio);
  // From the rounded size: a picture that is stretched by half a pixel is blurred all over.
  canvas.style.width = `${canvas.width / devicePixelRatio}px`;
  canvas.style.height = `${canvas.height / devicePixelRatio}px`;
}
